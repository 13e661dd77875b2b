// What the readers of all project formats have in common.
#pragma once

#include "Serialization/Common.h"

namespace Tarvo {

// A new object for a reader to fill. The name is the one under which the file has its class.
std::shared_ptr<TSerializableObject> CreateObject(const TClassInfo& info, const QString& name,
                                                  const std::shared_ptr<TSerializableObject>& parent,
                                                  const std::shared_ptr<TSerializableObject>& root);

// The property that a file may set under this name, or none.
const TPropertyInfo* FindStoredProperty(const TSerializableObject& object, QStringView name);

// Set a value from the text that a file has of it. What does not convert or decrypt is reported, and leaves
// the value that is there.
void ReadValue(TSerializableObject& object, const TPropertyInfo& property, const QString& text);
void ReadExtraValue(ICustomPropertyObject& object, const QString& name, const QString& text);

// The same for an encrypted property alone. A conversion that fails raises.
void ReadEncryptedValue(TSerializableObject& object, const TPropertyInfo& property, const QString& text);

// Tells the user of a value that was not read: a line on standard output.
void ReportUnreadValue(const QString& message);

}  // namespace Tarvo
