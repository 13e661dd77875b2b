#include <optional>

#include "Project/Interfaces.h"
#include "ProjectObjects/Descriptors.h"
#include "ProjectObjects/FileSets/FileSet.h"
#include "ProjectObjects/List.h"

namespace Tarvo {

namespace {

using enum TDescriptorType;
using TParameters = std::vector<QString>;

constexpr struct {
  QStringView Word;
  TFileSetQuoteType Type;
} QuoteWords[] = {{u"double", TFileSetQuoteType::qtDouble},
                  {u"single", TFileSetQuoteType::qtSingle},
                  {u"none", TFileSetQuoteType::qtNone}};

constexpr struct {
  QStringView Word;
  TFileSetSepType Type;
} SeparatorWords[] = {{u"crlf", TFileSetSepType::spCRLF},   {u"cr", TFileSetSepType::spCR},
                      {u"lf", TFileSetSepType::spLF},       {u"comma", TFileSetSepType::spComma},
                      {u"space", TFileSetSepType::spSpace}, {u"tab", TFileSetSepType::spTab},
                      {u"colon", TFileSetSepType::spColon}, {u"semicolon", TFileSetSepType::spSemiColon}};

std::optional<TFileSetQuoteType> FindQuote(QStringView word) {
  for (const auto& quote : QuoteWords)
    if (quote.Word == word) return quote.Type;
  return {};
}

TFileSetSepType FindSeparator(QStringView word) {
  for (const auto& separator : SeparatorWords)
    if (separator.Word == word) return separator.Type;
  return TFileSetSepType::spNone;
}

TFileSetQuoteType RequireQuote(const QString& word, QStringView function) {
  if (const auto quote = FindQuote(word)) return *quote;
  throw EException(
      Format(u"Invalid FileSet quote type. %s accepts 'double, single, or none', the requested "
             u"quote type [%s] is invalid.",
             function, word));
}

TMarkedText AllFiles(const TKQFileSetObject& fileSet, const TParameters& parameters) {
  if (parameters.size() > 2)
    throw EException(
        Format(u"No known definition of AllFiles takes [%d] argument(s). AllFiles function is "
               u"defined as AllFiles(quoteChr : TFileSetQuoteType = None; sepType: "
               u"TFileSetSepType = None).",
               parameters.size()));
  const auto quoting =
      parameters.empty() ? fileSet.GetOutputQuoting() : RequireQuote(parameters[0], u"AllFiles");
  const auto separator = parameters.size() < 2 ? fileSet.GetOutputSeparator() : FindSeparator(parameters[1]);
  return fileSet.GetFileListAsString(quoting, SeparatorText(separator));
}

bool IsIndex(const TKQFileSetObject& fileSet, QStringView text, qint64& index) {
  return TryTextToInteger(text, index) && index >= 0 && index < fileSet.GetCount();
}

TMarkedText File(const TKQFileSetObject& fileSet, const TParameters& parameters) {
  if (parameters.empty() || parameters.size() > 2)
    throw EException(
        Format(u"No known definition of File takes [%d] argument(s). File function is defined as "
               u"File(fileIndex : integer; quoteChr : TFileSetQuoteType = None).",
               parameters.size()));
  qint64 index = 0;
  if (!IsIndex(fileSet, parameters[0], index))
    throw EException(
        Format(u"Invalid FileSet index. The fileset contains [%d] items, the requested index [%s] "
               u"is invalid.",
               fileSet.GetCount(), parameters[0]));
  const auto quoting =
      parameters.size() < 2 ? TFileSetQuoteType::qtNone : RequireQuote(parameters[1], u"Files");
  return TMarkedText::Data(QuoteFileName(fileSet.GetFileName(index), quoting));
}

// The older form of parameters: "AllFiles:quote=double:sep=comma".
struct TFormat {
  TFileSetQuoteType Quoting = TFileSetQuoteType::qtNone;
  TFileSetSepType Separator = TFileSetSepType::spNone;
};

TFormat ReadFormat(const TKQFileSetObject& fileSet, const QString& member) {
  if (!member.contains(u':')) return {fileSet.GetOutputQuoting(), fileSet.GetOutputSeparator()};
  TFormat format;
  for (const QString& pair : member.section(u':', 1).split(u':')) {
    const QString key = pair.section(u'=', 0, 0), word = pair.section(u'=', 1);
    if (key == u"quote") format.Quoting = FindQuote(word).value_or(TFileSetQuoteType::qtNone);
    if (key == u"sep") format.Separator = FindSeparator(word);
  }
  return format;
}

class TFileSetDescriptor : public IDescriptor {
 public:
  explicit TFileSetDescriptor(std::shared_ptr<TKQFileSetObject> fileSet) : FFileSet(std::move(fileSet)) {}

  QString GetObjectTypeName() const override { return u"fileset"_s; }
  TVariant GetValue() const override {
    return FFileSet->GetFileListAsString(TFileSetQuoteType::qtNone, u"\r\n"_s);
  }
  std::vector<QString> GetMemberNames() const override {
    return {u"Count"_s, u"IsEmpty"_s, u"AllFiles"_s, u"File"_s};
  }

  std::shared_ptr<IDescriptor> FindMember(QStringView name) const override {
    const auto fileSet = FFileSet;
    if (SameAscii(name, u"Count"))
      return std::make_shared<TValueDescriptor>(Integer, [=] { return fileSet->GetCount(); });
    if (SameAscii(name, u"IsEmpty"))
      return std::make_shared<TValueDescriptor>(Boolean, [=] { return fileSet->GetCount() == 0; });
    if (SameAscii(name, u"AllFiles"))
      return std::make_shared<TFunctionDescriptor>(
          String, [=](const TParameters& parameters) { return AllFiles(*fileSet, parameters); });
    if (SameAscii(name, u"File"))
      return std::make_shared<TFunctionDescriptor>(
          String, [=](const TParameters& parameters) { return File(*fileSet, parameters); });
    return FindOlderMember(name.toString());
  }

 private:
  std::shared_ptr<IDescriptor> FindOlderMember(const QString& name) const {
    const auto fileSet = FFileSet;
    const QString upperName = UpperAscii(name);
    if (upperName.contains(u"ALLFILES"))
      return std::make_shared<TValueDescriptor>(String, [=] {
        const TFormat format = ReadFormat(*fileSet, name);
        return fileSet->GetFileListAsString(format.Quoting, SeparatorText(format.Separator));
      });
    qint64 index = 0;
    if (!upperName.contains(u"FILE") || !IsIndex(*fileSet, name.mid(4).section(u':', 0, 0), index))
      return nullptr;
    return std::make_shared<TValueDescriptor>(String, [=] {
      return TMarkedText::Data(
          QuoteFileName(fileSet->GetFileName(index), ReadFormat(*fileSet, name).Quoting));
    });
  }

  const std::shared_ptr<TKQFileSetObject> FFileSet;
};

}  // namespace

std::shared_ptr<IDescriptor> FindFileSet(IKQProject& project, QStringView name) {
  const auto objects = project.GetProjectObjectList();
  const auto found = objects ? objects->FindObject<TKQFileSetObject>(name) : nullptr;
  return found ? std::make_shared<TFileSetDescriptor>(found) : nullptr;
}

}  // namespace Tarvo
