#include "Scripting/Debugging.h"

#include <algorithm>
#include <limits>

#include "Scripting/ActiveScripting.h"

namespace Tarvo {

using Platform::TBreakReason;
using Platform::TBreakResumeAction;

class TScriptDebugger::THaltedScript : public Platform::IHaltedScript {
 public:
  THaltedScript(TScriptDebugger& owner, TBreakReason reason, const TScriptPosition& position)
      : FOwner(owner), FReason(reason), FPosition(position) {}

  TBreakReason GetReason() const override { return FReason; }
  QString GetText() const override {
    const auto text = std::ranges::find(FOwner.FTexts, FPosition.Text, &TScriptText::Name);
    return text == FOwner.FTexts.end() ? QString() : text->Text;
  }
  QString GetTextName() const override { return FPosition.Text; }
  int GetLine() const override { return FPosition.Line; }
  QString EvaluateAsText(const QString& expression) override {
    return FOwner.FScript.Evaluate(expression).ToText();
  }
  std::stop_token GetStop() const override { return FOwner.FStop; }

 private:
  TScriptDebugger& FOwner;
  const TBreakReason FReason;
  const TScriptPosition& FPosition;
};

void TScriptDebugger::OnLine(const TScriptPosition& position, int depth, bool isHalt) {
  if (isHalt && FHasHalted) return;
  const bool isBreakPoint = isHalt || (!FTexts.empty() && position.Text == FTexts.front().Name &&
                                       std::ranges::find(FBreakPoints, position.Line) != FBreakPoints.end());
  FHasHalted = isBreakPoint || depth <= FDeepestStep;
  if (!FHasHalted) return;
  THaltedScript halted(*this, isBreakPoint ? TBreakReason::BreakPoint : TBreakReason::Step, position);
  switch (FDebugger->onHandleBreakPoint(halted)) {
    case TBreakResumeAction::Abort:
      throw EScriptInterrupted();
    case TBreakResumeAction::Continue:
      FDeepestStep = 0;
      break;
    case TBreakResumeAction::StepInto:
      FDeepestStep = std::numeric_limits<int>::max();
      break;
    case TBreakResumeAction::StepOver:
      FDeepestStep = depth;
      break;
    case TBreakResumeAction::StepOut:
      FDeepestStep = depth - 1;
      break;
  }
}

}  // namespace Tarvo
