#include "ProjectObjects/Register.h"

#include "ProjectObjects/CorvandContext.h"
#include "ProjectObjects/Descriptors.h"
#include "ProjectObjects/FileSets/FileSet.h"
#include "ProjectObjects/FileSets/FileSetFilters.h"
#include "ProjectObjects/ListObject.h"
#include "ProjectObjects/PropertySets/CustomPropertySet.h"
#include "ProjectObjects/PropertySets/VersionPropertySets.h"
#include "ProjectObjects/XMLObject.h"
#include "Scripting/Interfaces.h"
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

// Scripts know the quotes under names of their own.
void RegisterFileSetConstants() {
  ICoreScriptingService& scripts = CoreScriptingService();
  scripts.RegisterEnumConstants<TFileSetSepType>();
  scripts.RegisterEnumConstants<TFileSetSorting>();
  scripts.RegisterConstant(u"fsqtDouble"_s, qint32(TFileSetQuoteType::qtDouble));
  scripts.RegisterConstant(u"fsqtSingle"_s, qint32(TFileSetQuoteType::qtSingle));
  scripts.RegisterConstant(u"fsqtNone"_s, qint32(TFileSetQuoteType::qtNone));
  scripts.RegisterEnumConstants<TFilterWhen>();
  scripts.RegisterEnumConstants<TFileDateAttrib>();
  scripts.RegisterEnumConstants<TSizeCompare>();
  scripts.RegisterEnumConstants<TFileSizeUnits>();
}

}  // namespace

void RegisterProjectObjects() {
  TSerializationRegistry::RegisterClasses<TKQFileSetObject, TKQFileSetPattern, TKQFileSetPatternList,
                                          TKQFileSetFilterList, TKQCustomPropertySetObject, TKQXMLObject>();
  RegisterFilters<TKQFileSetFilterContains, TKQFileSetFilterPathContains, TKQFileSetFilterAttribs,
                  TKQFileSetFilterDate, TKQFileSetFilterSize>();
  RegisterPropertySets<TKQWin32VersionNumberPropertySetObject, TKQWin32VersionInfoPropertySet,
                       TKQDotNetVersionNumberPropertySetObject, TKQDotNetVersionInfoPropertySetObject>();
  TSerializationRegistry::RegisterClass<TKQListObject>();
  ListTypeRegistry().RegisterClass<TKQListObject>();
  XMLObjectTypeRegistry().RegisterClass<TKQXMLObject>();

  RegisterFileSetConstants();
  CoreScriptingService().RegisterGlobalObject(u"Corvand"_s, CorvandContext());

  TRootDescriptorFactory::RegisterFinder(TRootObjectKind::PropertySets, FindPropertySet);
  TRootDescriptorFactory::RegisterFinder(TRootObjectKind::FileSets, FindFileSet);
  TRootDescriptorFactory::RegisterFinder(TRootObjectKind::TriggerFiles, FindTriggerFiles);
}

}  // namespace Tarvo
