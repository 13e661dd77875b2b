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

// Gives the process a time zone, for as long as it exists.
class TTimeZone {
 public:
  explicit TTimeZone(const char* name) : FBefore(qgetenv("TZ")) { qputenv("TZ", name); }
  ~TTimeZone() {
    if (FBefore.isNull())
      qunsetenv("TZ");
    else
      qputenv("TZ", FBefore);
  }
  TTimeZone(const TTimeZone&) = delete;
  TTimeZone& operator=(const TTimeZone&) = delete;

 private:
  const QByteArray FBefore;
};

}  // namespace Tarvo

// How GoogleTest shows texts.
QT_BEGIN_NAMESPACE
inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
QT_END_NAMESPACE
