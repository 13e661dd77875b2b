#pragma once

#include "PlugIns/DotNetFramework/DotNetAction.h"

namespace Tarvo {

// Converts resources to another format, and makes a class by which sources use them.
class TKQResGenAction : public TKQDotNetAction {
 public:
  static void Describe(TClass<TKQResGenAction, TKQDotNetAction>& c);
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttSDK; }
  QString GetDotNetTool() const override { return u"resgen.exe"_s; }
  QString GetFormattedDescription() const override;

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool GetCommandLine(TCommandLine& line) override;
  QString GetStartingDir(const QString& executable) override;

 private:
  void AddFiles(TCommandLine& line);

  TStringList FInputFiles;
  QString FOutputFile;  // of a single input file
  QString FTypeFile;    // is stored, and nothing else
  bool FCreateClassFile = false, FIsPublicClass = false;
  QString FClassLanguage, FNamespace, FStrongClassName, FClassFileName;
  QString FTypeAssemblyFileName, FWorkingDirectory;
};

void RegisterResGen();

}  // namespace Tarvo
