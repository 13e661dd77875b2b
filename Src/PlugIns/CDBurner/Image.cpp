#include "PlugIns/CDBurner/Image.h"

#include <algorithm>
#include <ranges>

#include "Utils/Text.h"

namespace Tarvo {

QString TImageContent::FindFreeName(const QString& name) const {
  QString path = u'/' + name;
  const auto isTaken = [&path](const QString& other) { return other.endsWith(path, Qt::CaseInsensitive); };
  while (std::ranges::any_of(Folders, isTaken) || std::ranges::any_of(std::views::keys(Files), isTaken))
    path += u'_';
  return path;
}

std::unique_ptr<QIODevice> NewImage(const TImageContent& content) {
  return content.HasUDF ? NewUDFImage(content) : NewISOImage(content);
}

}  // namespace Tarvo
