#include "Scripting/Automation/AutomationObject.h"
#include "Scripting/VBScript/BuiltIns.h"
#include "Scripting/VBScript/Classes.h"
#include "Scripting/VBScript/Dates.h"

namespace Tarvo::VBScript {

namespace {

using enum TScriptErrorNumber;
using TValues = std::span<TValue>;

TValue CBool(TFrame&, TValues arguments) { return TValue(arguments[0].ToBoolean()); }
TValue CCur(TFrame&, TValues arguments) { return {TKind::Currency, arguments[0].ToCurrency()}; }
TValue CDate(TFrame&, TValues arguments) { return {TKind::Date, arguments[0].ToDate()}; }
TValue CDbl(TFrame&, TValues arguments) { return {TKind::Double, arguments[0].ToDouble()}; }
TValue CStr(TFrame&, TValues arguments) { return TValue(arguments[0].ToText()); }

TValue CSng(TFrame&, TValues arguments) {
  const float value = float(arguments[0].ToDouble());
  if (std::isinf(value)) throw EScriptError(Overflow);
  return {TKind::Single, double(value)};
}

template <TKind Kind>
TValue ToWhole(TFrame&, TValues arguments) {
  return {Kind, arguments[0].ToWhole(Kind)};
}

// By the kind of value.
struct TKindName {
  int Type;
  QStringView Name;
};

TKindName NameOf(TKind kind) {
  switch (kind) {
    case TKind::Missing:
    case TKind::Reference:
      return {10, u"Error"};
    case TKind::Empty:
      return {0, u"Empty"};
    case TKind::Null:
      return {1, u"Null"};
    case TKind::Boolean:
      return {11, u"Boolean"};
    case TKind::Byte:
      return {17, u"Byte"};
    case TKind::Integer:
      return {2, u"Integer"};
    case TKind::Long:
      return {3, u"Long"};
    case TKind::LongLong:
      return {20, u"LongLong"};
    case TKind::Single:
      return {4, u"Single"};
    case TKind::Double:
      return {5, u"Double"};
    case TKind::Currency:
      return {6, u"Currency"};
    case TKind::Date:
      return {7, u"Date"};
    case TKind::Text:
      return {8, u"String"};
    case TKind::Object:
      return {9, u"Object"};
    case TKind::Array:
      return {8192 + 12, u"Variant()"};
  }
  return {};
}

TValue VarType(TFrame&, TValues arguments) {
  return {TKind::Integer, qint64(NameOf(arguments[0].GetKind()).Type)};
}

TValue TypeNameOf(TFrame&, TValues arguments) {
  const TValue& value = arguments[0];
  if (value.IsObject()) {
    const IDispatch* const object = value.GetObject().get();
    if (!object) return TValue(u"Nothing"_s);
    if (const auto* instance = dynamic_cast<const TInstance*>(object); instance && instance->IsAlive())
      return TValue(instance->GetClassName());
    if (const auto* known = dynamic_cast<const TAutomationObject*>(object))
      return TValue(known->GetTypeName());
  }
  return TValue(NameOf(value.GetKind()).Name.toString());
}

TValue IsArray(TFrame&, TValues arguments) { return TValue(arguments[0].GetKind() == TKind::Array); }
TValue IsEmpty(TFrame&, TValues arguments) { return TValue(arguments[0].GetKind() == TKind::Empty); }
TValue IsNull(TFrame&, TValues arguments) { return TValue(arguments[0].IsNull()); }
TValue IsObject(TFrame&, TValues arguments) { return TValue(arguments[0].IsObject()); }

TValue IsDate(TFrame&, TValues arguments) {
  double days = 0;
  const TValue& value = arguments[0];
  return TValue(value.GetKind() == TKind::Date ||
                (value.GetKind() == TKind::Text && TryTextToDate(value.GetText(), days)));
}

TValue IsNumeric(TFrame&, TValues arguments) {
  double number = 0;
  switch (arguments[0].GetKind()) {
    case TKind::Text:
      return TValue(TryTextToNumber(arguments[0].GetText(), number));
    case TKind::Null:
    case TKind::Date:
    case TKind::Object:
    case TKind::Array:
    case TKind::Missing:
      return TValue(false);
    default:
      return TValue(true);
  }
}

TValue ArrayOf(TFrame&, TValues arguments) {
  std::vector<TValue> items;
  for (const TValue& argument : arguments) items.push_back(TValue(argument).ForVariable());
  return TValue(std::make_shared<TArray>(std::move(items)));
}

qint64 UpperBoundOf(TValues arguments) {
  if (arguments[0].GetKind() != TKind::Array) throw EScriptError(TypeMismatch);
  return arguments[0].GetArray()->GetUpperBound(int(WholeOr(arguments, 1, 1)));
}

TValue UBound(TFrame&, TValues arguments) { return {TKind::Long, UpperBoundOf(arguments)}; }

TValue LBound(TFrame&, TValues arguments) {
  UpperBoundOf(arguments);
  return {TKind::Long, qint64(0)};
}

constexpr TBuiltIn ValueFunctionTable[] = {
    {u"Array", 0, AnyCount, ArrayOf},
    {u"CBool", 1, 1, CBool},
    {u"CByte", 1, 1, ToWhole<TKind::Byte>},
    {u"CCur", 1, 1, CCur},
    {u"CDate", 1, 1, CDate},
    {u"CDbl", 1, 1, CDbl},
    {u"CInt", 1, 1, ToWhole<TKind::Integer>},
    {u"CLng", 1, 1, ToWhole<TKind::Long>},
    {u"CSng", 1, 1, CSng},
    {u"CStr", 1, 1, CStr},
    {u"IsArray", 1, 1, IsArray},
    {u"IsDate", 1, 1, IsDate},
    {u"IsEmpty", 1, 1, IsEmpty},
    {u"IsNull", 1, 1, IsNull},
    {u"IsNumeric", 1, 1, IsNumeric},
    {u"IsObject", 1, 1, IsObject},
    {u"LBound", 1, 2, LBound},
    {u"TypeName", 1, 1, TypeNameOf},
    {u"UBound", 1, 2, UBound},
    {u"VarType", 1, 1, VarType},
};

}  // namespace

std::span<const TBuiltIn> ValueFunctions() { return ValueFunctionTable; }

}  // namespace Tarvo::VBScript
