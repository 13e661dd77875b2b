#include "Pages/TextEditors.h"

#include "Options/General.h"
#include "Pages/DesignSupport.h"
#include "Pages/PropertyPage.h"
#include "ProjectObjects/FileSets/FileSet.h"
#include "ProjectObjects/List.h"
#include "ProjectObjects/PropertySets/PropertySet.h"
#include "Variables/Interfaces.h"

namespace Tarvo {

namespace {

TTextEditor BrowseForFile(TFileBrowser browser) {
  return [browser = std::move(browser)](const TPropertyPage& page, const QString& text) {
    return TUIFunctions::BrowseForFile(page.GetExpander(), text, browser);
  };
}

template <class T>
TStringList NamesOf(const TStringList& types) {
  TStringList names;
  if (const auto objects = KQProjectObjectDesignServices())
    for (const auto& object : objects->GetObjects<T>(types)) names.push_back(object->GetName());
  return names;
}

}  // namespace

TTextEditor OpenFile(const char* filter, const char* title) {
  return BrowseForFile({.Filter = QString::fromUtf8(filter), .Title = QString::fromUtf8(title)});
}

TTextEditor OpenFiles(const char* filter, const char* title) {
  return BrowseForFile(
      {.Filter = QString::fromUtf8(filter), .Title = QString::fromUtf8(title), .AllowMultiSelect = true});
}

TTextEditor SaveFile(const char* filter, const char* title) {
  return BrowseForFile(
      {.Filter = QString::fromUtf8(filter), .Title = QString::fromUtf8(title), .IsSave = true});
}

TTextEditor SelectFolder(const char* title) {
  return [title = QString::fromUtf8(title)](const TPropertyPage& page, const QString& text) {
    return TUIFunctions::BrowseForDirectory(page.GetExpander(), text, title);
  };
}

TTextEditor AskForText(const char* title, const char* prompt, const char* proposal) {
  return [title = QString::fromUtf8(title), prompt = QString::fromUtf8(prompt),
          proposal = QString::fromUtf8(proposal)](const TPropertyPage&, const QString&) {
    const auto dialogs = FindDialogs();
    return dialogs ? dialogs->AskText(title, prompt, proposal, {}) : std::nullopt;
  };
}

TTextEditor EditPath(const TPathList& list) {
  return [list](const TPropertyPage& page, const QString& text) {
    const auto dialogs = FindDialogs();
    return dialogs ? dialogs->EditPath(page.GetExpander(), text, list) : std::nullopt;
  };
}

TTextEditor EditLargeText() {
  return [](const TPropertyPage& page, const QString& text) -> std::optional<QString> {
    const auto options = VariableOptions();
    QString edited = text;
    const bool showsCurrent = options && options->GetShowCurrentValueInTooltips();
    if (!EditTextField(edited, {.UseCurrentForEvaluation = showsCurrent}, page.GetExpander()))
      return std::nullopt;
    return edited;
  };
}

TStringList GetUpdatableVariables(const IStringExpand* expander) {
  TStringList names;
  if (!expander) return names;
  for (const auto& variable : expander->GetVariablesList({.UpdatableOnly = true}))
    names.push_back(variable->GetName());
  return names;
}

TStringList VariableNames(const TPropertyPage& page) { return GetUpdatableVariables(page.GetExpander()); }

TStringList FileSetNames(const TPropertyPage&) { return NamesOf<TKQFileSetObject>({}); }

TNameSource PropertySetNames(const TStringList& types) {
  return [types](const TPropertyPage&) { return NamesOf<TKQPropertySetObject>(types); };
}

}  // namespace Tarvo
