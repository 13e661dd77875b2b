#include "ProjectObjects/ProjectObject.h"

#include "Utils/ClassTable.h"

namespace Tarvo {

void TProjectObject::Describe(TClass<TProjectObject, TSerializableObject>& c) {
  c.Property("Name", &TProjectObject::GetName, &TProjectObject::SetName);
  c.Method("TypeName", &TProjectObject::GetTypeName);
}

QString TProjectObject::GetTypeName() const { return GetClass().GetTitle(); }

}  // namespace Tarvo
