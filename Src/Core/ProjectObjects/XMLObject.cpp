#include "ProjectObjects/XMLObject.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQXMLObject::Describe(TClass<TKQXMLObject, TProjectObject>& c) {
  c.StoredAs("xmldoc").Title("BaseXMLObject");
}

TTypeRegistry<TKQXMLObject>& XMLObjectTypeRegistry() {
  static TTypeRegistry<TKQXMLObject> registry;
  return registry;
}

}  // namespace Tarvo
