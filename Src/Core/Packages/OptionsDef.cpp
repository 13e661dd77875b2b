#include "Packages/OptionsDef.h"

#include "Utils/Host.h"

namespace Tarvo {

void TKQUserOptionsDef::NewOptionGUID() { OptionGUID = NewGUIDString(); }

void TKQUserOptionsDef::Validate(TStringList& messages) {
  OptionPages.Validate(messages, u"Duplicate option page name: "_s);
  Properties.Validate(messages, u"Duplicate option property name: "_s);
  if (OptionPages.empty()) return;
  if (Trim(OptionTitle).isEmpty()) messages.push_back(u"Options title is blank"_s);
  if (Trim(Category).isEmpty()) messages.push_back(u"Options category is blank"_s);
  if (Trim(OptionsKeyName).isEmpty()) messages.push_back(u"Options Key Name is blank"_s);
}

}  // namespace Tarvo
