/*
 * Keeps the host's two hooks and writes the bug report file. An error that no caller can catch
 * goes from RunInDestructor through ReportGlobalError to the host's procedure; when there is none,
 * or it raises itself, that exception ends as a Qt warning. The hooks are atomics, so threads may
 * call them while another one sets or removes them.
 */
#include "Utils/Host.h"

#include <atomic>

#include <QDebug>
#include <QFile>
#include <QUuid>

#include "Utils/Encodings.h"
#include "Utils/Exceptions.h"
#include "Utils/Path.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"
#include "Utils/StringList.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

// Counts UTF-16 units and limits only the old reports; the new text comes on top of it.
constexpr qsizetype MaxReportLength = 0x80000;

std::atomic<TErrorReportingProcedure> ErrorReportingProcedure = nullptr;
std::atomic<TStackTraceProc> StackTraceProcedure = nullptr;

// Renames a report that cannot be read, so that the new one does not replace it.
void MoveAside(const QString& path) {
  // With .1 and .2 taken, the report becomes .3.
  for (int number = 1;; ++number) {
    const QString free = path + u'.' + QString::number(number);
    if (!QFile::exists(free)) {
      QFile::rename(path, free);
      return;
    }
  }
}

TStringList ReadReport(const QString& path) try {
  if (!QFile::exists(path)) return {};
  const QString text = DecodeText(ReadFile(path)).Text;
  TStringList lines = TStringList::FromText(text.left(MaxReportLength));
  if (text.size() > MaxReportLength) lines.push_back(u"(Excess information trimmed.)"_s);
  return lines;
} catch (const EException&) {
  MoveAside(path);
  return {};
}

}  // namespace

void AssignGlobalErrorReportingProcedure(TErrorReportingProcedure procedure) {
  ErrorReportingProcedure = procedure;
}

void RemoveGlobalErrorReportingProcedure(TErrorReportingProcedure procedure) {
  // A procedure that was set later stays, because the exchange happens only while the hook still
  // equals the given one.
  ErrorReportingProcedure.compare_exchange_strong(procedure, nullptr);
}

void ReportGlobalError(const QString& text) {
  // One read serves both the check and the call, so a removal in between cannot lead to a call
  // through null.
  const TErrorReportingProcedure procedure = ErrorReportingProcedure;
  if (!procedure) throw EException(u"Unable to report global error : "_s + text);
  procedure(text);
}

void RunInDestructor(const std::function<void()>& work) noexcept {
  try {
    try {
      work();
    } catch (...) {
      ReportGlobalError(CurrentExceptionMessage());
    }
  } catch (...) {
    qWarning().noquote() << CurrentExceptionMessage();
  }
}

void AssignStackTraceProc(TStackTraceProc procedure) { StackTraceProcedure = procedure; }

QString GetStackTrace(bool first, bool second, bool third) {
  const TStackTraceProc procedure = StackTraceProcedure;
  return procedure ? procedure(first, second, third) : QString();
}

void WriteBugReportFile(const QString& text) {
  const QString path = TPathUtils::GetTemporaryPath() + u"/orvane BugReport.txt"_s;
  TStringList lines = ReadReport(path);
  lines.insert(lines.begin(), text);
  try {
    ReplaceFile(path, EncodeText(lines.GetText(), TTextEncoding::Utf16LE, true));
  } catch (const EException&) {  // a report about an error raises no other one
  }
}

QString NewGUIDString() { return UpperAscii(QUuid::createUuid().toString()); }

}  // namespace Tarvo
