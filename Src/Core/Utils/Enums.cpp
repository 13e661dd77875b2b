#include "Utils/Enums.h"

namespace Tarvo {

namespace {

QString LastPart(std::string_view qualified) {
  const size_t colon = qualified.rfind(':');
  if (colon != std::string_view::npos) qualified.remove_prefix(colon + 1);
  return QString::fromLatin1(qualified.data(), qsizetype(qualified.size()));
}

}  // namespace

// "... [with E = Tarvo::TColour; E ...Values = {Tarvo::TColour::Red, (Tarvo::TColour)1, ...}; ...]"
TEnumInfo::TEnumInfo(std::string_view signature) {
  const size_t type = signature.find("E = ") + 4;
  FName = LastPart(signature.substr(type, signature.find(';', type) - type));

  size_t begin = signature.find('{', type) + 1;
  const size_t close = signature.find('}', begin);
  while (begin < close && signature[begin] != '(') {
    const size_t end = std::min(signature.find(',', begin), close);
    FValueNames.push_back(LastPart(signature.substr(begin, end - begin)));
    begin = end + 2;
  }
}

QString TEnumInfo::GetValueName(int value) const {
  return value >= 0 && value < int(FValueNames.size()) ? FValueNames[value] : QString();
}

int TEnumInfo::FindValue(QStringView name) const {
  for (size_t i = 0; i < FValueNames.size(); ++i)
    if (SameAscii(FValueNames[i], name)) return int(i);
  return -1;
}

void TEnumInfo::AddAlias(const QString& oldName, const QString& newName) {
  auto aliases = FAliases.Lock();
  if (newName.isEmpty())
    aliases->erase(oldName);
  else
    aliases->insert_or_assign(oldName, newName);
}

QString TEnumInfo::GetAlias(const QString& name) const {
  const auto aliases = FAliases.Lock();
  const QString* current = FindName(*aliases, name);
  return current ? *current : name;
}

}  // namespace Tarvo
