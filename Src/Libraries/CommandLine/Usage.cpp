// The usage text of TOptionsRegistry.
#include <QFileInfo>

#include "CommandLine/Options.h"
#include "CommandLine/Utils.h"
#include "Platform/Console.h"

namespace Tarvo::CommandLine {

namespace {

constexpr int MinimumDescriptionWidth = 20;

using TLineProc = TOptionsRegistry::TLineProc;

QString GetProgramName() {
  const std::vector<QString> arguments = Platform::ProcessArguments();
  return arguments.empty() ? QString() : LowerLetters(QFileInfo(arguments.front()).completeBaseName());
}

std::vector<QString> WrapDescription(const QString& text, int margin, QStringView breakCharacters) {
  const int width = TOptionsRegistry::GetConsoleWidth() - TOptionsRegistry::GetDescriptionTab() - margin;
  return TStringUtils::Wrap(text, std::max(width, MinimumDescriptionWidth), breakCharacters);
}

// The description stands beside the head, in a column of its own.
void PrintEntry(const QString& head, const std::vector<QString>& description, const TLineProc& proc) {
  const int tab = TOptionsRegistry::GetDescriptionTab();
  if (description.empty()) return proc(head);
  proc(head.leftJustified(tab) + description.front());
  for (size_t i = 1; i < description.size(); ++i) proc(QString(tab, u' ') + description[i]);
}

void PrintOption(const IOptionDefinition& option, const TLineProc& proc) {
  QString head;
  if (option.IsUnnamed()) {
    head = u" <"_s + option.ShortName() + u'>';
  } else {
    head = u" -"_s + option.LongName();
    if (!option.ShortName().isEmpty()) head += u"|-"_s + option.ShortName();
    if (option.HasValue())
      head += TOptionsRegistry::GetNameValueSeparator() + u'<' + option.LongName() + u'>';
  }
  head += option.PlusFlag() ? u" +"_s : u"  "_s;
  const std::vector<QString> help = WrapDescription(option.HelpText(), 1, u",-");
  PrintEntry(head, help, proc);
  if (help.size() > 1) proc({});
}

void PrintOptions(const TCommandDefinition& command, const TLineProc& proc) {
  command.EnumerateCommandOptions([&](const IOptionDefinition& option) { PrintOption(option, proc); });
}

void PrintCommandList(const TLineProc& proc) {
  proc(u"Usage : "_s + GetProgramName() + u" [command] [options]"_s);
  proc({});
  proc(u"Commands :"_s);
  TOptionsRegistry::EnumerateCommands([&](const TCommandDefinition& command) {
    PrintEntry(u' ' + command.GetName(), WrapDescription(command.GetDescription(), 2, u"-"), proc);
    proc({});
  });
}

void PrintCommandHead(const TCommandDefinition& command, const TLineProc& proc) {
  proc(u"Usage: "_s + GetProgramName() + u' ' + command.GetUsage());
  proc({});
  proc(command.GetDescription());
  if (command.GetHelpText().isEmpty()) return;
  proc({});
  proc(command.GetHelpText());
}

}  // namespace

void TOptionsRegistry::PrintUsage(const TLineProc& proc, bool printDefaultUsage) {
  proc({});
  if (HasCommands()) {
    PrintCommandList(proc);
  } else if (printDefaultUsage) {
    proc({});
    proc(u"Usage : "_s + GetProgramName() + u" [options]"_s);
  }
  PrintUsage(GetDefaultCommand(), proc);
}

void TOptionsRegistry::PrintUsage(const QString& commandName, const TLineProc& proc) {
  if (commandName.isEmpty())
    PrintUsage(proc, true);
  else if (const auto* command = GetCommandByName(commandName))
    PrintUsage(*command, proc);
  else
    proc(u"Unknown command : "_s + commandName);
}

void TOptionsRegistry::PrintUsage(const TCommandDefinition& command, const TLineProc& proc) {
  if (!command.GetIsDefault()) PrintCommandHead(command, proc);
  proc({});
  proc(u"Options:"_s);
  PrintOptions(command, proc);
  if (!command.GetIsDefault()) PrintOptions(GetDefaultCommand(), proc);
  if (command.GetExamples().empty()) return;
  proc({});
  proc(u"Examples :"_s);
  for (const QString& example : command.GetExamples()) {
    proc({});
    proc(u"  "_s + GetProgramName() + u' ' + example);
  }
}

}  // namespace Tarvo::CommandLine
