#pragma once

#include "Platform/Folder.h"
#include "ProjectObjects/ObjectCollection.h"
#include "ProjectObjects/TypeRegistry.h"

namespace Tarvo {

class IKQActionInternal;
class IKQFileSetFilterFrame;

// What the patterns of a file set have found.
struct TFoundFile {
  QString Path, Name;
  Platform::TFileStatus Status;
  bool IsExcludedAtItsPlace = false;  // see TFileRec
};

// Narrows a file set: only files that all of its filters accept are listed. A type of filter is a class with
// a title, by which people choose it; see FileSetFilters.h.
class TKQFileSetFilter : public TSerializableObject {
 public:
  static void Describe(TClass<TKQFileSetFilter, TSerializableObject>& c);

  QString GetTypeName() const { return GetClass().GetTitle(); }
  virtual QString GetFilterInfo() const = 0;  // what it selects, for people

  // Comes before the tests. False when a text cannot be expanded; the reason is then a message of the action.
  virtual bool Prepare(IKQActionInternal& /*action*/) { return true; }
  virtual bool TestMatch(const TFoundFile& file) const = 0;
};

class TKQFileSetFilterList : public TObjectCollection<TKQFileSetFilter> {
 public:
  static void Describe(TClass<TKQFileSetFilterList, TSerializableObject>& c);

 private:
  std::shared_ptr<TKQFileSetFilter> AddFilter(const QString& type);  // for scripts; none when there is none
};

using TFileSetFilterFrameClass = std::shared_ptr<IKQFileSetFilterFrame> (*)();

// The types of filters, and the frames in which a host lets people edit them.
class TKQFileSetFilterRegistry : public TTypeRegistry<TKQFileSetFilter> {
 public:
  // The first frame for a type stays.
  void RegisterFilterFrame(const TClassInfo& filter, TFileSetFilterFrameClass frame) {
    FFrames.Lock()->emplace(&filter, frame);
  }
  TFileSetFilterFrameClass GetFilterFrame(const TClassInfo& filter) const;  // none when there is none

 private:
  TGuarded<std::unordered_map<const TClassInfo*, TFileSetFilterFrameClass>> FFrames;
};

TKQFileSetFilterRegistry& FileSetFilterRegistry();

}  // namespace Tarvo
