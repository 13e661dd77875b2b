// What the table of a class tells its readers: files, logs, scripts, property pages and copying.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <vector>

#include <QString>

#include "Utils/Enums.h"
#include "Utils/NameMap.h"
#include "Utils/Objects/Object.h"
#include "Utils/Objects/Variant.h"

namespace Tarvo {

enum class TValueKind {
  Integer,
  Int64,
  Character,
  Boolean,
  Enumeration,
  Set,
  Float,
  DateTime,
  Text,
  Strings,
  Variant,
  Object
};

// One property of a class. Values are read from and written to any object of that class.
class TPropertyInfo {
 public:
  virtual ~TPropertyInfo() = default;

  const QString& GetName() const { return FName; }
  const QString& GetTypeName() const { return FTypeName; }
  TValueKind GetKind() const { return FKind; }
  const TEnumInfo* GetEnum() const { return FEnum; }  // of an enumeration or a set
  bool IsReadOnly() const { return FReadOnly; }
  bool IsPublished() const { return FPublished; }  // else only scripts see it
  bool IsForced() const { return FForced; }
  bool IsEncrypted() const { return FEncrypted; }
  bool MayBePlain() const { return FMayBePlain; }                         // in older projects
  QString GetEncryptionKey() const { return FKey ? FKey() : QString(); }  // empty: the project's
  const QString& GetFormerName() const { return FFormerName; }
  const QString& GetScriptName() const { return FScriptName; }  // empty when scripts do not see it
  const QString& GetCaption() const { return FCaption.isEmpty() ? FName : FCaption; }
  const QString& GetHelp() const { return FHelp; }
  TKQStringPropertySubtype GetSubtype() const { return FSubtype; }
  const QString& GetFileFilter() const { return FFileFilter; }  // of the dialog for a file path
  bool IsShownReadOnly() const { return FShownReadOnly; }
  bool IsSecret(const TObject& object) const;  // its value must not be shown

  bool IsStored(const TObject& object) const;
  bool HasDefault() const { return FHasDefault; }
  virtual bool IsDefault(const TObject& object) const = 0;  // False where none was declared

  virtual TVariant GetValue(const TObject& object) const = 0;
  virtual void SetValue(TObject& object, const TVariant& value) const = 0;

  // The text form that files hold. For a text that does not convert, the answer is false or it raises, by the
  // kind of the property (see ValueTypes.h).
  virtual QString GetText(const TObject& object) const = 0;
  virtual bool SetText(TObject& object, const QString& text) const = 0;

  virtual void Copy(const TObject& from, TObject& to) const = 0;

 protected:
  template <class V>
  friend class TPropertySetup;
  template <class T, class Base>
  friend class TClass;
  friend class TClassInfo;

  void TakeTexts(const TPropertyInfo& inherited);

  QString FName, FTypeName, FFormerName, FScriptName, FCaption, FHelp, FSection, FFileFilter;
  TValueKind FKind = TValueKind::Text;
  TKQStringPropertySubtype FSubtype = TKQStringPropertySubtype::stDefault;
  const TEnumInfo* FEnum = nullptr;
  bool FReadOnly = false, FPublished = true, FForced = false, FEncrypted = false, FHasDefault = false;
  bool FMayBePlain = false;
  bool FNeverStored = false, FShown = true, FShownReadOnly = false, FSecret = false;
  bool (TObject::*FStoredRule)() const = nullptr;
  bool (TObject::*FSecretRule)() const = nullptr;
  QString (*FKey)() = nullptr;
};

// One parameter of a method, as scripts and code completion see it.
struct TParameterInfo {
  QString Name;
  QString TypeName;
  TValueKind Kind;
  bool ByReference;
};

// One method that scripts may call.
class TMethodInfo {
 public:
  virtual ~TMethodInfo() = default;

  const QString& GetName() const { return FName; }
  const QString& GetScriptName() const { return FScriptName; }
  std::span<const TParameterInfo> GetParameters() const { return FParameters; }
  int GetOptionalCount() const { return FOptional; }  // so many of the last parameters may be left out

  // Raises when an argument is missing, is too much or does not convert.
  TVariant Call(TObject& object, std::span<TVariant> arguments) const;

