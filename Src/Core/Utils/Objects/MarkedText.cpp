#include "Utils/Objects/MarkedText.h"

#include "Utils/Constants.h"

namespace Tarvo {

namespace {

// Whether nothing that is done to what is no data would change the text.
bool IsOnlyText(QStringView text) { return !MayHoldReferences(text) && !text.contains(CRLFToken); }

}  // namespace

bool MayHoldReferences(QStringView text) { return text.contains(u'%') || text.contains(u'$'); }

TMarkedText TMarkedText::Data(const QString& text) {
  TMarkedText data = text;
  if (MayHoldReferences(text)) data.FData.push_back({0, text.size()});
  return data;
}

TMarkedText& TMarkedText::operator+=(const TMarkedText& text) {
  const qsizetype place = FText.size();
  FText += text.FText;
  // The output of a program can have a million lines with data in them, and most have only plain text
  // between.
  for (const auto& [begin, end] : text.FData) {
    const qsizetype endBefore = FData.empty() ? 0 : FData.back().End;
    if (!FData.empty() && IsOnlyText(QStringView(FText).sliced(endBefore, place + begin - endBefore)))
      FData.back().End = place + end;
    else
      FData.push_back({place + begin, place + end});
  }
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
