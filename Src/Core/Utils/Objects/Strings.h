#pragma once

#include "Utils/Objects/Object.h"
#include "Utils/StringList.h"

namespace Tarvo {

// A list of texts as scripts have it: one of their own, or the one that is a property of an object, which
// then changes with it. Beside the members of the table, it has Strings(index), Values(name), Names(index)
// and ValueFromIndex(index), which can be set, but for names. The first is its default member.
class TStrings_Wrapper : public TObject {
 public:
  static void Describe(TClass<TStrings_Wrapper, TObject>& c);
  explicit TStrings_Wrapper(TStringList items = {}) : FItems(std::move(items)) {}
  TStrings_Wrapper(std::shared_ptr<TObject> owner, const TPropertyInfo& property)
      : FOwner(std::move(owner)), FProperty(&property) {}

  TStringList GetItems() const;
  void SetItems(TStringList items);

  TMemberKind FindMember(QStringView name) const override;
  TVariant Invoke(QStringView name, std::span<TVariant> arguments) override;
  void Put(QStringView name, std::span<TVariant> arguments) override;
  std::vector<QString> GetMemberNames() const override;

 private:
  template <class F>
  void Change(F change);

  QString GetText() const { return GetItems().GetText(FLineBreak); }
  void SetText(const QString& text) { SetItems(TStringList::FromText(text, FLineBreak)); }
  QString GetDelimitedText() const { return GetItems().GetDelimitedText(FDelimiter, FQuoteChar); }
  void SetDelimitedText(const QString& text);
  QString GetCommaText() const { return GetItems().GetDelimitedText(); }
  void SetCommaText(const QString& text);
  qsizetype GetCount() const { return std::ssize(GetItems()); }

  void Add(const QString& value);
  void Insert(qsizetype index, const QString& value);
  void Delete(qsizetype index);
  void Clear() { SetItems({}); }
  qsizetype IndexOf(const QString& value) const { return GetItems().IndexOf(value); }
  qsizetype IndexOfName(const QString& name) const { return GetItems().IndexOfName(name, FSeparator); }

  TStringList FItems;
  const std::shared_ptr<TObject> FOwner;
  const TPropertyInfo* const FProperty = nullptr;  // none: the items are here
  QString FLineBreak = QStringLiteral("\r\n");
  QChar FDelimiter = u',', FQuoteChar = u'"', FSeparator = u'=';
};

}  // namespace Tarvo
