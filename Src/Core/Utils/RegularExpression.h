// Regular expressions in Perl's syntax. Positions in texts count from 1.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QString>

#include "Utils/Enums.h"
#include "Utils/Exceptions.h"
#include "Utils/StringList.h"

namespace Tarvo {

enum class RegExOption {
  None,
  IgnoreCase,
  MultiLine,        // "^" and "$" match at every line break
  ExplicitCapture,  // only groups with a name capture
  Compiled,         // an invalid pattern is reported at once, not when it is first used
  SingleLine,       // "." matches line breaks too
  IgnorePatternSpace
};
using RegExOptions = TSet<RegExOption>;

// The pattern is invalid, or a search became too long.
class ERegularExpressionError : public EException {
 public:
  using EException::EException;
};

// What a group has found. One that took no part in the match has the index 0 and an empty value.
class TGroup {
 public:
  TGroup() = default;
  TGroup(QString text, qsizetype begin, qsizetype length)
      : FText(std::move(text)), FBegin(begin), FLength(length), FSuccess(true) {}

  bool GetSuccess() const { return FSuccess; }  // of the whole match
  qsizetype GetIndex() const { return FBegin + 1; }
  qsizetype GetLength() const { return FLength; }
  QString GetValue() const { return FText.mid(FBegin, FLength); }

 private:
  QString FText;
  qsizetype FBegin = -1;
  qsizetype FLength = 0;
  bool FSuccess = false;
};

// A match, or the news that there is none.
class TMatch : public TGroup {
 public:
  TMatch() = default;

  // Group 0 is the whole match. A group that does not exist has no success.
  qsizetype GetGroupCount() const { return qsizetype(FGroups.size()); }
  TGroup GetGroup(qsizetype index) const;
  TGroup GetGroup(const QString& name) const;

  TMatch NextMatch() const;
  // The replacement for this match; see TRegularExpression::Replace.
  QString Result(const QString& replacement) const;

 private:
  friend class TRegularExpression;
  struct TSearch;
  TMatch(std::shared_ptr<const TSearch> search, std::vector<TGroup> groups);
  static TMatch Find(const std::shared_ptr<const TSearch>& search, qsizetype from);

  std::shared_ptr<const TSearch> FSearch;
  std::vector<TGroup> FGroups;
};

using MatchEvaluator = std::function<QString(const TMatch& match)>;

// A pattern that is compiled once and used often, also by several threads at a time.
//
// A replacement text knows the groups as $1, \1 and ${name}, and \U, \L and \E, between which letters become
// upper or lower case. \\ and \$ stand for the second character, any other "\" or "$" for itself. A count
// above 0 is the number of matches that are replaced.
class TRegularExpression {
 public:
  explicit TRegularExpression(const QString& pattern, RegExOptions options = {});

  bool IsMatch(const QString& input, qsizetype startAt = 1) const;
  TMatch Match(const QString& input, qsizetype startAt = 1) const;
  TMatch Match(const QString& input, qsizetype beginning, qsizetype length) const;  // as if it ended there
  std::vector<TMatch> Matches(const QString& input, qsizetype startAt = 1) const;

  QString Replace(const QString& input, const QString& replacement, qsizetype count = -1) const;
  QString Replace(const QString& input, const MatchEvaluator& evaluator, qsizetype count = -1) const;

  // The pieces between the matches, at most so many; behind each stands what the last group of its match has
  // found, if there are groups.
  TStringList Split(const QString& input, qsizetype count = 100, qsizetype startAt = 1) const;

 private:
  friend class TMatch;
  class TPattern;
  std::shared_ptr<const TPattern> FPattern;
};

// The same for a pattern that is used once.
class RegEx {
 public:
  static TRegularExpression NewRegularExpression(const QString& pattern, RegExOptions options = {});

  static bool IsMatch(const QString& input, const QString& pattern, RegExOptions options = {});
  static TMatch Match(const QString& input, const QString& pattern, RegExOptions options = {});
  static std::vector<TMatch> Matches(const QString& input, const QString& pattern, RegExOptions options = {});
  static QString Replace(const QString& input, const QString& pattern, const QString& replacement,
                         RegExOptions options = {});
  static QString Replace(const QString& input, const QString& pattern, const MatchEvaluator& evaluator,
                         RegExOptions options = {});
  static TStringList Split(const QString& input, const QString& pattern, RegExOptions options = {});

  // A pattern that matches the text itself; with wildcards, "*" and "?" match any characters or one.
  static QString Escape(const QString& text, bool useWildCards);
};

}  // namespace Tarvo
