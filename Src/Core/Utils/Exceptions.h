// The root of all errors that the engine raises, and the few that have no other home.
#pragma once

#include <exception>

#include <QByteArray>
#include <QString>

namespace Tarvo {

// An error with a message for the user.
class EException : public std::exception {
 public:
  explicit EException(const QString& message) : FMessage(message), FBytes(message.toUtf8()) {}

  const QString& GetMessage() const { return FMessage; }
  const char* what() const noexcept override { return FBytes.constData(); }

 private:
  QString FMessage;
  QByteArray FBytes;
};

// The program contradicts itself; raised by Assert.
class EAssertionFailed : public EException {
 public:
  using EException::EException;
};

// A value does not convert to the type asked for.
class EConvertError : public EException {
 public:
  using EException::EException;
};

// A caller passed an argument that the function cannot work with.
class EArgumentException : public EException {
 public:
  using EException::EException;
};

inline void Assert(bool condition, const char* message = "Assertion failure") {
  if (!condition) throw EAssertionFailed(QString::fromLatin1(message));
}

// The message of the exception that is being handled, whatever its type. Only for use in a catch block.
QString CurrentExceptionMessage();

}  // namespace Tarvo
