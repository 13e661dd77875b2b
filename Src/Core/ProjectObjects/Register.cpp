#include "ProjectObjects/Register.h"

#include "ProjectObjects/CustomPropertySet.h"
#include "ProjectObjects/Descriptors.h"
#include "ProjectObjects/FileSet.h"
#include "ProjectObjects/FileSetFilters.h"
#include "ProjectObjects/VersionPropertySets.h"
#include "ProjectObjects/XMLObject.h"
#include "Serialization/Registry.h"
#include "VariableLookup/RootObjects.h"

namespace Tarvo {

namespace {

template <class... T>
void RegisterFilters() {
  TSerializationRegistry::RegisterClasses<T...>();
  (FileSetFilterRegistry().RegisterClass<T>(), ...);
}

template <class... T>
void RegisterPropertySets() {
  TSerializationRegistry::RegisterClasses<T...>();
  (PropertySetTypeRegistry().RegisterPropertySetType<T>(), ...);
}

}  // namespace

void RegisterProjectObjects() {
  TSerializationRegistry::RegisterClasses<TKQFileSetObject, TKQFileSetPattern, TKQFileSetPatternList,
                                          TKQFileSetFilterList, TKQCustomPropertySetObject, TKQXMLObject>();
  RegisterFilters<TKQFileSetFilterContains, TKQFileSetFilterPathContains, TKQFileSetFilterAttribs,
                  TKQFileSetFilterDate, TKQFileSetFilterSize>();
  RegisterPropertySets<TKQWin32VersionNumberPropertySetObject, TKQWin32VersionInfoPropertySet,
                       TKQDotNetVersionNumberPropertySetObject, TKQDotNetVersionInfoPropertySetObject>();
  XMLObjectTypeRegistry().RegisterClass<TKQXMLObject>();

  TRootDescriptorFactory::RegisterFinder(TRootObjectKind::PropertySets, FindPropertySet);
  TRootDescriptorFactory::RegisterFinder(TRootObjectKind::FileSets, FindFileSet);
  TRootDescriptorFactory::RegisterFinder(TRootObjectKind::TriggerFiles, FindTriggerFiles);
}

}  // namespace Tarvo
