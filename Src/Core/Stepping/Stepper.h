// The command centre of a host: it hands commands to the run that is going on, and tells how that stands.
#pragma once

#include <functional>
#include <memory>
#include <stop_token>

#include "Stepping/RunState.h"
#include "Utils/Guarded.h"

namespace Tarvo {

class IKQApplicationInstance;
class TProjectRun;

// How a host shows the projects that a run includes. Called on the main thread.
struct TIncludedProjectHooks {
  using TInstance = std::shared_ptr<IKQApplicationInstance>;

  // None: the run opens the project itself.
  std::function<TInstance(const QString& projectFile, const TInstance& parent, bool useLogFile,
                          bool hookNamespace)>
      OnOpenProject;
  // False: the host keeps the project open. It has to load it again before runs of its own leave a log.
  std::function<bool(const QString& projectFile, const QString& parentProjectFile)> OnReleaseProject;
  std::function<void(const TInstance& instance)> OnProjectReady;
};

// Any thread may use it.
class TStepper {
 public:
  void SendCommand(TSteppingCommand command);  // does nothing outside a run
  TSummaryState GetState() const { return FState.Lock()->Summarise(); }
  void SetOnStateChanged(std::function<void()> listener) { FState.Lock()->OnStateChanged = listener; }

  void BeginRun(const std::shared_ptr<TProjectRun>& run);
  void SetIdleState(const TSummaryState& idle);  // ends the run, and counts until the next one
  void StateChanged();                           // of the run
  std::stop_token GetCancellationToken() const;  // of the run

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
    std::weak_ptr<TProjectRun> Run;
    TSummaryState Idle;
    TSummaryState Told;
    std::function<void()> OnStateChanged;

    TSummaryState Summarise() const;
  };

  std::shared_ptr<TProjectRun> GetRun() const { return FState.Lock()->Run.lock(); }

  TGuarded<TState> FState;
  TGuarded<TIncludedProjectHooks> FHooks;
};

}  // namespace Tarvo
