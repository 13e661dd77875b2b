// Writes a run to the terminal as people follow it: actions as they start, and below each what it says.
#pragma once

#include <functional>

#include "Messaging/Interfaces.h"
#include "Utils/NameMap.h"

class TRunPrinter : public Tarvo::IMessageTarget {
 public:
  using TWriteLine = std::function<void(const QString& line)>;
  explicit TRunPrinter(TWriteLine writeLine) : FWriteLine(std::move(writeLine)) {}

  void HandleMessage(const Tarvo::TCoreMessage& message) override;

 private:
  struct TAction {
    int Depth = 0;
    QString Title;
    bool IsSilent = true, IsAsync = false;
  };

  void WriteMessage(const QString& actionID, const QString& text);
  void Write(int depth, const QString& text);

  const TWriteLine FWriteLine;
  std::unordered_map<QString, TAction> FActions;  // and lists: by the run of each
  QString FLastAction;                            // that has written something
};
