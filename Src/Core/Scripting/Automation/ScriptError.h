// Errors that scripts know by their number.
#pragma once

#include "Utils/Exceptions.h"

namespace Tarvo {

// A place in one of the texts that make up a script.
struct TScriptPosition {
  QString Text;    // its name
  int Line = 0;    // from 1; 0 is no place
  int Column = 0;  // from 1
};

// What a script that fails raises, and what objects raise for it. A script can handle it.
class EScriptError : public EException {
 public:
  explicit EScriptError(int number, const QString& description, const QString& source = {})
      : EException(description), FNumber(number), FDescription(description), FSource(source) {}
  // The message says in addition what the error is about.
  EScriptError(int number, const QString& description, const QString& source, const QString& message)
      : EException(message), FNumber(number), FDescription(description), FSource(source) {}

  int GetNumber() const { return FNumber; }
  const QString& GetDescription() const { return FDescription; }
  const QString& GetSource() const { return FSource; }

  const TScriptPosition& GetPosition() const { return FPosition; }
  void SetPosition(const TScriptPosition& position) { FPosition = position; }

 private:
  int FNumber;
  QString FDescription, FSource;
  TScriptPosition FPosition;
};

// The script was told to end. It cannot handle this one.
class EScriptInterrupted : public EException {
 public:
  EScriptInterrupted() : EException(QStringLiteral("Script execution interrupted.")) {}
};

}  // namespace Tarvo
