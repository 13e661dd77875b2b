// What the IDE adds while people edit a project. Elsewhere none of it is there: the calls then do nothing and
// answer False or nothing.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "Actions/Base.h"

namespace Tarvo {

// Opens the property dialog of the selected action, at a page.
using TKQShowActionPropertiesMethod = std::function<void(const QString& page)>;
void SetKQShowActionPropertiesMethod(TKQShowActionPropertiesMethod method);
void ShowActionProperties(const QString& page);

// The editor for large texts with variables.
struct TTextFieldOptions {
  bool UsePerc = true;                   // variables stand in percent signs
  bool UseCurrentForEvaluation = false;  // hints show current values, not default ones
  qsizetype CursorPosition = 0;
};
using TEditTextFieldFunc =
    std::function<bool(QString& text, const TTextFieldOptions& options, const IStringExpand* expander)>;
void SetEditTextFieldFunc(TEditTextFieldFunc function);
bool EditTextField(QString& text, const TTextFieldOptions& options, const IStringExpand* expander);

// Leads the user through several steps, at the end of which there are new actions.
class IWizard {
 public:
  virtual ~IWizard() = default;
  virtual void Execute() = 0;
};

struct TWizardType {
  std::shared_ptr<IWizard> (*Create)();
  QString MenuText, MenuHint, ImageName;
  bool RequiresProject = true;
};

// What wizards ask of the IDE, which registers it in the container.
class IWizardService {
 public:
  virtual ~IWizardService() = default;
  virtual const TClassInfo& GetActionClass(const QString& actionName) const = 0;
  virtual bool InsertActionsInCurrentList(const std::vector<std::shared_ptr<TKQAction>>& actions) = 0;
  virtual void DefineProjectVariable(const QString& name, const QString& groupName,
                                     const QString& defaultValue) = 0;
  virtual void RegisterWizardClass(const TWizardType& type) = 0;
  virtual std::vector<std::shared_ptr<TKQAction>> GetActionsOfType(const TClassInfo& actionClass) const = 0;
  virtual void MarkSelectedProjectAsModified() = 0;
};

// The same for everybody, also without an IDE.
class TCoreWizardService {
 public:
  static const TClassInfo& GetActionClass(const QString& actionName);  // that of TObject when there is none
  static bool InsertActionsInCurrentList(const std::vector<std::shared_ptr<TKQAction>>& actions);
  static void DefineProjectVariable(const QString& name, const QString& groupName,
                                    const QString& defaultValue);
  static void RegisterWizardClass(const TWizardType& type);
  static std::vector<std::shared_ptr<TKQAction>> GetActionsOfType(const TClassInfo& actionClass);
  static void MarkSelectedProjectAsModified();
};

}  // namespace Tarvo
