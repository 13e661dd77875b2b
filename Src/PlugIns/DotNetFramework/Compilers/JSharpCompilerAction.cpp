#include "PlugIns/DotNetFramework/Compilers/JSharpCompilerAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQJSharpCompilerAction::Describe(TClass<TKQJSharpCompilerAction, TKQCustomJSharpCompilerAction>& c) {
  using T = TKQJSharpCompilerAction;
  c.StoredAs("action.dotnet.jsharp").Title("Microsoft J# Compiler");
  c.HelpPage("Plugins\\JSharpCompiler.html", 2550);
  DescribeOptions(c);
  c.Property("WarningLevel", &T::WarningLevel);
  c.Property("CodePage", &T::CodePage);
  c.Property("SecureScoping", &T::SecureScoping);
  c.Property("JCPA", &T::JCPA);
  c.Property("DisableLangExt", &T::DisableLangExt);
}

void TKQCustomJSharpCompilerAction::ResetOptions() {
  TKQManagedCompilerAction::ResetOptions();
  static_cast<TJSharpOptions&>(*this) = {};
}

void TKQCustomJSharpCompilerAction::GenerateResponseFile(TStringList& lines) const {
  lines.push_back(u"/warn:"_s + QString::number(int(WarningLevel)));
  AddSwitches(lines, {{SecureScoping, u"/securescoping"_s}, {DisableLangExt, u"/x"_s}});
  if (!JCPA.empty()) {
    const QString path = GetProjectFolder() + u"jcpa.rsp"_s;
    SaveLines(path, JCPA, u"Could not create the jcpa file: "_s);
    lines.push_back(u"/jcpa:@\""_s + path + u'"');
  }
  AddIfSet(lines, u"/lib:"_s, ToHostPath(ExpandOrFail(u"Library Locations"_s, LibLocations)));
  AddFiles(lines, u"/win32res:"_s, ExpandFiles(u"Win32 Resources"_s, Win32Resources));
  TKQManagedCompilerAction::GenerateResponseFile(lines);
}

}  // namespace Tarvo
