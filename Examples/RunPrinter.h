// How a console program shows a run.
#pragma once

#include <atomic>
#include <functional>

#include "Messaging/Interfaces.h"
#include "Utils/NameMap.h"

// Standard output. Its reader may have stopped, by Ctrl+S or in a paused pager: then a line waits, until the
// run is to end. From then on, what nobody takes is dropped.
class TRunOutput {
 public:
  TRunOutput();
  void WriteLine(const QString& line);
  void StopWaiting() { FStopsWaiting = true; }  // from any thread

 private:
  qsizetype Write(const QByteArray& bytes);

  int FFile;
  std::atomic<bool> FStopsWaiting = false;
  bool FIsAbandoned = false;
};

// Writes a run as people follow it: actions as they start, and below each what it says.
class TRunPrinter : public Tarvo::IMessageTarget {
 public:
  using TWriteLine = std::function<void(const QString& line)>;
  explicit TRunPrinter(TWriteLine writeLine) : FWriteLine(std::move(writeLine)) {}

  void HandleMessage(const Tarvo::TCoreMessage& message) override;

 private:
  struct TAction {
    int Depth = 0;
    QString Title;
    bool IsAsync = false;
    bool IsSilent = true, HasError = false;
  };

  void WriteMessage(const QString& actionID, const QString& text);
  void Write(int depth, const QString& text);

  const TWriteLine FWriteLine;
  std::unordered_map<QString, TAction> FActions;  // and lists: by the run of each
  QString FLastAction;                            // that has written something
};
