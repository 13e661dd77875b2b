#include "Yaml/TagInfo.h"

#include <algorithm>

#include "Utils/Text.h"
#include "Yaml/Characters.h"

namespace Tarvo::Yaml {

namespace {

template <class... T>
TYAMLTagInfoPtr MakeTag(TYAMLTagType type, const T&... parts) {
  return std::make_shared<const TYAMLTagInfo>(type, parts...);
}

TYAMLTagInfoPtr MakeTagWithHandle(TYAMLTagType type, const QString& handle, const QString& suffix,
                                  const QString& prefix) {
  return MakeTag(type, QString(handle + suffix), QString(prefix + suffix), handle, suffix, prefix);
}

bool IsAllOf(QStringView text, QStringView others) {
  return std::ranges::all_of(
      text, [&](QChar c) { return IsAlpha(c.unicode()) || IsDigit(c.unicode()) || others.contains(c); });
}

}  // namespace

TYAMLTagInfo::TYAMLTagInfo(TYAMLTagType tagType, QString originalText, QString resolvedTag, QString handle,
                           QString suffix, QString prefix)
    : FTagType(tagType),
      FOriginalText(std::move(originalText)),
      FResolvedTag(std::move(resolvedTag)),
      FHandle(std::move(handle)),
      FSuffix(std::move(suffix)),
      FPrefix(std::move(prefix)) {}

bool TYAMLTagInfo::AreEqual(const TYAMLTagInfo* other) const {
  return other && FTagType == other->FTagType && SameLetters(FResolvedTag, other->FResolvedTag);
}

TYAMLTag::TYAMLTag(const QString& text) {
  if (!text.isEmpty()) FInfo = TYAMLTagInfoFactory::ParseTag(text);
}

TYAMLTagInfoPtr TYAMLTagInfoFactory::ParseTag(const QString& tagText) {
  const QString tag = Trim(tagText).toString();
  if (tag.isEmpty() || tag == u"?" || tag == u"!") return CreateUnresolvedTag(tag);
  if (tag.size() > 3 && tag.startsWith(u"!<") && tag.endsWith(u'>'))
    return CreateVerbatimTag(tag.mid(2, tag.size() - 3));
  if (tag.startsWith(u"!!")) return CreateStandardTag(tag.mid(2));
  if (tag.startsWith(u'!')) {
    const qsizetype second = tag.indexOf(u'!', 1);
    if (second < 0) return CreateLocalTag(tag.mid(1));
    return MakeTag(TYAMLTagType::ytCustom, tag, tag, tag.left(second + 1), tag.mid(second + 1), QString());
  }
  if (IsValidTagURI(tag)) return MakeTag(TYAMLTagType::ytGlobal, tag, tag, QString(), QString(), QString());
  return CreateUnresolvedTag(tag);
}

TYAMLTagInfoPtr TYAMLTagInfoFactory::CreateFromText(const QString& tagText, const QString& resolvedURI) {
  const TYAMLTagInfoPtr tag = ParseTag(tagText);
  if (resolvedURI.isEmpty()) return tag;
  return MakeTag(tag->GetTagType(), tag->GetOriginalText(), resolvedURI, tag->GetHandle(), tag->GetSuffix(),
                 tag->GetPrefix());
}

TYAMLTagInfoPtr TYAMLTagInfoFactory::CreateStandardTag(const QString& tagName) {
  return MakeTagWithHandle(TYAMLTagType::ytStandard, u"!!"_s, tagName, StandardPrefix);
}

TYAMLTagInfoPtr TYAMLTagInfoFactory::CreateLocalTag(const QString& tagName) {
  return MakeTagWithHandle(TYAMLTagType::ytLocal, u"!"_s, tagName, u"!"_s);
}

TYAMLTagInfoPtr TYAMLTagInfoFactory::CreateCustomTag(const QString& handle, const QString& suffix,
                                                     const QString& prefix) {
  return MakeTagWithHandle(TYAMLTagType::ytCustom, handle, suffix, prefix);
}

TYAMLTagInfoPtr TYAMLTagInfoFactory::CreateVerbatimTag(const QString& uri) {
  return MakeTag(TYAMLTagType::ytVerbatim, QString(u"!<"_s + uri + u'>'), uri, QString(), QString(),
                 QString());
}

TYAMLTagInfoPtr TYAMLTagInfoFactory::CreateUnresolvedTag(const QString& originalText) {
  return MakeTag(TYAMLTagType::ytUnresolved, originalText, QString(), QString(), QString(), QString());
}

bool TYAMLTagInfoFactory::IsValidTagHandle(QStringView handle) {
  return handle.size() >= 2 && handle.startsWith(u'!') && handle.endsWith(u'!') &&
         IsAllOf(handle.mid(1, handle.size() - 2), u"-_");
}

bool TYAMLTagInfoFactory::IsValidTagSuffix(QStringView suffix) {
  return !suffix.isEmpty() && IsAllOf(suffix, u"@%-./:_~");
}

bool TYAMLTagInfoFactory::IsValidTagURI(QStringView uri) { return uri.contains(u':'); }

int TYAMLTagInfoFactory::CompareTagsByPriority(const TYAMLTagInfo& tag1, const TYAMLTagInfo& tag2) {
  for (const auto type : {TYAMLTagType::ytStandard, TYAMLTagType::ytGlobal, TYAMLTagType::ytCustom}) {
    const bool first = tag1.GetTagType() == type, second = tag2.GetTagType() == type;
    if (first != second) return first ? -1 : 1;
  }
  return CompareLetters(tag1.GetResolvedTag(), tag2.GetResolvedTag());
}

QString TYAMLTagInfoFactory::GetStandardTagType(const QString& tagName) {
  static const std::pair<QStringView, QStringView> types[] = {
      {u"str", u"string"},   {u"int", u"integer"},  {u"float", u"float"}, {u"real", u"float"},
      {u"bool", u"boolean"}, {u"seq", u"sequence"}, {u"map", u"mapping"}};
  const auto* found =
      std::ranges::find(types, QStringView(tagName), &std::pair<QStringView, QStringView>::first);
  return found == std::end(types) ? tagName : found->second.toString();
}

}  // namespace Tarvo::Yaml
