#include "PlugIns/DotNetFramework/Compilers/VBDotNetCompilerAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQVBDotNetCompilerAction::Describe(
    TClass<TKQVBDotNetCompilerAction, TKQCustomVBDotNetCompilerAction>& c) {
  using T = TKQVBDotNetCompilerAction;
  c.StoredAs("action.vb.net").Title("Microsoft VB.NET Compiler");
  c.HelpPage("Plugins\\VBDotNetCompiler.html", 2530);
  DescribeOptions(c);
  c.Property("Verbose", &T::Verbose);
  c.Property("TargetCF", &T::TargetCF);
  c.Property("DelaySign", &T::DelaySign);
  c.Property("Imports", &T::Imports);
  c.Property("KeyContainer", &T::KeyContainer);
  c.Property("KeyFile", &T::KeyFile);
  c.Property("Quiet", &T::Quiet);
  c.Property("RemoveIntChecks", &T::RemoveIntChecks);
  c.Property("OptionExplicit", &T::OptionExplicit);
  c.Property("OptionStrict", &T::OptionStrict);
  c.Property("OptionCompare", &T::OptionCompare);
  c.Property("Icon", &T::Icon);
  c.Property("RootNameSpace", &T::RootNameSpace);
  c.Property("SDKPath", &T::SDKPath);
}

void TKQCustomVBDotNetCompilerAction::ResetOptions() {
  TKQManagedCompilerAction::ResetOptions();
  static_cast<TVBDotNetOptions&>(*this) = {};
}

void TKQCustomVBDotNetCompilerAction::GenerateResponseFile(TStringList& lines) const {
  AddSwitches(lines, {{TargetCF || IsCompactFramework(), u"/netcf"_s},
                      {Verbose, u"/verbose"_s},
                      {DelaySign, u"/delaysign"_s}});
  AddIfSet(lines, u"/imports:"_s, ExpandOrFail(u"Import namespace"_s, Imports));
  AddIfSet(lines, u"/keycontainer:"_s, ExpandOrFail(u"Key Container"_s, KeyContainer));
  AddIfSet(lines, u"/keyfile:"_s, ExpandFile(u"Key File"_s, KeyFile));
  AddSwitches(lines, {{Quiet, u"/quiet"_s},
                      {RemoveIntChecks, u"/removeintchecks"_s},
                      {OptionExplicit, u"/optionexplicit"_s},
                      {OptionStrict, u"/optionstrict"_s},
                      {OptionCompare == TVBDotNetOptionCompare::OptCompareText, u"/optioncompare:text"_s}});
  AddIfSet(lines, u"/sdkpath:"_s, ExpandPath(u"SDK Path"_s, SDKPath));
  AddIfSet(lines, u"/rootnamespace:"_s, ExpandOrFail(u"Root NameSpace"_s, RootNameSpace));
  AddFiles(lines, u"/libpath:"_s, ExpandList(u"Library Paths"_s, LibLocations));
  AddFiles(lines, u"/win32icon:"_s, ExpandFiles(u"Icons"_s, Icon));
  AddFiles(lines, u"/win32resource:"_s, ExpandFiles(u"Win32 Resources"_s, Win32Resources));
  TKQManagedCompilerAction::GenerateResponseFile(lines);
}

}  // namespace Tarvo
