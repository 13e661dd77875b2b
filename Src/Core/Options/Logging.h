#pragma once

#include "Logging/Types.h"
#include "Options/OptionsObject.h"

namespace Tarvo {

// What the log shows, and how it is exported.
class TKQLogOptions : public TKQOptionsObject {
 public:
  static void Describe(TClass<TKQLogOptions, TKQOptionsObject>& c);
  QString GetOptionsCategory() const override { return u"Orvane"_s; }
  QString GetOptionKey() const override { return u"Orvane\\Logging"_s; }

  void LoadOptions(TKQOptionsStore& store) override;

  // Not a change to be saved.
  void SetLiveLoggingForThisRun(bool value) { FLiveLogging.Set(value); }
  void AssignOtherXMLOptions(const QString& lines) { SetOtherXMLOptions(TStringList::FromText(lines)); }

  bool GetConfirmClearLogFile() const { return FConfirmClearLogFile.Get(); }
  void SetConfirmClearLogFile(bool value) { Change(FConfirmClearLogFile, value); }
  bool GetConfirmDeleteRunLog() const { return FConfirmDeleteRunLog.Get(); }
  void SetConfirmDeleteRunLog(bool value) { Change(FConfirmDeleteRunLog, value); }
  bool GetIncludeActionOutput() const { return FIncludeActionOutput.Get(); }
  void SetIncludeActionOutput(bool value) { Change(FIncludeActionOutput, value); }
  bool GetOnlyIncludeErrorAction() const { return FOnlyIncludeErrorAction.Get(); }
  void SetOnlyIncludeErrorAction(bool value) { Change(FOnlyIncludeErrorAction, value); }
  int GetLogHistoryCount() const { return FLogHistoryCount.Get(); }
  void SetLogHistoryCount(int value) { Change(FLogHistoryCount, value); }
  TExportFormat GetDefExportFormat() const { return FDefExportFormat.Get(); }
  void SetDefExportFormat(TExportFormat value) { Change(FDefExportFormat, value); }
  TLogExportHtmlTheme GetDefLogExportHtmlTheme() const { return FDefLogExportHtmlTheme.Get(); }
  void SetDefLogExportHtmlTheme(TLogExportHtmlTheme value) { Change(FDefLogExportHtmlTheme, value); }
  TLogExportHTMLStyle GetDefLogExportHtmlStyle() const { return FDefLogExportHtmlStyle.Get(); }
  void SetDefLogExportHtmlStyle(TLogExportHTMLStyle value) { Change(FDefLogExportHtmlStyle, value); }
  QString GetDefaultHTMLExportTemplate() const { return FDefaultHTMLExportTemplate.Get(); }
  void SetDefaultHTMLExportTemplate(const QString& value) { Change(FDefaultHTMLExportTemplate, value); }
  bool GetIncludeActionRunTime() const { return FIncludeActionRunTime.Get(); }
  void SetIncludeActionRunTime(bool value) { Change(FIncludeActionRunTime, value); }
  bool GetIncludeActionStartTime() const { return FIncludeActionStartTime.Get(); }
  void SetIncludeActionStartTime(bool value) { Change(FIncludeActionStartTime, value); }
  bool GetIncludeActionEndTime() const { return FIncludeActionEndTime.Get(); }
  void SetIncludeActionEndTime(bool value) { Change(FIncludeActionEndTime, value); }
  bool GetIncludeActionType() const { return FIncludeActionType.Get(); }
  void SetIncludeActionType(bool value) { Change(FIncludeActionType, value); }
  bool GetIncludeSummary() const { return FIncludeSummary.Get(); }
  void SetIncludeSummary(bool value) { Change(FIncludeSummary, value); }
  bool GetIncludeHeading() const { return FIncludeHeading.Get(); }
  void SetIncludeHeading(bool value) { Change(FIncludeHeading, value); }
  bool GetIncludeLineNumbers() const { return FIncludeLineNumbers.Get(); }
  void SetIncludeLineNumbers(bool value) { Change(FIncludeLineNumbers, value); }
  bool GetIncludeSearch() const { return FIncludeSearch.Get(); }
  void SetIncludeSearch(bool value) { Change(FIncludeSearch, value); }
  TStringList GetOtherXMLOptions() const { return FOtherXMLOptions.Get(); }
  void SetOtherXMLOptions(const TStringList& value) { Change(FOtherXMLOptions, value); }
  bool GetAutoCollapse() const { return FAutoCollapse.Get(); }
  void SetAutoCollapse(bool value) { Change(FAutoCollapse, value); }
  bool GetLiveLogging() const { return FLiveLogging.Get(); }
  void SetLiveLogging(bool value) { Change(FLiveLogging, value); }
  bool GetShowMessagesError() const { return FShowMessagesError.Get(); }
  void SetShowMessagesError(bool value) { Change(FShowMessagesError, value); }
  bool GetShowMessagesInfo() const { return FShowMessagesInfo.Get(); }
  void SetShowMessagesInfo(bool value) { Change(FShowMessagesInfo, value); }
  bool GetShowMessagesSuccess() const { return FShowMessagesSuccess.Get(); }
  void SetShowMessagesSuccess(bool value) { Change(FShowMessagesSuccess, value); }
  bool GetShowMessagesWarning() const { return FShowMessagesWarning.Get(); }
  void SetShowMessagesWarning(bool value) { Change(FShowMessagesWarning, value); }
  bool GetShowMessageHierarchy() const { return FShowMessageHierarchy.Get(); }
  void SetShowMessageHierarchy(bool value) { Change(FShowMessageHierarchy, value); }
  bool GetShowHiddenActions() const { return FShowHiddenActions.Get(); }
  void SetShowHiddenActions(bool value) { Change(FShowHiddenActions, value); }
  bool GetSwitchToLiveLoggingTabIfEnabled() const { return FSwitchToLiveLoggingTabIfEnabled.Get(); }
  void SetSwitchToLiveLoggingTabIfEnabled(bool value) { Change(FSwitchToLiveLoggingTabIfEnabled, value); }

