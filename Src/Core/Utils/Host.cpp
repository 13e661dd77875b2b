#include "Utils/Host.h"

#include <atomic>

#include <QDebug>
#include <QFile>
#include <QSaveFile>
#include <QStringDecoder>
#include <QStringEncoder>
#include <QUuid>

#include "Utils/Exceptions.h"
#include "Utils/Path.h"
#include "Utils/StringList.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qsizetype MaxReportLength = 0x80000;

std::atomic<TErrorReportingProcedure> ErrorReportingProcedure = nullptr;
std::atomic<TStackTraceProc> StackTraceProcedure = nullptr;

// A report that cannot be read stays for whoever can, under a name of its own.
void MoveAside(const QString& path) {
  for (int number = 1;; ++number) {
    const QString free = path + u'.' + QString::number(number);
    if (!QFile::exists(free)) {
      QFile::rename(path, free);
      return;
    }
  }
}

TStringList ReadReport(const QString& path) {
  QFile file(path);
  if (!file.exists()) return {};
  if (!file.open(QIODevice::ReadOnly)) {
    MoveAside(path);
    return {};
  }
  QStringDecoder decode(QStringDecoder::Utf16LE);
  const QString text = decode(file.readAll());
  TStringList lines = TStringList::FromText(text.left(MaxReportLength));
  if (text.size() > MaxReportLength) lines.push_back(u"(Excess information trimmed.)"_s);
  return lines;
}

}  // namespace

void AssignGlobalErrorReportingProcedure(TErrorReportingProcedure procedure) {
  ErrorReportingProcedure = procedure;
}

void RemoveGlobalErrorReportingProcedure(TErrorReportingProcedure procedure) {
  ErrorReportingProcedure.compare_exchange_strong(procedure, nullptr);
}

void ReportGlobalError(const QString& text) {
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
  QSaveFile file(path);
  if (!file.open(QIODevice::WriteOnly)) return;
  QStringEncoder encode(QStringEncoder::Utf16LE, QStringConverter::Flag::WriteBom);
  file.write(encode(lines.GetText()));
  file.commit();
}

QString NewGUIDString() { return UpperAscii(QUuid::createUuid().toString()); }

}  // namespace Tarvo
