#pragma once

#include "Utils/Objects/Object.h"

namespace Tarvo {

// What options add to the global functions of scripts.
class TOptionsAPIGlobalWrapper : public TObject {
 public:
  static void Describe(TClass<TOptionsAPIGlobalWrapper, TObject>& c);

  // The group of that name, or one that has the text in the name of its section; Null when there is none.
  TVariant GetOptionsObject(const QString& name) const;
};

}  // namespace Tarvo
