// Reading and writing option files, section by section.
#pragma once

#include <functional>
#include <vector>

#include "Options/Types.h"
#include "Utils/Files/IniFile.h"

namespace Tarvo {

// One step of a change: an entry gets a value or, where there is no name, a section loses its values. Lines
// without "=" stay in it, since people write remarks so.
struct TOptionChange {
  QString Section, Name, Value;

  void Apply(TMemIniFile& file) const;
  bool operator==(const TOptionChange&) const = default;
};
using TOptionChanges = std::vector<TOptionChange>;

// An option file, open at one of its sections:
//
//   TKQOptionsStore store(TKQOptionType::ktUser);
//   store.SetKey(u"Window"_s);
//   const int width = store.ReadInteger(u"Width"_s, 800);
//
// What is written reaches the file in one step, with Commit or at the end of the store. Texts may have any
// line breaks. Without a section, reading and writing raise.
class TKQOptionsStore {
 public:
  explicit TKQOptionsStore(TKQOptionType optionType);
  ~TKQOptionsStore();
  TKQOptionsStore(const TKQOptionsStore&) = delete;
  TKQOptionsStore& operator=(const TKQOptionsStore&) = delete;

  // What the work writes. It does not reach the file, even if the work commits it.
  static TOptionChanges Record(TKQOptionType optionType,
                               const std::function<void(TKQOptionsStore& store)>& work);

  // Where clear is set, the section loses its values.
  void SetKey(const QString& key, bool clear = false);
  void PushKey(const QString& key, bool clear = false);  // a section below the current one, until PopKey
  void PopKey();

  TKQOptionType GetOptionType() const { return FOptionType; }
  QString GetFilename() const;
  bool HasKey(const QString& key) const { return FContent.SectionExists(key); }
  TStringList GetSectionNames() const { return FContent.ReadSections(); }
  TStringList ReadCurrentSectionNames() const { return FContent.ReadSection(GetSection()); }
  bool ValueExists(const QString& name) const;

  // The default comes back when there is no such value, or none of that type.
  bool ReadBool(const QString& name, bool defaultValue) const;
  int ReadInteger(const QString& name, int defaultValue) const;
  double ReadFloat(const QString& name, double defaultValue) const;
  TDateTime ReadDate(const QString& name, TDateTime defaultValue) const;
  TDateTime ReadTime(const QString& name, TDateTime defaultValue) const;
  TDateTime ReadDateTime(const QString& name, TDateTime defaultValue) const;
  QString ReadString(const QString& name, const QString& defaultValue) const;

  // An empty name writes nothing.
  void WriteBool(const QString& name, bool value);
  void WriteInteger(const QString& name, int value);
  void WriteFloat(const QString& name, double value);
  void WriteDate(const QString& name, TDateTime value);
  void WriteTime(const QString& name, TDateTime value);
  void WriteDateTime(const QString& name, TDateTime value);
  void WriteString(const QString& name, const QString& value);

  void Commit();

 private:
  const QString& GetSection() const;
  void LoadContent();
  template <class V>
  void Write(void (TCustomIniFile::*write)(const QString&, const QString&, V), const QString& name,
             const std::type_identity_t<V>& value);

  TKQOptionType FOptionType;
  TMemIniFile FContent;
  TOptionChanges FChanges;
  bool FIsRecording = false;
  QString FSection;
  std::vector<QString> FKeyStack;
};

}  // namespace Tarvo
