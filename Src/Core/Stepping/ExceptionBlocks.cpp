#include "Stepping/ExceptionBlocks.h"

#include <algorithm>

#include "Actions/Base.h"
#include "Actions/Facets.h"
#include "Actions/FlowControlBase.h"

namespace Tarvo {

namespace {

std::shared_ptr<TKQAction> NextBlockSibling(const std::shared_ptr<TKQAction>& action, TKQActionType type) {
  const auto sibling = action ? GetNextBlockSibling(*action) : nullptr;
  return sibling && sibling->GetActionType() == type ? sibling : nullptr;
}

template <class T>
T* As(const std::shared_ptr<TKQAction>& action) {
  return dynamic_cast<T*>(action.get());
}

// What is on its way out of a block after something else has happened in its Finally.
TDeparture Merge(const TDeparture& pending, const TDeparture& next) {
  const bool isFurther = next.Kind == TDeparture::TKind::ExitLoop && pending.Kind == next.Kind
                             ? pending.Loop->IsUnder(*next.Loop)
                             : next.Kind >= pending.Kind;
  TDeparture merged = isFurther ? next : pending;
  if (merged.Kind == TDeparture::TKind::StopRun && next.Kind == TDeparture::TKind::Exception) {
    merged.Result = false;
    merged.Failure = next.Failure;
  }
  return merged;
}

}  // namespace

TKQActionExceptionBlockStack::TFrame::TFrame(const std::shared_ptr<TKQAction>& tryAction) : Try(tryAction) {
  FindParts();
  if (auto* catchAction = As<IKQCatchAction>(Catch)) {
    catchAction->SetException(false);
    catchAction->SetErrors({}, {});
  }
}

void TKQActionExceptionBlockStack::TFrame::FindParts() {
  Catch = NextBlockSibling(Try, TKQActionType::atCatchAction);
  Finally = NextBlockSibling(Catch ? Catch : Try, TKQActionType::atFinallyAction);
  End = NextBlockSibling(Finally ? Finally : Catch, TKQActionType::atEndAction);
  TellEnd();
}

void TKQActionExceptionBlockStack::TFrame::TellEnd() const {
  auto* end = As<IKQEndAction>(End);
  if (!end) return;
  const bool isException = Pending && Pending->Kind == TDeparture::TKind::Exception;
  const bool isStop = Pending && Pending->Kind == TDeparture::TKind::StopRun;
  end->SetException(isException);
  end->SetStopBuild(isStop);
  end->SetRunResult(!isException && (!isStop || Pending->Result));
  if (isException)
    end->StoreErrors(Pending->Failure.Description, Pending->Failure.Errors);
  else
    end->StoreErrors({}, {});
}

bool TKQActionExceptionBlockStack::TFrame::Retry() {
  const bool isStopping = Pending && Pending->Kind == TDeparture::TKind::StopRun;
  if (isStopping || Try->GetRetryCount() >= Try->GetMaxRetryAttempts()) return false;
  Try->SetRetryCount(Try->GetRetryCount() + 1);
  IsRetrying = true;
  Pending.reset();
  TellEnd();
  return true;
}

std::shared_ptr<TKQAction> TKQActionExceptionBlockStack::TFrame::Handle(const TDeparture& departure) {
  if (departure.Kind == TDeparture::TKind::Exception) {
    for (const auto& part : {Try, Catch, Finally})
      if (part) part->ResetChildrenAtRuntime(false);
    if (Retry()) return Try;
    if (CurrentBlock == TKQExceptionBlockType::ebTry && Catch) {
      if (auto* catchAction = As<IKQCatchAction>(Catch)) {
        catchAction->SetErrors(departure.Failure.Description, departure.Failure.Errors);
        catchAction->SetException(true);
      }
      return Catch;
    }
  }
  Pending = Pending ? Merge(*Pending, departure) : departure;
  TellEnd();
  return CurrentBlock != TKQExceptionBlockType::ebFinally && Finally ? Finally : End;
}

void TKQActionExceptionBlockStack::StartAction(const std::shared_ptr<TKQAction>& action) {
  const TKQActionType type = action->GetActionType();
  if (type == TKQActionType::atTryAction) {
    const auto open = std::ranges::find(FFrames, action, &TFrame::Try);
    if (open != FFrames.end() && open->IsRetrying) {
      open->IsRetrying = false;
      open->CurrentBlock = TKQExceptionBlockType::ebTry;
      return;
    }
    FFrames.erase(open, FFrames.end());  // of a block that was left without its End
    action->SetRetryCount(0);
    FFrames.emplace_back(action);
  } else if (type == TKQActionType::atCatchAction && !IsEmpty() && FFrames.back().Catch == action) {
    FFrames.back().CurrentBlock = TKQExceptionBlockType::ebCatch;
  } else if (type == TKQActionType::atFinallyAction && !IsEmpty() && FFrames.back().Finally == action) {
    FFrames.back().CurrentBlock = TKQExceptionBlockType::ebFinally;
  }
}

TDestination TKQActionExceptionBlockStack::FinishEnd(const TKQAction& end) {
  if (IsEmpty() || FFrames.back().End.get() != &end) return {};
  const std::optional<TDeparture> pending = FFrames.back().Pending;
  FFrames.pop_back();
  return pending ? Leave(*pending) : TDestination();
}

void TKQActionExceptionBlockStack::ListEdited(
    const std::function<bool(const std::shared_ptr<TKQAction>& tryAction)>& isLeftOut) {
  std::erase_if(FFrames, [&](const TFrame& frame) { return isLeftOut(frame.Try); });
  for (TFrame& frame : FFrames) {
    const bool leavesLoop = frame.Pending && frame.Pending->Loop;
    if (leavesLoop && !frame.Try->IsUnder(*frame.Pending->Loop)) frame.Pending.reset();  // it has been moved
    frame.FindParts();
  }
}

TDestination TKQActionExceptionBlockStack::Leave(TDeparture departure) {
  const bool leavesLoop = departure.Kind == TDeparture::TKind::ExitLoop;
  for (; !IsEmpty(); FFrames.pop_back()) {
    if (leavesLoop && !FFrames.back().Try->IsUnder(*departure.Loop)) break;
    if (const auto next = FFrames.back().Handle(departure)) {
      FHasCaughtException |= next->GetActionType() == TKQActionType::atCatchAction;
      return {next, {}, departure.IsFailure()};
    }
  }
  const bool isFailure = departure.IsFailure();
  if (leavesLoop) departure.Loop->ResetChildrenAtRuntime(true);
  return {nullptr, std::move(departure), isFailure};
}

}  // namespace Tarvo
