// The kinds of statements.
#pragma once

#include "Scripting/VBScript/Expressions.h"

namespace Tarvo::VBScript {

class TCallStatement final : public TStatement {
 public:
  TCallStatement(TReferencePointer target, TArguments arguments)
      : FTarget(std::move(target)), FArguments(std::move(arguments)) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const TReferencePointer FTarget;
  const TArguments FArguments;
};

class TAssignment final : public TStatement {
 public:
  TAssignment(TReferencePointer target, TExpressionPointer value, bool isObject)
      : FTarget(std::move(target)), FName(FTarget->AsName()), FValue(std::move(value)), FIsObject(isObject) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const TReferencePointer FTarget;
  const TName* const FName;  // the target, when it is one
  const TExpressionPointer FValue;
  const bool FIsObject;
};

// text = text & ..., which adds to the text where it stands. Scripts build long texts so, piece by piece.
class TAppending final : public TStatement {
 public:
  TAppending(std::unique_ptr<TName> variable, std::unique_ptr<TJoin> pieces)
      : FVariable(std::move(variable)), FPieces(std::move(pieces)) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const std::unique_ptr<TName> FVariable;
  const std::unique_ptr<TJoin> FPieces;  // the first one is the variable
};

class TReDim final : public TStatement {
 public:
  TReDim(TReferencePointer variable, TArguments upperBounds, bool isPreserving)
      : FVariable(std::move(variable)), FUpperBounds(std::move(upperBounds)), FIsPreserving(isPreserving) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const TReferencePointer FVariable;
  const TArguments FUpperBounds;
  const bool FIsPreserving;
};

class TErase final : public TStatement {
 public:
  explicit TErase(TReferencePointer variable) : FVariable(std::move(variable)) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const TReferencePointer FVariable;
};

class TIf final : public TStatement {
 public:
  struct TBranch {
    TExpressionPointer Condition;  // none for Else
    TBlock Body;
  };
  explicit TIf(std::vector<TBranch> branches) : FBranches(std::move(branches)) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const std::vector<TBranch> FBranches;
};

class TSelect final : public TStatement {
 public:
  struct TCase {
    TArguments Values;  // none for Case Else
    TBlock Body;
  };
  TSelect(TExpressionPointer value, std::vector<TCase> cases)
      : FValue(std::move(value)), FCases(std::move(cases)) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const TCase* Choose(TFrame& frame) const;

  const TExpressionPointer FValue;
  const std::vector<TCase> FCases;
};

// Do and While, with a condition before or behind the body, or none.
class TDoLoop final : public TStatement {
 public:
  struct TCondition {
    TExpressionPointer Value;
    bool Ends = false;  // Until
  };
  TDoLoop(TCondition before, TBlock body, TCondition behind)
      : FBefore(std::move(before)), FBody(std::move(body)), FBehind(std::move(behind)) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  bool GoesOn(TFrame& frame, const TCondition& condition) const;

  const TCondition FBefore;
  const TBlock FBody;
  const TCondition FBehind;
};

class TForLoop final : public TStatement {
 public:
  TForLoop(std::unique_ptr<TName> variable, TExpressionPointer first, TExpressionPointer last,
           TExpressionPointer step, TBlock body)
      : FVariable(std::move(variable)),
        FFirst(std::move(first)),
        FLast(std::move(last)),
        FStep(std::move(step)),
        FBody(std::move(body)) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const std::unique_ptr<TName> FVariable;
  const TExpressionPointer FFirst, FLast, FStep;
  const TBlock FBody;
};

class TForEach final : public TStatement {
 public:
  TForEach(TReferencePointer variable, TExpressionPointer collection, TBlock body)
      : FVariable(std::move(variable)), FCollection(std::move(collection)), FBody(std::move(body)) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const TReferencePointer FVariable;
  const TExpressionPointer FCollection;
  const TBlock FBody;
};

class TWith final : public TStatement {
 public:
  TWith(TExpressionPointer object, TBlock body) : FObject(std::move(object)), FBody(std::move(body)) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const TExpressionPointer FObject;
  const TBlock FBody;
};

class TExit final : public TStatement {
 public:
  explicit TExit(TFlow flow) : FFlow(flow) {}
  TFlow Execute(TFrame&) const override { return FFlow; }

 private:
  const TFlow FFlow;
};

class TOnError final : public TStatement {
 public:
  explicit TOnError(bool resumesNext) : FResumesNext(resumesNext) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const bool FResumesNext;
};

// Dim, Const or Sub in a text that Execute runs inside a procedure.
class TDeclaration final : public TStatement {
 public:
  TDeclaration(std::unique_ptr<TName> name, TValue value, const TProcedure* procedure)
      : FName(std::move(name)), FValue(std::move(value)), FProcedure(procedure) {}
  TFlow Execute(TFrame& frame) const override;

 private:
  const std::unique_ptr<TName> FName;
  const TValue FValue;
  const TProcedure* const FProcedure;
};

class TStop final : public TStatement {
 public:
  TFlow Execute(TFrame& frame) const override;
};

}  // namespace Tarvo::VBScript
