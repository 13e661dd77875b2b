#pragma once

#include <functional>

#include "BuiltIn/Programs/MultiExecAction.h"
#include "Process/CommandLineBuilder.h"

namespace Tarvo {

// Runs one external program. A type of action is then a class table and a short function that builds the
// command line:
//
//   void TZipAction::Describe(TClass<TZipAction, TKQExecuteAbstractAction>& c) {
//     c.StoredAs("action.zip").Title("Zip Folder");
//     c.Property("Archive", &TZipAction::FArchive);
//     c.Property("Password", &TZipAction::FPassword).Encrypted().Secret();
//   }
//
//   bool TZipAction::GetCommandLine(TCommandLine& line) {
//     line.AddArgument(u"-r"_s, ExpandOrFail(u"Archive"_s, FArchive, true));
//     line.AddPasswordArgument(u"-P"_s, FPassword);
//     return true;
//   }
//
// besides GetExecutable, which answers u"zip"_s. What the program writes is in the log as it comes, and the
// action succeeds when the exit code is 0. All of that can be overridden.
class TKQExecuteAbstractAction : public TKQMultiExecAction, public IStdIOCallback {
 public:
  static void Describe(TClass<TKQExecuteAbstractAction, TKQMultiExecAction>& c);
  TKQExecuteAbstractAction() { SetCanTerminate(true); }

  const QString& LastCommandLine() const { return FLastCommandLine; }
  virtual bool GetLogProcessParameters() const { return FLogProcessParameters; }
  virtual void SetLogProcessParameters(bool log) { FLogProcessParameters = log; }
  TStringList& GetEnvironmentVariables() { return FEnvironmentVariables; }

 protected:
  // What to run, in the order in which the action asks. False, or an EFailAction with the reason: it fails.
  virtual bool BeforeGetCommandLine() { return true; }
  virtual bool GetCommandLine(TCommandLine& /*line*/) { return true; }
  virtual bool AfterGetCommandLine() { return true; }
  virtual QString GetExecutable() = 0;  // a path or a name that is searched for; variables are expanded
  virtual QString GetStartingDir(const QString& executable);  // the folder of the program
  virtual void BeforeExecute(TCommandLine& /*line*/) {}
  virtual QString GetParametersStrToLog(const TCommandLine& line) { return line.GetAsLogString(); }

  // Its output, while it runs or, without FLiveOutput, at its end.
  void OnStdOutData(TKQProcess& process, const QString& text) override;  // Information
  void OnStdErrData(TKQProcess& process, const QString& text) override;  // Error
  virtual void OnProcessOutput(const TStringList& /*lines*/) {}

  // What its end means. The user's script OnInterpretResult has the last word.
  virtual bool InterpretResult(int exitCode) { return exitCode == 0; }
  virtual void OnSuccess(int /*exitCode*/) {}
  // Also with -998, when an error has kept the program from being started, and -999, when one came later.
  virtual void OnFailure(int exitCode);
  virtual void OnExeNotFound(const QString& executable);

  bool OnInterpretResultScript(bool result);
  // All of that together. There can be a message for the log.
  bool InterpretProcessResult(const TKQProcess& process, QString& message);

  virtual bool LogWithGroups() const { return true; }
  void SetOutputEncoding(const QString& encoding) { FOutputEncoding = encoding; }  // as TKQProcess has it

  bool Execute() override;

  // How the program runs; constructors set this.
  bool FWaitForCompletion = true;
  bool FCaptureOutput = true, FCaptureStdErr = false, FLiveOutput = true;

  QString FInputFile;       // its standard input; variables are expanded
  int FChildProcessId = 0;  // of a program that is not waited for

 private:
  void Guard(int exitCode, const std::function<void()>& work);
  bool BuildCommandLine(TCommandLine& line);
  std::shared_ptr<TKQProcess> PrepareProcess(TCommandLine& line);
  bool FindProgram(const QString& folder);
  void LogParameters(const TKQProcess& process, const TCommandLine& line);
  bool RunProgram(TKQProcess& process);

  QString FExtraCmdLineParamsAtStart, FExtraCmdLineParamsAtEnd;
  TStringList FEnvironmentVariables;
  bool FLogProcessParameters = true;
  QString FOutputEncoding, FExecutable, FLastCommandLine;
};

}  // namespace Tarvo
