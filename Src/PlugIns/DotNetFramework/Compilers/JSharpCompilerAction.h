#pragma once

#include "PlugIns/DotNetFramework/Compilers/ManagedCompilerAction.h"

namespace Tarvo {

struct TJSharpOptions {
  TDotNetWarningLevels WarningLevel = TDotNetWarningLevels::WarnLevel4;
  bool SecureScoping = false, DisableLangExt = false;
  TStringList JCPA;  // lines package=namespace
};

// Runs the J# compiler.
class TKQCustomJSharpCompilerAction : public TKQManagedCompilerAction, public TJSharpOptions {
 public:
  QString GetDotNetTool() const override { return u"vjc.exe"_s; }
  void ResetOptions() override;

 protected:
  void GenerateResponseFile(TStringList& lines) const override;
};

// Compiles J# sources.
class TKQJSharpCompilerAction : public TKQCustomJSharpCompilerAction {
 public:
  static void Describe(TClass<TKQJSharpCompilerAction, TKQCustomJSharpCompilerAction>& c);
};

void RegisterJSharpCompiler();

}  // namespace Tarvo
