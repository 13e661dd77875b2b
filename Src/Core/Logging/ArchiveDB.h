#pragma once

#include <map>

#include <QHash>

#include "Logging/Schema.h"
#include "Messaging/Messages.h"
#include "Utils/StringList.h"

namespace Tarvo {

// An open archive: writes the records of one run after the other, and deletes what is no longer wanted. What
// a run writes is one transaction after the other; CommitLog ends each of them.
class TKQLogArchiveDBImpl {
 public:
  TKQLogArchiveDBImpl(const QString& fileName, bool isReadOnly, const Platform::TFileModel& model,
                      const TDBProgressCallback& progress);
  ~TKQLogArchiveDBImpl();

  Platform::TDatabase& GetDatabase() { return FDatabase; }
  const QString& GetFileName() const { return FFileName; }
  const QString& GetCurrentBuildID() const { return FCurrentBuildID; }  // empty between runs

  // Records that no log has are ignored. At the end of a run, only the newest runs stay.
  void Write(const TCoreMessage& message, int maxBuildHistory);
  void TerminateBuildNOW();  // the run that is going on ends as a failed one
  void CommitLog();
  void AbandonBuild() noexcept;  // nothing more is written until the next run starts

  // These spare the run that is going on.
  void DeleteBuildLog(const QString& buildID) { DeleteBuilds({buildID}); }
  void DeleteAllData();
  void PackLogfile(const TDBProgressCallback& progress);

 private:
  struct TLogged {
    qint32 Instance;
    qint64 LogID;
  };
  struct TCounters {
    int Total = 0, Successful = 0, Skipped = 0, Error = 0, Ignored = 0;
  };
  // What the history says of a run that has ended.
  struct TOutcome {
    TDateTime EndTime;
    bool Result = false;
    bool IsStopped = false;
    Platform::TDatabaseValue ErrorActionID;
    QString LastError;
  };

  void StartBuild(const TCoreBuildStartMessage& message);
  void EndBuild(const TCoreBuildEndMessage& message, int maxBuildHistory);
  void WriteOutcome(const TOutcome& outcome);
  void FinishBuild();
  void SetLogTitle(const QString& title);
  void StartActionList(const TCoreActionListStartMessage& message);
  void EndActionList(const TCoreActionListEndMessage& message);
  void StartAction(const TCoreActionStartMessage& message);
  void EndAction(const TCoreActionEndMessage& message);
  void ActionChildrenDone(const TCoreActionChildrenDoneMessage& message);
  void SetActionLogTitle(const TCoreActionSetLogTitleMessage& message);
  void StartMessageGroup(const TCoreActionStartMessageGroupMessage& message);
  void EndMessageGroup(const TCoreActionEndMessageGroupMessage& message);
  qint64 AddMessage(qint64 logID, const QString& text, TStatusTag tag, TGroupMarker marker);

  // The row of one run of an action or action list; -1 when there is none.
  qint64 InsertRunOf(const QString& id, qint32 instance,
                     const std::function<qint64(qint64 instance)>& insert);
  qint64 GetLogIDofAction(const QString& id, qint32 instance);
  // Likewise, but raises an error that says what was to be written.
  qint64 NeedLogIDofAction(const QString& id, qint32 instance, const std::function<QString()>& what);
  QString GetLastActionErrorText(const QString& actionID, qint32 instance);
  void CheckMaximumBuilds(int maximum);
  void DeleteBuilds(const TStringList& ids);

  const QString FFileName;
  Platform::TDatabase FDatabase;
  const bool FOpenedReadOnly;

  // The run that is going on.
  QString FCurrentBuildID;
  qint64 FCurrentBuildLogID = -1;
  TCounters FCounters;
  QHash<QString, TLogged> FLogIDs;                // of the last run of each action
  std::map<qint64, std::vector<qint64>> FGroups;  // the rows with which the open groups of an action begin
};

}  // namespace Tarvo
