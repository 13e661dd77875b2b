#include "Variables/Types.h"

#include "Utils/Exceptions.h"

namespace Tarvo {

QString TVariableTypeHelper::Name(TVariableType type) {
  const QString name = EnumName(type);
  if (name.isEmpty()) throw EException(u"Invalid Variable Type"_s);
  return name.mid(2);
}

}  // namespace Tarvo
