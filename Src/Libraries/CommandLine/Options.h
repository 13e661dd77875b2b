// The command line of a host: its commands and options, their parsing and the usage text.
//
//   TCommandDefinition& build = TOptionsRegistry::RegisterCommand(u"build"_s, {}, description, help, usage);
//   build.AddOption(std::make_shared<TFileOption>());  // a class of the host, see IOptionDefinition
//
//   const TCommandLineParseResult result = TOptionsRegistry::Parse();
//   if (result.GetHasErrors()) TOptionsRegistry::PrintUsage(result.GetCommandName(), writeLine);
#pragma once

#include "CommandLine/Parser.h"

namespace Tarvo::CommandLine {

// All commands and options of this process. Used by one thread.
class TOptionsRegistry {
 public:
  // Raises for a name that is taken. The command lives until Clear.
  static TCommandDefinition& RegisterCommand(const QString& name, const QString& alias,
                                             const QString& description, const QString& helpString,
                                             const QString& usage, bool visible = true);
  static TCommandDefinition* GetCommandByName(QStringView name);
  static TCommandDefinition& GetDefaultCommand();  // holds the options that belong to no command
  static bool HasCommands();
  static void Clear();  // removes all commands and options

  // The visible commands, ordered by name.
  static void EnumerateCommands(const std::function<void(const TCommandDefinition&)>& proc);
  static void EnumerateCommands(
      const std::function<void(const QString& name, const QString& description)>& proc);

  // Raise for an unknown command.
  static void EnumerateCommandOptions(QStringView commandName,
                                      const std::function<void(const IOptionDefinition&)>& proc);
  static void EnumerateCommandOptions(QStringView commandName,
                                      const TCommandDefinition::TOptionTextProc& proc);

  static TCommandLineParseResult Parse();  // the arguments of this process
  static TCommandLineParseResult Parse(const std::vector<QString>& values);

  // The usage text goes to the procedure line by line.
  using TLineProc = std::function<void(const QString& line)>;
  static void PrintUsage(const TLineProc& proc, bool printDefaultUsage = true);
  static void PrintUsage(const QString& commandName, const TLineProc& proc);
  static void PrintUsage(const TCommandDefinition& command, const TLineProc& proc);

  // What stands between an option and its value: ":" unless the host changes it. A blank means that the value
  // is the next argument.
  static const QString& GetNameValueSeparator();
  static void SetNameValueSeparator(const QString& separator);

  // The layout of the usage text: 35 columns before the descriptions, and the width of the terminal.
  static int GetDescriptionTab();
  static void SetDescriptionTab(int columns);
  static int GetConsoleWidth();
  static void SetConsoleWidth(int columns);
};

}  // namespace Tarvo::CommandLine
