#pragma once

#include "Actions/Base.h"
#include "Logging/Transformer.h"

namespace Tarvo {

class TKQApplication;

enum class TExportFragment { expFull, expActionList, expAction };

// Writes the log of the run that is going on, with all that was said before, into a file: as a page, XML or
// text.
class TExportLogAction : public TKQAction {
 public:
  static void Describe(TClass<TExportLogAction, TKQAction>& c);
  TExportLogAction();

  QString GetFormattedDescription() const override;
  void Loaded() override;

  TLogExportHTMLStyle GetHTMLStyle() const;  // Custom with a template of one's own
  void SetHTMLStyle(TLogExportHTMLStyle style) { FHTMLStyle = style; }

 protected:
  bool Execute() override;
  bool Validate(TKQActionValidationError& errors) override;

 private:
  TKQLogExportOptions GetExportOptions() const;
  bool Export(const QString& fileName, const QString& styleSheet);
  QString GetListOfParentRun(const TKQApplication& instance) const;

  QString FOutputFile, FTemplateFile, FActionListID, FFragmentActionID;
  TExportFormat FExportFormat;
  TLogExportHTMLStyle FHTMLStyle;
  TLogExportHtmlTheme FHTMLTheme;
  TExportFragment FExportFragment = TExportFragment::expFull;
  TStringList FOtherParameters;
  bool FIncludeOutput, FErrorActionsOnly, FIncludeActionType, FIncludeActionStartTime, FIncludeActionEndTime;
  bool FIncludeActionRunTime, FIncludeSummary, FIncludeHeading, FIncludeLineNumbers, FIncludeSearch;
  bool FIncludeHiddenActions = false, FRecursiveActions = true, FNoHeaderForFragment = false;
  bool FExportFromRoot = false, FExportFromParentTarget = false;
};

}  // namespace Tarvo
