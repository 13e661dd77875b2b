#include "Packages/EventDef.h"

namespace Tarvo {

void TKQUserActionEventDef::Validate(TStringList& messages) const {
  if (Name.isEmpty()) messages.push_back(u"Event name is blank"_s);
  if (Name.contains(u' ')) messages.push_back(u"Event names cannot contain spaces"_s);
}

}  // namespace Tarvo
