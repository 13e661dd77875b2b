// What can go wrong with variables.
#pragma once

#include "Utils/Exceptions.h"

namespace Tarvo {

class EVariableException : public EException {
 public:
  using EException::EException;
  // An error in the default value of a variable.
  EVariableException(const QString& variableName, const QString& message)
      : EException(QStringLiteral("Variable ") + variableName + QStringLiteral(" : ") + message) {}
};

// A value does not convert to the type of the variable.
class EVariableTypeException : public EVariableException {
 public:
  using EVariableException::EVariableException;
};

// A format string does not fit the value.
class EVariableFormatException : public EVariableException {
 public:
  using EVariableException::EVariableException;
};

// The value of a variable leads back to the variable.
class EVariableRecursionException : public EVariableException {
 public:
  using EVariableException::EVariableException;
};

// A variable could not get its default value.
class EVariableResetException : public EException {
 public:
  EVariableResetException(const QString& variableName, const QString& message)
      : EException(message), FVariableName(variableName) {}
  const QString& GetVariableName() const { return FVariableName; }

 private:
  QString FVariableName;
};

}  // namespace Tarvo
