#pragma once

#include "Scripting/VBScript/Lexer.h"
#include "Scripting/VBScript/Parser.h"

namespace Tarvo::VBScript {

// A procedure that is being read, and the names in it, whose meaning is known at the end.
struct TScope {
  TProcedure* Procedure = nullptr;
  QStringView Kind;  // Sub, Function or Property
  std::vector<std::pair<QString, TName*>> Names;
};

// Reads expressions, and references with all that follows their name.
class TExpressionReader : public TTokenReader {
 public:
  TExpressionReader(TMachine& machine, const std::shared_ptr<const TSource>& source, const QString& text,
                    const TSurroundings& surroundings);

  TExpressionPointer ReadOnlyExpression();  // which is the whole text

 protected:
  TExpressionPointer ReadExpression(int level = 0);
  TReferencePointer ReadReference(size_t end = SIZE_MAX);  // up to a token
  TArguments ReadBracketed();
  TArguments ReadArguments();
  TValue ReadLiteral();  // written out, as constants have it

  std::unique_ptr<TName> MakeName(QStringView text, bool mustBeDeclared);
  // Says what the names of a complete procedure mean.
  static void Bind(const TScope& scope, const TClassDefinition* definition);

  TMachine& FMachine;
  const TSurroundings FSurroundings;
  bool FIsExplicit;                    // variables must be declared
  size_t FWithCount;                   // of the With around the statement
  TScope* FScope = nullptr;            // none outside of procedures
  TClassDefinition* FClass = nullptr;  // likewise

 private:
  TExpressionPointer ReadJoin(TExpressionPointer first);
  TExpressionPointer ReadOperand();
  TReferencePointer ReadMember(TExpressionPointer object);
  TReferencePointer ReadTail(TReferencePointer reference, size_t end = SIZE_MAX);
  void CheckMe() const;
  static TSymbol FindInClass(const TClassDefinition* definition, QStringView name, TBinding otherwise);
};

}  // namespace Tarvo::VBScript
