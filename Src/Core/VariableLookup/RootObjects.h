// The objects that a reference can begin with.
#pragma once

#include "VariableLookup/Descriptor.h"

namespace Tarvo {

class IKQProject;

// In the order in which they are asked for a name. The project itself, "OR", comes before them.
enum class TRootObjectKind { PropertySets, FileSets, TriggerFiles };

// Answers none when the project has no such object.
using TRootObjectFinder = std::shared_ptr<IDescriptor> (*)(IKQProject& project, QStringView name);

// Each kind of objects registers its finder here at start-up; a reference that needs an object then asks
// them.
class TRootDescriptorFactory {
 public:
  static void RegisterFinder(TRootObjectKind kind, TRootObjectFinder finder);
  static std::shared_ptr<IDescriptor> FindRootObject(IKQProject& project, QStringView name);
};

}  // namespace Tarvo