 protected:
  friend class TMethodSetup;
  template <class T, class Base>
  friend class TClass;

  virtual TVariant DoCall(TObject& object, std::span<TVariant> arguments) const = 0;

  QString FName, FScriptName;
  std::vector<TParameterInfo> FParameters;
  int FOptional = 0;
  bool FElseNothing = false;
};

// One event that can have a script, with its parameters behind "Action".
struct TEventInfo {
  QString Name;
  std::vector<TEventParameter> Parameters;
};

// Properties under one heading of an editor. An empty heading stands for the title of the class.
struct TPropertySection {
  QString Heading;
  std::vector<const TPropertyInfo*> Properties;
};

class TClassInfo {
 public:
  TClassInfo(const QString& name, const TClassInfo* base, Detail::TFactory factory);

  const QString& GetName() const { return FName; }
  const QString& GetStoredName() const { return FStoredName; }  // lower case; empty when it has none
  const QString& GetTitle() const { return FTitle; }
  std::span<const QString> GetStoredAliases() const { return FStoredAliases; }
  std::span<const QString> GetFormerNames() const { return FFormerNames; }
  const QString& GetHelp() const { return FHelp; }  // what it does, in its first sentence
  const QString& GetHelpPage() const { return FHelpPage; }
  int GetHelpTopic() const { return FHelpTopic; }  // -1: none
  const TClassInfo* GetBase() const { return FBase; }
  bool DescendsFrom(const TClassInfo& other) const;  // also true for the class itself

  bool CanCreate() const { return FFactory != nullptr; }
  std::shared_ptr<TObject> Create() const;

  // Inherited ones first; a property declared again stands where the base has it.
  std::span<const TPropertyInfo* const> GetProperties() const { return FProperties; }
  std::span<const TPropertyInfo* const> GetSortedProperties() const { return FSortedProperties; }  // by name
  std::span<const TMethodInfo* const> GetMethods() const { return FMethods; }
  const TPropertyInfo* FindProperty(QStringView name) const;

  // For editors: the properties that have a caption or a section, and those that are left out.
  std::span<const TPropertySection> GetSections() const { return FSections; }
  std::span<const TPropertyInfo* const> GetHiddenProperties() const { return FHidden; }
  std::span<const TEventInfo> GetEvents() const { return FEvents; }  // inherited ones first
  const TEventInfo* FindEvent(QStringView name) const;

  // By the name in scripts; one of the two is set where the member exists.
  struct TMember {
    const TPropertyInfo* Property = nullptr;
    const TMethodInfo* Method = nullptr;
  };
  const TMember* FindScriptMember(QStringView name) const { return FindName(FScriptMembers, name); }
  const TNameMap<TMember>& GetScriptMembers() const { return FScriptMembers; }

 private:
  template <class T, class Base>
  friend class TClass;
  friend const TClassInfo& Detail::BuildClass(const QString&, const TClassInfo*, Detail::TFactory,
                                              void (*)(TClassInfo&));

  void AddProperty(std::unique_ptr<TPropertyInfo> property);
  void AddMethod(std::unique_ptr<TMethodInfo> method);
  const TPropertyInfo& GetDeclared(const char* name) const;
  void Replace(const TPropertyInfo* inherited, const TPropertyInfo* property);
  void AddToSection(const QString& heading, const TPropertyInfo* property);
  void Finish();

  QString FName, FStoredName, FTitle, FHelp, FHelpPage;
  int FHelpTopic = -1;
  std::vector<QString> FStoredAliases, FFormerNames;
  const TClassInfo* FBase;
  Detail::TFactory FFactory;
  std::vector<std::unique_ptr<TPropertyInfo>> FOwnProperties;
  std::vector<std::unique_ptr<TMethodInfo>> FOwnMethods;
  std::vector<const TPropertyInfo*> FProperties, FSortedProperties;
  std::vector<const TMethodInfo*> FMethods;
  std::vector<TPropertySection> FSections;
  QString FSection;  // of the properties that are being described
  std::vector<const TPropertyInfo*> FHidden;
  std::vector<TEventInfo> FEvents;
  TNameMap<const TPropertyInfo*> FPropertyIndex;
  TNameMap<TMember> FScriptMembers;
};

}  // namespace Tarvo
