// One value of a document: a scalar, or the base of a collection.
#pragma once

#include <memory>

#include <QString>

#include "Utils/DateTime.h"
#include "Yaml/NumberText.h"
#include "Yaml/ScalarType.h"
#include "Yaml/TagInfo.h"

namespace Tarvo::Yaml {

class TYAMLCollection;
class TYAMLMapping;
class TYAMLSequence;
class TYAMLSet;

// The type and the text of a new scalar, made from what a program has.
struct TYAMLScalar {
  template <std::integral T>
  TYAMLScalar(T value) {  // NOLINT(runtime/explicit)
    if constexpr (std::same_as<T, bool>) {
      Type = TYAMLValueType::vtBoolean;
      Text = value ? QStringLiteral("true") : QStringLiteral("false");
    } else {
      Type = TYAMLValueType::vtInteger;
      Text = QString::number(value);
    }
  }
  TYAMLScalar(std::floating_point auto value)  // NOLINT(runtime/explicit)
      : Type(TYAMLValueType::vtFloat), Text(FloatToText(value)) {}
  TYAMLScalar(TCurrency value)  // NOLINT(runtime/explicit)
      : Type(TYAMLValueType::vtFloat), Text(CurrencyToText(value)) {}
  TYAMLScalar(const QString& value)  // NOLINT(runtime/explicit)
      : Type(TYAMLValueType::vtString), Text(value) {}
  TYAMLScalar(TDateTime value, bool isUTC = false);  // NOLINT(runtime/explicit)

  TYAMLValueType Type;
  QString Text;
};

// Its type is fixed when it is made. One value may stand in several collections; its parent is the one that
// it was made for. A tree belongs to one thread at a time.
class TYAMLValue {
 public:
  TYAMLValue() = default;  // null
  // A standard tag such as "!!int" decides the type, and raises EConvertError when the text does not suit it.
  TYAMLValue(const std::shared_ptr<TYAMLValue>& parent, TYAMLValueType valueType, const QString& rawValue,
             const TYAMLTag& tag = {});
  TYAMLValue(const std::shared_ptr<TYAMLValue>& parent, const TYAMLScalar& scalar, const TYAMLTag& tag = {})
      : TYAMLValue(parent, scalar.Type, scalar.Text, tag) {}
  virtual ~TYAMLValue() = default;
  TYAMLValue(const TYAMLValue&) = delete;
  TYAMLValue& operator=(const TYAMLValue&) = delete;

  TYAMLValueType GetValueType() const { return FValueType; }
  const QString& GetRawValue() const { return FRawValue; }  // as written; empty for collections
  // What stood in the document without quotes; empty for all else. It is written as it was read, since other
  // readers may take it for another type than this library does: "No", "0644" or "1e5".
  QString GetPlainText() const;
  void SetPlainText(const QString& text);
  std::shared_ptr<TYAMLValue> GetParent() const { return FParent.lock(); }
  TYAMLValue& FindRoot();
  QString GetComment() const { return FExtras ? FExtras->Comment : QString(); }
  void SetComment(const QString& comment);

  bool IsNull() const { return FValueType == TYAMLValueType::vtNull; }
  bool IsBoolean() const { return FValueType == TYAMLValueType::vtBoolean; }
  bool IsInteger() const { return FValueType == TYAMLValueType::vtInteger; }
  bool IsFloat() const { return FValueType == TYAMLValueType::vtFloat; }
  bool IsNumeric() const { return IsInteger() || IsFloat(); }
  bool IsString() const { return FValueType == TYAMLValueType::vtString; }
  bool IsTimeStamp() const { return FValueType == TYAMLValueType::vtTimestamp; }
  bool IsAlias() const { return FValueType == TYAMLValueType::vtAlias; }
  bool IsSequence() const { return FValueType == TYAMLValueType::vtSequence; }
  bool IsMapping() const { return FValueType == TYAMLValueType::vtMapping; }
  bool IsSet() const { return FValueType == TYAMLValueType::vtSet; }
  bool IsCollection() const { return IsSequence() || IsMapping() || IsSet(); }
  bool IsScalar() const { return !IsCollection() && !IsAlias(); }

  // Each raises EConvertError for a value of another type; AsString takes any.
  bool AsBoolean() const;
  qint64 AsInteger() const;
  double AsFloat() const;
  TCurrency AsCurrency() const;  // 0 for a number that is not finite
  QString AsString() const { return IsNull() ? QString() : FRawValue; }
  TDateTime AsLocalDateTime() const;
  TDateTime AsUTCDateTime() const;
  std::shared_ptr<TYAMLSequence> AsSequence();  // not a set
  std::shared_ptr<TYAMLMapping> AsMapping();
  std::shared_ptr<TYAMLSet> AsSet();
  std::shared_ptr<TYAMLCollection> AsCollection();

  // For people: the tag, and the text or the kind of collection.
  QString ToString() const;

  // The members of collections; scalars raise, but for the count, which is 0.
  virtual qsizetype GetCount() const { return 0; }
  virtual std::shared_ptr<TYAMLValue> GetNodes(qsizetype index);
  virtual std::shared_ptr<TYAMLValue> GetValue(QStringView key);
  virtual bool TryGetValue(QStringView key, std::shared_ptr<TYAMLValue>& value);

  // Changing the tag does not change the type.
  QString GetTag() const { return GetTagInfo() ? GetTagInfo()->ToString() : QString(); }
  TYAMLTagInfoPtr GetTagInfo() const { return FExtras ? FExtras->TagInfo : nullptr; }
  void SetTag(const TYAMLTag& tag);
  void ClearTag() { SetTag({}); }
  bool IsTaggedAs(QStringView tag) const;  // as written or resolved, without regard to letter case

 private:
  // What few values have.
  struct TExtras {
    TYAMLTagInfoPtr TagInfo;
    QString Comment;
    QString PlainText;  // where it is not the raw value
  };

  TExtras& GetExtras();
  void ConvertToTag();

  std::weak_ptr<TYAMLValue> FParent;
  QString FRawValue;
  std::unique_ptr<TExtras> FExtras;
  TYAMLValueType FValueType = TYAMLValueType::vtNull;
  bool FIsPlain = false;
};

}  // namespace Tarvo::Yaml
