#include "Serialization/Copy.h"

#include "Serialization/KeptValues.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/ObjectWriter.h"
#include "Utils/Ciphers/Crypto.h"
#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

namespace {

bool IsText(const TPropertyInfo& property) {
  return property.GetKind() == TValueKind::Text || property.GetKind() == TValueKind::Strings;
}

// What files leave out need not be copied: a new object has the same value.
bool IsCopied(const TPropertyInfo& property, const TSerializableObject& from, const TSerializableObject& to) {
  if (!property.IsPublished() || property.IsReadOnly() || property.GetKind() == TValueKind::Object)
    return false;
  if (property.IsForced()) return true;
  if (!property.IsStored(from)) return false;
  if (IsText(property)) return property.GetText(from) != property.GetText(to);
  return !property.IsDefault(from);
}

// The copy keeps what does not decrypt, as the original does.
template <class F>
void CopyValue(F copy) {
  try {
    copy();
  } catch (const ECryptoError&) {
  }
}

class TCustomPropertyCopier : public ICustomPropertyWriter {
 public:
  explicit TCustomPropertyCopier(ICustomPropertyObject& to) : FTo(to) {}
  void WriteProperty(const QString& name, TCustomPropType, const QString& value) override {
    CopyValue([&] { FTo.UpdateProperty(name, value); });
  }

 private:
  ICustomPropertyObject& FTo;
};

void CopyProperties(const TSerializableObject& from, TSerializableObject& to) {
  for (const TPropertyInfo* property : from.GetClass().GetSortedProperties()) {
    if (IsCopied(*property, from, to)) CopyValue([&] { property->Copy(from, to); });
    const QString unreadable = from.GetUnreadableValue(*property);
    if (!unreadable.isEmpty()) to.SetUnreadableValue(*property, unreadable);
  }
  if (const auto* keeper = dynamic_cast<const IKeepsValues*>(&from))
    dynamic_cast<IKeepsValues&>(to).CopyKeptValues(*keeper);
  if (const auto* custom = dynamic_cast<const ICustomPropertyObject*>(&from)) {
    TCustomPropertyCopier copier(dynamic_cast<ICustomPropertyObject&>(to));
    custom->WriteProperties(copier);
  }
}

std::shared_ptr<TSerializableObject> CopyObject(
    const TSerializableObject& from, const std::shared_ptr<TSerializableObject>& parent,
    const std::shared_ptr<TSerializableObject>& root,
    const std::function<bool(const TSerializableObject& child)>& filter, int depth) {
  if (depth > MaximumObjectDepth) throw EException(u"The objects are nested too deep"_s);
  const TClassInfo& info = from.GetClass();
  if (!info.CanCreate())
    throw EException(u"Objects of the class "_s + info.GetName() + u" cannot be copied"_s);
  const auto to = CreateObject(info, info.GetName(), parent, from.GetRootObject());
  const TObjectStateScope reading(*to, TObjectState::osReading);
  CopyProperties(from, *to);
  to->SetRootObject(root);  // not before, since the other project may have another cipher
  from.GetChildren([&](const TSerializableObject& child) {
    if (filter && !filter(child)) return;
    if (!to->AddChildObject(CopyObject(child, to, root, {}, depth + 1)))
      throw EException(Format(u"%s takes no %s", info.GetName(), child.GetClass().GetName()));
  });
  to->SetObjectID(from.GetObjectID());
  to->Loaded();
  return to;
}

}  // namespace

std::shared_ptr<TSerializableObject> CopyTRXMLObject(
    const TSerializableObject& object, const std::shared_ptr<TSerializableObject>& root,
    const std::function<bool(const TSerializableObject& child)>& filter) {
  return CopyObject(object, nullptr, root, filter, 1);
}

}  // namespace Tarvo
