#pragma once

#include "Platform/RunningProgram.h"
#include "Scripting/Automation/Context.h"
#include "Scripting/Automation/TextStream.h"

namespace Tarvo {

// Starts the program of a command in the current folder of the script, with its variables. Raises when there
// is no such program.
std::unique_ptr<Platform::TRunningProgram> StartProgram(const QString& command, TScriptContext& context,
                                                        bool hasPipes);

// Waits for a program as long as its script may run. When that is told to end, the program ends too.
Platform::TRunningProgram::TWaitResult WaitForProgram(
    Platform::TRunningProgram& program, const TScriptContext& context,
    Platform::TRunningProgram::TTime end = Platform::TRunningProgram::TTime::max(),
    const Platform::TRunningProgram::TReceiver& receive = {});

// What WScript.Shell.Exec gives: a program beside the script, which writes to it and reads what it writes.
class TShellProgram : public TAutomationObject {
 public:
  TShellProgram(const QString& command, const std::shared_ptr<TScriptContext>& context);
  static void Describe(TClass<TShellProgram, TAutomationObject>& c);

  int GetStatus() const;    // 0 while it runs, then 1
  int GetExitCode() const;  // 0 while it runs
  int GetProcessID() const;
  std::shared_ptr<TTextStream> GetStdIn() const { return FStdIn; }
  std::shared_ptr<TTextStream> GetStdOut() const { return FStdOut; }
  std::shared_ptr<TTextStream> GetStdErr() const { return FStdErr; }
  void Terminate() const;

 private:
  class TConversation;
  class TSource;
  class TTarget;

  const std::shared_ptr<TConversation> FConversation;
  const std::shared_ptr<TTextStream> FStdIn, FStdOut, FStdErr;
};

}  // namespace Tarvo
