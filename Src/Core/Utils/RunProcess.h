// Running an external program in the simplest way, and the reading of parameter texts.
#pragma once

#include <stop_token>
#include <vector>

#include <QString>

#include "Utils/StringList.h"

namespace Tarvo {

namespace Platform {
class TEnvironment;
class TRunningProgram;
}  // namespace Platform

// Takes a parameter text in pieces, and gives the arguments that it stands for. Blanks and tabs separate
// them, double quotes group and are dropped. Backslashes are literal except directly before a double quote:
// \" is a quote, \\" a backslash and the end of a group. Nothing else is special: no variables, wildcards or
// "~".
class TParameterReader {
 public:
  void Add(QStringView text);
  void AddValue(QStringView value);  // nothing in it is special
  const std::vector<QString>& GetArguments() const { return FArguments; }

 private:
  QString& Argument();

  std::vector<QString> FArguments;
  bool FIsInArgument = false;
  bool FIsInQuotes = false;
  qsizetype FBackslashes = 0;  // directly before the next character
};

std::vector<QString> SplitParameters(QStringView parameters);

// Of a program that has ended. Raises EException when the system does not know it any more.
int GetExitCode(const Platform::TRunningProgram& running, const QString& program);

// Starts a program and answers its exit code, or the system's error code when it does not start. The output,
// when a list is given, is what the program has written to standard output and standard error. A program that
// is not waited for gives 0 and no output. After a stop the program is ended with all that it has started;
// the answer is 999 and the output gets the line "Process Terminated!". The program gets the variables of
// this process unless others are given.
qint32 RunProcess(const QString& program, const QString& parameters, bool wait,
                  const QString& workingFolder = {}, TStringList* output = nullptr,
                  const std::stop_token& stop = {}, const Platform::TEnvironment* variables = nullptr);

}  // namespace Tarvo
