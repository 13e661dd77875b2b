// The words of a text, and the dictionaries that know them.
#pragma once

#include <functional>
#include <memory>
#include <unordered_set>
#include <vector>

#include <QString>

namespace Tarvo {

// What a text has besides words.
struct TWordRules {
  bool IgnoreHTML = true;  // tags, comments and entities
  bool IgnoreURL = true;   // also addresses of e-mail
  bool IgnoreNumbers = true;
  bool IgnoreUppercase = false;
};

// In composed form and with straight apostrophes, as words are compared.
QString ToPlainWords(const QString& text);

// A word is letters, digits and apostrophes between them, in their plain form.
void ForEachWord(const QString& text, const TWordRules& rules,
                 const std::function<void(const QString& word)>& visit);

// Knows a word when one of its dictionaries has it.
class TSpellChecker {
 public:
  TSpellChecker();
  ~TSpellChecker();
  TSpellChecker(const TSpellChecker&) = delete;
  TSpellChecker& operator=(const TSpellChecker&) = delete;

  // A file with an .aff file beside it is a dictionary of Hunspell's; any other text is a list of words.
  // Raises when the file is no text. The process keeps the dictionaries that it has opened.
  void AddDictionary(const QString& fileName);
  bool Knows(const QString& word) const;

 private:
  class TDictionary;
  static std::shared_ptr<const TDictionary> Open(const QString& fileName);

  std::vector<std::shared_ptr<const TDictionary>> FDictionaries;
};

}  // namespace Tarvo
