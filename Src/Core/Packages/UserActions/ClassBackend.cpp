#include "Packages/UserActions/ClassBackend.h"

#include "Packages/ActionDef.h"

namespace Tarvo {

std::shared_ptr<ICustomActionBackend> CreateClassBackend(
    TKQAction&, const std::shared_ptr<const TKQUserActionPackageDef>&, const TKQUserActionDef& definition) {
  const QString& progID = definition.ProgID;
  if (progID.isEmpty()) throw EFailAction(u"ProgID not set in Action definition!"_s);
  auto backend = Platform::CreateComponent(progID);
  if (!backend) throw EException(u"No class is registered under the ProgID "_s + progID);
  return backend;
}

}  // namespace Tarvo
