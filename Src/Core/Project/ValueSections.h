#pragma once

#include <map>
#include <vector>

#include "Utils/NameMap.h"

namespace Tarvo {

// Texts by name, in sections of their own. Sections and names keep the order in which they came; letter case
// does not matter.
class TValueSections {
 public:
  struct TValue {
    QString Name, Text;
  };
  struct TSection {
    QString Key;
    std::vector<TValue> Values;
  };

  void SetValue(const QString& key, const QString& name, const QString& text);
  QString GetValue(QStringView key, QStringView name) const;  // empty when there is none
  const TValue* FindValue(QStringView key, QStringView name) const;
  const TSection* FindSection(QStringView key) const;
  void RemoveSection(QStringView key);
  const std::map<size_t, TSection>& GetSections() const { return FSections; }

 private:
  std::map<size_t, TSection> FSections;  // by numbers that grow
  TNameMap<size_t> FNumbers;             // by key
};

}  // namespace Tarvo
