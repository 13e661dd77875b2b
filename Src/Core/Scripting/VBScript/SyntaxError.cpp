#include "Scripting/VBScript/SyntaxError.h"

#include "Utils/Text.h"

namespace Tarvo::VBScript {

namespace {

constexpr struct {
  TSyntaxError Error;
  QStringView Text;
} Texts[] = {
    {TSyntaxError::NestedTooDeeply, u"Out of memory"},
    {TSyntaxError::SyntaxError, u"Syntax error"},
    {TSyntaxError::ExpectedOpenBracket, u"Expected '('"},
    {TSyntaxError::ExpectedCloseBracket, u"Expected ')'"},
    {TSyntaxError::ExpectedIdentifier, u"Expected identifier"},
    {TSyntaxError::ExpectedEqual, u"Expected '='"},
    {TSyntaxError::ExpectedIf, u"Expected 'If'"},
    {TSyntaxError::ExpectedTo, u"Expected 'To'"},
    {TSyntaxError::ExpectedEnd, u"Expected 'End'"},
    {TSyntaxError::ExpectedFunction, u"Expected 'Function'"},
    {TSyntaxError::ExpectedSub, u"Expected 'Sub'"},
    {TSyntaxError::ExpectedThen, u"Expected 'Then'"},
    {TSyntaxError::ExpectedWend, u"Expected 'Wend'"},
    {TSyntaxError::ExpectedLoop, u"Expected 'Loop'"},
    {TSyntaxError::ExpectedNext, u"Expected 'Next'"},
    {TSyntaxError::ExpectedCase, u"Expected 'Case'"},
    {TSyntaxError::ExpectedSelect, u"Expected 'Select'"},
    {TSyntaxError::ExpectedExpression, u"Expected expression"},
    {TSyntaxError::ExpectedStatement, u"Expected statement"},
    {TSyntaxError::ExpectedEndOfStatement, u"Expected end of statement"},
    {TSyntaxError::ExpectedIntegerConstant, u"Expected integer constant"},
    {TSyntaxError::ExpectedWhileOrUntil, u"Expected 'While' or 'Until'"},
    {TSyntaxError::ExpectedWith, u"Expected 'With'"},
    {TSyntaxError::InvalidNumber, u"Invalid number"},
    {TSyntaxError::InvalidCharacter, u"Invalid character"},
    {TSyntaxError::UnterminatedString, u"Unterminated string constant"},
    {TSyntaxError::InvalidUseOfMe, u"Invalid use of 'Me' keyword"},
    {TSyntaxError::LoopWithoutDo, u"'loop' without 'do'"},
    {TSyntaxError::InvalidExit, u"Invalid 'exit' statement"},
    {TSyntaxError::InvalidForVariable, u"Invalid 'for' loop control variable"},
    {TSyntaxError::NameRedefined, u"Name redefined"},
    {TSyntaxError::MustBeFirstStatement, u"Must be first statement on the line"},
    {TSyntaxError::CannotUseBracketsForSub, u"Cannot use parentheses when calling a Sub"},
    {TSyntaxError::ExpectedLiteral, u"Expected literal constant"},
    {TSyntaxError::ExpectedIn, u"Expected 'In'"},
    {TSyntaxError::ExpectedClass, u"Expected 'Class'"},
    {TSyntaxError::MustBeInsideClass, u"Must be defined inside a Class"},
    {TSyntaxError::ExpectedLetSetGet, u"Expected Let or Set or Get in property declaration"},
    {TSyntaxError::ExpectedProperty, u"Expected 'Property'"},
    {TSyntaxError::InconsistentArguments,
     u"Number of arguments must be consistent across properties specification"},
    {TSyntaxError::SeveralDefaults, u"Cannot have multiple default property/method in a Class"},
    {TSyntaxError::EventHasArguments, u"Class initialize or terminate do not have arguments"},
    {TSyntaxError::PropertyNeedsArgument, u"Property set or let must have at least one argument"},
    {TSyntaxError::UnexpectedNext, u"Unexpected 'Next'"},
    {TSyntaxError::DefaultOnWrongMember,
     u"'Default' can be specified only on 'Property' or 'Function' or 'Sub'"},
    {TSyntaxError::DefaultMustBePublic, u"'Default' specification must also specify 'Public'"},
    {TSyntaxError::DefaultOnlyOnGet, u"'Default' specification can only be on Property Get"},
};

}  // namespace

void FailSyntax(TSyntaxError error, const TSource& source, int line, int column, const QString& advice) {
  const auto* const found = std::ranges::find(Texts, error, [](const auto& text) { return text.Error; });
  EScriptError failure(int(error), found->Text.toString() + advice, u"VBScript compilation error"_s);
  failure.SetOrigin({}, {source.Name, source.FirstLine + line - 1, column});
  throw EScriptError(failure);
}

}  // namespace Tarvo::VBScript
