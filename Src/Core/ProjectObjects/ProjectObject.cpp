#include "ProjectObjects/ProjectObject.h"

#include "Utils/Objects/ClassTable.h"
#include "Utils/Objects/Rtti.h"

namespace Tarvo {

void TProjectObject::Describe(TClass<TProjectObject, TSerializableObject>& c) {
  c.Property("Name", &TProjectObject::GetName, &TProjectObject::SetName);
  c.Property("Category", &TProjectObject::GetCategory).Public();
  c.Method("TypeName", &TProjectObject::GetTypeName);
}

QString TProjectObject::GetTypeName() const { return GetClass().GetTitle(); }

bool TProjectObject::HasProperty(const QString& name) const {
  const TPropertyInfo* property = GetClass().FindProperty(name);
  return property && property->IsPublished();
}

QString TProjectObject::GetPropertyAsString(const QString& name, bool raise) const {
  if (HasProperty(name)) return GetPropAsString(*this, GetClass().FindProperty(name));
  if (raise) throw EException(u"Object does not have a property named : "_s + name);
  return {};
}

}  // namespace Tarvo
