#pragma once

#include <mutex>

#include "Utils/Objects/Object.h"
#include "Utils/StringList.h"

namespace Tarvo {

// A list of texts as scripts have it: one of their own, or the one that is a property of an object, which
// then changes with it. Beside the members of the table, it has Strings(index), Values(name), Names(index)
// and ValueFromIndex(index), which can be set, but for names. The first is its default member. Scripts of
// several threads may share a list of their own.
class TStrings_Wrapper : public TObject {
 public:
  static void Describe(TClass<TStrings_Wrapper, TObject>& c);
  explicit TStrings_Wrapper(TStringList items = {}) : FItems(std::move(items)) {}
  TStrings_Wrapper(std::shared_ptr<TObject> owner, const TPropertyInfo& property)
      : FOwner(std::move(owner)), FProperty(&property) {}

  TMemberKind FindMember(QStringView name) const override;
  TVariant Invoke(QStringView name, std::span<TVariant> arguments) override;
  void Put(QStringView name, std::span<TVariant> arguments) override;
  std::vector<QString> GetMemberNames() const override;

 private:
  // Scripts add and read thousands of items one by one, so a list of their own is not copied for that.
  template <class F>
  auto Read(F read) const;
  template <class F>
  void Change(F change);

  QString GetText() const;
  void SetText(const QString& text);
  QString GetDelimitedText() const;
  void SetDelimitedText(const QString& text);
  QString GetCommaText() const;
  void SetCommaText(const QString& text);
  qsizetype GetCount() const;

  void Add(const QString& value);
  void Insert(qsizetype index, const QString& value);
  void Delete(qsizetype index);
  void Clear();
  qsizetype IndexOf(const QString& value) const;
  qsizetype IndexOfName(const QString& name) const;

  mutable std::mutex FLock;  // of the items
  TStringList FItems;
  const std::shared_ptr<TObject> FOwner;
  const TPropertyInfo* const FProperty = nullptr;  // none: the items are here
  QString FLineBreak = QStringLiteral("\r\n");
  QChar FDelimiter = u',', FQuoteChar = u'"', FSeparator = u'=';
};

}  // namespace Tarvo
