#include "Options/Store.h"

#include "Options/OptionsFile.h"
#include "Utils/Host.h"
#include "Utils/Strings.h"

namespace Tarvo {

namespace {

// What stands for line breaks in a value, which has to stay on its line.
constexpr struct {
  QStringView LineBreak, Marker;
} LineBreaks[] = {{u"\r\n", u"{[CRLF]}"}, {u"\r", u"{[CR]}"}, {u"\n", u"{[LF]}"}};

// An INI file drops the blanks at both ends of a value. They stay behind this marker, and so does a text that
// has it itself.
constexpr QStringView End = u"{[]}";

QString MarkEnds(QString value) {
  const auto isLost = [](QChar c) { return c <= u' '; };
  if (value.isEmpty()) return value;
  if (isLost(value.front()) || value.startsWith(End)) value.prepend(End);
  if (isLost(value.back()) || value.endsWith(End)) value.append(End);
  return value;
}

QString UnmarkEnds(QString value) {
  if (value.startsWith(End)) value.remove(0, End.size());
  if (value.endsWith(End)) value.chop(End.size());
  return value;
}

}  // namespace

void TOptionChange::Apply(TMemIniFile& file) const {
  if (!Name.isEmpty()) return file.WriteString(Section, Name, Value);
  for (const QString& line : file.ReadSectionValues(Section))
    if (const qsizetype equals = line.indexOf(u'='); equals >= 0)
      while (file.ValueExists(Section, line.first(equals))) file.DeleteKey(Section, line.first(equals));
  if (file.ReadSection(Section).empty()) file.EraseSection(Section);
}

TKQOptionsStore::TKQOptionsStore(TKQOptionType optionType)
    : FOptionType(optionType), FContent(QString(), TTextEncoding::Utf8) {
  LoadContent();
}

TKQOptionsStore::~TKQOptionsStore() {
  if (!FChanges.empty()) RunInDestructor([this] { Commit(); });
}

TOptionChanges TKQOptionsStore::Record(TKQOptionType optionType,
                                       const std::function<void(TKQOptionsStore& store)>& work) {
  TKQOptionsStore store(optionType);
  store.FIsRecording = true;
  work(store);
  return std::exchange(store.FChanges, {});
}

void TKQOptionsStore::LoadContent() { FContent.SetStrings(TOptionsFile::Get(FOptionType).GetLines()); }

QString TKQOptionsStore::GetFilename() const { return TOptionsFile::Get(FOptionType).GetFileName(); }

// Sections.

void TKQOptionsStore::SetKey(const QString& key, bool clear) {
  FSection = key;
  if (!clear) return;
  FContent.EraseSection(key);
  FChanges.push_back({key, {}, {}});
}

void TKQOptionsStore::PushKey(const QString& key, bool clear) {
  if (FSection.isEmpty()) return SetKey(key, clear);
  FKeyStack.push_back(FSection);
  SetKey(FSection + u'_' + key, clear);
}

void TKQOptionsStore::PopKey() {
  FSection.clear();
  if (FKeyStack.empty()) return;
  FSection = FKeyStack.back();
  FKeyStack.pop_back();
}

const QString& TKQOptionsStore::GetSection() const {
  if (FSection.isEmpty()) throw EException(u"Key Name not set!"_s);
  return FSection;
}

// Reading.

bool TKQOptionsStore::ValueExists(const QString& name) const {
  return FContent.ValueExists(GetSection(), name) && !name.isEmpty();
}

bool TKQOptionsStore::ReadBool(const QString& name, bool defaultValue) const {
  return FContent.ReadBool(GetSection(), name, defaultValue);
}

int TKQOptionsStore::ReadInteger(const QString& name, int defaultValue) const {
  return FContent.ReadInteger(GetSection(), name, defaultValue);
}

double TKQOptionsStore::ReadFloat(const QString& name, double defaultValue) const {
  return FContent.ReadFloat(GetSection(), name, defaultValue);
}

TDateTime TKQOptionsStore::ReadDate(const QString& name, TDateTime defaultValue) const {
  return FContent.ReadDate(GetSection(), name, defaultValue);
}

TDateTime TKQOptionsStore::ReadTime(const QString& name, TDateTime defaultValue) const {
  return FContent.ReadTime(GetSection(), name, defaultValue);
}

TDateTime TKQOptionsStore::ReadDateTime(const QString& name, TDateTime defaultValue) const {
  return FContent.ReadDateTime(GetSection(), name, defaultValue);
}

QString TKQOptionsStore::ReadString(const QString& name, const QString& defaultValue) const {
  QString value = UnmarkEnds(FContent.ReadString(GetSection(), name, defaultValue));
  for (const auto& [lineBreak, marker] : LineBreaks) value = FastReplace(value, marker, lineBreak, false);
  return value;
}

// Writing.

// The INI file gives the value its text form.
template <class V>
void TKQOptionsStore::Write(void (TCustomIniFile::*write)(const QString&, const QString&, V),
                            const QString& name, const std::type_identity_t<V>& value) {
  const QString& section = GetSection();
  if (name.isEmpty()) return;
  (FContent.*write)(section, name, value);
  FChanges.push_back({section, name, FContent.ReadString(section, name, {})});
}

void TKQOptionsStore::WriteBool(const QString& name, bool value) {
  Write(&TCustomIniFile::WriteBool, name, value);
}

void TKQOptionsStore::WriteInteger(const QString& name, int value) {
  Write(&TCustomIniFile::WriteInteger, name, value);
}

void TKQOptionsStore::WriteFloat(const QString& name, double value) {
  Write(&TCustomIniFile::WriteFloat, name, value);
}

void TKQOptionsStore::WriteDate(const QString& name, TDateTime value) {
  Write(&TCustomIniFile::WriteDate, name, value);
}

void TKQOptionsStore::WriteTime(const QString& name, TDateTime value) {
  Write(&TCustomIniFile::WriteTime, name, value);
}

void TKQOptionsStore::WriteDateTime(const QString& name, TDateTime value) {
  Write(&TCustomIniFile::WriteDateTime, name, value);
}

void TKQOptionsStore::WriteString(const QString& name, const QString& value) {
  QString line = value;
  for (const auto& [lineBreak, marker] : LineBreaks) line = FastReplace(line, lineBreak, marker, true);
  Write(&TCustomIniFile::WriteString, name, MarkEnds(line));
}

void TKQOptionsStore::Commit() {
  if (FIsRecording) return;
  // Whoever hears of an error does not hear of it again from the destructor.
  const TOptionChanges changes = std::exchange(FChanges, {});
  TOptionsFile::Get(FOptionType).Save([&changes](TMemIniFile& file) {
    for (const TOptionChange& change : changes) change.Apply(file);
  });
  LoadContent();
}

}  // namespace Tarvo
