// Scripts of hosts and of action packages, which belong to no running action.
#include <thread>

#include "Actions/ActionScript.h"
#include "Scripting/EventWrapper.h"
#include "Scripting/PackageScript.h"
#include "Scripting/Provider.h"
#include "Support.h"

namespace Tarvo {
namespace {

const QString JS = u"JavaScript"_s, VB = u"VBScript"_s;

TVariant Call(TTarvoActiveScriptingEngine& script, const QString& name,
              std::vector<TVariant> arguments = {}) {
  return script.DispatchMethod(name, arguments);
}

TEST(HostScript, KeepsItsStateFromCallToCall) {
  for (const auto& [language, text] :
       {std::pair(JS, u"var n = 0;\nfunction Count(by) { n += by; return n; }"_s),
        std::pair(VB, u"n = 0\nFunction Count(by)\nn = n + by\nCount = n\nEnd Function"_s)}) {
    TTarvoActiveScriptingEngine script(language);
    script.SetScript({{u"Counter"_s, text}});
    Call(script, u"Count"_s, {2});
    EXPECT_EQ(Call(script, u"Count"_s, {3}), TVariant(5));
    EXPECT_EQ(script.Evaluate(u"Count(1) * n"_s), TVariant(36));
    EXPECT_EQ(Call(script, u"Nothing"_s), TVariant());
    script.InterruptScript();  // while nothing runs
    EXPECT_EQ(Call(script, u"Count"_s, {0}), TVariant(6));
    script.SetScript({{u"Counter"_s, text}});
    EXPECT_EQ(Call(script, u"Count"_s, {0}), TVariant(0));
  }
}

TEST(HostScript, StartsAnewWhenItHasBeenInterrupted) {
  TTarvoActiveScriptingEngine script(VB);
  script.SetScript({{{}, u"n = 1\nSub Wait\nn = 2\nDo : Loop\nEnd Sub"_s}});
  std::jthread other([&] {
    while (!script.IsRunning()) std::this_thread::yield();
    script.InterruptScript();
  });
  EXPECT_THROW(Call(script, u"Wait"_s), EScriptInterrupted);
  EXPECT_EQ(script.Evaluate(u"n"_s), TVariant(1));
}

TEST(HostScript, HandlesEvents) {
  TTarvoActiveScriptingEngine script(VB);
  script.SetScript({{{}, u"Sub KeyPress(sender, key)\nkey = sender & key\nEnd Sub"_s}});
  QString seen;
  std::function<void(const QString&, QString&)> onKeyPress = [&](const QString&, QString& key) {
    seen = key;
  };
  QString key = u"b"_s;
  {
    const TEventWrapper keyPress(script, onKeyPress, u"KeyPress"_s, true);
    onKeyPress(u"a"_s, key);
    EXPECT_EQ(key, u"ab"_s);
    EXPECT_EQ(seen, u"ab"_s);
  }
  onKeyPress(u"a"_s, key);
  EXPECT_EQ(key, u"ab"_s);
}

TEST(PackageScript, ReturnsAndChangesValues) {
  for (const auto& [language, code, procedure] :
       {std::tuple(JS, u"Count = Count + Step + common();\nreturn Count > 5;"_s, u"Count = 1;"_s),
        std::tuple(VB, u"Count = Count + Step + common()\nOnExecute = Count > 5"_s, u"Count = 1"_s)}) {
    const auto engine = ScriptEngineProvider().GetScriptEngine(language, nullptr);
    const QString common = language == JS ? u"function common() { return more(); }"_s
                                          : u"Function common()\ncommon = more()\nEnd Function"_s;
    const QString more =
        language == JS ? u"function more() { return 1; }"_s : u"Function more()\nmore = 1\nEnd Function"_s;
    TPackageScript script;
    script.Name = u"OnExecute"_s;
    script.Code = code;
    script.Params = {{.Name = u"Count"_s, .ParamType = TScriptParamType::ptVar, .Value = 3},
                     {.Name = u"Step"_s, .Value = 2}};
    EXPECT_TRUE(engine->ExecuteScript(script, common, more));
    EXPECT_EQ(script.Result, TVariant(true));
    EXPECT_EQ(script.Params[0].Value, TVariant(6));

    script.Type = TKQScriptType::stProcedure;
    script.Code = procedure;
    EXPECT_TRUE(engine->ExecuteScript(script, common, more));
    EXPECT_EQ(script.Result, TVariant(true));  // as it was
    EXPECT_EQ(script.Params[0].Value, TVariant(1));
  }
}

TEST(PackageScript, RaisesItsErrorsWithThePlace) {
  TPackageScript script;
  script.Name = u"OnLoaded"_s;
  script.Code = u"f();"_s;
  const auto engine = ScriptEngineProvider().GetScriptEngine(JS, nullptr);
  const auto errorWith = [&](const QString& action, const QString& package) {
    return MessageOf([&] { engine->ExecuteScript(script, action, package); });
  };
  const QString begin =
      u"Error Executing script : OnLoaded\r\nJavaScript runtime error\r\nReferenceError: "_s;
  EXPECT_EQ(errorWith({}, {}), begin + u"f is not defined\r\nLine: 2"_s);
  EXPECT_EQ(errorWith(u"\nfunction f() { g(); }"_s, {}),
            begin + u"g is not defined\r\nIn Action CommonScript, Line: 2"_s);
  EXPECT_EQ(errorWith({}, u"function f() {\n\nh(); }"_s),
            begin + u"h is not defined\r\nIn Package Common Script, Line: 3"_s);
  script.Type = TKQScriptType::stStandalone;
  EXPECT_EQ(errorWith({}, {}), u"Error Executing script : OnLoaded\r\nWrong scripttype"_s);
  script.Code = u" "_s;
  EXPECT_TRUE(engine->ExecuteScript(script, {}, {}));
}

TEST(Languages, WriteWhatStandsAroundAScript) {
  const TScriptParams params = {{.Name = u"Action"_s},
                                {.Name = u"Skip"_s, .ParamType = TScriptParamType::ptVar}};
  const auto js = ScriptEngines().GetEngineClass(u"javascript"),
             vb = ScriptEngines().GetEngineClass(u"vbscript");
  EXPECT_EQ(js->GetScriptHeader(u"F"_s, params, true), u"function F(Action, Skip_) {"_s);
  EXPECT_EQ(js->GetScriptFooter(), u"};"_s);
  EXPECT_EQ(vb->GetScriptHeader(u"F"_s, params, false), u"Sub F(Action, Skip)"_s);
  EXPECT_EQ(vb->GetActionDefScriptFunctionHeader(u"F"_s, u"X_"_s, {u"a=1"_s, u"b"_s}),
            u"Function X_F(a, b)"_s);
}

TEST(Languages, CheckSyntaxWithoutRunningAnything) {
  const struct {
    QString Language, Text;
    int Line, Character;
  } cases[] = {{JS, u"function f() {\n  return 1;\n}"_s, 0, 0},
               {JS, u"function f() {\n  x y\n}"_s, 2, 5},
               {VB, u"Sub f()\nEnd Sub\nErr.Raise 5"_s, 0, 0},
               {VB, u"Sub f()\nx = )\nEnd Sub"_s, 2, 5}};
  for (const auto& [language, text, line, character] : cases) {
    const auto error = ScriptEngineProvider().GetScriptEngine(language, nullptr)->CheckScriptSyntax(text);
    EXPECT_EQ(error.has_value(), line != 0) << text.toStdString();
    const auto place = error.value_or(TScriptSyntaxError());
    EXPECT_EQ(std::pair(place.Line, place.Character), std::pair(line, character));
  }
}

}  // namespace
}  // namespace Tarvo
