// The types of filters that every file set can have.
#pragma once

#include <optional>

#include "ProjectObjects/FileSets/FileSetFilter.h"
#include "ProjectObjects/Types.h"
#include "Utils/DateTime.h"
#include "Utils/RegularExpression.h"

namespace Tarvo {

// Files with a text in them. Without a text, everything is accepted and no file is read. Until it is
// prepared, a filter takes its text as it is written.
class TKQFileSetFilterContains : public TKQFileSetFilter {
 public:
  static void Describe(TClass<TKQFileSetFilterContains, TKQFileSetFilter>& c);
  QString GetFilterInfo() const override { return u"Select files that contain a particular text string"_s; }
  bool Prepare(IKQActionInternal& action) override;
  bool TestMatch(const TFoundFile& file) const override;

 private:
  bool FCaseSensitive = false;
  QString FCompareText;
  std::optional<QString> FExpandedCompareText;
};

// Files whose full path has a text in it, or matches a regular expression. Without one, all are accepted.
class TKQFileSetFilterPathContains : public TKQFileSetFilter {
 public:
  static void Describe(TClass<TKQFileSetFilterPathContains, TKQFileSetFilter>& c);
  QString GetFilterInfo() const override {
    return u"Select files where the path contains a particular text string"_s;
  }
  bool Prepare(IKQActionInternal& action) override;
  bool TestMatch(const TFoundFile& file) const override;

 private:
  RegExOptions GetOptions() const {
    return FCaseSensitive ? RegExOptions() : RegExOptions{RegExOption::IgnoreCase};
  }

  bool FCaseSensitive = false, FIsRegExp = false;
  QString FCompareText;
  std::optional<QString> FExpandedCompareText;
  std::optional<TRegularExpression> FPattern;
};

// Files by their attributes, one character for each: read-only, system, hidden, archive. An upper-case letter
// wants the attribute, a lower-case one does not, and a point leaves it open ("R.h.").
//
// Here a file is hidden when its name begins with a point, and read-only when its owner may not write to it;
// data files have the archive attribute, and nothing is a system file.
class TKQFileSetFilterAttribs : public TKQFileSetFilter {
 public:
  static void Describe(TClass<TKQFileSetFilterAttribs, TKQFileSetFilter>& c);
  QString GetFilterInfo() const override { return u"Select files that match certain attributes"_s; }
  bool TestMatch(const TFoundFile& file) const override;

  const QString& GetAttribs() const { return FAttribs; }
  void SetAttribs(const QString& letters);  // in any order

 private:
  QString FAttribs;
};

// Files by one of their dates. The date to compare with comes from a text, or is fixed when there is none.
class TKQFileSetFilterDate : public TKQFileSetFilter {
 public:
  static void Describe(TClass<TKQFileSetFilterDate, TKQFileSetFilter>& c);
  QString GetFilterInfo() const override { return u"Select files that match a certain date/time"_s; }
  bool Prepare(IKQActionInternal& action) override;
  bool TestMatch(const TFoundFile& file) const override;

 private:
  TDateTime FExpandedDateTime, FTheDateTime;
  quint32 FGranularity = 0;  // so many seconds before or after still count as the same time
  QString FTheDateTimeAsStr;
  TFilterWhen FWhen = TFilterWhen::swBefore;
  TFileDateAttrib FFileDateAttrib = TFileDateAttrib::daCreated;
};

class TKQFileSetFilterSize : public TKQFileSetFilter {
 public:
  static void Describe(TClass<TKQFileSetFilterSize, TKQFileSetFilter>& c);
  QString GetFilterInfo() const override { return u"Select files that are of a certain size"_s; }
  bool TestMatch(const TFoundFile& file) const override;

 private:
  quint32 FSize = 0;
  TFileSizeUnits FUnits = TFileSizeUnits::fsuBytes;
  TSizeCompare FCompareBy = TSizeCompare::scLess;
};

}  // namespace Tarvo
