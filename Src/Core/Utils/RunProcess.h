// Running an external program in the simplest way, and the reading of parameter texts.
#pragma once

#include <stop_token>
#include <vector>

#include <QString>

#include "Utils/StringList.h"

namespace Tarvo::Platform {
class TEnvironment;
}

namespace Tarvo {

// The arguments that a parameter text stands for. Blanks and tabs separate them, double quotes group and are
// dropped. Backslashes are literal except directly before a double quote: \" is a quote, \\" a backslash and
// the end of a group. Nothing else is special: no variables, wildcards or "~".
std::vector<QString> SplitParameters(QStringView parameters);

// Starts a program and answers its exit code, or the system's error code when it does not start. An exit code
// that the system does not know any more raises EException. The output,
// when a list is given, is what the program has written to standard output and standard error. A program that
// is not waited for gives 0 and no output. After a stop the program is ended with all that it has started;
// the answer is 999 and the output gets the line "Process Terminated!". The program gets the variables of
// this process unless others are given.
qint32 RunProcess(const QString& program, const QString& parameters, bool wait,
                  const QString& workingFolder = {}, TStringList* output = nullptr,
                  const std::stop_token& stop = {}, const Platform::TEnvironment* variables = nullptr);

}  // namespace Tarvo
