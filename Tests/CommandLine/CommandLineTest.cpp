// What a host registers, what its users type, and the usage text.
#include <limits>

#include <QDir>
#include <QTemporaryDir>
#include <pty.h>
#include <unistd.h>

#include "CommandLine/Options.h"
#include "CommandLine/Utils.h"
#include "Support.h"
#include "Utils/ReplaceFile.h"

namespace Tarvo::CommandLine {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct TOptionSetup {
  QString LongName;
  QString ShortName = {};
  QString HelpText = {};
  bool HasValue = false;
  bool Required = false;
  bool PlusFlag = false;
  bool IsOptionFile = false;
  bool IsUnnamed = false;
};

// An option that keeps the values it was given, and takes no "bad" one.
class TOption : public IOptionDefinition {
 public:
  explicit TOption(TOptionSetup setup) : FSetup(std::move(setup)) {}

  QString LongName() const override { return FSetup.LongName; }
  QString ShortName() const override { return FSetup.ShortName; }
  QString HelpText() const override { return FSetup.HelpText; }
  bool HasValue() const override { return FSetup.HasValue; }
  bool Required() const override { return FSetup.Required; }
  bool PlusFlag() const override { return FSetup.PlusFlag; }
  bool IsOptionFile() const override { return FSetup.IsOptionFile; }
  bool IsUnnamed() const override { return FSetup.IsUnnamed; }

  void Invoke(const QString& value) override {
    if (value == u"bad") throw std::invalid_argument("no good");
    FValues.push_back(value);
  }
  bool WasFound() const override { return !FValues.empty(); }

  std::vector<QString> TakeValues() { return std::exchange(FValues, {}); }

 private:
  TOptionSetup FSetup;
  std::vector<QString> FValues;
};

std::shared_ptr<TOption> AddOption(TCommandDefinition& command, TOptionSetup setup) {
  auto option = std::make_shared<TOption>(std::move(setup));
  command.AddOption(option);
  return option;
}

std::vector<QString> ErrorsOf(const std::vector<QString>& arguments) {
  return TStringList::FromText(TOptionsRegistry::Parse(arguments).GetErrorText());
}

class CommandLine : public testing::Test {
 protected:
  ~CommandLine() override {
    TOptionsRegistry::Clear();
    TOptionsRegistry::SetNameValueSeparator(u":"_s);
  }

