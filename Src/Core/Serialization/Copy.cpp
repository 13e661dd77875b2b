#include "Serialization/Copy.h"

#include "Utils/ClassInfo.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

bool IsText(const TPropertyInfo& property) {
  return property.GetKind() == TValueKind::Text || property.GetKind() == TValueKind::Strings;
}

// What the dialect would leave out is what a new object has anyway.
bool IsCopied(const TPropertyInfo& property, const TSerializableObject& from, const TSerializableObject& to) {
  if (!property.IsPublished() || property.IsReadOnly() || property.GetKind() == TValueKind::Object)
    return false;
  if (property.IsForced()) return true;
  if (!property.IsStored(from)) return false;
  if (IsText(property)) return property.GetText(from) != property.GetText(to);
  return !property.IsDefault(from);
}

class TCustomPropertyCopier : public ICustomPropertyWriter {
 public:
  explicit TCustomPropertyCopier(ICustomPropertyObject& to) : FTo(to) {}
  void WriteProperty(const QString& name, TCustomPropType, const QString& value) override {
    FTo.UpdateProperty(name, value);
  }

 private:
  ICustomPropertyObject& FTo;
};

std::shared_ptr<TSerializableObject> CopyObject(
    const TSerializableObject& from, const std::shared_ptr<TSerializableObject>& parent,
    const std::shared_ptr<TSerializableObject>& root,
    const std::function<bool(const TSerializableObject& child)>& filter) {
  const TClassInfo& info = from.GetClass();
  if (!info.CanCreate())
    throw EException(u"Objects of the class "_s + info.GetName() + u" cannot be copied"_s);
  const auto to = std::static_pointer_cast<TSerializableObject>(info.Create());
  to->CreateEx(parent, info.GetName());
  to->SetRootObject(root);
  {
    const TObjectStateScope reading(*to, TObjectState::osReading);
    for (const TPropertyInfo* property : info.GetSortedProperties())
      if (IsCopied(*property, from, *to)) property->Copy(from, *to);
    if (const auto* custom = dynamic_cast<const ICustomPropertyObject*>(&from)) {
      TCustomPropertyCopier copier(dynamic_cast<ICustomPropertyObject&>(*to));
      custom->WriteProperties(copier);
    }
    from.GetChildren([&](const TSerializableObject& child) {
      if (!filter || filter(child)) to->AddChildObject(CopyObject(child, to, root, {}));
    });
    to->SetObjectID(from.GetObjectID());
    to->Loaded();
  }
  return to;
}

}  // namespace

std::shared_ptr<TSerializableObject> CopyTRXMLObject(
    const TSerializableObject& object, const std::shared_ptr<TSerializableObject>& root,
    const std::function<bool(const TSerializableObject& child)>& filter) {
  return CopyObject(object, nullptr, root, filter);
}

}  // namespace Tarvo
