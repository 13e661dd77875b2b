// The parameters of a program, one by one.
#pragma once

#include <memory>
#include <vector>

#include "Utils/Objects/Object.h"
#include "Utils/Text.h"

namespace Tarvo {

class TParameterReader;

// How people see a value: as it is, in quotes, or in quotes only when there is a blank in it. Quotes that it
// has around it already are dropped first, but for qtNone.
enum class TQuoted { qtNone, qtSingle, qtDouble, qtAutoSingle, qtAutoDouble };

// A name such as "/out:", a value, or both.
//
// A value under a quoting rule reaches the program whole, whatever it holds. Names and qtNone values count as
// somebody has typed them: blanks in them separate arguments, double quotes group.
class TArgument : public TObject {
 public:
  static void Describe(TClass<TArgument, TObject>& c);
  TArgument(const QString& name, const QString& value, bool sensitive)
      : FName(name), FValue(value), FSensitive(sensitive) {}

  const QString& GetName() const { return FName; }
  void SetName(const QString& name) { FName = name; }
  const QString& GetValue() const { return FValue; }
  void SetValue(const QString& value) { FValue = value; }
  TQuoted GetQuoted() const { return FQuoted; }
  void SetQuoted(TQuoted quoted) { FQuoted = quoted; }
  bool GetQuoteName() const { return FQuoteName; }  // where it has no value, the rule is for the name
  void SetQuoteName(bool quote) { FQuoteName = quote; }
  const QString& GetNameSep() const { return FNameValueSeparator; }
  void SetNameSep(const QString& separator) { FNameValueSeparator = separator; }
  const QString& GetSep() const { return FSeparator; }  // before the next argument
  void SetSep(const QString& separator) { FSeparator = separator; }

  bool IsPassword() const { return FSensitive; }

  QString GetAsString() const { return Render(FName, FValue); }
  QString GetAsLogString() const;  // with "****" for a password
  void AddTo(TParameterReader& parameters) const;

 private:
  QString Render(const QString& name, const QString& value) const;

  QString FName, FValue;
  QString FSeparator = u" "_s, FNameValueSeparator = u" "_s;
  TQuoted FQuoted = TQuoted::qtAutoDouble;
  bool FQuoteName = false;
  const bool FSensitive;
};

//   line.AddArgument(u"/nologo"_s);
//   line.AddArgument(u"-o"_s, file);
//   line.AddPasswordArgument(u"-p"_s, password);
class TCommandLine : public TObject {
 public:
  using TArgumentPtr = std::shared_ptr<TArgument>;

  static void Describe(TClass<TCommandLine, TObject>& c);

  // Of the arguments that are added from now on.
  const QString& GetDefValueSep() const { return FDefaultValueSeparator; }
  void SetDefValueSep(const QString& separator) { FDefaultValueSeparator = separator; }
  const QString& GetDefArgSep() const { return FDefaultArgumentSeparator; }
  void SetDefArgSep(const QString& separator) { FDefaultArgumentSeparator = separator; }

  TArgumentPtr AddArgument(const QString& name, const QString& value = {},
                           TQuoted quoted = TQuoted::qtAutoDouble);
  TArgumentPtr AddPasswordArgument(const QString& name, const QString& value,
                                   TQuoted quoted = TQuoted::qtAutoDouble);

  // Beside an argument of the list, which can also be given by its name. None, or False, when it is not
  // there.
  TArgumentPtr AddArgumentBefore(const TArgumentPtr& argument, const QString& name, const QString& value,
                                 TQuoted quoted);
  TArgumentPtr AddArgumentBefore(const QString& argument, const QString& name, const QString& value,
                                 TQuoted quoted) {
    return AddArgumentBefore(GetArgumentByName(argument), name, value, quoted);
  }
  TArgumentPtr AddArgumentAfter(const TArgumentPtr& argument, const QString& name, const QString& value,
                                TQuoted quoted);
  TArgumentPtr AddArgumentAfter(const QString& argument, const QString& name, const QString& value,
                                TQuoted quoted) {
    return AddArgumentAfter(GetArgumentByName(argument), name, value, quoted);
  }
  bool InsertArgumentBefore(const TArgumentPtr& newArgument, const TArgumentPtr& argument);
  bool InsertArgumentBefore(const TArgumentPtr& newArgument, const QString& argument) {
    return InsertArgumentBefore(newArgument, GetArgumentByName(argument));
  }
  bool InsertArgumentAfter(const TArgumentPtr& newArgument, const TArgumentPtr& argument);
  bool InsertArgumentAfter(const TArgumentPtr& newArgument, const QString& argument) {
    return InsertArgumentAfter(newArgument, GetArgumentByName(argument));
  }

  void RemoveArgument(const TArgumentPtr& argument);
  void RemoveArgument2(const QString& name) { RemoveArgument(GetArgumentByName(name)); }
  void Clear() { FArguments.clear(); }

  int GetCount() const { return int(FArguments.size()); }
  TArgumentPtr GetArgument(int index) const;                  // none when there is none
  TArgumentPtr GetArgumentByName(const QString& name) const;  // the first; letter case matters

  // For people to read, and for the log.
  QString GetAsString() const;
  QString GetAsLogString() const;
  // For the program.
  std::vector<QString> GetArguments() const;

 private:
  TArgumentPtr CreateArgument(const QString& name, const QString& value, TQuoted quoted,
                              bool sensitive) const;
  bool Insert(const TArgumentPtr& newArgument, const TArgumentPtr& argument, int offset);
  QString Join(QString (TArgument::*text)() const) const;

  std::vector<TArgumentPtr> FArguments;
  QString FDefaultValueSeparator = u" "_s, FDefaultArgumentSeparator = u" "_s;
};

}  // namespace Tarvo
