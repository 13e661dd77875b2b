#include "Utils/RunProcess.h"

#include <system_error>

#include <QTemporaryFile>

#include "Platform/RunningProgram.h"
#include "Utils/Encodings.h"
#include "Utils/Exceptions.h"
#include "Utils/MainThread.h"
#include "Utils/Path.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qint32 TerminatedExitCode = 999;

QString WithoutQuotes(const QString& program) {
  const bool isQuoted = program.size() > 2 && program.startsWith(u'"') && program.endsWith(u'"');
  return isQuoted ? program.sliced(1, program.size() - 2) : program;
}

// Takes what a program writes. It is a file and not a pipe, since what the program leaves running in the
// background may keep it open for ever.
class TOutputFile {
 public:
  TOutputFile() : FFile(TPathUtils::GetTemporaryPath() + u"/kqoXXXXXX"_s) {
    if (!FFile.open())
      throw EException(Format(u"Cannot write file \"%s\". %s", FFile.fileTemplate(), FFile.errorString()));
  }

  int GetDescriptor() const { return FFile.handle(); }
  // Opened once more: the position of the first one is the program's.
  QString Read() const { return DecodeText(ReadFile(FFile.fileName())).Text; }

 private:
  QTemporaryFile FFile;
};

}  // namespace

std::vector<QString> SplitParameters(QStringView parameters) {
  std::vector<QString> arguments;
  bool isInArgument = false;
  bool isInQuotes = false;
  qsizetype backslashes = 0;  // directly before the character
  for (const QChar c : parameters) {
    if (!isInQuotes && (c == u' ' || c == u'\t')) {
      isInArgument = false;
      backslashes = 0;
      continue;
    }
    if (!isInArgument) arguments.emplace_back();
    isInArgument = true;
    QString& argument = arguments.back();
    if (c == u'"') {
      argument.chop((backslashes + 1) / 2);
      if (backslashes % 2 == 1)
        argument += c;
      else
        isInQuotes = !isInQuotes;
    } else {
      argument += c;
    }
    backslashes = c == u'\\' ? backslashes + 1 : 0;
  }
  return arguments;
}

qint32 RunProcess(const QString& program, const QString& parameters, bool wait, const QString& workingFolder,
                  TStringList* output, const std::stop_token& stop, const Platform::TEnvironment* variables) {
  Platform::TProgramStart start{ToHostPath(WithoutQuotes(program)), SplitParameters(parameters),
                                ToHostPath(workingFolder), variables};
  std::optional<TOutputFile> outputFile;
  if (output && wait) start.Output = start.Error = outputFile.emplace().GetDescriptor();

  int error = 0;
  const auto running = Platform::TRunningProgram::Start(start, error);
  if (!running) {
    if (output) output->push_back(u"Failed to execute program. Error : "_s + qt_error_string(error));
    return error;
  }
  if (!wait) return 0;
  using TWaitResult = Platform::TRunningProgram::TWaitResult;
  TWaitResult result = TWaitResult::Ended;
  TMainThread::WaitFor([&] { result = running->Wait(stop); });
  if (result == TWaitResult::Stopped) {
    running->EndTree();
    if (output) output->push_back(u"Process Terminated!"_s);
    return TerminatedExitCode;
  }
  if (output) output->SetText(outputFile->Read());
  try {
    return running->GetExitCode();
  } catch (const std::system_error&) {
    throw EException(Format(u"Program \"%s\" has ended. %s", program, CurrentExceptionMessage()));
  }
}

}  // namespace Tarvo
