#pragma once

#include "Scripting/VBScript/Interpreter.h"
#include "Support.h"

namespace Tarvo {

// What the scripts of these tests find beside their language: Print, a variable and a method that changes its
// argument.
class TTestHost : public IDispatch {
 public:
  TMemberKind FindMember(QStringView name) const override {
    if (SameAscii(name, u"Counter")) return TMemberKind::Property;
    const bool isMethod = SameAscii(name, u"Print") || SameAscii(name, u"Double") || SameAscii(name, u"Fail");
    return isMethod ? TMemberKind::Method : TMemberKind::None;
  }

  TVariant Invoke(QStringView name, std::span<TVariant> arguments) override {
    if (SameAscii(name, u"Counter")) return Counter;
    if (SameAscii(name, u"Fail")) throw EConvertError(u"It has failed."_s);
    if (SameAscii(name, u"Double")) {
      arguments[0] = arguments[0].ToInteger() * 2;
      return {};
    }
    for (const TVariant& argument : arguments) {
      if (!Output.isEmpty()) Output += u' ';
      Output += argument.GetKind() == TVariant::TKind::Null ? u"Null"_s : argument.ToText();
    }
    return {};
  }

  void Put(QStringView, std::span<TVariant> arguments) override { Counter = arguments[0]; }
  std::vector<QString> GetMemberNames() const override { return {}; }

  QString Output;
  TVariant Counter = u"2"_s;
};

struct TTestScript {
  explicit TTestScript(std::stop_token stop = {}, const QString& folder = {})
      : Script(std::make_shared<TScriptContext>(folder, std::move(stop)), Host) {}

  QString Run(const QString& text) {
    Host->Output.clear();
    Script.Compile(u"Test"_s, text);
    Script.Run();
    return Host->Output;
  }

  const std::shared_ptr<TTestHost> Host = std::make_shared<TTestHost>();
  TVBScript Script;
};

}  // namespace Tarvo
