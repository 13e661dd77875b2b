// The comments of files, which are written where they stood.
//
//   # one
//   #
//   # two
//   list: [a]
//
// Callers find "one" and "two" at the list, the next collection below the root. What they remove there is not
// written, and the empty line goes with "two".
#pragma once

#include <limits>
#include <map>
#include <memory>
#include <vector>

#include <QByteArray>
#include <QString>

#include "Utils/StringList.h"

namespace Tarvo::Yaml {

QString CommentText(const QString& line);  // without the "#" and the blanks behind it

// All comments of one file, by number. Large files have many, so each takes little memory.
class TYAMLComments {
 public:
  // Where a comment stood in its collection.
  struct TPlace {
    static constexpr int AtEnd = std::numeric_limits<int>::max();

    int Index = 0;              // of the entry or item behind it, or AtEnd
    int Indent : 31 = 0;        // further than that
    bool IsBehind : 1 = false;  // it stood on the line of that, not before it
  };

  int GetCount() const { return int(FLines.size()); }
  void Add(QStringView line);  // from the "#" on
  QString GetLine(int number) const;
  TPlace& GetPlace(int number) { return FLines[size_t(number)].Place; }
  const TPlace& GetPlace(int number) const { return FLines[size_t(number)].Place; }

  // The texts of those from one number up to another; what is removed from a shared list is not written.
  TStringList ReadTexts(int begin, int end) const;
  std::shared_ptr<TStringList> ShareTexts(int begin, int end);
  bool IsKept(int number) const;

  // Those of a value that has been taken out of its collection; they come back with it. One that
  // stood at several places, as an alias does, brings those of one place at a time.
  void Release(const std::shared_ptr<void>& value, int number) { FReleased[value].push_back(number); }
  bool HasReleased() const { return !FReleased.empty(); }
  std::vector<int> TakeReleased(const std::shared_ptr<void>& value);

 private:
  struct TLine {
    qsizetype End;  // in the text
    TPlace Place;
  };

  QByteArray FText;  // UTF-8
  std::vector<TLine> FLines;
  std::map<int, std::pair<int, std::shared_ptr<TStringList>>> FShared;  // by their end, with their beginning
  std::map<std::weak_ptr<void>, std::vector<int>, std::owner_less<>> FReleased;
};

// Those that stood in one collection, and those that callers find there.
struct TYAMLPlacedComments {
  void Add(const std::shared_ptr<TYAMLComments>& source, int number, const TYAMLComments::TPlace& place);

  std::shared_ptr<TYAMLComments> Source;
  std::vector<int> Numbers;  // in the order of their places
  int Begin = 0, End = 0;    // of those for callers
  std::shared_ptr<TStringList> Texts;
};

}  // namespace Tarvo::Yaml
