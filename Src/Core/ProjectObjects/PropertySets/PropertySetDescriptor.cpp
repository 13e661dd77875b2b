#include "Project/Interfaces.h"
#include "ProjectObjects/Descriptors.h"
#include "ProjectObjects/List.h"
#include "ProjectObjects/PropertySets/PropertySet.h"

namespace Tarvo {

namespace {

class TPropertySetDescriptor : public IDescriptor {
 public:
  explicit TPropertySetDescriptor(std::shared_ptr<TKQPropertySetObject> propertySet)
      : FPropertySet(std::move(propertySet)) {}

  QString GetObjectTypeName() const override { return u"propertyset"_s; }
  TVariant GetValue() const override { return FPropertySet->ToString(); }
  std::vector<QString> GetMemberNames() const override { return FPropertySet->GetPropertyList(); }
  std::shared_ptr<IDescriptor> FindMember(QStringView name) const override {
    if (!FPropertySet->HasProperty(name.toString())) return nullptr;
    return std::make_shared<TValueDescriptor>(TDescriptorType::String,
                                              [propertySet = FPropertySet, member = name.toString()] {
                                                return propertySet->GetPropertyAsString(member, false);
                                              });
  }

 private:
  const std::shared_ptr<TKQPropertySetObject> FPropertySet;
};

}  // namespace

std::shared_ptr<IDescriptor> FindPropertySet(IKQProject& project, QStringView name) {
  const auto objects = project.GetProjectObjectList();
  const auto found = objects ? objects->FindObject<TKQPropertySetObject>(name) : nullptr;
  return found ? std::make_shared<TPropertySetDescriptor>(found) : nullptr;
}

}  // namespace Tarvo
