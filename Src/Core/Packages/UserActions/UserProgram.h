#pragma once

#include "Packages/UserActions/Backend.h"
#include "Process/Process.h"

namespace Tarvo {

// The program that an action of a package's type runs. Its implementation says which one it is and how it
// runs, gets its output and judges its exit code.
class TUserProgram : private IStdIOCallback {
 public:
  TUserProgram(ICustomExecuteAction& backend, TCustomActionExecuteContext& context)
      : FBackend(backend), FContext(context) {}

  // False when the implementation does not want to run it.
  bool Prepare(TKQProcess& process);
  void Run(TKQProcess& process);
  bool Judge(int exitCode);  // the result of the action

 private:
  void OnStdOutData(TKQProcess&, const QString& text) override { FBackend.OnStdOut(FContext, text); }
  void OnStdErrData(TKQProcess&, const QString& text) override { FBackend.OnStdErr(FContext, text); }

  ICustomExecuteAction& FBackend;
  TCustomActionExecuteContext& FContext;
  TProgramFlags FFlags;
};

// The name that a process has for the code page of a Windows program; empty for the usual one.
QString GetEncodingOfCodePage(quint32 codePage);

}  // namespace Tarvo
