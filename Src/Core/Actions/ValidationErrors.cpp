#include "Actions/ValidationErrors.h"

#include "Actions/Base.h"

namespace Tarvo {

TStringList TKQActionValidationError::GetErrors() const {
  TStringList lines;
  for (const TError& error : Errors) lines.push_back(error.Name + u'=' + error.Message);
  return lines;
}

void TKQActionValidateErrorList::SetActionList(const QString& id, const QString& name) {
  FActionListID = id;
  FActionListName = name;
}

TKQActionValidationError& TKQActionValidateErrorList::AddActionValidationError(const TKQAction& action) {
  auto& error = *FErrors.emplace_back(std::make_unique<TKQActionValidationError>());
  error.ActionID = action.GetObjectID();
  error.ActionDesc = action.GetDescription();
  error.ActionListID = FActionListID;
  error.ActionListName = FActionListName;
  error.ImageIndex = action.GetImageIndex();
  return error;
}

void TKQActionValidateErrorList::Remove(const TKQActionValidationError& error) {
  std::erase_if(FErrors, [&error](const auto& other) { return other.get() == &error; });
}

}  // namespace Tarvo
