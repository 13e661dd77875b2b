#include "Packages/OptionsDef.h"

#include "ProjectObjects/PropertySetTypes.h"
#include "Utils/Host.h"

namespace Tarvo {

void TKQUserOptionsDef::NewOptionGUID() { OptionGUID = NewGUIDString(); }

void TKQUserOptionsDef::Validate(TStringList& messages) {
  OptionPages.Validate(messages, u"Duplicate option page name: "_s,
                       [&](auto& page) { page.Validate(messages); });
  Properties.Validate(messages, u"Duplicate option property name: "_s,
                      [&](auto& property) { property.Validate(messages); });
  if (OptionPages.empty()) return;
  if (Trim(OptionTitle).isEmpty()) messages.push_back(u"Options title is blank"_s);
  if (Trim(Category).isEmpty()) messages.push_back(u"Options category is blank"_s);
  if (Trim(OptionsKeyName).isEmpty()) messages.push_back(u"Options Key Name is blank"_s);
}

void TKQUserPropertySetDef::NewID() { ID = NewGUIDString(); }

QString TKQUserPropertySetDef::GetSerializeName() const {
  return TPropertySetDef{Name, {}}.GetSerializeName();
}

void TKQUserPropertySetDef::Validate(TStringList& messages) {
  if (Trim(Name).isEmpty()) messages.push_back(u"PropertySet type name is blank"_s);
  if (ID.isEmpty()) messages.push_back(u"PropertySet ID is blank"_s);
  Properties.Validate(messages, u"Duplicate property name: "_s,
                      [&](auto& property) { property.Validate(messages); });
}

}  // namespace Tarvo