 private:
  TGuarded<bool> FConfirmClearLogFile{true};
  TGuarded<bool> FConfirmDeleteRunLog{true};
  TGuarded<bool> FIncludeActionOutput{true};
  TGuarded<bool> FOnlyIncludeErrorAction{false};
  TGuarded<int> FLogHistoryCount{25};
  TGuarded<TExportFormat> FDefExportFormat{TExportFormat::efHTML};
  TGuarded<TLogExportHtmlTheme> FDefLogExportHtmlTheme{TLogExportHtmlTheme::Unset};
  TGuarded<TLogExportHTMLStyle> FDefLogExportHtmlStyle{TLogExportHTMLStyle::Flat};
  TGuarded<QString> FDefaultHTMLExportTemplate{u"ConvertLogToHTML.xsl"_s};
  TGuarded<bool> FIncludeActionRunTime{true};
  TGuarded<bool> FIncludeActionStartTime{true};
  TGuarded<bool> FIncludeActionEndTime{true};
  TGuarded<bool> FIncludeActionType{true};
  TGuarded<bool> FIncludeSummary{true};
  TGuarded<bool> FIncludeHeading{true};
  TGuarded<bool> FIncludeLineNumbers{true};
  TGuarded<bool> FIncludeSearch{true};
  TGuarded<TStringList> FOtherXMLOptions;
  TGuarded<bool> FAutoCollapse{true};
  TGuarded<bool> FLiveLogging{false};
  TGuarded<bool> FShowMessagesError{true};
  TGuarded<bool> FShowMessagesInfo{true};
  TGuarded<bool> FShowMessagesSuccess{true};
  TGuarded<bool> FShowMessagesWarning{true};
  TGuarded<bool> FShowMessageHierarchy{true};
  TGuarded<bool> FShowHiddenActions{false};
  TGuarded<bool> FSwitchToLiveLoggingTabIfEnabled{true};
};

std::shared_ptr<TKQLogOptions> LogOptions();

}  // namespace Tarvo
