#include "Pages/PropertyEditors.h"

#include <algorithm>

#include "Pages/DesignSupport.h"
#include "Pages/Dialogs.h"
#include "Pages/TextEditors.h"

namespace Tarvo {

void TPropertyEditor::Open(const std::shared_ptr<TObject>& object, const TPropertyInfo& property) {
  FObject = object;
  FProperty = &property;
}

QString TPropertyEditor::GetValue() const { return FProperty->GetText(*FObject); }
void TPropertyEditor::SetValue(const QString& value) { FProperty->SetText(*FObject, value); }

const IStringExpand* TPropertyEditor::GetExpander() const {
  return dynamic_cast<const IStringExpand*>(FObject.get());
}

void TFileNameEdit::Edit() {
  const TFileBrowser browser = {
      .Filter = GetFilter(), .Title = GetTitle(), .DefaultExt = GetDefaultExtension(), .IsSave = IsSave()};
  if (const auto file = TUIFunctions::BrowseForFile(GetExpander(), GetValue(), browser)) SetValue(*file);
}

void TSelectDirectoryEditor::Edit() {
  if (const auto folder = TUIFunctions::BrowseForDirectory(GetExpander(), GetValue(), GetTitle()))
    SetValue(*folder);
}

void TShowActionPropertiesEditor::Edit() { ShowActionProperties(GetPage()); }

TStringList TVariablesListPropertyEditor::GetValues() const { return GetUpdatableVariables(GetExpander()); }

void TVariablesListPropertyEditor::SetValue(const QString& value) {
  const TStringList names = GetValues();
  const qsizetype found = std::max(names.IndexOf(value), qsizetype(0));
  TPropertyEditor::SetValue(names.empty() ? QString() : names[size_t(found)]);
}

std::shared_ptr<IPropertyEditor> NewPropertyEditor(const std::shared_ptr<TObject>& object,
                                                   const TPropertyInfo& property) {
  TPropertyEditorClass create = nullptr;
  for (const TClassInfo* info = &object->GetClass(); info && !create; info = info->GetBase())
    create = ActionService().GetPropertyEditor(*info, property.GetName());
  const TValueKind kind = property.GetKind();
  std::shared_ptr<IPropertyEditor> editor;
  if (create)
    editor = create();
  else if (kind == TValueKind::Object || kind == TValueKind::Strings)
    editor = std::make_shared<TMyClassProperty>();
  else
    editor = std::make_shared<TPropertyEditor>();
  editor->Open(object, property);
  return editor;
}

}  // namespace Tarvo
