#include "CommandLine/Options.h"

#include <algorithm>

#include "CommandLine/Utils.h"
#include "Utils/Exceptions.h"

namespace Tarvo::CommandLine {

namespace {

struct TRegistry {
  QString NameValueSeparator = u":"_s;
  TCommandDefinition DefaultCommand{{}, {}, {}, {}, {}, false, true};
  TNameMap<TCommandDefinition> Commands;
  int DescriptionTab = 35;
  int ConsoleWidth = GetConsoleWidth();
};

TRegistry& Registry() {
  static TRegistry registry;
  return registry;
}

const TCommandDefinition& RequireCommand(QStringView name) {
  if (const auto* command = TOptionsRegistry::GetCommandByName(name)) return *command;
  throw EException(u"Unknown command : "_s + name.toString());
}

}  // namespace

TCommandDefinition& TOptionsRegistry::RegisterCommand(const QString& name, const QString& alias,
                                                      const QString& description, const QString& helpString,
                                                      const QString& usage, bool visible) {
  const auto [command, isNew] =
      Registry().Commands.try_emplace(name, name, alias, usage, description, helpString, visible, false);
  if (!isNew) throw EException(u"The command \""_s + name + u"\" is already registered"_s);
  return command->second;
}

TCommandDefinition* TOptionsRegistry::GetCommandByName(QStringView name) {
  return FindName(Registry().Commands, name);
}

TCommandDefinition& TOptionsRegistry::GetDefaultCommand() { return Registry().DefaultCommand; }

bool TOptionsRegistry::HasCommands() { return !Registry().Commands.empty(); }

void TOptionsRegistry::Clear() {
  Registry().DefaultCommand.Clear();
  Registry().Commands.clear();
}

void TOptionsRegistry::EnumerateCommands(const std::function<void(const TCommandDefinition&)>& proc) {
  std::vector<const TCommandDefinition*> visible;
  for (const auto& [name, command] : Registry().Commands)
    if (command.GetVisible()) visible.push_back(&command);
  std::ranges::sort(visible, [](const auto* left, const auto* right) {
    return CompareLetters(left->GetName(), right->GetName()) < 0;
  });
  for (const auto* command : visible) proc(*command);
}

void TOptionsRegistry::EnumerateCommands(
    const std::function<void(const QString& name, const QString& description)>& proc) {
  EnumerateCommands(
      [&](const TCommandDefinition& command) { proc(command.GetName(), command.GetDescription()); });
}

void TOptionsRegistry::EnumerateCommandOptions(QStringView commandName,
                                               const std::function<void(const IOptionDefinition&)>& proc) {
  RequireCommand(commandName).EnumerateCommandOptions(proc);
}

void TOptionsRegistry::EnumerateCommandOptions(QStringView commandName,
                                               const TCommandDefinition::TOptionTextProc& proc) {
  RequireCommand(commandName).EnumerateCommandOptions(proc);
}

TCommandLineParseResult TOptionsRegistry::Parse() {
  return TCommandLineParser(GetNameValueSeparator()).Parse();
}

TCommandLineParseResult TOptionsRegistry::Parse(const std::vector<QString>& values) {
  return TCommandLineParser(GetNameValueSeparator()).Parse(values);
}

const QString& TOptionsRegistry::GetNameValueSeparator() { return Registry().NameValueSeparator; }
void TOptionsRegistry::SetNameValueSeparator(const QString& separator) {
  Registry().NameValueSeparator = separator;
}
int TOptionsRegistry::GetDescriptionTab() { return Registry().DescriptionTab; }
void TOptionsRegistry::SetDescriptionTab(int columns) { Registry().DescriptionTab = columns; }
int TOptionsRegistry::GetConsoleWidth() { return Registry().ConsoleWidth; }
void TOptionsRegistry::SetConsoleWidth(int columns) { Registry().ConsoleWidth = columns; }

}  // namespace Tarvo::CommandLine
