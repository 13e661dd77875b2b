#include "Pages/PropertyPage.h"

#include <algorithm>

#include "Pages/Dialogs.h"
#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

namespace {

TVariant ReadProperty(const TPropertyInfo& property, const TObject& object) {
  return property.GetKind() == TValueKind::Strings ? property.GetText(object) : property.GetValue(object);
}

void WriteProperty(const TPropertyInfo& property, TObject& object, const TVariant& value) {
  if (property.GetKind() == TValueKind::Strings)
    property.SetText(object, value.ToText());
  else
    property.SetValue(object, value);
}

// A value of the kind that the model has, since a check box may stand for a number, and a field for either.
TVariant Like(const TVariant& model, const TVariant& value) {
  using enum TVariant::TKind;
  switch (model.GetKind()) {
    case Boolean:
      return value.ToBoolean();
    case Integer:
    case Int64: {
      const qint64 number = value.GetKind() == Boolean ? qint64(value.ToBoolean()) : value.ToInt64();
      return std::in_range<qint32>(number) ? TVariant(qint32(number)) : TVariant(number);
    }
    case Text:
      return value.ToText();
    default:
      return value;
  }
}

// Set as long as the scope lasts.
class TFlagScope {
 public:
  explicit TFlagScope(bool& flag) : FFlag(flag) { flag = true; }
  ~TFlagScope() { FFlag = false; }
  TFlagScope(const TFlagScope&) = delete;
  TFlagScope& operator=(const TFlagScope&) = delete;

 private:
  bool& FFlag;
};

}  // namespace

// The description.

TPageControl& TPropertyPage::Add(TKind kind, const char* name, const char* label) {
  if (*name && !FindValue(QString::fromLatin1(name))) AddValue(name).IsOwn = false;
  return FControls.emplace_back(*this, kind, QString::fromLatin1(name), label);
}

TPageControl& TPropertyPage::AddRadio(const char* name, const TVariant& value, const char* label) {
  TPageControl& radio = Add(TKind::Radio, name, label);
  radio.FData.RadioValue = value;
  return radio;
}

TPageControl& TPropertyPage::Button(const char* label, std::function<void()> press) {
  return Add(TKind::Button, "", label).OnPress(std::move(press));
}

TPageControl& TPropertyPage::Entry(const char* list, const char* label) {
  const QByteArray name = QByteArray("New") + list;
  Value(name);
  TPageControl& entry = Add(TKind::Text, name, label);
  entry.FData.List = QString::fromLatin1(list);
  return entry;
}

TPropertyPage::TValue& TPropertyPage::AddValue(const char* name) {
  FValues.push_back(std::make_shared<TValue>());
  FValues.back()->Name = QString::fromLatin1(name);
  return *FValues.back();
}

void TPropertyPage::Value(const char* name, const TVariant& value) {
  TValue& added = AddValue(name);
  added.Read = added.Current = value;
}

void TPropertyPage::Demand(std::function<bool()> rule, const char* message) {
  FDemands.push_back({std::move(rule), QString::fromUtf8(message)});
}

// Values.

std::shared_ptr<TPropertyPage::TValue> TPropertyPage::FindValue(const QString& name) const {
  for (const auto& value : FValues)
    if (SameLetters(value->Name, name)) return value;
  return nullptr;
}

TPropertyPage::TValue& TPropertyPage::Get(const QString& name) const {
  const auto value = FindValue(name);
  if (!value) throw EException(u"The page \""_s + FPageName + u"\" has nothing called "_s + name);
  return *value;
}

void TPropertyPage::Set(const QString& name, const TVariant& value) {
  TValue& changed = Get(name);
  changed.Current = Like(changed.Read, value);
}

void TPropertyPage::SetValue(const char* name, const TVariant& value) {
  Work([&] { Set(QString::fromLatin1(name), value); });
}