  TCommandDefinition& Global = TOptionsRegistry::GetDefaultCommand();
};

TEST_F(CommandLine, GivesOptionsTheirValues) {
  const auto out = AddOption(Global, {.LongName = u"Out"_s, .ShortName = u"o"_s, .HasValue = true});
  const auto quiet = AddOption(Global, {.LongName = u"quiet"_s});
  const auto file = AddOption(Global, {.LongName = {}, .HasValue = true, .IsUnnamed = true});

  EXPECT_THAT(ErrorsOf({u"--out:x.txt"_s, u"-O:x:y"_s, u"/out:/tmp/x"_s, u"@out:\"a b\""_s, u""_s,
                        u"--quiet"_s, u"/home/a.orp5"_s}),
              IsEmpty());
  EXPECT_THAT(out->TakeValues(), ElementsAre(u"x.txt"_s, u"x:y"_s, u"/tmp/x"_s, u"a b"_s));
  EXPECT_THAT(quiet->TakeValues(), ElementsAre(u""_s));
  EXPECT_THAT(file->TakeValues(), ElementsAre(u"/home/a.orp5"_s));

  AddOption(Global, {.LongName = u"tmp"_s});  // the folder is there, so it is meant
  EXPECT_THAT(ErrorsOf({u"/tmp"_s}), IsEmpty());
  EXPECT_THAT(file->TakeValues(), ElementsAre(u"/tmp"_s));
}

TEST_F(CommandLine, TakesTheNextArgumentBehindABlank) {
  TOptionsRegistry::SetNameValueSeparator(u" "_s);
  const auto out = AddOption(Global, {.LongName = u"out"_s});
  const auto verbose = AddOption(Global, {.LongName = u"verbose"_s});
  EXPECT_THAT(
      ErrorsOf({u"--out"_s, u"x.txt"_s, u"--out"_s, u"/home/x:1"_s, u"--out"_s, u"/verbose"_s, u"--out"_s}),
      IsEmpty());
  EXPECT_THAT(out->TakeValues(), ElementsAre(u"x.txt"_s, u"/home/x:1"_s, u""_s, u""_s));
  EXPECT_THAT(verbose->TakeValues(), ElementsAre(u""_s));
}

TEST_F(CommandLine, ReportsEveryFault) {
  AddOption(Global, {.LongName = u"out"_s, .HasValue = true});
  const TCommandLineParseResult result = TOptionsRegistry::Parse({u"--out"_s, u"--nope:1"_s, u"extra"_s});
  EXPECT_TRUE(result.GetHasErrors());
  EXPECT_EQ(result.GetErrorText(),
            u"Option [out] expected a following :<value> but none was found\r\n"
            "Unknown command line option : --nope:1\r\n"
            "Unknown option : extra\r\n"_s);

  TCommandDefinition& build = TOptionsRegistry::RegisterCommand(u"Build"_s, {}, {}, {}, {});
  AddOption(Global, {.LongName = u"key"_s, .Required = true});
  AddOption(Global, {.LongName = {}, .ShortName = u"first"_s, .Required = true, .IsUnnamed = true});
  AddOption(Global, {.LongName = {}, .ShortName = u"second"_s, .Required = true, .IsUnnamed = true});
  AddOption(build, {.LongName = u"mode"_s, .Required = true});
  AddOption(build, {.LongName = {}, .ShortName = u"project"_s, .Required = true, .IsUnnamed = true});
  EXPECT_THAT(ErrorsOf({u"--out:bad"_s, u"build"_s}),
              ElementsAre(u"Error setting option : out to bad : no good"_s,
                          u"Required option [key] was not specified"_s,
                          u"Required parameter <first> was not specified"_s,
                          u"Required parameter <project> was not specified"_s,
                          u"Required option [mode] was not specified"_s));
}

TEST_F(CommandLine, SelectsOneCommand) {
  TCommandDefinition& build = TOptionsRegistry::RegisterCommand(u"Build"_s, {}, {}, {}, {}, false);
  TOptionsRegistry::RegisterCommand(u"clean"_s, {}, {}, {}, {});
  EXPECT_THROW(TOptionsRegistry::RegisterCommand(u"BUILD"_s, {}, {}, {}, {}), EException);
  const auto globalX = AddOption(Global, {.LongName = u"x"_s});
  const auto globalY = AddOption(Global, {.LongName = u"y"_s});
  const auto first = AddOption(Global, {.LongName = {}, .IsUnnamed = true});
  const auto buildX = AddOption(build, {.LongName = u"X"_s});
  const auto target = AddOption(build, {.LongName = {}, .IsUnnamed = true});

  const auto result =
      TOptionsRegistry::Parse({u"-x"_s, u"a"_s, u"BUILD"_s, u"-x"_s, u"-y"_s, u"clean"_s, u"build"_s});
  EXPECT_EQ(result.GetCommandName(), u"Build"_s);
  EXPECT_EQ(result.GetErrorText(), u"Unknown option : build\r\n"_s);
  EXPECT_THAT(first->TakeValues(), ElementsAre(u"a"_s));
  EXPECT_THAT(target->TakeValues(), ElementsAre(u"clean"_s));
  EXPECT_EQ(globalX->TakeValues().size(), 1u);
  EXPECT_EQ(globalY->TakeValues().size(), 1u);
  EXPECT_EQ(buildX->TakeValues().size(), 1u);
}

TEST_F(CommandLine, ReadsParameterFiles) {
  const auto out = AddOption(Global, {.LongName = u"out"_s, .HasValue = true});
  AddOption(Global, {.LongName = u"params"_s, .HasValue = true, .Required = true, .IsOptionFile = true});
  const auto first = AddOption(Global, {.LongName = {}, .IsUnnamed = true});
  const auto second = AddOption(Global, {.LongName = {}, .IsUnnamed = true});
  QTemporaryDir folder;
  const auto write = [&](const QString& name, const QByteArray& text) {
    ReplaceFile(folder.filePath(name), text);
    return folder.filePath(name);
  };
  const QString utf8 = write(u"utf8"_s, "--out:\xC3\xA4 b\r\n\r\none");
  const QString ansi = write(u"ansi"_s, "--out:\xE4\n");
  EXPECT_THAT(ErrorsOf({u"--params:"_s + utf8, u"two"_s, u"--params:"_s + ansi}), IsEmpty());
  EXPECT_THAT(out->TakeValues(), ElementsAre(u"ä b"_s, u"ä"_s));
  EXPECT_THAT(first->TakeValues(), ElementsAre(u"one"_s));
  EXPECT_THAT(second->TakeValues(), ElementsAre(u"two"_s));

  const QString outer = folder.filePath(u"outer"_s);
  const QString inner = write(u"inner"_s, "--params:" + outer.toUtf8());
  write(u"outer"_s, "--params:" + inner.toUtf8() + "\n--out:read on");
  EXPECT_THAT(ErrorsOf({u"--params:"_s + outer, u"--params:nowhere"_s}),
              ElementsAre(u"Error parsing Parameter File ["_s + outer + u"] : The file names itself"_s,
                          u"Parameter File [nowhere] does not exist"_s));
  EXPECT_THAT(out->TakeValues(), ElementsAre(u"read on"_s));
}

class Usage : public CommandLine {
 protected:
  Usage() { TOptionsRegistry::SetConsoleWidth(80); }
  ~Usage() override { TOptionsRegistry::SetConsoleWidth(GetConsoleWidth()); }

