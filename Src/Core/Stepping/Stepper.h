// The command centre of a project run: hosts send commands, and the runner of the innermost action list
// obeys.
#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <vector>

#include "Stepping/RunState.h"
#include "Utils/Guarded.h"

namespace Tarvo {

class IKQApplicationInstance;
class TTargetRunner;

// How a host shows the projects that a run includes. Called on the main thread.
struct TIncludedProjectHooks {
  using TInstance = std::shared_ptr<IKQApplicationInstance>;

  // None: the run opens the project itself.
  std::function<TInstance(const QString& projectFile, const TInstance& parent, bool useLogFile,
                          bool hookNamespace)>
      OnOpenProject;
  std::function<bool(const QString& projectFile, const QString& parentProjectFile)> OnReleaseProject;
  std::function<void(const TInstance& instance)> OnProjectReady;
};

// Commands come from any thread. All else is for the threads of the run.
class TStepper {
 public:
  TStepper() = default;
  // For a thread beside the run: it stops with the run, and hosts hear nothing of it.
  explicit TStepper(const std::stop_token& runToken);

  // A command that the state does not permit is ignored. A stop ends the run at once, and so does ending its
  // current action.
  void SendCommand(TSteppingCommand command);
  TSummaryState GetState() const { return FState.Lock()->Summary; }
  void SetOnStateChanged(std::function<void()> listener) { FState.Lock()->OnStateChanged = listener; }

  // A run: its token, and how it begins. Commands outside a run do nothing.
  void BeginRun(TSteppingMode mode);
  void SetIdleState(const TSummaryState& idle);
  std::stop_token GetCancellationToken() const { return FState.Lock()->Stop.get_token(); }

  // None, or how the last command said to go on: at the next action, or inside of what it calls.
  TSteppingMode GetStepMode() const { return FState.Lock()->StepMode; }

  // The runners of action lists that call each other.
  void PushTarget(const std::shared_ptr<TTargetRunner>& target);
  void PopTarget();
  std::shared_ptr<TTargetRunner> PeekTarget() const;
  int TargetCount() const { return int(FState.Lock()->Targets.size()); }

  bool TakePauseRequest();
  bool WaitForCommand();  // to go on. False: the run is stopped
  void TargetUpdated();   // the state of the innermost runner has changed

  void SetHooks(TIncludedProjectHooks hooks) { FHooks.Set(std::move(hooks)); }
  std::shared_ptr<IKQApplicationInstance> OpenProject(const QString& projectFile,
                                                      const std::shared_ptr<IKQApplicationInstance>& parent,
                                                      bool useLogFile, bool hookNamespace);
  bool ReleaseProject(const IKQApplicationInstance& instance, const IKQApplicationInstance& parent);
  void ProjectReady(const std::shared_ptr<IKQApplicationInstance>& instance);
  // Runs the method on the main thread and waits for it, at most until the run is stopped.
  void InternalSync(const std::function<void()>& method);

 private:
  struct TState {
    std::stop_source Stop;
    std::vector<std::shared_ptr<TTargetRunner>> Targets;
    TSteppingMode StepMode = TSteppingMode::None;
    bool HasCommand = false;  // that the innermost runner waits for
    bool HasPauseRequest = false;
    TSummaryState Summary;
    std::function<void()> OnStateChanged;
  };

  void UpdateSummary(const TSummaryState* idle);

  TGuarded<TState> FState;
  std::condition_variable_any FCommandGiven;
  TGuarded<TIncludedProjectHooks> FHooks;
  std::optional<std::stop_callback<std::function<void()>>> FStopWithRun;
};

}  // namespace Tarvo
