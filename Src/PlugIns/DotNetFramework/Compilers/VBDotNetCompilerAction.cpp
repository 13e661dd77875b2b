#include "PlugIns/DotNetFramework/Compilers/VBDotNetCompilerAction.h"

#include "PlugIns/DotNetFramework/Compilers/CompilerPages.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQVBDotNetCompilerAction::Describe(
    TClass<TKQVBDotNetCompilerAction, TKQCustomVBDotNetCompilerAction>& c) {
  using T = TKQVBDotNetCompilerAction;
  c.StoredAs("action.vb.net").Title("Microsoft VB.NET Compiler").Help("Compiles Visual Basic source files.");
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

// Pages

namespace {

class TVBDOTNETCompilerMainFrame : public TCompilerMainFrame {
 public:
  TVBDOTNETCompilerMainFrame()
      : TCompilerMainFrame("(eg. *.vb or MyFile.vb, separate multiple files with a semicolon)",
                           "Optional - eg. dir1\\dir2\\", "eg. *.vb") {
    CheckBox("TargetCF", "Target the .NET Compact Framework");
  }
};

class TVBDotNetCompilerAssembliesFrame : public TCompilerPage {
 public:
  TVBDotNetCompilerAssembliesFrame() : TCompilerPage("Assemblies") {
    Modules();
    References();
    Text("Imports", "Import namespaces")
        .Button(EditPath({.Caption = u"Edit Namespaces Import"_s,
                          .Title = u"Namespaces"_s,
                          .Separator = u',',
                          .IsFreeText = true}));
    Heading("Strong name");
    CheckBox("DelaySign", "Partially sign the assembly (/delaysign)");
    Text("KeyContainer", "Key container").Button(OpenFile());
    Text("KeyFile", "Key file").Button(OpenFile());
  }
};

class TVBDotNetDebuggingFrame : public TCompilerPage {
 public:
  TVBDotNetDebuggingFrame() : TCompilerPage("Debugging") {
    CheckBox("Quiet", "Prevent compiler from displaying code for syntax-related errors and warnings");
    DebugInformation();
    CheckBox("RemoveIntChecks", "Disable interger overflow checking");
    Warnings();
  }
};

class TVBDotNetCompilerOptionsFrame : public TCompilerPage {
 public:
  TVBDotNetCompilerOptionsFrame() : TCompilerPage("Options") {
    Options("(For compiling an .exe with more than one Sub Main procedure)");
    Text("SDKPath", "SDK path (location of mscorlib.dll and microsoft.visualbasic.dll)")
        .Button(SelectFolder("Select the SDK directory"));
    Text("RootNameSpace", "Root namespace");
    CheckBox("Verbose", "Output extra information during compilation");
  }
};

class TVBDotNetCompilerResourcesFrame : public TCompilerPage {
 public:
  TVBDotNetCompilerResourcesFrame() : TCompilerPage("Resources && Language") {
    Heading("Resources");
    Resources();
    Text("Icon", "Icon").Button(OpenFile("Icon Files (*.ico)|*.ico|All Files (*.*)|*.*"));
    Text("Win32Resources", "Win32 resources").Button(OpenFile(Win32Files));
    Heading("Language");
    CheckBox("OptionExplicit", "Require explicit declaration of variables");
    CheckBox("OptionStrict", "Enforce strict type sematics");
    DropDown("OptionCompare", "String comparison")
        .Choices({"Binary (default)", "Use Locale-specific text semantics"});
  }
};

}  // namespace

void RegisterVBDotNetCompiler() {
  RegisterTool<TKQVBDotNetCompilerAction, TVBDOTNETCompilerMainFrame, TVBDotNetCompilerAssembliesFrame,
               TVBDotNetDebuggingFrame, TVBDotNetCompilerOptionsFrame, TVBDotNetCompilerResourcesFrame>(
      u"Visual Basic"_s);
}

}  // namespace Tarvo
