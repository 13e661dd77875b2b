#include "Pages/Dialogs.h"

#include <algorithm>

#include <QFileInfo>

#include "Utils/Objects/IoC.h"
#include "Utils/Path.h"
#include "VariableLookup/StringExpand.h"

namespace Tarvo {

// Message boxes.

std::span<const TDialogButton> ButtonsOf(TDialogButtons buttons) {
  using enum TDialogButton;
  static constexpr TDialogButton all[][3] = {
      {OK}, {OK, Cancel}, {Abort, Retry, Ignore}, {Yes, No, Cancel}, {Yes, No}, {Retry, Cancel}};
  const auto& row = all[static_cast<size_t>(buttons)];
  return {row, size_t(std::ranges::find(row, None) - row)};
}

TMessageBox TMessageBox::FromStyle(const QString& text, const QString& title, quint32 style) {
  const quint32 buttons = style & 0xF, icon = style >> 4 & 0xF;
  return {.Text = text,
          .Title = title,
          .Buttons = buttons <= 5 ? static_cast<TDialogButtons>(buttons) : TDialogButtons::OK,
          .Icon = icon <= 4 ? static_cast<TDialogIcon>(icon) : TDialogIcon::None,
          .Default = int(style >> 8 & 0xF)};
}

TDialogButton TMessageBox::GetDefaultButton() const {
  const auto buttons = ButtonsOf(Buttons);
  return buttons[Default >= 0 && size_t(Default) < buttons.size() ? size_t(Default) : 0];
}

std::shared_ptr<IDialogs> FindDialogs() { return TCoreIoC::Find<IDialogs>(); }

// Files and folders.

std::vector<TFileFilter> SplitFilter(const QString& filter) {
  std::vector<TFileFilter> filters;
  QStringList parts = filter.split(u'|');
  if (parts.size() == 1 && filter.startsWith(u'*')) parts.push_back(filter);
  for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
    QStringList masks = parts[i + 1].split(u';', Qt::SkipEmptyParts);
    for (QString& mask : masks) {
      mask = mask.trimmed();
      if (mask == u"*.*" || mask == u"*.") mask = u"*"_s;
    }
    filters.push_back({parts[i], masks});
  }
  return filters;
}

namespace {

// ".txt" for "*.txt", "report.txt" and "txt"; empty when it would have wildcards or nothing behind its dot.
QString ExtensionIn(const QString& mask) {
  const QString extension = mask.contains(u'.') ? ExtractFileExt(mask) : u'.' + mask;
  return extension.size() < 2 || extension.contains(u'*') || extension.contains(u'?') ? QString() : extension;
}

// People leave out the extension of a new file, and mean that of the chosen filter. A name that exists is
// meant as it stands.
QString WithExtension(const QString& name, const TFileBrowser& browser, size_t filterIndex) {
  if (ExtractFileExt(name).size() > 1 || QFileInfo::exists(name)) return name;
  const auto filters = SplitFilter(browser.Filter);
  QString extension;
  if (filterIndex < filters.size() && !filters[filterIndex].Masks.empty())
    extension = ExtensionIn(filters[filterIndex].Masks.front());
  if (extension.isEmpty()) extension = ExtensionIn(browser.DefaultExt);
  if (extension.isEmpty()) return name;
  return (name.endsWith(u'.') ? name.chopped(1) : name) + extension;
}

bool MayReplace(IDialogs& dialogs, const QString& name, const TFileBrowser& browser, std::stop_token stop) {
  const TMessageBox question = {.Text = name + u" already exists.\nDo you want to replace it?"_s,
                                .Title = browser.Title,
                                .Buttons = TDialogButtons::YesNo,
                                .Icon = TDialogIcon::Warning,
                                .Default = 1};
  return dialogs.ShowMessage(question, stop) == TDialogButton::Yes;
}

// A text that does not expand names no place to begin at.
QString Expand(const IStringExpand* expander, const QString& text) {
  try {
    return ToHostPath(expander ? expander->ExpandString(text, true) : text);
  } catch (const EException&) {
    return {};
  }
}

}  // namespace

std::optional<QString> TUIFunctions::BrowseForFile(const IStringExpand* expander,
                                                   const QString& currentFileName,
                                                   const TFileBrowser& browser, std::stop_token stop) {
  const auto dialogs = FindDialogs();
  if (!dialogs) return std::nullopt;
  TFileDialog dialog = {.Title = browser.Title,
                        .Filter = browser.Filter,
                        .Folder = Expand(expander, currentFileName),
                        .IsSave = browser.IsSave,
                        .MustExist = browser.MustExist,
                        .AllowMultiSelect = browser.AllowMultiSelect};
  for (;;) {
    if (!TPathUtils::DirectoryExists(dialog.Folder)) {
      dialog.FileName = ExtractFileName(dialog.Folder);
      dialog.Folder = ExtractFilePath(dialog.Folder);
    }
    const auto chosen = dialogs->ChooseFiles(dialog, stop);
    if (!chosen) return std::nullopt;
    if (browser.AllowMultiSelect)
      return QStringList(chosen->Names.begin(), chosen->Names.end()).join(u"\r\n");
    const QString& name = chosen->Names.front();
    const QString file = WithExtension(name, browser, chosen->FilterIndex);
    // The dialog has asked about the name as it was typed.
    if (!browser.IsSave || file == name || !QFileInfo::exists(file) ||
        MayReplace(*dialogs, file, browser, stop))
      return file;
    if (stop.stop_requested()) return std::nullopt;
    dialog.Folder = file;
  }
}

std::optional<QString> TUIFunctions::BrowseForDirectory(const IStringExpand* expander,
                                                        const QString& currentDir, const QString& title,
                                                        std::stop_token stop) {
  const auto dialogs = FindDialogs();
  if (!dialogs) return std::nullopt;
  return dialogs->ChooseFolder(title, Expand(expander, currentDir), stop);
}

}  // namespace Tarvo
