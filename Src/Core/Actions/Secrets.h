// Texts that no message may quote, not even where they cannot be expanded.
#pragma once

#include "Utils/Objects/MarkedText.h"

namespace Tarvo {

class TKQAction;

// Like TKQAction::ExpandOrFail, for a property that holds a secret. No record of the run shows the result.
TMarkedText ExpandSecret(TKQAction& action, const QString& propertyName, const QString& value,
                         bool failIfBlank = false);

// A password that is taken as it stands, unless it is a reference to a password variable: so people write it.
QString ReadPassword(TKQAction& action, const QString& propertyName, const QString& password);

}  // namespace Tarvo
