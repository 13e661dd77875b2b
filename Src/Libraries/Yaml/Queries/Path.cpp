#include "Yaml/Queries/Path.h"

#include "Yaml/Queries/PathOperators.h"

namespace Tarvo::Yaml {

namespace {

using TValuePtr = std::shared_ptr<TYAMLValue>;

// One walk through a tree.
class TPathWalk {
 public:
  TPathWalk(const std::vector<TPathOperator>& path, const TValuePtr& root, bool isSingle)
      : FPath(path), FRoot(root), FIsSingle(isSingle) {}

  // Goes on with the operator at this position, or takes the value when there is none.
  void Visit(const TValuePtr& value, size_t position) {
    if (FIsSingle && !FMatches.empty()) return;
    if (position == FPath.size()) {
      FMatches.push_back(value);
      return;
    }
    const TPathOperator& step = FPath[position];
    switch (step.OperatorType) {
      case TOperatorType::ChildName:
        if (TValuePtr child; value->IsMapping() && value->TryGetValue(step.Name, child))
          Visit(child, position + 1);
        break;
      case TOperatorType::IndexList:
        for (const int index : step.Indices)
          if (value->IsSequence() && index < value->GetCount()) Visit(value->GetNodes(index), position + 1);
        break;
      case TOperatorType::Wildcard:
        ForEachChild(*value, [&](const TValuePtr& child) { Visit(child, position + 1); });
        break;
      case TOperatorType::Slice:
        if (value->IsSequence()) VisitSlice(*value, step, position);
        break;
      case TOperatorType::Filter:
        ForEachChild(*value, [&](const TValuePtr& child) {
          const bool isWanted = !FIsSingle || FMatches.empty();
          if (isWanted && Matches(step.FilterExpression, child, FRoot)) Visit(child, position + 1);
        });
        break;
      case TOperatorType::RecursiveDescent:
        VisitDescendants(*value, position);
        break;
    }
  }

  std::vector<TValuePtr> TakeMatches() { return std::move(FMatches); }

 private:
  // The items of a sequence or the values of a mapping.
  static void ForEachChild(const TYAMLValue& value, const auto& visit) {
    if (value.IsSequence())
      for (const TValuePtr& item : static_cast<const TYAMLSequence&>(value).GetItems()) visit(item);
    if (value.IsMapping())
      for (const auto& pair : static_cast<const TYAMLMapping&>(value).GetPairs()) visit(pair.Value);
  }

  // A stop of -1 means the end, and another negative one counts from the end only when the start does, too.
  void VisitSlice(TYAMLValue& sequence, const TPathOperator& slice, size_t position) {
    const qsizetype count = sequence.GetCount();
    qsizetype start = slice.Start, stop = slice.Stop;
    if (start < 0) {
      start = std::max<qsizetype>(0, count + start);
      stop = stop == -1 ? count : count + stop;
    } else if (stop == -1 || start >= stop) {
      stop = count;
    }
    const int step = std::max(1, slice.Step);
    for (qsizetype i = start; i < std::min(stop, count); i += step) Visit(sequence.GetNodes(i), position + 1);
  }

  // Looks for the name that follows in every mapping below, but not inside a value that it has found.
  void VisitDescendants(const TYAMLValue& value, size_t position) {
    if (!value.IsMapping()) return ForEachChild(value, [&](const TValuePtr& item) { Visit(item, position); });
    const TPathOperator& next = FPath[position + 1];
    for (const auto& pair : static_cast<const TYAMLMapping&>(value).GetPairs()) {
      const bool isFound = next.OperatorType == TOperatorType::ChildName && next.Name == pair.Key;
      Visit(pair.Value, isFound ? position + 2 : position);
    }
  }

  const std::vector<TPathOperator>& FPath;
  const TValuePtr& FRoot;
  const bool FIsSingle;
  std::vector<TValuePtr> FMatches;
};

}  // namespace

std::vector<TValuePtr> FindMatches(const std::vector<TPathOperator>& path, const TValuePtr& start,
                                   bool isSingle) {
  TPathWalk walk(path, start, isSingle);
  walk.Visit(start, 0);
  return walk.TakeMatches();
}

TYAMLPathProcessor::TYAMLPathProcessor(const QString& expression) : FOperators(ParsePath(expression)) {}
TYAMLPathProcessor::~TYAMLPathProcessor() = default;

std::shared_ptr<TYAMLSequence> TYAMLPathProcessor::Query(const TValuePtr& root) const {
  const auto matches = std::make_shared<TYAMLSequence>(root);
  for (const TValuePtr& match : FindMatches(FOperators, root, false)) matches->AddValue(match);
  return matches;
}

bool TYAMLPathProcessor::QuerySingle(const TValuePtr& root, TValuePtr& match) const {
  const std::vector<TValuePtr> matches = FindMatches(FOperators, root, true);
  match = matches.empty() ? std::make_shared<TYAMLValue>() : matches.front();
  return !matches.empty();
}

std::shared_ptr<TYAMLSequence> TYAMLPathProcessor::Query(const TValuePtr& root, const QString& expression) {
  return expression.isEmpty() ? std::make_shared<TYAMLSequence>()
                              : TYAMLPathProcessor(expression).Query(root);
}

bool TYAMLPathProcessor::QuerySingle(const TValuePtr& root, const QString& expression, TValuePtr& match) {
  match = std::make_shared<TYAMLValue>();
  return !expression.isEmpty() && TYAMLPathProcessor(expression).QuerySingle(root, match);
}

}  // namespace Tarvo::Yaml
