#pragma once

#include "PlugIns/DotNetFramework/DotNetAction.h"

namespace Tarvo {

enum class TSvcCreateMode { raFindCreate, raFindExpect, raCreate, raUninstall };

// Installs the serviced components of an assembly into a COM+ application, or uninstalls them.
class TRegsvcsAction : public TKQDotNetAction {
 public:
  static void Describe(TClass<TRegsvcsAction, TKQDotNetAction>& c);
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttFramework; }
  QString GetDotNetTool() const override { return u"regsvcs.exe"_s; }
  QString GetFormattedDescription() const override { return DescribeWith(FAssemblyFile); }

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool GetCommandLine(TCommandLine& line) override;
  void BeforeExecute(TCommandLine& line) override;
  QString GetStartingDir(const QString& executable) override;

 private:
  QString GetAssembly() const;

  QString FAssemblyFile, FAppRootDir, FAppName, FPartitionName, FTlbFileName;
  TSvcCreateMode FCreateMode = TSvcCreateMode::raFindCreate;
  bool FComponentsOnly = false, FUseExistingTypeLibrary = false, FNoReconfigure = false, FQuietMode = false;
};

void RegisterRegSvcs(bool withPages);

}  // namespace Tarvo
