// Turns projects of the versions 1 to 4 into current ones, in two steps: first the document that holds such a
// project, then the objects that were read from it.
#pragma once

#include <memory>

#include "Serialization/Types.h"
#include "Utils/XML/XML.h"

namespace Tarvo {

class IKQProject;

// False for what this version wrote itself: exports look like files of version 1.
bool IsOldProject(const TXMLDocument& document, TProjectFileVersion version);

// Gives properties and objects that have changed since then their current form.
void UpgradeDocument(const TXMLDocument& document, TProjectFileVersion version);

// Old versions ran the action list "Main", and "OnFailure" when that had failed. The list "Default" does the
// same: it is a new one, or where nothing is done on failure, the former "Main".
void UpgradeTo8(const std::shared_ptr<IKQProject>& project, const TXMLDocument& document);

}  // namespace Tarvo
