#pragma once

#include "Utils/Exceptions.h"

namespace Tarvo {

// A dependency tree would get the same node twice.
class ETreeNodeAlreadyExists : public EException {
 public:
  using EException::EException;
};

}  // namespace Tarvo