  std::vector<QString> Lines;
  const TOptionsRegistry::TLineProc Write = [this](const QString& line) { Lines.push_back(line); };
};

TEST_F(Usage, ListsTheOptionsWithoutCommands) {
  AddOption(Global, {.LongName = u"out"_s,
                     .ShortName = u"o"_s,
                     .HelpText = u"Where the log goes; without it, to the stan-dard output"_s,
                     .HasValue = true,
                     .PlusFlag = true});
  AddOption(
      Global,
      {.LongName = u"File"_s, .ShortName = u"project"_s, .HelpText = u"The project"_s, .IsUnnamed = true});
  AddOption(Global, {.LongName = u"bare"_s});
  TOptionsRegistry::PrintUsage(Write);
  EXPECT_THAT(
      Lines, ElementsAre(u""_s, u""_s, u"Usage : commandlinetests [options]"_s, u""_s, u"Options:"_s,
                         u" -bare  "_s,  //
                         u" <project>                         The project"_s,
                         u" -out|-o:<out> +                   Where the log goes; without it, to the stan-"_s,
                         u"                                   dard output"_s, u""_s));

  Lines.clear();
  TOptionsRegistry::SetConsoleWidth(10);
  TOptionsRegistry::PrintUsage(u""_s, Write);
  EXPECT_THAT(Lines, testing::Contains(u" -out|-o:<out> +                   Where the log goes;"_s));
}

TEST_F(Usage, DescribesCommands) {
  TCommandDefinition& run = TOptionsRegistry::RegisterCommand(
      u"Run"_s, {}, u"Runs the action lists of a project, one after the other"_s, u"More help"_s,
      u"run <file>"_s);
  run.GetExamples().push_back(u"run a.orp5"_s);
  TOptionsRegistry::RegisterCommand(u"check"_s, {}, {}, {}, {});
  TOptionsRegistry::RegisterCommand(u"secret"_s, {}, {}, {}, {}, false);
  AddOption(Global, {.LongName = u"global"_s, .HelpText = u"For all"_s});
  AddOption(run, {.LongName = u"own"_s, .HelpText = u"For one"_s});

  TOptionsRegistry::PrintUsage(Write);
  EXPECT_THAT(
      Lines, ElementsAre(u""_s, u"Usage : commandlinetests [command] [options]"_s, u""_s, u"Commands :"_s,
                         u" check"_s, u""_s,
                         u" Run                               Runs the action lists of a project, one"_s,
                         u"                                   after the other"_s, u""_s, u""_s, u"Options:"_s,
                         u" -global                           For all"_s));
  Lines.clear();
  TOptionsRegistry::PrintUsage(u"RUN"_s, Write);
  EXPECT_THAT(Lines,
              ElementsAre(u"Usage: commandlinetests run <file>"_s, u""_s,
                          u"Runs the action lists of a project, one after the other"_s, u""_s, u"More help"_s,
                          u""_s, u"Options:"_s, u" -own                              For one"_s,
                          u" -global                           For all"_s, u""_s, u"Examples :"_s, u""_s,
                          u"  commandlinetests run a.orp5"_s));
  Lines.clear();
  TOptionsRegistry::PrintUsage(u"walk"_s, Write);
  EXPECT_THAT(Lines, ElementsAre(u"Unknown command : walk"_s));

  std::vector<QString> names;
  TOptionsRegistry::EnumerateCommands([&](const QString& name, const QString&) { names.push_back(name); });
  EXPECT_THAT(names, ElementsAre(u"check"_s, u"Run"_s));
  const auto listOption = [&](const QString& name, const QString&, const QString& help) {
    names = {name, help};
  };
  TOptionsRegistry::EnumerateCommandOptions(u"run", listOption);
  EXPECT_THAT(names, ElementsAre(u"own"_s, u"For one"_s));
  EXPECT_EQ(MessageOf([&] { TOptionsRegistry::EnumerateCommandOptions(u"walk", listOption); }),
            u"Unknown command : walk"_s);
}

// The standard output is a terminal of this width while the object lives.
class TTerminalScope {
 public:
  explicit TTerminalScope(unsigned short columns) : FOutput(dup(STDOUT_FILENO)) {
    const winsize size{24, columns, 0, 0};
    EXPECT_EQ(openpty(&FMaster, &FTerminal, nullptr, nullptr, &size), 0);
    dup2(FTerminal, STDOUT_FILENO);
  }
  ~TTerminalScope() {
    dup2(FOutput, STDOUT_FILENO);
    for (const int file : {FOutput, FMaster, FTerminal}) close(file);
  }

