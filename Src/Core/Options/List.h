#pragma once

#include "Options/OptionsObject.h"

namespace Tarvo {

// The live objects of all groups that were registered when the list was made, in that order. Loading and
// saving belong to the host's main thread.
class TKQOptionsList {
 public:
  using TObjects = std::vector<std::shared_ptr<TKQOptionsObject>>;

  explicit TKQOptionsList(TObjects objects) : FObjects(std::move(objects)) {}
  static void Load(TObjects objects);  // from their files

  const TObjects& GetObjects() const { return FObjects; }
  // Letter case does not matter. None when there is no such group.
  std::shared_ptr<TKQOptionsObject> GetOptionsObject(const QString& category, const QString& name) const;
  // The first group that has the name, or the text in the name of its section.
  std::shared_ptr<TKQOptionsObject> GetOptionsObject(const QString& nameOrKey) const;

  bool IsModified() const;
  void LoadOptions() const { Load(FObjects); }  // changes that were not saved are lost
  // Groups that have not changed here stay as other processes have saved them. Those that cannot be saved are
  // left out, which raises at the end. Force does not raise, and tries to save the options of all users even
  // where their file does not look writable.
  void SaveOptions(bool force = false, bool writeVersionMarker = false) const;

 private:
  struct TWrittenGroup {
    TKQOptionsObject& Options;
    TOptionChanges Changes;
  };

  static void LoadGroup(TKQOptionsObject& options);
  static TWrittenGroup WriteGroup(TKQOptionsObject& options);
  static void Commit(TKQOptionType type, std::vector<TWrittenGroup>& groups);
  QString SaveUserOptions() const;
  QString SaveMachineOptions(bool force) const;

  const TObjects FObjects;
};

}  // namespace Tarvo
