#include "Scripting/VBScript/BuiltIns.h"

namespace Tarvo::VBScript {

namespace {

constexpr struct {
  QStringView Name;
  int Value;
} Numbers[] = {
    {u"vbBinaryCompare", 0},
    {u"vbTextCompare", 1},
    {u"vbDatabaseCompare", 2},

    {u"vbSunday", 1},
    {u"vbMonday", 2},
    {u"vbTuesday", 3},
    {u"vbWednesday", 4},
    {u"vbThursday", 5},
    {u"vbFriday", 6},
    {u"vbSaturday", 7},
    {u"vbUseSystemDayOfWeek", 0},
    {u"vbUseSystem", 0},
    {u"vbFirstJan1", 1},
    {u"vbFirstFourDays", 2},
    {u"vbFirstFullWeek", 3},
    {u"vbGeneralDate", 0},
    {u"vbLongDate", 1},
    {u"vbShortDate", 2},
    {u"vbLongTime", 3},
    {u"vbShortTime", 4},

    {u"vbObjectError", -2147221504},
    {u"vbUseDefault", -2},
    {u"vbTrue", -1},
    {u"vbFalse", 0},

    {u"vbOKOnly", 0},
    {u"vbOKCancel", 1},
    {u"vbAbortRetryIgnore", 2},
    {u"vbYesNoCancel", 3},
    {u"vbYesNo", 4},
    {u"vbRetryCancel", 5},
    {u"vbCritical", 16},
    {u"vbQuestion", 32},
    {u"vbExclamation", 48},
    {u"vbInformation", 64},
    {u"vbDefaultButton1", 0},
    {u"vbDefaultButton2", 256},
    {u"vbDefaultButton3", 512},
    {u"vbDefaultButton4", 768},
    {u"vbApplicationModal", 0},
    {u"vbSystemModal", 4096},
    {u"vbMsgBoxHelpButton", 16384},
    {u"vbMsgBoxSetForeground", 65536},
    {u"vbMsgBoxRight", 524288},
    {u"vbMsgBoxRtlReading", 1048576},
    {u"vbOK", 1},
    {u"vbCancel", 2},
    {u"vbAbort", 3},
    {u"vbRetry", 4},
    {u"vbIgnore", 5},
    {u"vbYes", 6},
    {u"vbNo", 7},

    {u"vbBlack", 0x000000},
    {u"vbRed", 0x0000FF},
    {u"vbGreen", 0x00FF00},
    {u"vbYellow", 0x00FFFF},
    {u"vbBlue", 0xFF0000},
    {u"vbMagenta", 0xFF00FF},
    {u"vbCyan", 0xFFFF00},
    {u"vbWhite", 0xFFFFFF},

    {u"vbEmpty", 0},
    {u"vbNull", 1},
    {u"vbInteger", 2},
    {u"vbLong", 3},
    {u"vbSingle", 4},
    {u"vbDouble", 5},
    {u"vbCurrency", 6},
    {u"vbDate", 7},
    {u"vbString", 8},
    {u"vbObject", 9},
    {u"vbError", 10},
    {u"vbBoolean", 11},
    {u"vbVariant", 12},
    {u"vbDataObject", 13},
    {u"vbDecimal", 14},
    {u"vbByte", 17},
    {u"vbArray", 8192},
};

constexpr struct {
  QStringView Name, Value;
} Texts[] = {
    {u"vbCr", u"\r"},       {u"vbLf", u"\n"},  {u"vbCrLf", u"\r\n"},      {u"vbNewLine", u"\r\n"},
    {u"vbFormFeed", u"\f"}, {u"vbTab", u"\t"}, {u"vbVerticalTab", u"\v"},
};

TNameMap<TValue> MakeConstants() {
  TNameMap<TValue> constants;
  for (const auto& [name, value] : Numbers) constants.emplace(name.toString(), TValue::Whole(value));
  for (const auto& [name, value] : Texts) constants.emplace(name.toString(), TValue(value.toString()));
  constants.emplace(u"vbNullChar"_s, TValue(QString(QChar(0))));
  constants.emplace(u"vbNullString"_s, TValue(u""_s));
  return constants;
}

TNameMap<const TBuiltIn*> MakeFunctions() {
  TNameMap<const TBuiltIn*> functions;
  for (const auto& subject :
       {TextFunctions(), NumberFunctions(), DateFunctions(), ValueFunctions(), ScriptFunctions()})
    for (const TBuiltIn& function : subject) functions.emplace(function.Name.toString(), &function);
  return functions;
}

}  // namespace

const TBuiltIn* FindBuiltIn(QStringView name) {
  static const TNameMap<const TBuiltIn*> functions = MakeFunctions();
  const auto* const found = FindName(functions, name);
  return found ? *found : nullptr;
}

const TValue* FindBuiltInConstant(QStringView name) {
  static const TNameMap<TValue> constants = MakeConstants();
  return FindName(constants, name);
}

}  // namespace Tarvo::VBScript
