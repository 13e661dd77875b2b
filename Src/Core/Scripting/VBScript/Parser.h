#pragma once

#include "Scripting/VBScript/Machine.h"

namespace Tarvo::VBScript {

// What Execute and Eval find around them.
struct TSurroundings {
  const TProcedure* Procedure = nullptr;  // none outside of procedures
  size_t WithCount = 0;
};

// Reads a whole text. Raises the first mistake in it.
std::shared_ptr<TProgram> ParseProgram(TMachine& machine, const std::shared_ptr<const TSource>& source,
                                       const QString& text, const TSurroundings& surroundings = {});
TExpressionPointer ParseExpression(TMachine& machine, const std::shared_ptr<const TSource>& source,
                                   const QString& text, const TSurroundings& surroundings = {});

}  // namespace Tarvo::VBScript
