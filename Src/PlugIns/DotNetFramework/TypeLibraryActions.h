#pragma once

#include "PlugIns/DotNetFramework/DotNetAction.h"

namespace Tarvo {

// Describes an assembly for COM.
class TTLBExportAction : public TKQDotNetAction {
 public:
  static void Describe(TClass<TTLBExportAction, TKQDotNetAction>& c);
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttSDK; }
  QString GetDotNetTool() const override { return u"TLBExp.exe"_s; }
  QString GetFormattedDescription() const override { return DescribeWith(FAssemblyName); }

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool GetCommandLine(TCommandLine& line) override;

 private:
  QString FOutputFile, FAssemblyName, FNamesCaseFile;
  bool FNoLogo = false, FSilent = false;
};

// Makes an assembly by which .NET programs use a type library.
class TTLBImportAction : public TKQDotNetAction {
 public:
  static void Describe(TClass<TTLBImportAction, TKQDotNetAction>& c);
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttSDK; }
  QString GetDotNetTool() const override { return u"TLBImp.exe"_s; }
  QString GetFormattedDescription() const override { return DescribeWith(FTypeLibraryName); }

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool GetCommandLine(TCommandLine& line) override;

 private:
  QString FTypeLibraryName, FAssemblyOutFile, FNamespace, FAsmVersion;
  TStringList FReferences;
  QString FPublicKeyFile, FKeyFile, FKeyContainer, FResourceID;
  bool FDelaySign = false, FAllowUnsafe = false, FNoLogo = false, FSilent = false, FVerbose = false;
  bool FPrimary = false, FSysArray = false, FTransform = false, FStrictRef = false;
};

void RegisterTypeLibraryActions();

}  // namespace Tarvo
