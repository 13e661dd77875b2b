#include "Scripting/Automation/Shell.h"

#include "Platform/RunningProgram.h"
#include "Scripting/Automation/ScriptError.h"
#include "Utils/MainThread.h"
#include "Utils/Objects/ClassTable.h"
#include "Utils/Path.h"
#include "Utils/RunProcess.h"

namespace Tarvo {

namespace {

std::unique_ptr<Platform::TRunningProgram> Start(const QString& command, TScriptContext& context) {
  std::vector<QString> arguments = SplitParameters(command);
  if (arguments.empty()) throw EScriptError(TScriptErrorNumber::InvalidCall);
  Platform::TProgramStart start;
  start.Program = ToHostPath(arguments.front());
  start.Arguments.assign(arguments.begin() + 1, arguments.end());
  start.Folder = context.GetCurrentDir();
  start.Variables = &context.GetEnvironment();
  Platform::TStartError error;
  auto program = Platform::TRunningProgram::Start(start, error);
  constexpr int cannotFindFile = int(0x80070002);
  if (!program) throw EScriptError(cannotFindFile, error.Message, {}, start.Program);
  return program;
}

}  // namespace

void TShellEnvironment::Describe(TClass<TShellEnvironment, TAutomationObject>& c) {
  c.Property("Count", &TShellEnvironment::GetCount);
  c.Property("Length", &TShellEnvironment::GetCount);
  c.Method("Item", &TShellEnvironment::GetItem).Parameters({"name"});
  c.Method("Remove", &TShellEnvironment::Remove).Parameters({"name"});
  c.Method("_NewEnum", &TShellEnvironment::GetItems);
}

QString TShellEnvironment::GetItem(const QString& name) const {
  return FContext->GetEnvironment().Get(name).value_or(QString());
}

bool TShellEnvironment::PutItem(QStringView member, const TVariant& index, const TVariant& value) {
  if (!SameAscii(member, u"Item")) return false;
  QString error;
  if (!FContext->GetEnvironment().Set(index.ToText(), value.ToText(), error)) throw EException(error);
  return true;
}

TVariant TShellEnvironment::GetItems() const {
  TVariantArray items;
  for (const QByteArray& entry : FContext->GetEnvironment().GetEntries())
    items.push_back(QString::fromLocal8Bit(entry));
  return items;
}

void TShell::Describe(TClass<TShell, TAutomationObject>& c) {
  c.Method("Environment", &TShell::GetEnvironment).Parameters({"kind"}).Optional(1);
  c.Method("ExpandEnvironmentStrings", &TShell::ExpandEnvironmentStrings).Parameters({"text"});
  c.Method("Run", &TShell::Run).Parameters({"command", "windowStyle", "wait"}).Optional(2);
}

int TShell::Run(const QString& command, const TVariant&, bool wait) const {
  const auto program = Start(ExpandEnvironmentStrings(command), *FContext);
  if (!wait) return 0;
  using TWaitResult = Platform::TRunningProgram::TWaitResult;
  TWaitResult result = TWaitResult::Ended;
  TMainThread::WaitFor([&] { result = program->Wait(FContext->GetStop()); });
  if (result == TWaitResult::Ended) return program->GetExitCode();
  program->EndTree();
  throw EScriptInterrupted();
}

// What names no variable stays as it is.
QString TShell::ExpandEnvironmentStrings(const QString& text) const {
  QString result;
  qsizetype position = 0;
  for (;;) {
    const qsizetype begin = text.indexOf(u'%', position);
    const qsizetype end = begin < 0 ? -1 : text.indexOf(u'%', begin + 1);
    if (end < 0) return result += QStringView(text).sliced(position);
    const auto value = FContext->GetEnvironment().Get(text.sliced(begin + 1, end - begin - 1));
    // A "%" that ends no name may begin one.
    const qsizetype next = value ? end + 1 : end;
    result += QStringView(text).sliced(position, (value ? begin : end) - position);
    result += value.value_or(QString());
    position = next;
  }
}

std::shared_ptr<TShellEnvironment> TShell::GetEnvironment(const QString&) const {
  return New<TShellEnvironment>(FContext);
}

}  // namespace Tarvo
