#pragma once

#include "PlugIns/DotNetFramework/Compilers/ManagedCompilerAction.h"

namespace Tarvo {

enum class TVBDotNetOptionCompare { OptCompareBinary, OptCompareText };

struct TVBDotNetOptions {
  TVBDotNetOptionCompare OptionCompare = TVBDotNetOptionCompare::OptCompareBinary;
  bool Verbose = false, Quiet = false, TargetCF = false, RemoveIntChecks = false, DelaySign = false;
  bool OptionExplicit = false, OptionStrict = false;
  QString Imports, KeyContainer, KeyFile;
};

// Runs the compiler of Visual Basic.
class TKQCustomVBDotNetCompilerAction : public TKQManagedCompilerAction, public TVBDotNetOptions {
 public:
  QString GetDotNetTool() const override { return u"vbc.exe"_s; }
  void ResetOptions() override;

 protected:
  void GenerateResponseFile(TStringList& lines) const override;
  QString GetProblemMarker() const override { return u") : "_s; }
};

// Compiles sources in Visual Basic.
class TKQVBDotNetCompilerAction : public TKQCustomVBDotNetCompilerAction {
 public:
  static void Describe(TClass<TKQVBDotNetCompilerAction, TKQCustomVBDotNetCompilerAction>& c);
};

void RegisterVBDotNetCompiler();

}  // namespace Tarvo
