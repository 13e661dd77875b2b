// The project, as folders below it and plug-ins see it.
#pragma once

#include <memory>

#include "Serialization/Common.h"

namespace Tarvo {

enum class TCryptoAlgorithm;
class TVariableNamespace;

// One open project. A project proxy is another one: it lets a copy of an action list register file sets and
// other objects of its own, and passes everything else on to the project.
class IKQProject : public TSerializableObject {
 public:
  virtual QString GetName() const = 0;
  virtual QString GetFileName() const = 0;  // empty for a new project
  virtual QString GetProjectID() const = 0;
  virtual TCryptoAlgorithm GetCryptoAlgorithm() const = 0;  // of all values that the project stores encrypted
  virtual std::shared_ptr<TVariableNamespace> GetVariables() const = 0;
};

}  // namespace Tarvo
