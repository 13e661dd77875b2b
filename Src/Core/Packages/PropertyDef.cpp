#include "Packages/PropertyDef.h"

namespace Tarvo {

namespace {

void ValidateName(const QString& name, const QString& kind, TStringList& messages) {
  if (name.isEmpty()) messages.push_back(kind + u" name is blank"_s);
  if (name.contains(u' ')) messages.push_back(kind + u" names cannot contain spaces"_s);
}

}  // namespace

void TKQUserActionPropertyDef::Validate(TStringList& messages) const {
  ValidateName(Name, u"Property"_s, messages);
}

void TKQUserActionEventDef::Validate(TStringList& messages) const {
  ValidateName(Name, u"Event"_s, messages);
}

}  // namespace Tarvo
