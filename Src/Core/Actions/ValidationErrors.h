// What the validation of actions found.
#pragma once

#include <memory>
#include <vector>

#include <QString>

#include "Utils/StringList.h"

namespace Tarvo {

class TKQAction;

// The errors of one action.
class TKQActionValidationError {
 public:
  struct TError {
    QString Name, Message;
    QString OptionsName;  // of the options page that can mend it; empty when there is none
  };

  QString ActionID, ActionDesc, ActionListID, ActionListName;
  int ImageIndex = -1;
  std::vector<TError> Errors;

  void AddError(const QString& name, const QString& message, const QString& optionsName = {}) {
    Errors.push_back({name, message, optionsName});
  }
  TStringList GetErrors() const;  // lines name=message
};

// One entry for each action that failed.
class TKQActionValidateErrorList {
 public:
  // The action list of the entries that follow.
  void SetActionList(const QString& id, const QString& name);
  TKQActionValidationError& AddActionValidationError(const TKQAction& action);
  void Remove(const TKQActionValidationError& error);
  void Clear() { FErrors.clear(); }

  const std::vector<std::unique_ptr<TKQActionValidationError>>& GetValidationErrors() const {
    return FErrors;
  }

 private:
  std::vector<std::unique_ptr<TKQActionValidationError>> FErrors;
  QString FActionListID, FActionListName;
};

}  // namespace Tarvo
