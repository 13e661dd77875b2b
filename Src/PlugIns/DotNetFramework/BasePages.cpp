#include "PlugIns/DotNetFramework/BasePages.h"

#include "PlugIns/DotNetFramework/DotNetAction.h"

namespace Tarvo {

using enum TKQDotNetToolType;

namespace {

// Nothing where the list of frameworks cannot be read. The action says why when it runs.
template <class F>
TStringList ListVersions(F isOffered) {
  TStringList versions;
  try {
    const TDotNetFrameWorkInfoService& frameWorks = DotNetFrameWorkInfoService();
    for (int i = 0; i < frameWorks.GetInstalledFrameWorkCount(); ++i) {
      const auto frameWork = frameWorks.GetFrameWork(i);
      if (frameWork && isOffered(*frameWork)) versions.EnsureInList(frameWork->GetFrameWorkVersion());
    }
  } catch (const EException&) {
  }
  return versions;
}

TStringList SupportedVersions(const TPropertyPage& page) {
  const auto& action = page.GetEdited<TKQDotNetAction>();
  return ListVersions([&](const TKQDotNetFrameWork& frameWork) {
    return action.IsValidSDKVersion(frameWork.GetFrameWorkVersion()) &&
           (action.GetDotNetToolType() != ttSDK || !frameWork.GetSDKLocation().isEmpty());
  });
}

}  // namespace

TStringList InstalledVersions(const TPropertyPage&) {
  return ListVersions([](const TKQDotNetFrameWork&) { return true; });
}

void WriteShownVersion(TKQAction& action, const QString& version) {
  auto& tool = dynamic_cast<TKQDotNetAction&>(action);
  if (tool.IsValidSDKVersion(version)) tool.SetSDKVersion(version);
}

TTextEditor SelectTool(const char* filter) {
  return [browser = TFileBrowser{.Filter = QString::fromUtf8(filter), .MustExist = true}](
             const TPropertyPage& page, const QString& text) {
    return TUIFunctions::BrowseForFile(page.GetExpander(), text, browser);
  };
}

TDotNetToolBaseFrame::TDotNetToolBaseFrame(const char* name) : TPropertyPage(name) {
  const auto hasVersion = [this] { return GetEdited<TKQDotNetAction>().GetDotNetToolType() != ttNone; };
  FHeading = &Heading("SDK version").VisibleWhen(hasVersion);
  FDefault = &Radio("OverrideSDKDefault", false, "").VisibleWhen(hasVersion).EnabledWhen([this] {
    return FCanUseDefault;
  });
  Radio("OverrideSDKDefault", true, "Use").VisibleWhen(hasVersion);
  DropDown("SDKVersion", "").Names(SupportedVersions).VisibleWhen(hasVersion).OnChange([this] {
    SetValue("OverrideSDKDefault", true);
  });
  CheckBox("Architecture", "Use 64-bit tools").VisibleWhen(hasVersion);
}

void TDotNetToolBaseFrame::AfterRead() {
  const auto& action = GetEdited<TKQDotNetAction>();
  if (action.GetDotNetToolType() == ttNone) return;
  const bool isFramework = action.GetDotNetToolType() == ttFramework;
  FHeading->SetLabel(isFramework ? u"Framework Version"_s : u"SDK version"_s);
  QString label = isFramework ? u"Use default Framework version"_s : u"Use default SDK version"_s;

  const QString version = isFramework ? GetDefaultFrameworkVersion() : GetDefaultSDKVersion();
  const bool isFound = version != u"None"_s;
  FCanUseDefault = !isFound || action.IsValidSDKVersion(version);
  label += isFound ? u" ("_s + version + u')' : u" (No SDKs were found)"_s;
  if (!FCanUseDefault) label += u" (Not a supported version for this action)"_s;
  FDefault->SetLabel(label);
  if (FCanUseDefault || IsChecked("OverrideSDKDefault")) return;

  SetValue("OverrideSDKDefault", true);
  const TStringList versions = SupportedVersions(*this);
  if (!versions.empty()) SetValue("SDKVersion", versions.front());
}

void TDotNetToolBaseFrame::WriteActionData(TKQAction& action) {
  TPropertyPage::WriteActionData(action);
  WriteShownVersion(action, GetText("SDKVersion"));
}

TOptionsFrame::TOptionsFrame(const char* name, const char* heading) : TDotNetToolBaseFrame(name) {
  Heading(heading);
  Lines("Options");
  Heading("Working folder");
  Text("StartDir", "Working folder").Button(SelectFolder("Select the working folder"));
}

void TDotNetToolGenericVersionFrame::AfterRead() {
  TDotNetToolBaseFrame::AfterRead();
  const bool isFramework = GetEdited<TKQDotNetAction>().GetDotNetToolType() == ttFramework;
  FVersionPageName = isFramework ? u"Framework Version"_s : u"SDK Version"_s;
}

}  // namespace Tarvo
