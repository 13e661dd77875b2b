#pragma once

#include "PlugIns/DotNetFramework/DotNetAction.h"

namespace Tarvo {

// Runs a tool with parameters as the user types them, in a folder that the user names.
class TDotNetOptionsAction : public TKQDotNetAction {
 public:
  static void Describe(TClass<TDotNetOptionsAction, TKQDotNetAction>& c);

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  virtual QString GetFolderName() const { return u"Working folder"_s; }  // as errors call it
  bool GetCommandLine(TCommandLine& line) override;
  QString GetStartingDir(const QString& executable) override;

 private:
  QString FOptions, FStartDir;
};

class TALGenericAL : public TDotNetOptionsAction {
 public:
  static void Describe(TClass<TALGenericAL, TDotNetOptionsAction>& c);
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttBoth; }
  QString GetDotNetTool() const override { return u"al.exe"_s; }
};

// This tool may report wrong parameters on its standard output only, and return 0 all the same.
class TASPIISRegGeneric : public TDotNetOptionsAction {
 public:
  static void Describe(TClass<TASPIISRegGeneric, TDotNetOptionsAction>& c);
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttFramework; }
  QString GetDotNetTool() const override { return u"Aspnet_regiis.exe"_s; }

  void OnStdOutData(TKQProcess& process, const QString& text) override;
  void OnStdErrData(TKQProcess& process, const QString& text) override;

 protected:
  bool GetCommandLine(TCommandLine& line) override;
  bool InterpretResult(int exitCode) override { return exitCode == 0 && FIsAccepted; }

 private:
  bool FIsAccepted = true;
};

void RegisterAL();
void RegisterASPIISReg(bool withPages);

}  // namespace Tarvo
