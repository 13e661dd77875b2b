#pragma once

#include <functional>
#include <stop_token>
#include <utility>

#include <QJsonObject>

#include "Actions/Types.h"
#include "Platform/RunningProgram.h"
#include "Scripting/ActiveScripting.h"
#include "Scripting/Managed/NativeBridge.h"
#include "Utils/StringList.h"

namespace Tarvo {

// A script for a program of its language: texts that run one after the other, the values of global names
// before that, and the names whose values are wanted afterwards. Its programs get the environment of the
// engine, and what is in these lines NAME=VALUE when they start.
struct TManagedScript {
  TStringList Environment;                      // as the program of the script has got it
  std::function<TStringList()> GetEnvironment;  // as it is now
  std::vector<TScriptText> Texts;
  std::vector<std::pair<QString, TVariant>> Values;
  std::vector<QString> Results;
};

// What the script writes, without which drives and programs it goes on, and how far it is.
struct TManagedScriptOutput {
  std::function<void(const QString& text, TStatusTag tag)> Write;
  std::function<void(const QString& name)> WarnOfMissing;
  std::function<void(const QString& text, int percent)> Progress;
};

// Has a program run one script, and answers what it asks of the engine's objects meanwhile. They speak in
// lines of JSON. The first one is the script:
//
//   {"environment": ["PATH=/bin"], "library": "", "texts": [["OnRetry", "a = 1"]], "values": {"a": 5},
//    "results": ["a"]}
//
// After that the program asks, as in {"ask": "Invoke", "with": [{"object": 1, "class": 2}, "Name"]}, and gets
// {"value": "x"} or {"error": "..."}. With the value comes the environment where that has changed. The last
// line is {"end": {"values": {"a": 1}}}, or the error of the script with its place:
// {"end": {"error": {"message": "...", "text": "OnRetry", "line": 1, "column": 0}}}.
class TScriptConversation {
 public:
  TScriptConversation(Platform::TRunningProgram& program, const TManagedScript& script,
                      const TManagedScriptOutput& output)
      : FProgram(program), FScript(script), FOutput(output), FEnvironment(script.Environment) {}

  // The values that were wanted. Raises EScriptError, or EScriptInterrupted after a stop; the program with
  // all that it has started is gone then.
  std::vector<TVariant> Run(const std::stop_token& stop);

  // The last error that the script has written; null when it has written none.
  const QString& GetWrittenError() const { return FWrittenError; }

 private:
  using TStream = Platform::TRunningProgram::TStream;

  void Send(const QJsonObject& message);
  void TakeLines(TStream stream, bool isEnd);
  void TakeMessage(const QJsonObject& message);
  void Write(const QString& text, TStatusTag tag);
  QJsonObject Answer(const QString& question, const QJsonArray& arguments);
  QJsonValue Pack(const TVariant& value);
  TVariant Unpack(const QJsonValue& value) const;
  std::vector<TVariant> GetResults() const;

  Platform::TRunningProgram& FProgram;
  const TManagedScript& FScript;
  const TManagedScriptOutput& FOutput;
  TStringList FEnvironment;  // as the program knows it
  TNativeObjects FObjects;
  QByteArray FReceived[3];  // by TStream
  bool FIsStopped = false;  // then it only gets what the script has written
  QJsonObject FEnd;
  QString FWrittenError;
};

}  // namespace Tarvo
