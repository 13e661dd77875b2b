// What stands on a property page. PropertyPage.h shows how a page is written.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "Utils/Objects/Variant.h"
#include "Utils/StringList.h"

namespace Tarvo {

class TPropertyPage;

// A value as the class table gives it; enumerations are their numbers.
template <class V>
TVariant ToPageValue(V value) {
  if constexpr (std::is_enum_v<V>)
    return qint32(value);
  else if constexpr (std::is_same_v<V, const char*>)
    return QString::fromUtf8(value);
  else
    return value;
}

// One thing to choose. Without a value of its own, it stands for its text where the property is a text, and
// else for its position.
struct TPageChoice {
  TPageChoice(const char* text) : Text(QString::fromUtf8(text)) {}  // NOLINT(runtime/explicit)
  template <class V>
  TPageChoice(const char* text, V value) : Text(QString::fromUtf8(text)), Value(ToPageValue(value)) {}
  explicit TPageChoice(const QString& name) : Text(name), Value(TVariant(name)) {}

  QString Text;
  std::optional<TVariant> Value;
};

// Edits a text by what it opens, such as a file dialog. None: the user has cancelled. TextEditors.h has those
// that most pages need.
using TTextEditor = std::function<std::optional<QString>(const TPropertyPage& page, const QString& text)>;

// Names that are looked up when the page is read, such as those of the project's file sets.
using TNameSource = std::function<TStringList(const TPropertyPage& page)>;

// A heading, a note or a control. The page makes it by one of its functions, and says more of it here.
class TPageControl {
 public:
  enum class TKind {
    Heading,
    Note,
    Text,
    Password,
    Lines,
    Number,
    Date,
    Time,
    CheckBox,
    CheckList,
    Radio,
    DropDown,
    ComboBox,
    ListBox,
    List,
    Grid,
    Button
  };

  TPageControl(TPropertyPage& page, TKind kind, const QString& name, const char* label);

  // For all kinds.
  TPageControl& Hint(const char* text);  // explains the control, in a line below it
  template <class... V>
  TPageControl& EnabledWhen(const char* name, V... values) {  // that one has one of the values, or a check
    return DependsOn(name, {ToPageValue(values)...});
  }
  TPageControl& EnabledWhen(std::function<bool()> rule);  // of several rules, all must hold
  TPageControl& VisibleWhen(std::function<bool()> rule);
  // It may not be empty while it is enabled. Validate says the message; without one, a small dialog does not
  // even offer OK.
  TPageControl& Required(const char* message = nullptr);
  TPageControl& OnChange(std::function<void()> follow);  // after the user has changed the value
  TPageControl& OnPress(std::function<void()> work);     // of buttons, and by a double click in open lists

  // A button that edits the text of a field, or each name in a grid.
  TPageControl& Button(TTextEditor editor, const char* caption = "...", const char* hint = "Browse");

  // Of numbers, which are whole, and of the count of entries in a list.
  TPageControl& Range(qint64 lowest, qint64 highest);
  TPageControl& Unit(const char* text);  // stands behind the number

  // Of whatever offers a choice.
  TPageControl& Choices(std::vector<TPageChoice> choices);
  TPageControl& Names(TNameSource source);
  TPageControl& OrNone();  // an empty entry comes first

  // Of grids.
  TPageControl& Titles(const char* names, const char* values);
  TPageControl& ValueButton(TTextEditor editor);  // in each cell with a value
  TPageControl& UniqueNames();

  // Of lists and of several lines: a way to add something. Where there are more, they are a menu.
  TPageControl& Add(const char* caption, TTextEditor editor);
  TPageControl& EditWith(TTextEditor editor);  // without one, an entry is edited as text
  TPageControl& Accepts(std::function<bool(QString& entry)> accept);  // may refuse or change what is entered
  TPageControl& ShownAs(std::function<QString(const QString& entry)> show);
  TPageControl& AskBeforeDelete(const char* question);

  // While the page is open.
  void SetLabel(const QString& label) { FData.Label = label; }
  void SetUnit(const QString& unit) { FData.Unit = unit; }
  void SetNames(const TStringList& names);

  // For what draws the page.
  struct TAction {
    QString Caption, Hint;
    TTextEditor Editor;
  };
  struct TData {
    TKind Kind;
    QString Name;
    QString Label;     // "&" stands before the key that leads here; "&&" is one "&"
    QString Governor;  // the control that it depends on first, and the values that enable it
    std::vector<TVariant> GovernorValues;
    QString List;        // of an entry: the control that it adds to
    bool IsList = true;  // else the lines are one text, and may be broken
    bool HasUniqueNames = false;
    QString Hint, Unit, NameTitle, ValueTitle, DeleteQuestion;
    qint64 Lowest = 0, Highest = 2147483647;
    TVariant RadioValue;
    std::vector<TPageChoice> Choices;
    std::vector<TAction> Buttons, Additions;
    TTextEditor ValueEditor, EntryEditor;
    std::function<bool(QString& entry)> Accept;
    std::function<QString(const QString& entry)> Show;
  };
  const TData& GetData() const { return FData; }
  bool IsEnabled() const;
  bool IsVisible() const;

 private:
  friend class TPropertyPage;

  TPageControl& DependsOn(const char* name, std::vector<TVariant> values);

  TPropertyPage& FPage;
  TData FData;
  std::optional<QString> FRequired;  // the message
  std::vector<std::function<bool()>> FEnabledRules, FVisibleRules;
  std::function<void()> FOnChange, FOnPress;
  TNameSource FNames;
  bool FHasNone = false;
};

}  // namespace Tarvo
