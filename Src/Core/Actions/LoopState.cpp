#include "Actions/LoopState.h"

#include <algorithm>

#include "Actions/ActionScript.h"

namespace Tarvo {

namespace {

// The parameter is the second one; the first is always the action.
struct TLoopEvent {
  QStringView Name, Parameter;
  bool IsOfIteration;
};
constexpr TLoopEvent FirstRun = {u"OnFirstRun", {}, false},
                     AfterInitialisation = {u"OnAfterInitialisation", u"IterationCount", false},
                     AfterEachIteration = {u"OnAfterEachIteration", u"Iteration", true},
                     BeforeEachIteration = {u"OnBeforeEachIteration", u"Iteration", true};

void Call(TKQAction& loop, const TLoopEvent& event, int number = 0) {
  const auto script = loop.GetScriptToRun(event.Name);
  if (!script) return;
  TScriptCall call(loop, script);
  if (!event.Parameter.isEmpty()) call.SetValue(event.Parameter, qint32(number));
  if (loop.ExecuteScript(call)) return;

  const QString rule(54, u'-');
  loop.LogError(rule);
  loop.LogError(Format(u"Error in %s : %s", event.Name, script->GetScriptLanguage()));
  if (event.IsOfIteration) loop.LogError(Format(u"Iterator stopped after %d iterations", number));
  loop.LogError(rule);
  throw EException(u"Script error : "_s);
}

}  // namespace

void TLoopState::Reset() { *this = {.CurrentIteration = CurrentIteration, .IterationCount = IterationCount}; }

void ChooseNextInLoop(TKQAction& loop, TLoopState& state, bool noMoreIterations,
                      TKQNextActionSourceState source, TKQNextAction& next) {
  using enum TLoopState::TPhase;
  next = TKQNextAction::naDelegateToParent;
  if (!state.Initialised) return;
  const bool isAfterChildren = source == TKQNextActionSourceState::nsAfterChildren;
  if (isAfterChildren) state.ExitCalled = false;
  const bool hasEntered = state.Phase == Running || (state.Phase == Ready && state.PendingError.isEmpty());
  if (noMoreIterations || !hasEntered) {
    state.Finished = true;
    if (isAfterChildren) loop.SetActionStatus(TKQActionStatus::bsCompleted);
    return;
  }

  next = TKQNextAction::naSelf;
  if (isAfterChildren) return;
  try {
    if (state.Phase == Ready) CallOnBeforeEachIterationScript(loop, state.CurrentIteration);
    state.Phase = Running;
  } catch (const std::exception&) {
    state.PendingError = CurrentExceptionMessage();
    return;
  }
  // An iteration with nothing to run counts too.
  if (loop.GetFirstExecutableChildAction()) next = TKQNextAction::naFirstChild;
}

QString GetIteratorStatusText(const QString& inherited, const TLoopState& state, bool noMoreIterations) {
  constexpr qsizetype maxLength = 17;
  if (!inherited.startsWith(u"Completed")) return inherited;
  const QString current = QString::number(state.CurrentIteration),
                count = QString::number(state.IterationCount);
  if (noMoreIterations || state.Finished || !state.Initialised)
    return u"Completed x "_s + (state.CurrentIteration < state.IterationCount ? current : count);
  const QString text = u"Iteration "_s + current + (state.CountKnown ? u" of "_s + count : QString());
  return text.size() <= maxLength ? text : current + (state.CountKnown ? u'/' + count : QString());
}

void CallOnFirstRunScriptEvent(TKQAction& loop) { Call(loop, FirstRun); }
void CallOnAfterInitialisationEvent(TKQAction& loop, int iterationCount) {
  Call(loop, AfterInitialisation, iterationCount);
}
void CallOnBeforeEachIterationScript(TKQAction& loop, int iteration) {
  Call(loop, BeforeEachIteration, iteration);
}
void CallOnAfterEachIterationScript(TKQAction& loop, int iteration) {
  Call(loop, AfterEachIteration, iteration);
}

}  // namespace Tarvo
