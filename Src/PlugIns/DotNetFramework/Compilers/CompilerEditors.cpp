#include "PlugIns/DotNetFramework/Compilers/CompilerEditors.h"

#include "Pages/PropertyPage.h"
#include "Utils/ForHosts/Unicode.h"

namespace Tarvo {

namespace {

class TDotNetResourceListEditForm : public TPropertyPage {
 public:
  explicit TDotNetResourceListEditForm(const QString& list) : TPropertyPage("Resource Files") {
    Value("Resources", QString(list).replace(u","_s, u"\r\n"_s));
    Grid("Resources", "")
        .Titles("Resource File", "Identifier (optional)")
        .Button(OpenFile("Resource Files (*.resource)|*.resource|Resources Files (*.resources)|*.resources|"
                         "All Files (*.*)|*.*"));
  }

  QString GetList() const {
    TStringList entries = TStringList::FromText(GetText("Resources"));
    for (QString& entry : entries)
      if (entry.endsWith(u'=')) entry.chop(1);
    return entries.Join(u",");
  }
};

class TCodePageForm : public TPropertyPage {
 public:
  explicit TCodePageForm(const QString& codePage) : TPropertyPage("Choose a Code page") {
    TStringList lines;
    for (const int known : TUnicodeUtils::GetCodePages())
      lines.push_back(QString::number(known) + u" - "_s + TUnicodeUtils::CodePageToString(known));
    const auto current = std::ranges::find(lines, codePage, GetNumber);
    Value("CodePage", current == lines.end() ? QString() : *current);
    ListBox("CodePage", "Available code pages")
        .Names([lines](const TPropertyPage&) { return lines; })
        .Required("Please select a code page.");
  }

  QString GetCodePage() const { return GetNumber(GetText("CodePage")); }

 private:
  static QString GetNumber(const QString& line) { return line.section(u' ', 0, 0); }
};

}  // namespace

TTextEditor EditResourceList() {
  return [](const TPropertyPage& page, const QString& text) -> std::optional<QString> {
    TDotNetResourceListEditForm form(text);
    if (!TUIFunctions::EditPage(form, page)) return std::nullopt;
    return form.GetList();
  };
}

TTextEditor ChooseCodePage() {
  return [](const TPropertyPage& page, const QString& text) -> std::optional<QString> {
    TCodePageForm form(text);
    if (!TUIFunctions::EditPage(form, page)) return std::nullopt;
    return form.GetCodePage();
  };
}

}  // namespace Tarvo
