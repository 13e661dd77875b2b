// Pages on which people edit actions and options. A page is a description, one line for each control:
//
//   class TBurnISOPage : public TPropertyPage {
//    public:
//     TBurnISOPage() : TPropertyPage("Burn ISO Image") {
//       Heading("Burn to CD/DVD");
//       DropDown("CDBurner", "Burner").Names(BurnerAliases);
//       CheckBox("CloseDisc", "Close disc (finalize)");
//       CheckBox("FailIfBigImage", "Fail if image size greater than:");
//       Number("MaxImageSize", "").Range(1, 10000).Unit("MB").EnabledWhen("FailIfBigImage");
//       Heading("ISO file");
//       Text("ISOFile").Button(OpenFile("ISO Image Files (*.iso)|*.iso|All Files (*.*)|*.*"));
//     }
//   };
//   RegisterPages<TBurnISOAction, TBurnISOPage>();
//
// A control is named after the property that it edits; the class table does the reading and writing. Its
// label is the caption of the property unless one is given. A control with an empty label belongs to the
// check box or radio button before it. A page that descends from another has the controls of that one first.
//
// Only what has changed since the page was read is written. So a value that a list does not offer stays, and
// pages that share a property do not undo each other.
#pragma once

#include <deque>
#include <memory>

#include "Actions/Service.h"
#include "Options/Service.h"
#include "Pages/PageControl.h"
#include "Pages/TextEditors.h"

namespace Tarvo {

class IPropertyPage;

// The host's dialog that holds the pages of one action.
class IPropertyPageOwner {
 public:
  virtual ~IPropertyPageOwner() = default;
  virtual int GetPageCount() const = 0;
  virtual IPropertyPage& GetPage(int index) const = 0;
};

// A page of that dialog. The host reads all pages before it shows one of them. When the user accepts, and no
// page objects, it writes all of them.
class IPropertyPage {
 public:
  virtual ~IPropertyPage() = default;

  virtual QString PageName() const = 0;  // on its tab; "&&" is one "&"
  virtual void ReadActionData(TKQAction& action) = 0;
  virtual void WriteActionData(TKQAction& action) = 0;

  // What only some pages need.
  virtual void SetOwner(IPropertyPageOwner&) {}
  virtual bool Validate() { return true; }  // False: it has told the user what is wrong
  virtual void OnPageActivate() {}
  virtual void OnPageDeActivate() {}
  virtual void OnVariableChange() {}    // the user has edited variables meanwhile
  virtual void OnShowHint(QString&) {}  // changes a hint that is about to be shown
};

// A described page. The constructor lists what stands on it, from top to bottom.
class TPropertyPage : public IPropertyPage, public IKQOptionPage {
 public:
  explicit TPropertyPage(const char* name) : FPageName(QString::fromUtf8(name)) {}
  TPropertyPage(const TPropertyPage&) = delete;
  TPropertyPage& operator=(const TPropertyPage&) = delete;

  // What the page holds now, by the names of its controls. Setting a value that differs from the one that was
  // read counts as a change.
  TVariant GetValue(const char* name) const { return Get(QString::fromLatin1(name)).Current; }
  QString GetText(const char* name) const { return GetValue(name).ToText(); }
  bool IsChecked(const char* name) const { return GetValue(name).ToBoolean(); }
  void SetValue(const char* name, const TVariant& value);

  // The action or the options that the page has read.
  template <class T>
  const T& GetEdited() const {
    return dynamic_cast<const T&>(*FEdited);
  }
  const IStringExpand* GetExpander() const;  // for texts with variables: the action; none for options

  QString PageName() const override { return FPageName; }
  void ReadActionData(TKQAction& action) override { Read(action); }
  void WriteActionData(TKQAction& action) override { Write(action); }
  void SetOwner(IPropertyPageOwner& owner) override { FOwner = &owner; }
  bool Validate() override;
  void OnVariableChange() override;

  QString GetPageName() const override { return PageName(); }
  void InitPage(IKQOptionPageOwner&) override {}
  void ReadOptions(const TKQOptionsObject& options) override { Read(options); }
  void WriteOptions(TKQOptionsObject& options) override { Write(options); }
  void OnPageActivate() override {}

  // For what draws the page.
  class IView {
   public:
    virtual ~IView() = default;
    virtual void Redraw() = 0;  // anything may have changed
    virtual void Focus(const TPageControl& control) = 0;
    virtual void FinishEditing() = 0;  // the page gets what is still being typed
  };
  void SetView(IView* view) { FView = view; }  // none: it is no longer drawn
  const std::deque<TPageControl>& GetControls() const { return FControls; }
  const TVariant& GetValue(const TPageControl& control) const { return Get(control.GetData().Name).Current; }
  std::vector<TPageChoice> GetChoices(const TPageControl& control) const;  // each with its value
  bool IsReadOnly(const TPageControl& control) const;
  void Change(const TPageControl& control, const TVariant& value);  // by the user
  void Press(const TPageControl& control);  // a button, or what was chosen in an open list
  bool IsComplete() const;                  // False: a dialog of its own does not offer OK yet
  void Open(const TPropertyPage& opener);   // in place of reading; texts expand as on that page

 protected:
  TPageControl& Heading(const char* text) { return Add(TKind::Heading, "", text); }
  TPageControl& Note(const char* text) { return Add(TKind::Note, "", text); }

