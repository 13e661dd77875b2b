#pragma once

#include "Platform/Environment.h"
#include "Utils/StringList.h"

namespace Tarvo {

// The environment variables for a program: at first those of the engine, which changes nothing there.
class TEnvBlock {
 public:
  explicit TEnvBlock(const TStringList& values = {}) { ApplyValues(values); }

  void Clear() { FVariables.Clear(); }
  // Removes one that it has when the value is empty.
  void AddOrSet(const QString& name, const QString& value);
  void ApplyValues(const TStringList& values);  // lines NAME=VALUE; others are left out
  void RemoveVariable(const QString& name);     // in every letter case

  QString GetEnvironmentBlockText() const;  // a line NAME=VALUE for each
  const Platform::TEnvironment& GetVariables() const { return FVariables; }

 private:
  Platform::TEnvironment FVariables = Platform::Environment();
};

}  // namespace Tarvo