 private:
  int FOutput, FMaster = -1, FTerminal = -1;
};

TEST(ConsoleWidth, CountsOnlyWhatATerminalReports) {
  const auto widthOn = [](unsigned short columns) {
    const TTerminalScope terminal(columns);
    return GetConsoleWidth();
  };
  EXPECT_EQ(widthOn(100), 100);
  EXPECT_EQ(widthOn(0), std::numeric_limits<int>::max());
}

TEST(Texts, AreReadAndSplit) {
  for (const QStringView text : {u"yes", u"ENABLED", u"-1", u""}) EXPECT_TRUE(StringToBoolean(text));
  for (const QStringView text : {u"off", u"0"}) EXPECT_FALSE(StringToBoolean(text));
  EXPECT_EQ(MessageOf([] { StringToBoolean(u"2"); }), u"Invalid value, not boolean"_s);
  EXPECT_THAT(TStringUtils::Split(u"::a:b::::c", u"::"), ElementsAre(u"a:b"_s, u"c"_s));
  EXPECT_THAT(TStringUtils::Wrap(u"see --all, or http://a.very/long/word\nend", 8, u",-"),
              ElementsAre(u"see"_s, u"--all,"_s, u"or"_s, u"http://a.very/long/word"_s, u"end"_s));
}

}  // namespace
}  // namespace Tarvo::CommandLine
