#include "Pages/DesignSupport.h"

#include "Utils/Objects/IoC.h"

namespace Tarvo {

namespace {

TKQShowActionPropertiesMethod ShowActionPropertiesMethod;
TEditTextFieldFunc EditTextFieldFunc;

std::shared_ptr<IWizardService> FindService() { return TCoreIoC::Find<IWizardService>(); }

}  // namespace

void SetKQShowActionPropertiesMethod(TKQShowActionPropertiesMethod method) {
  ShowActionPropertiesMethod = std::move(method);
}

void ShowActionProperties(const QString& page) {
  if (ShowActionPropertiesMethod) ShowActionPropertiesMethod(page);
}

void SetEditTextFieldFunc(TEditTextFieldFunc function) { EditTextFieldFunc = std::move(function); }

bool EditTextField(QString& text, const TTextFieldOptions& options, const IStringExpand* expander) {
  return EditTextFieldFunc && EditTextFieldFunc(text, options, expander);
}

const TClassInfo& TCoreWizardService::GetActionClass(const QString& actionName) {
  const auto service = FindService();
  return service ? service->GetActionClass(actionName) : ClassOf<TObject>();
}

bool TCoreWizardService::InsertActionsInCurrentList(const std::vector<std::shared_ptr<TKQAction>>& actions) {
  const auto service = FindService();
  return service && service->InsertActionsInCurrentList(actions);
}

void TCoreWizardService::DefineProjectVariable(const QString& name, const QString& groupName,
                                               const QString& defaultValue) {
  if (const auto service = FindService()) service->DefineProjectVariable(name, groupName, defaultValue);
}

void TCoreWizardService::RegisterWizardClass(const TWizardType& type) {
  if (const auto service = FindService()) service->RegisterWizardClass(type);
}

std::vector<std::shared_ptr<TKQAction>> TCoreWizardService::GetActionsOfType(const TClassInfo& actionClass) {
  const auto service = FindService();
  return service ? service->GetActionsOfType(actionClass) : std::vector<std::shared_ptr<TKQAction>>();
}

void TCoreWizardService::MarkSelectedProjectAsModified() {
  if (const auto service = FindService()) service->MarkSelectedProjectAsModified();
}

}  // namespace Tarvo
