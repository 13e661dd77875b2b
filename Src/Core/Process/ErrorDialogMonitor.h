#pragma once

#include <chrono>
#include <memory>

#include <QString>

#include "Platform/ProcessTree.h"
#include "Utils/Guarded.h"

namespace Tarvo {

namespace Platform {
class IDialogWindows;
struct TDialogWindow;
}  // namespace Platform

enum class TKQDialogState { dsNoDialog, dsDialogClosed, dsDialogKilled };

// Watches a program that nobody sits in front of. Once it, with all that it has started, has been idle with a
// dialog on the screen at two looks in a row, the texts of the dialog are read and it is closed. When it does
// not go away, the program is ended.
class TKQDialogMonitor {
 public:
  static constexpr int Killed = 995;  // in place of the exit code

  struct TTimes {
    std::chrono::milliseconds BetweenLooks{5000}, ToClose{1000};
  };
  TKQDialogMonitor(int processID, const TTimes& times);

  bool IsMonitoring() const { return !FState.Lock()->IsTerminated; }  // until the program ends
  TKQDialogState GetDialogState() const { return FState.Lock()->DialogState; }
  QString GetDialogText() const { return FState.Lock()->DialogText; }  // lines

 private:
  friend std::shared_ptr<TKQDialogMonitor> CreateDialogMonitor(int processID, const TTimes& times);

  struct TState {
    bool IsTerminated = false;
    TKQDialogState DialogState = TKQDialogState::dsNoDialog;
    QString DialogText;
  };

  void Run();
  bool IsProcessIdle();
  void CheckForDialog(Platform::IDialogWindows& windows);
  void CloseDialog(Platform::IDialogWindows& windows, const Platform::TDialogWindow& dialog);

  const int FProcessID;
  const TTimes FTimes;
  const Platform::TProgramEnd FProgramEnd;
  TGuarded<TState> FState;

  quint64 FLastRuntime = 0, FLastCounters = 0;
  bool FWasShowingDialog = false;
};

// It works as long as the program runs, on a thread of its own.
std::shared_ptr<TKQDialogMonitor> CreateDialogMonitor(int processID,
                                                      const TKQDialogMonitor::TTimes& times = {});

}  // namespace Tarvo
