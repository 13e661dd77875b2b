#include "Actions/StatusMessage.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TActionStatusMessageScriptImpl::Describe(TClass<TActionStatusMessageScriptImpl, TObject>& c) {
  c.Property("MessageText", &TActionStatusMessageScriptImpl::GetMessageText,
             &TActionStatusMessageScriptImpl::SetMessageText);
  c.Property("Lines", &TActionStatusMessageScriptImpl::FLines);
  c.Property("MessageTitle", &TActionStatusMessageScriptImpl::FMessageTitle);
  c.Property("StatusTag", &TActionStatusMessageScriptImpl::FStatusTag);
}

}  // namespace Tarvo
