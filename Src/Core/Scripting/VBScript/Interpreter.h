// The interpreter of VBScript.
#pragma once

#include <functional>
#include <memory>
#include <span>

#include "Scripting/Automation/Context.h"
#include "Scripting/Automation/ScriptError.h"
#include "Utils/Objects/Variant.h"

namespace Tarvo {

namespace VBScript {
class TMachine;
}

// One script, whose program may come from several texts.
//
//   TVBScript script(context, globals);
//   script.Compile(u"BeforeAction"_s, text);         // as a syntax check, this is all
//   script.Compile(u"Global Script"_s, globalText);
//   script.Run();                                    // what stands outside of procedures
//   script.Call(u"BeforeAction"_s, arguments);
//
// What fails raises EScriptError, with the text and line that it comes from. After the order to end, which is
// the context's, everything raises EScriptInterrupted. Only that order may come from another thread.
class TVBScript {
 public:
  // The members of globals are known to the script by their bare names, unless it declares them itself or the
  // language has them. MsgBox and InputBox are not the language's: they are expected there.
  explicit TVBScript(const std::shared_ptr<TScriptContext>& context,
                     const std::shared_ptr<IDispatch>& globals = nullptr);
  ~TVBScript();  // ends the lifetime of all objects of the script's classes
  TVBScript(const TVBScript&) = delete;
  TVBScript& operator=(const TVBScript&) = delete;

  // Whether texts compiled from now on have to declare their variables.
  void SetOptionExplicit(bool value);

  // The name and the number of the first line are those of positions. Runs nothing.
  void Compile(const QString& name, const QString& text, int firstLine = 1);
  void CheckExpression(const QString& expression) const;  // what Evaluate would refuse to read
  // Runs what the texts have outside of procedures, each text once.
  void Run();

  bool HasProcedure(QStringView name) const;
  // What the procedure changes in parameters passed by reference stands in the arguments afterwards.
  TVariant Call(QStringView name, std::span<TVariant> arguments = {});
  // During a call of the line hook, the expression sees the variables of the procedure that has halted.
  TVariant Evaluate(const QString& expression);

  // Called before each statement, with the number of procedures that are running; may raise
  // EScriptInterrupted. Without a hook, a statement costs nothing more.
  using TLineHook = std::function<void(const TScriptPosition& position, int depth)>;
  void SetLineHook(TLineHook hook);

 private:
  const std::unique_ptr<VBScript::TMachine> FMachine;
};

}  // namespace Tarvo
