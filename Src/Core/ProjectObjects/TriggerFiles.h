#pragma once

#include <memory>
#include <vector>

#include "Utils/Guarded.h"
#include "Utils/Objects/Object.h"

namespace Tarvo {

class TKQCorvandContext;

// A changed file because of which an integration server has started the run.
struct TTriggerFile {
  QString FileName, Version, UserName, Action, Comment;

  QString ToString() const;     // without the version
  QString ToXMLString() const;  // as the server's file has it
};

// The changed files that have started the run. Hosts fill the list before it; scripts and expressions know it
// as "KQTriggerFiles".
class TKQTriggerFiles : public TObject {
 public:
  static void Describe(TClass<TKQTriggerFiles, TObject>& c);

  // Both put other files in place of those that are there. False when there is nothing to load.
  bool LoadFromFile(const QString& fileName);  // as the server writes it
  bool LoadFromCorvandContext(const TKQCorvandContext& context);
  void Add(TTriggerFile file) { FState.Lock()->Files.push_back(std::move(file)); }
  void Clear() { FState.Set({}); }

  std::vector<TTriggerFile> GetFiles() const { return FState.Lock()->Files; }
  qsizetype GetCount() const { return std::ssize(FState.Lock()->Files); }
  QString GetFileName() const { return FState.Lock()->FileName; }  // that was loaded last
  QString GetTriggerName() const { return FState.Lock()->TriggerName; }
  QString ToString() const;

 private:
  struct TState {
    std::vector<TTriggerFile> Files;
    QString FileName, TriggerName;
  };

  std::shared_ptr<TObject> GetItem(qsizetype index) const;  // for scripts; none when there is none

  TGuarded<TState> FState;
};

// The list of this process.
const std::shared_ptr<TKQTriggerFiles>& TriggerFiles();

}  // namespace Tarvo