void TPropertyPage::Read(const TObject& object) {
  FEdited = object.shared_from_this();
  for (const auto& value : FValues) {
    if (value->IsOwn && !value->Get) continue;
    if (value->Get) {
      value->Read = value->Get(object);
    } else {
      value->Property = object.GetClass().FindProperty(value->Name);
      if (!value->Property)
        throw EException(Format(u"%s has no property %s", object.GetClass().GetName(), value->Name));
      value->Read = ReadProperty(*value->Property, object);
    }
    value->Current = value->Read;
  }
  for (TPageControl& control : FControls) {
    const auto value = FindValue(control.FData.Name);
    if (!value || !value->Property) continue;
    if (control.FData.Label.isNull()) control.FData.Label = value->Property->GetCaption();
    control.FData.IsList = value->Property->GetKind() != TValueKind::Text;
  }
  Open();
}

void TPropertyPage::Open(const TPropertyPage& opener) {
  FEdited = opener.FEdited;
  Open();
}

void TPropertyPage::Open() {
  Work([this] {
    FindNames();
    AfterRead();
  });
}

void TPropertyPage::Write(TObject& object) {
  for (const auto& value : FValues) {
    if (value->Current == value->Read) continue;
    if (value->Property)
      WriteProperty(*value->Property, object, value->Current);
    else if (value->Set)
      value->Set(object, value->Current);
    value->Read = value->Current;
  }
}

void TPropertyPage::FindNames() {
  for (TPageControl& control : FControls)
    if (control.FNames) control.SetNames(control.FNames(*this));
}

void TPropertyPage::OnVariableChange() {
  Work([this] { FindNames(); });
}

// Rules and changes.

void TPropertyPage::Work(const std::function<void()>& work) {
  if (FIsWorking) return work();
  {
    const TFlagScope scope(FIsWorking);
    work();
    Update();
  }
  if (FView) FView->Redraw();
}

void TPropertyPage::Change(const TPageControl& control, const TVariant& value) {
  Work([&] {
    Set(control.FData.Name, value);
    if (control.FOnChange) control.FOnChange();
  });
}

void TPropertyPage::Press(const TPageControl& control) {
  if (control.FOnPress) Work(control.FOnPress);
}

bool TPropertyPage::IsMissing(const TPageControl& control) const {
  return control.FRequired && control.IsEnabled() && GetValue(control).ToText().isEmpty();
}

bool TPropertyPage::IsComplete() const {
  return std::ranges::none_of(FControls, [this](const TPageControl& control) {
    return IsMissing(control) && control.FRequired->isEmpty();
  });
}

bool TPropertyPage::Validate() {
  if (FView) FView->FinishEditing();
  for (const TPageControl& control : FControls) {
    if (!IsMissing(control)) continue;
    Refuse(control.FRequired->isEmpty() ? control.FData.Label + u" is required."_s : *control.FRequired);
    if (FView) FView->Focus(control);
    return false;
  }
  for (const TDemand& demand : FDemands)
    if (!demand.Rule()) return Refuse(demand.Message);
  return true;
}

bool TPropertyPage::Refuse(const QString& message) const {
  if (const auto dialogs = FindDialogs())
    dialogs->ShowMessage({.Text = message, .Title = PageName(), .Icon = TDialogIcon::Error}, {});
  return false;
}

bool TUIFunctions::EditPage(TPropertyPage& page, const TPropertyPage& opener) {
  const auto dialogs = FindDialogs();
  if (!dialogs) return false;
  page.Open(opener);
  return dialogs->EditPage(page);
}

// For what draws the page.

std::vector<TPageChoice> TPropertyPage::GetChoices(const TPageControl& control) const {
  std::vector<TPageChoice> choices = control.FData.Choices;
  const TVariant::TKind kind = Get(control.FData.Name).Read.GetKind();
  for (size_t i = 0; i < choices.size(); ++i) {
    std::optional<TVariant>& value = choices[i].Value;
    if (value) continue;
    if (kind == TVariant::TKind::Boolean)
      value = i > 0;
    else if (kind == TVariant::TKind::Integer)
      value = qint32(i);
    else
      value = choices[i].Text;
  }
  return choices;
}

bool TPropertyPage::IsReadOnly(const TPageControl& control) const {
  const TPropertyInfo* const property =
      control.FData.Name.isEmpty() ? nullptr : Get(control.FData.Name).Property;
  return property && (property->IsReadOnly() || property->IsShownReadOnly());
}

const IStringExpand* TPropertyPage::GetExpander() const {
  return dynamic_cast<const IStringExpand*>(FEdited.get());
}

}  // namespace Tarvo
