// Actions, as folders below them and plug-ins see them.
#pragma once

#include "Actions/Types.h"
#include "Utils/Variant.h"

namespace Tarvo {

// What a helper needs of the action that it works for.
class IKQActionInternal {
 public:
  virtual ~IKQActionInternal() = default;

  // False when the expansion fails, or gives nothing and failIfBlank is set; the reason is then a message of
  // the action, which calls the value by its property name.
  virtual bool TryExpandExpression(const QString& propertyName, const QString& value, QString& result,
                                   bool failIfBlank) = 0;
  virtual void SendMessage(const QString& text, TStatusTag tag) = 0;
  virtual bool IsStopSignalled() const = 0;
  virtual TVariant GetVariableValue(const QString& name) const = 0;  // Empty when there is none
};

}  // namespace Tarvo
