// The text format of projects, which is the default one: Serialization/DSLParser.h shows a piece of it.
#pragma once

#include <memory>

#include <QIODevice>
#include <QString>

#include "Utils/Encodings.h"

namespace Tarvo {

class IKQProject;
class TClassInfo;

// Puts a backslash before each of \ " + = > in a value, and takes it away again.
QString EscapeString(const QString& text);
QString UnEscapeString(QStringView text);

// Whether objects and values in a project can have the name: it has to be one word, and no keyword.
bool IsValidName(const QString& name);

// Writes a project as text.
class TDSLWriter {
 public:
  static void WriteToStream(IKQProject& project, QIODevice& stream, TTextEncoding encoding);
};

// Reads it again.
class TDSLProjectReader {
 public:
  // From the position of the stream. All errors in the text are in the message of one exception. A test may
  // put another class in place of the registered one.
  static std::shared_ptr<IKQProject> ReadFromStream(QIODevice& stream,
                                                    const TClassInfo* projectClass = nullptr);
};

}  // namespace Tarvo
