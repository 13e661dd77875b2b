#include "Scripting/Automation/Objects.h"

#include "Scripting/Automation/Dictionary.h"
#include "Scripting/Automation/FileSystemObject.h"
#include "Scripting/Automation/RegExp.h"
#include "Scripting/Automation/ScriptError.h"
#include "Scripting/Automation/Shell.h"

namespace Tarvo {

std::shared_ptr<IDispatch> CreateAutomationObject(const QString& name,
                                                  const std::shared_ptr<TScriptContext>& context) {
  if (SameAscii(name, u"Scripting.FileSystemObject")) return New<TFileSystemObject>(context);
  if (SameAscii(name, u"Scripting.Dictionary")) return New<TDictionary>();
  if (SameAscii(name, u"VBScript.RegExp")) return New<TRegExp>();
  if (SameAscii(name, u"WScript.Shell")) return New<TShell>(context);
  throw EScriptError(TScriptErrorNumber::CannotCreateObject, name);
}

std::shared_ptr<IDispatch> OpenTextStream(const QString& path, int mode, bool create,
                                          const std::shared_ptr<TScriptContext>& context) {
  return OpenForScript(context->ExpandPath(path), mode, create, {});
}

void EndInTurn(std::shared_ptr<void> reference) {
  constexpr int deepest = 32;
  static thread_local int depth = 0;
  static thread_local std::vector<std::shared_ptr<void>> waiting;
  if (depth == deepest) return waiting.push_back(std::move(reference));
  ++depth;
  reference.reset();
  while (depth == 1 && !waiting.empty()) {
    reference = std::move(waiting.back());
    waiting.pop_back();
    reference.reset();
  }
  --depth;
}

}  // namespace Tarvo
