#include "PlugIns/Professional/SpellChecker.h"

#include <mutex>

#include <QFile>
#include <QStringEncoder>
#include <hunspell/hunspell.hxx>

#include "Utils/Exceptions.h"
#include "Utils/Files/Files.h"
#include "Utils/Guarded.h"
#include "Utils/NameMap.h"
#include "Utils/Path.h"
#include "Utils/StringList.h"

namespace Tarvo {

// Words.

namespace {

bool IsLetter(QChar c) { return c.isLetterOrNumber() || c.isMark() || c.isSurrogate(); }

// The end of the tag, comment or entity that begins there, or the same position.
qsizetype SkipMarkup(const QString& text, qsizetype begin) {
  const QChar next = begin + 1 < text.size() ? text[begin + 1] : QChar();
  if (text[begin] == u'&') {
    qsizetype end = begin + 1;
    while (end < text.size() && (text[end].isLetterOrNumber() || text[end] == u'#')) ++end;
    return end > begin + 1 && end < text.size() && text[end] == u';' ? end + 1 : begin;
  }
  if (text[begin] != u'<') return begin;
  if (QStringView(text).sliced(begin).startsWith(u"<!--")) {
    const qsizetype end = text.indexOf(u"-->", begin);
    return end < 0 ? begin : end + 3;
  }
  if (!next.isLetter() && next != u'/' && next != u'!' && next != u'?') return begin;
  for (qsizetype end = begin + 1; end < text.size() && text[end] != u'<'; ++end)
    if (text[end] == u'>') return end + 1;
  return begin;
}

// What stands between blanks, quotes and tags.
qsizetype FindChunkEnd(const QString& text, qsizetype begin) {
  qsizetype end = begin;
  while (end < text.size() && !text[end].isSpace() && !QStringView(u"<>\"").contains(text[end])) ++end;
  return end;
}

bool IsAddress(QStringView chunk) {
  if (chunk.contains(u"://") || chunk.startsWith(u"www.", Qt::CaseInsensitive)) return true;
  const qsizetype at = chunk.indexOf(u'@');
  return at > 0 && chunk.sliced(at).contains(u'.');
}

bool IsIgnored(const QString& word, const TWordRules& rules) {
  const auto is = [&word](bool (*test)(QChar)) { return std::ranges::any_of(word, test); };
  if (rules.IgnoreNumbers && is([](QChar c) { return c.isDigit(); })) return true;
  return rules.IgnoreUppercase && !is([](QChar c) { return c.isLower(); }) &&
         is([](QChar c) { return c.isUpper(); });
}

}  // namespace

QString ToPlainWords(const QString& text) {
  return text.normalized(QString::NormalizationForm_C).replace(u'\u2019', u'\'');
}

void ForEachWord(const QString& source, const TWordRules& rules,
                 const std::function<void(const QString&)>& visit) {
  const QString text = ToPlainWords(source);
  qsizetype chunkEnd = 0;  // up to there, the text is no address
  for (qsizetype i = 0; i < text.size();) {
    if (const qsizetype end = rules.IgnoreHTML ? SkipMarkup(text, i) : i; end > i) {
      i = end;
      continue;
    }
    if (!IsLetter(text[i])) {
      ++i;
      continue;
    }
    if (rules.IgnoreURL && i >= chunkEnd) {
      chunkEnd = FindChunkEnd(text, i);
      if (IsAddress(QStringView(text).sliced(i, chunkEnd - i))) {
        i = chunkEnd;
        continue;
      }
    }
    qsizetype end = i + 1;
    while (end < text.size() &&
           (IsLetter(text[end]) || (text[end] == u'\'' && end + 1 < text.size() && IsLetter(text[end + 1]))))
      ++end;
    const QString word = text.sliced(i, end - i);
    if (!IsIgnored(word, rules)) visit(word);
    i = end;
  }
}

// Dictionaries.

class TSpellChecker::TDictionary {
 public:
  virtual ~TDictionary() = default;
  virtual bool Knows(const QString& word) const = 0;

  // One of Hunspell's.
  class TRules;
  // One word in each line.
  class TWordList;
};

class TSpellChecker::TDictionary::TRules : public TDictionary {
 public:
  TRules(const QString& affixFile, const QString& fileName)
      : FHunspell(QFile::encodeName(affixFile), QFile::encodeName(fileName)),
        FEncoder(FHunspell.get_dict_encoding().c_str()) {
    if (!FEncoder.isValid()) throw EException(u"The dictionary has an unknown encoding: "_s + fileName);
  }

  bool Knows(const QString& word) const override {
    const std::lock_guard lock(FMutex);
    const QByteArray bytes = FEncoder(word);
    return FHunspell.spell(bytes.toStdString());
  }

 private:
  mutable std::mutex FMutex;
  mutable Hunspell FHunspell;
  mutable QStringEncoder FEncoder;  // each dictionary has an encoding of its own
};

class TSpellChecker::TDictionary::TWordList : public TDictionary {
 public:
  explicit TWordList(const QString& fileName) {
    const QString text = ToPlainWords(TFileReader::LoadFromFile(fileName).Text);
    if (text.contains(QChar(0))) throw EException(u"The dictionary is no text: "_s + fileName);
    for (const QString& line : TStringList::FromText(text))
      FWords.insert(LowerLetters(Trim(line).toString()));
  }
  bool Knows(const QString& word) const override { return FWords.contains(LowerLetters(word)); }

 private:
  std::unordered_set<QString> FWords;
};

TSpellChecker::TSpellChecker() = default;
TSpellChecker::~TSpellChecker() = default;

std::shared_ptr<const TSpellChecker::TDictionary> TSpellChecker::Open(const QString& fileName) {
  struct TOpened {
    TDateTime Written;
    std::shared_ptr<const TDictionary> Dictionary;
  };
  static TGuarded<std::map<QString, TOpened>> opened;

  const TDateTime written = TFileInfo::GetFileDateTime(fileName);
  const auto dictionaries = opened.Lock();
  TOpened& entry = (*dictionaries)[fileName];
  if (entry.Dictionary && entry.Written == written) return entry.Dictionary;
  const QString affixFile = ChangeFileExt(fileName, u".aff"_s);
  if (QFile::exists(affixFile))
    entry.Dictionary = std::make_shared<TDictionary::TRules>(affixFile, fileName);
  else
    entry.Dictionary = std::make_shared<TDictionary::TWordList>(fileName);
  entry.Written = written;
  return entry.Dictionary;
}

void TSpellChecker::AddDictionary(const QString& fileName) {
  FDictionaries.push_back(Open(ToHostPath(fileName)));
}

bool TSpellChecker::Knows(const QString& word) const {
  return std::ranges::any_of(FDictionaries,
                             [&word](const auto& dictionary) { return dictionary->Knows(word); });
}

}  // namespace Tarvo
