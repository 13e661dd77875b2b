#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/Host/ExportLogAction.h"
#include "BuiltIn/Host/SaveProjectAction.h"
#include "BuiltIn/Host/StatusActions.h"
#include "BuiltIn/PropertyEditors.h"

namespace Tarvo {

void RegisterHostActions() {
  TCoreActionService& service = ActionService();
  const QString category = u"Orvane IDE"_s;

  service.RegisterAction<TExportLogAction>(category, u"EXPORTLOG"_s, u"Report"_s);
  RegisterPropertyEditor<TExportLogAction, TKQLogFileEdit>("OutputFile");
  service.RegisterAction<TKQSaveProjectAction>(category, u"SAVEPROJECT"_s);
  service.RegisterAction<TKQSetEstimatedProgressTotalAction>(category, u"TOTALPROGRESSACTION"_s);
  service.RegisterAction<TKQSetBuildStatusMessage>(category, u"BUILDMESSAGEACTION"_s);
}

void RegisterMetricsActions() {
  ActionService().RegisterAction<TKQSetMetricsAction>(u"Misc"_s, u"HCOMMENT"_s);
}

}  // namespace Tarvo
