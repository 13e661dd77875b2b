#include "Variables/ResetOrder.h"

#include <algorithm>
#include <unordered_map>

#include "Utils/Text.h"
#include "Variables/Exceptions.h"
#include "Variables/Variable.h"

namespace Tarvo {

namespace {

using TVariableList = std::vector<std::shared_ptr<IVariable>>;

// A "$(" that never ends is an error of its own, also where a reset raises no others.
void CheckDollarReferences(const IVariable& variable, const QString& text) {
  for (qsizetype i = text.indexOf(u"$("); i >= 0; i = text.indexOf(u"$(", i)) {
    const qsizetype begin = i + 2;
    const bool isEscaped = i > 0 && text[i - 1] == u'$';
    i = begin;
    if (isEscaped) continue;
    for (int depth = 1; depth > 0; ++i) {
      if (i == text.size())
        throw EVariableException(variable.GetName(), u"Missing end ) after : "_s + text.mid(begin, 20));
      if (text[i] == u'(') ++depth;
      if (text[i] == u')') --depth;
    }
  }
}

// Follows the references of each variable before the variable itself is put into the result. The way there is
// a list and no recursion, since thousands of variables may refer to each other in a row.
class TResetOrder {
 public:
  TResetOrder(const TVariableList& variables,
              const std::function<TVariableList(const QString& text)>& findReferences,
              const std::function<void(const TVariableList& circle)>& handleCircle)
      : FFindReferences(findReferences), FHandleCircle(handleCircle) {
    for (const auto& variable : variables) FProgress.emplace(variable.get(), TProgress::New);
  }

  TVariableList Sort(const TVariableList& variables) {
    for (const auto& variable : variables) {
      Follow(variable);
      while (!FWay.empty()) {
        TStep& step = FWay.back();
        if (step.Next < step.References.size())
          Follow(step.References[step.Next++]);
        else
          Finish();
      }
    }
    return std::move(FResult);
  }

 private:
  enum class TProgress { New, Begun, Done };
  struct TStep {
    std::shared_ptr<IVariable> Variable;
    TVariableList References;
    size_t Next = 0;
  };

  void Follow(std::shared_ptr<IVariable> variable) {  // its place in the list may move
    const auto found = FProgress.find(variable.get());
    if (found == FProgress.end() || found->second == TProgress::Done) return;
    if (found->second == TProgress::Begun) return Close(variable);
    found->second = TProgress::Begun;
    TVariableList references = ReferencesOf(*variable);
    FWay.push_back({std::move(variable), std::move(references)});
  }

  void Close(const std::shared_ptr<IVariable>& variable) {
    TVariableList circle;
    for (auto step = std::ranges::find(FWay, variable, &TStep::Variable); step != FWay.end(); ++step)
      circle.push_back(step->Variable);
    if (circle.size() > 1 && !std::ranges::all_of(circle, &IVariable::GetIsMacro)) FHandleCircle(circle);
  }

  void Finish() {
    FProgress[FWay.back().Variable.get()] = TProgress::Done;
    FResult.push_back(std::move(FWay.back().Variable));
    FWay.pop_back();
  }

  TVariableList ReferencesOf(const IVariable& variable) const {
    const QString text = variable.GetDefaultValue();
    const bool isPassword = ActualVariable(variable).GetDeclaredType() == TVariableType::btPassword;
    if (isPassword || !(text.contains(u'%') || text.contains(u'$'))) return {};
    if (!variable.GetIsMacro()) CheckDollarReferences(variable, text);
    return FFindReferences(text);
  }

  const std::function<TVariableList(const QString& text)>& FFindReferences;
  const std::function<void(const TVariableList& circle)>& FHandleCircle;
  std::unordered_map<const IVariable*, TProgress> FProgress;
  std::vector<TStep> FWay;
  TVariableList FResult;
};

}  // namespace

TVariableList InResetOrder(const TVariableList& variables,
                           const std::function<TVariableList(const QString& text)>& findReferences,
                           const std::function<void(const TVariableList& circle)>& handleCircle) {
  return TResetOrder(variables, findReferences, handleCircle).Sort(variables);
}

}  // namespace Tarvo
