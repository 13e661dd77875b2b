// Texts that no message may quote, not even where they cannot be expanded.
#pragma once

#include "Utils/Objects/MarkedText.h"

namespace Tarvo {

class TKQAction;

// The context of an action that knows the secrets of the run.
class IKnowsSecrets {
 public:
  virtual ~IKnowsSecrets() = default;
  virtual bool HoldsSecret(const QString& text) const = 0;
};

// Like TKQAction::ExpandOrFail, for a property that holds a secret. No record of the run shows the result.
TMarkedText ExpandSecret(TKQAction& action, const QString& propertyName, const QString& value,
                         bool failIfBlank = false);

}  // namespace Tarvo
