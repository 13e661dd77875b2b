#pragma once

#include "PlugIns/DotNetFramework/DotNetAction.h"

namespace Tarvo {

// Makes an assembly of sources in the intermediate language.
class TKQMSILAssemblerAction : public TKQDotNetAction {
 public:
  static void Describe(TClass<TKQMSILAssemblerAction, TKQDotNetAction>& c);
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttFramework; }
  QString GetDotNetTool() const override { return u"ilasm.exe"_s; }
  QString GetFormattedDescription() const override { return DescribeWith(FSourceFile); }
  void GetHiddenProperties(TStringList& properties) const override;

  const QString& GetSourceFile() const { return FSourceFile; }  // one on each line
  void SetSourceFile(const QString& files) { FSourceFile = files; }

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool GetCommandLine(TCommandLine& line) override;
  void BeforeExecute(TCommandLine& line) override;

 private:
  QString FSourceFile;
  bool FOverrideFileAlignment = false, FOverrideImageBase = false, FOverrideImageFlags = false;
  bool FOverrideImageSubsystem = false;
  int FFileAlignment = 0, FImageBase = 0, FImageFlags = 0, FImageSubsystem = 0;
  bool FUseKey = false;
  QString FKey, FResourceFile, FOutputFile;
  bool FBuildDLL = false, FDebug = false, FQuiet = false;
};

void RegisterMSILAssembler();

}  // namespace Tarvo
