#include "Utils/Objects/MarkedText.h"

namespace Tarvo {

bool MayHoldReferences(QStringView text) { return text.contains(u'%') || text.contains(u'$'); }

TMarkedText TMarkedText::Data(const QString& text) {
  TMarkedText data = text;
  if (MayHoldReferences(text)) data.FData.push_back({0, text.size()});
  return data;
}

TMarkedText& TMarkedText::operator+=(const TMarkedText& text) {
  for (const TRange& data : text.FData) FData.push_back({FText.size() + data.Begin, FText.size() + data.End});
  FText += text.FText;
  return *this;
}

TMarkedText TMarkedText::Expand(const std::function<TMarkedText(const QString& piece)>& expand) const {
  if (!HasData()) return expand(FText);
  TMarkedText result;
  qsizetype end = 0;
  const auto expandUpTo = [&](qsizetype begin) {
    if (begin > end) result += expand(FText.mid(end, begin - end));
  };
  for (const TRange& data : FData) {
    expandUpTo(data.Begin);
    result += Data(FText.mid(data.Begin, data.End - data.Begin));
    end = data.End;
  }
  expandUpTo(FText.size());
  return result;
}

}  // namespace Tarvo
