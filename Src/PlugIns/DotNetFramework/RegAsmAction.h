#pragma once

#include "PlugIns/DotNetFramework/DotNetAction.h"

namespace Tarvo {

enum class TRegAsmMode { asmRegister, asmUnregister, asmGenerateRegFile, asmGenAndRegTLB };

// Makes an assembly known to COM, or takes that back.
class TKQRegasmAction : public TKQDotNetAction {
 public:
  static void Describe(TClass<TKQRegasmAction, TKQDotNetAction>& c);
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttFramework; }
  QString GetDotNetTool() const override { return u"Regasm.exe"_s; }
  QString GetFormattedDescription() const override { return DescribeWith(FAssemblyPath); }

  TRegAsmMode GetRegAsmMode() const { return FRegAsmMode; }
  void SetRegAsmMode(TRegAsmMode mode) { FRegAsmMode = mode; }
  bool GetUnregisterTlb() const { return FUnregisterTlb; }  // with the assembly
  void SetUnregisterTlb(bool unregister) { FUnregisterTlb = unregister; }

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool GetCommandLine(TCommandLine& line) override;

 private:
  TRegAsmMode FRegAsmMode = TRegAsmMode::asmRegister;
  QString FAssemblyPath, FExportToTLB, FGenRegFile, FAsmPath;
  bool FCodebase = false, FRegistered = false, FNoLogo = false, FSilent = false, FVerbose = false;
  bool FUnregisterTlb = false;
};

void RegisterRegAsm(bool withPages);

}  // namespace Tarvo
