// What tests of every folder use.
#pragma once

#include <QCoreApplication>
#include <QString>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

// The root of the work tree that this test program was built from.
inline QString SourceFolder() { return QCoreApplication::applicationDirPath().section(u'/', 0, -4); }

// The message of the EException that the call raises; empty when it raises none.
template <class F>
QString MessageOf(F call) {
  try {
    call();
  } catch (const EException& error) {
    return error.GetMessage();
  }
  return {};
}

// Gives the process a variable of the environment, or takes it away, for as long as it exists.
class TProcessVariable {
 public:
  explicit TProcessVariable(const char* name, const QByteArray& value = {})
      : FName(name), FBefore(qgetenv(name)) {
    Set(value);
  }
  ~TProcessVariable() { Set(FBefore); }
  TProcessVariable(const TProcessVariable&) = delete;
  TProcessVariable& operator=(const TProcessVariable&) = delete;

 private:
  void Set(const QByteArray& value) const { value.isNull() ? qunsetenv(FName) : qputenv(FName, value); }

  const char* const FName;
  const QByteArray FBefore;
};

struct TTimeZone : TProcessVariable {
  explicit TTimeZone(const char* name) : TProcessVariable("TZ", name) {}
};

}  // namespace Tarvo

// How GoogleTest shows texts.
QT_BEGIN_NAMESPACE
inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
QT_END_NAMESPACE
