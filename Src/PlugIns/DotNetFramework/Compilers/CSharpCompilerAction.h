#pragma once

#include "PlugIns/DotNetFramework/Compilers/ManagedCompilerAction.h"

namespace Tarvo {

enum class TCSharpFileAlign { faDefault, fa512, fa1024, fa2048, fa4096, fa8192 };

struct TCSharpOptions {
  TCSharpFileAlign FileAlign = TCSharpFileAlign::faDefault;
  TDotNetWarningLevels WarningLevel = TDotNetWarningLevels::WarnLevel4;
  bool NoSTDLib = false, NoConfig = false, Checked = false, FullPaths = false, Incremental = false;
  bool CompileUnsafe = false;
  QString DocFile;
};

// Runs the C# compiler.
class TKQCustomCSharpCompilerAction : public TKQManagedCompilerAction, public TCSharpOptions {
 public:
  QString GetDotNetTool() const override { return u"csc.exe"_s; }
  void ResetOptions() override;

 protected:
  QString GetSources() const override { return Files + RecurseFiles; }
  bool GetCommandLine(TCommandLine& line) override;
  void GenerateResponseFile(TStringList& lines) const override;
};

// Compiles C# sources.
class TKQCSharpCompilerAction : public TKQCustomCSharpCompilerAction {
 public:
  static void Describe(TClass<TKQCSharpCompilerAction, TKQCustomCSharpCompilerAction>& c);
};

void RegisterCSharpCompiler();

}  // namespace Tarvo
