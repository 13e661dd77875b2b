// How the object inspector of the IDE edits single properties: as text, by a dialog, or from a list.
//
//   class TKeyFileEdit : public TFileNameEdit {
//     QString GetFilter() const override { return u"Key Files (*.snk)|*.snk"_s; }
//   };
//   RegisterPropertyEditor<TSignAction, TKeyFileEdit>("KeyFile");
#pragma once

#include <memory>

#include "Actions/Service.h"
#include "Utils/StringList.h"

namespace Tarvo {

// Edits one property of one object.
class IPropertyEditor {
 public:
  virtual ~IPropertyEditor() = default;
  virtual void Open(const std::shared_ptr<TObject>& object, const TPropertyInfo& property) = 0;

  virtual QString GetValue() const = 0;  // as it is shown
  virtual void SetValue(const QString& value) = 0;

  virtual bool HasDialog() const { return false; }  // then there is a button for it
  virtual void Edit() {}
  virtual bool HasValueList() const { return false; }
  virtual TStringList GetValues() const { return {}; }
};

// The editor of all properties for which nobody has registered another one.
class TPropertyEditor : public IPropertyEditor {
 public:
  void Open(const std::shared_ptr<TObject>& object, const TPropertyInfo& property) override;
  QString GetValue() const override;
  void SetValue(const QString& value) override;

 protected:
  const IStringExpand* GetExpander() const;  // the object, when its texts may have variables

 private:
  std::shared_ptr<TObject> FObject;
  const TPropertyInfo* FProperty = nullptr;
};

// Lists and objects show no text.
class TMyClassProperty : public TPropertyEditor {
 public:
  QString GetValue() const override { return {}; }
};

class TFileNameEdit : public TPropertyEditor {
 public:
  bool HasDialog() const override { return true; }
  void Edit() override;

 protected:
  virtual QString GetDefaultExtension() const { return u"*.*"_s; }
  virtual QString GetFilter() const { return u"All Files(*.*)|*.*"_s; }
  virtual QString GetTitle() const { return u"Select File"_s; }
  virtual bool IsSave() const { return false; }
};

class TSaveAsEdit : public TFileNameEdit {
 protected:
  bool IsSave() const override { return true; }
};

class TSelectDirectoryEditor : public TPropertyEditor {
 public:
  bool HasDialog() const override { return true; }
  void Edit() override;

 protected:
  virtual QString GetTitle() const { return u"Select Directory"_s; }
};

// The value is the name of a property page, which the button opens.
class TShowActionPropertiesEditor : public TPropertyEditor {
 public:
  void SetValue(const QString&) override {}
  bool HasDialog() const override { return true; }
  void Edit() override;

 protected:
  virtual QString GetPage() const { return GetValue(); }
};

// For the name of a variable that can be changed. In place of any other text it takes the first of these
// names.
class TVariablesListPropertyEditor : public TPropertyEditor {
 public:
  void SetValue(const QString& value) override;
  bool HasValueList() const override { return true; }
  TStringList GetValues() const override;
};

template <std::derived_from<TKQAction> TAction, std::derived_from<IPropertyEditor> TEditor>
void RegisterPropertyEditor(const char* property) {
  ActionService().RegisterPropertyEditor(ClassOf<TAction>(), QString::fromLatin1(property), [] {
    return std::shared_ptr<IPropertyEditor>(std::make_shared<TEditor>());
  });
}

// The editor that was registered for the class or one of its bases, or the usual one.
std::shared_ptr<IPropertyEditor> NewPropertyEditor(const std::shared_ptr<TObject>& object,
                                                   const TPropertyInfo& property);

}  // namespace Tarvo
