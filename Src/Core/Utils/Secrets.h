#pragma once

#include <bitset>
#include <unordered_map>
#include <vector>

#include <QString>

namespace Tarvo {

// Texts that nobody may read, such as passwords, and how other texts are kept free of them. Also fast with
// many of them.
class TSecrets {
 public:
  static constexpr qsizetype ShortestLength = 4;  // a shorter one would also be found where it is none

  // Also in the form in which command lines have it, a\"b, and each of its lines, since programs write line
  // by line.
  void Add(const QString& secret);
  // With asterisks in their place, also where web addresses have them: a%22b.
  QString Mask(const QString& text) const;

 private:
  void Insert(const QString& secret);
  // Of the secret that begins there so, or 0.
  qsizetype GetLengthAt(const QString& text, qsizetype position, quint64 beginning) const;

  // By their first four characters, as one number; those that begin alike from the longest on.
  std::unordered_map<quint64, std::vector<QString>> FByBeginning;
  std::bitset<1024> FBeginnings;  // rules out most positions of a text at once
};

}  // namespace Tarvo
