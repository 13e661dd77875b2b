#include "Process/ErrorDialogMonitor.h"

#include <thread>

#include "Platform/Bridge.h"
#include "Platform/Dialogs.h"
#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

// None where the library is not installed: then there are no dialogs to be found.
Platform::IDialogWindows* FindDialogWindows() {
  static Platform::IDialogWindows* const windows = [] {
    QString error;
    const auto found = reinterpret_cast<TTarvoDialogWindows*>(
        Platform::FindInBridge(u"Dialogs"_s, "TarvoDialogWindows", error));
    return found ? &found() : nullptr;
  }();
  return windows;
}

bool HasChanged(quint64& last, quint64 now) { return std::exchange(last, now) != now; }

}  // namespace

TKQDialogMonitor::TKQDialogMonitor(int processID, const TTimes& times)
    : FProcessID(processID), FTimes(times), FProgramEnd(processID) {
  FState.Lock()->IsTerminated = FProgramEnd.HasEnded(std::chrono::milliseconds(0));
}

std::shared_ptr<TKQDialogMonitor> CreateDialogMonitor(int processID, const TKQDialogMonitor::TTimes& times) {
  const auto monitor = std::make_shared<TKQDialogMonitor>(processID, times);
  std::thread([monitor] { monitor->Run(); }).detach();  // the program may run longer than its action
  return monitor;
}

void TKQDialogMonitor::Run() {
  for (std::chrono::milliseconds wait{0}; !FProgramEnd.HasEnded(wait); wait = FTimes.BetweenLooks) {
    Platform::IDialogWindows* windows = IsProcessIdle() ? FindDialogWindows() : nullptr;
    if (windows) CheckForDialog(*windows);
  }
  FState.Lock()->IsTerminated = true;
}

bool TKQDialogMonitor::IsProcessIdle() {
  const std::set<pid_t> processes = Platform::GetProcessTree(FProcessID);
  return !HasChanged(FLastRuntime, Platform::GetProcessorTime(processes)) &&
         !HasChanged(FLastCounters, Platform::GetTransferCount(processes)) &&
         !Platform::IsTransferring(processes);
}

// The flag remains set when a dialog has been closed, so the next one is closed at once.
void TKQDialogMonitor::CheckForDialog(Platform::IDialogWindows& windows) {
  const auto dialog = windows.FindDialog(Platform::GetProcessTree(FProcessID));
  if (std::exchange(FWasShowingDialog, dialog.has_value()) && dialog) CloseDialog(windows, *dialog);
}

void TKQDialogMonitor::CloseDialog(Platform::IDialogWindows& windows, const Platform::TDialogWindow& dialog) {
  QString text;
  for (const QString& line : windows.GetTexts(dialog)) text += line + u"\r\n"_s;
  {
    const auto state = FState.Lock();
    state->DialogText = text;
    state->DialogState = TKQDialogState::dsDialogClosed;
  }
  const auto isLeft = [&] { return !FProgramEnd.HasEnded(FTimes.ToClose) && windows.IsDialog(dialog); };
  windows.RequestClose(dialog);
  if (!isLeft()) return;
  FState.Lock()->DialogState = TKQDialogState::dsDialogKilled;
  Platform::AskToEnd(dialog.Program);
  if (isLeft()) Platform::KillTree(FProcessID);
}

}  // namespace Tarvo
