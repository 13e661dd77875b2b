#pragma once

#include "Actions/Types.h"
#include "ProjectObjects/ObjectCollection.h"

namespace Tarvo {

class IKQActionInternal;

// False also where a name is missing, and only the separator of %NAME%/ is left: that would mean all files,
// or none. The reason is then a message of the action. In a pattern, the empty line that a program has
// written is no name, either. A blank alone is one: people write it where nothing is to be left out.
bool ExpandName(IKQActionInternal& action, const QString& label, const QString& text, QString& result,
                bool isPattern = false);

// Files that a file set takes, or leaves out. See FileSetRules.h for what can be written.
class TKQFileSetPattern : public TSerializableObject {
 public:
  static void Describe(TClass<TKQFileSetPattern, TSerializableObject>& c);

  const QString& GetItem() const { return FItem; }
  void SetItem(const QString& item) { FItem = item; }
  const QString& GetComment() const { return FComment; }
  void SetComment(const QString& comment) { FComment = comment; }  // names the pattern in messages

  // Only for files to take.
  bool GetRecurse() const { return FRecurse; }
  void SetRecurse(bool recurse) { FRecurse = recurse; }
  TIncludedAttributes GetIncludedAttributes() const { return FIncludedAttributes; }
  void SetIncludedAttributes(TIncludedAttributes attributes) { FIncludedAttributes = attributes; }
  bool GetDirectoriesOnly() const { return FIncludedAttributes == TIncludedAttributes::DirectoriesOnly; }
  void SetDirectoriesOnly(bool directoriesOnly);  // else files only

  // Expands the item. False when it cannot; the reason is then a message of the action.
  bool Prepare(IKQActionInternal& action, bool isInclude);
  // As it is written, until it has been expanded.
  const QString& GetExpandedItem() const { return FExpandedItem.isEmpty() ? FItem : FExpandedItem; }

 private:
  bool FRecurse = false;
  QString FComment, FItem, FExpandedItem;
  TIncludedAttributes FIncludedAttributes = TIncludedAttributes::FilesAndDirectories;
};

class TKQFileSetPatternList : public TObjectCollection<TKQFileSetPattern> {
 public:
  static void Describe(TClass<TKQFileSetPatternList, TSerializableObject>& c);

  const QString& GetName() const { return FName; }
  void SetName(const QString& name) { FName = name; }
  std::shared_ptr<TKQFileSetPattern> AddFileSetPattern();  // a new one

 private:
  QString FName;  // tells a file set which of its two lists this is
};

}  // namespace Tarvo
