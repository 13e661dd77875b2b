// Headers whose value has parts.
#pragma once

#include <QString>

namespace Tarvo::Http {

// What the server suggests to do with the body: attachment; filename="report.txt"
class TContentDisposition {
 public:
  explicit TContentDisposition(const QString& headerValue);

  const QString& GetDispositionType() const { return FDisposition; }
  // Never with a folder, so that a server cannot choose where a file goes.
  const QString& GetFileName() const { return FFileName; }

 private:
  QString FDisposition, FFileName;
};

}  // namespace Tarvo::Http
