#include "PlugIns/DotNetFramework/RegAsmAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

using enum TRegAsmMode;

void TKQRegasmAction::Describe(TClass<TKQRegasmAction, TKQDotNetAction>& c) {
  using T = TKQRegasmAction;
  c.StoredAs("action.dotnet.regasm").Title("Register Assembly in COM [REGASM]");
  c.HelpPage("Plugins\\DotNetRegASM.html", 2710);
  c.Property("RegAsmMode", &T::FRegAsmMode).Default(asmRegister);
  c.Property("AssemblyPath", &T::FAssemblyPath);
  c.Property("ExportToTLB", &T::FExportToTLB);
  c.Property("GenRegFile", &T::FGenRegFile);
  c.Property("Codebase", &T::FCodebase).Default(false);
  c.Property("Registered", &T::FRegistered).Default(false);
  c.Property("AsmPath", &T::FAsmPath);
  c.Property("NoLogo", &T::FNoLogo).Default(false);
  c.Property("Silent", &T::FSilent).Default(false);
  c.Property("Verbose", &T::FVerbose).Default(false);
  c.Property("UnregisterTlb", &T::FUnregisterTlb).Default(false);
}

bool TKQRegasmAction::Validate(TKQActionValidationError& errors) {
  bool result = TKQDotNetAction::Validate(errors);
  result &= CheckIsSet(errors, FAssemblyPath, u"Assembly"_s, u"Assembly has not been set"_s);
  if (FRegAsmMode == asmGenerateRegFile)
    result &= CheckIsSet(errors, FGenRegFile, u"Reg File"_s, u"Reg file has not been set"_s);
  if (FRegAsmMode == asmGenAndRegTLB)
    result &=
        CheckIsSet(errors, FExportToTLB, u"Type Library File"_s, u"Type Library file has not been set"_s);
  return result;
}

bool TKQRegasmAction::GetCommandLine(TCommandLine& line) {
  const auto addFile = [&](const QString& name, const QString& file) {
    line.AddArgument(name, file.isEmpty() ? file : u':' + file, TQuoted::qtDouble);
  };
  line.SetDefValueSep({});
  line.AddArgument({}, ExpandPath(u"Assembly"_s, FAssemblyPath, true), TQuoted::qtDouble);
  AddSwitches(line, {{FRegAsmMode == asmUnregister, u"/unregister"_s}});
  if (FRegAsmMode == asmGenerateRegFile) addFile(u"/regfile"_s, ExpandPath(u"Reg File"_s, FGenRegFile));
  if (FRegAsmMode == asmGenAndRegTLB || (FRegAsmMode == asmUnregister && FUnregisterTlb))
    addFile(u"/tlb"_s, ExpandPath(u"Tlb File"_s, FExportToTLB));
  AddSwitches(line, {{FCodebase, u"/codebase"_s},
                     {FRegistered, u"/registered"_s},
                     {FNoLogo, u"/nologo"_s},
                     {FSilent, u"/silent"_s},
                     {FVerbose, u"/verbose"_s}});
  return true;
}

}  // namespace Tarvo
