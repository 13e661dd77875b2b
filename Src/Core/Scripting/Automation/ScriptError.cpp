#include "Scripting/Automation/ScriptError.h"

#include <cxxabi.h>

#include "Platform/Folder.h"
#include "Utils/Path.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

using enum TScriptErrorNumber;

constexpr struct {
  int Number;
  QStringView Text;
} Texts[] = {
    {5, u"Invalid procedure call or argument"},
    {6, u"Overflow"},
    {7, u"Out of memory"},
    {9, u"Subscript out of range"},
    {10, u"This array is fixed or temporarily locked"},
    {11, u"Division by zero"},
    {13, u"Type mismatch"},
    {14, u"Out of string space"},
    {17, u"Can't perform requested operation"},
    {28, u"Out of stack space"},
    {35, u"Sub or Function not defined"},
    {48, u"Error in loading DLL"},
    {51, u"Internal error"},
    {52, u"Bad file name or number"},
    {53, u"File not found"},
    {54, u"Bad file mode"},
    {55, u"File already open"},
    {57, u"Device I/O error"},
    {58, u"File already exists"},
    {61, u"Disk full"},
    {62, u"Input past end of file"},
    {67, u"Too many files"},
    {68, u"Device unavailable"},
    {70, u"Permission denied"},
    {71, u"Disk not ready"},
    {74, u"Can't rename with different drive"},
    {75, u"Path/File access error"},
    {76, u"Path not found"},
    {91, u"Object variable not set"},
    {92, u"For loop not initialized"},
    {94, u"Invalid use of Null"},
    {322, u"Can't create necessary temporary file"},
    {424, u"Object required"},
    {429, u"ActiveX component can't create object"},
    {430, u"Class doesn't support Automation"},
    {432, u"File name or class name not found during Automation operation"},
    {438, u"Object doesn't support this property or method"},
    {440, u"Automation error"},
    {445, u"Object doesn't support this action"},
    {446, u"Object doesn't support named arguments"},
    {447, u"Object doesn't support current locale setting"},
    {448, u"Named argument not found"},
    {449, u"Argument not optional"},
    {450, u"Wrong number of arguments or invalid property assignment"},
    {451, u"Object not a collection"},
    {453, u"Specified DLL function not found"},
    {455, u"Code resource lock error"},
    {457, u"This key is already associated with an element of this collection"},
    {458, u"Variable uses an Automation type not supported in VBScript"},
    {462, u"The remote server machine does not exist or is unavailable"},
    {481, u"Invalid picture"},
    {500, u"Variable is undefined"},
    {501, u"Illegal assignment"},
    {502, u"Object not safe for scripting"},
    {503, u"Object not safe for initializing"},
    {504, u"Object not safe for creating"},
    {505, u"Invalid or unqualified reference"},
    {506, u"Class not defined"},
    {507, u"An exception occurred"},
    {5016, u"Regular Expression object expected"},
    {5017, u"Syntax error in regular expression"},
    {5018, u"Unexpected quantifier"},
    {5019, u"Expected ']' in regular expression"},
    {5020, u"Expected ')' in regular expression"},
    {5021, u"Invalid range in character set"},
};

bool IsOfPath(int number) { return number == int(FileNotFound) || number == int(PathNotFound); }

QString MessageFor(int number, const QString& description, const QString& subject) {
  if (subject.isEmpty()) return description;
  return description + u": '"_s + subject + u'\'' +
         (IsOfPath(number) ? Platform::NoteOnMissing(subject) : QString());
}

QString FindMissing(int number, const QString& subject) {
  if (IsOfPath(number)) return ExtractFileDrive(subject);
  return number == int(CannotCreateObject) || number == int(CannotStartProgram) ? subject : QString();
}

// Without its namespace.
QString ClassNameOf(const std::type_info& type) {
  const std::unique_ptr<char, decltype(&std::free)> name(
      abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), std::free);
  return name ? QString::fromLatin1(name.get()).section(u':', -1) : QString();
}

}  // namespace

QString GetScriptErrorText(int number) {
  const auto* const found = std::ranges::find(Texts, number, [](const auto& text) { return text.Number; });
  return found == std::end(Texts) ? u"Unknown runtime error"_s : found->Text.toString();
}

EScriptError::EScriptError(TScriptErrorNumber number, const QString& subject)
    : EScriptError(int(number), GetScriptErrorText(int(number)), {}, subject) {}

EScriptError::EScriptError(int number, const QString& description, const QString& source,
                           const QString& subject)
    : EException(MessageFor(number, description, subject)),
      FNumber(number),
      FDescription(description),
      FSource(source),
      FMissing(FindMissing(number, subject)) {}

void EScriptError::SetOrigin(const QString& source, const TScriptPosition& position) {
  if (FSource.isEmpty()) FSource = source;
  if (FPosition.Line == 0) FPosition = position;
}

EScriptError CurrentScriptError() {
  try {
    throw;
  } catch (const EScriptError& error) {
    return error;
  } catch (const std::exception& error) {
    return {int(Foreign), CurrentExceptionMessage(), ClassNameOf(typeid(error))};
  } catch (...) {
    return {int(Foreign), CurrentExceptionMessage(), {}};
  }
}

}  // namespace Tarvo
