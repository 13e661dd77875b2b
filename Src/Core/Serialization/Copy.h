#pragma once

#include <functional>
#include <memory>

#include "Serialization/Common.h"

namespace Tarvo {

// A copy of the object with its children, as if it had been written in the older XML (TRXML.h) and read
// again, but without the text between. It has the identifiers of the original, and the given root object.
// Raises when the copy would be incomplete.
//
// Where a filter is given, children of the object itself are only copied when it says so.
std::shared_ptr<TSerializableObject> CopyTRXMLObject(
    const TSerializableObject& object, const std::shared_ptr<TSerializableObject>& root,
    const std::function<bool(const TSerializableObject& child)>& filter = {});

}  // namespace Tarvo