  TPageControl& Text(const char* name, const char* label = nullptr) { return Add(TKind::Text, name, label); }
  TPageControl& Password(const char* name, const char* label = nullptr) {
    return Add(TKind::Password, name, label);
  }
  // Several lines to type in, for a text or a list.
  TPageControl& Lines(const char* name, const char* label = nullptr) {
    return Add(TKind::Lines, name, label);
  }
  TPageControl& Number(const char* name, const char* label = nullptr) {
    return Add(TKind::Number, name, label);
  }
  TPageControl& Date(const char* name, const char* label = nullptr) { return Add(TKind::Date, name, label); }
  TPageControl& Time(const char* name, const char* label = nullptr) { return Add(TKind::Time, name, label); }

  TPageControl& CheckBox(const char* name, const char* label = nullptr) {
    return Add(TKind::CheckBox, name, label);
  }
  // For a set: every choice has a check box.
  TPageControl& CheckList(const char* name, const char* label = nullptr) {
    return Add(TKind::CheckList, name, label);
  }
  // One button, which stands for one value.
  template <class V>
  TPageControl& Radio(const char* name, V value, const char* label) {
    return AddRadio(name, ToPageValue(value), label);
  }
  TPageControl& DropDown(const char* name, const char* label = nullptr) {
    return Add(TKind::DropDown, name, label);
  }
  // A text, with proposals.
  TPageControl& ComboBox(const char* name, const char* label = nullptr) {
    return Add(TKind::ComboBox, name, label);
  }
  // A drop-down list that is always open.
  TPageControl& ListBox(const char* name, const char* label = nullptr) {
    return Add(TKind::ListBox, name, label);
  }

  // A list of texts with buttons to add, edit and delete.
  TPageControl& List(const char* name, const char* label = nullptr) { return Add(TKind::List, name, label); }
  // A field whose text a further button moves to the end of that list, or of several lines.
  TPageControl& Entry(const char* list, const char* label = nullptr);
  // Names and their values, for a list with lines name=value.
  TPageControl& Grid(const char* name, const char* label = nullptr) { return Add(TKind::Grid, name, label); }

  TPageControl& Button(const char* label, std::function<void()> press);

  // What is no property: a value of the page's own, or one that stands for several properties.
  void Value(const char* name, const TVariant& value = {});
  template <class T>
  void Value(const char* name, std::function<TVariant(const T& edited)> get,
             std::function<void(T& edited, const TVariant& value)> set);

  // Validate gives the message unless the rule holds.
  void Demand(std::function<bool()> rule, const char* message);

  // For a page with code of its own.
  virtual void AfterRead() {}
  virtual void Update() {}  // follows every change, and the reading
  template <class I>
  std::vector<I*> GetPages() const;  // those of the dialog that are an I

 private:
  using TKind = TPageControl::TKind;

  struct TValue {
    QString Name;
    TVariant Read, Current;
    bool IsOwn = true;  // no property
    const TPropertyInfo* Property = nullptr;
    std::function<TVariant(const TObject&)> Get;
    std::function<void(TObject&, const TVariant&)> Set;
  };
  struct TDemand {
    std::function<bool()> Rule;
    QString Message;
  };

  TPageControl& Add(TKind kind, const char* name, const char* label);
  TPageControl& AddRadio(const char* name, const TVariant& value, const char* label);
  std::shared_ptr<TValue> FindValue(const QString& name) const;
  TValue& Get(const QString& name) const;  // raises when there is none
  TValue& AddValue(const char* name);
  void Set(const QString& name, const TVariant& value);
  void Read(const TObject& object);
  void Write(TObject& object);
  void Open();
  void FindNames();
  bool IsMissing(const TPageControl& control) const;
  void Work(const std::function<void()>& work);  // what changes the page: the view follows afterwards
  bool Refuse(const QString& message) const;

  const QString FPageName;
  std::deque<TPageControl> FControls;
  std::vector<std::shared_ptr<TValue>> FValues;
  std::vector<TDemand> FDemands;
  std::shared_ptr<const TObject> FEdited;
  IPropertyPageOwner* FOwner = nullptr;
  IView* FView = nullptr;
  bool FIsWorking = false;
};

template <class T>
void TPropertyPage::Value(const char* name, std::function<TVariant(const T& edited)> get,
                          std::function<void(T& edited, const TVariant& value)> set) {
  TValue& value = AddValue(name);
  value.Get = [get = std::move(get)](const TObject& object) { return get(dynamic_cast<const T&>(object)); };
  value.Set = [set = std::move(set)](TObject& object, const TVariant& changed) {
    set(dynamic_cast<T&>(object), changed);
  };
}

template <class I>
std::vector<I*> TPropertyPage::GetPages() const {
  std::vector<I*> pages;
  for (int i = 0; FOwner && i < FOwner->GetPageCount(); ++i)
    if (I* const page = dynamic_cast<I*>(&FOwner->GetPage(i))) pages.push_back(page);
  return pages;
}

// The pages of a type of action, or of a group of options, in the order of their tabs.
template <class T, std::derived_from<TPropertyPage>... TPages>
void RegisterPages() {
  if constexpr (std::derived_from<T, TKQAction>)
    ActionService().RegisterPropertyPages(
        ClassOf<T>(), {+[]() -> std::shared_ptr<IPropertyPage> { return std::make_shared<TPages>(); }...});
  else
    OptionsService().RegisterOptionPages<T>(
        {+[]() -> std::shared_ptr<IKQOptionPage> { return std::make_shared<TPages>(); }...});
}

}  // namespace Tarvo
