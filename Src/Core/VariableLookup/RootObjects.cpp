#include "VariableLookup/RootObjects.h"

#include <array>

#include "Project/Interfaces.h"
#include "Utils/Path.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

std::array<TRootObjectFinder, 3> Finders = {};

// "%OR%" is the name of the project, "%OR.Path%" the folder in it.
class TProjectDescriptor : public IDescriptor {
 public:
  explicit TProjectDescriptor(const QString& name) : FName(name) {}

  QString GetObjectTypeName() const override { return u"project"_s; }
  TVariant GetValue() const override { return TMarkedText::Data(FName); }
  std::vector<QString> GetMemberNames() const override { return {u"Name"_s, u"Path"_s}; }
  std::shared_ptr<IDescriptor> FindMember(QStringView name) const override {
    if (SameAscii(name, u"Name")) return std::make_shared<TValueDescriptor>(TMarkedText::Data(FName));
    if (SameAscii(name, u"Path"))
      return std::make_shared<TValueDescriptor>(TMarkedText::Data(ExtractFilePath(FName)));
    return nullptr;
  }

 private:
  const QString FName;
};

}  // namespace

void TRootDescriptorFactory::RegisterFinder(TRootObjectKind kind, TRootObjectFinder finder) {
  Finders[static_cast<size_t>(kind)] = finder;
}

std::shared_ptr<IDescriptor> TRootDescriptorFactory::FindRootObject(IKQProject& project, QStringView name) {
  if (SameAscii(name, u"OR")) return std::make_shared<TProjectDescriptor>(project.GetName());
  for (const TRootObjectFinder find : Finders)
    if (auto found = find ? find(project, name) : nullptr) return found;
  return nullptr;
}

}  // namespace Tarvo
