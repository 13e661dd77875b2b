// Property sets that are kept from run to run: in an INI file, in the registry, or with the project.
#pragma once

#include "BuiltIn/PropertySets/PropertySetActions.h"
#include "Utils/MiniReg.h"

namespace Tarvo {

class TKQPropertySetSaveAction : public TPropertySetBaseAction {
 public:
  QString GetFormattedDescription() const override;

 protected:
  virtual QString GetPlace() const = 0;  // as people see it
  static std::vector<std::pair<QString, QString>> GetStoredValues(const TKQPropertySetObject& set);
};

// Values that the storage may lack have defaults. A storage that is not there at all fails the action, or
// leaves it with these.
class TKQPropertySetLoadAction : public TPropertySetBaseAction {
 public:
  static void Describe(TClass<TKQPropertySetLoadAction, TPropertySetBaseAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  virtual QString GetPlace() const = 0;

  bool SetDefaultValues(TKQPropertySetObject& set);
  bool HandleMissing(TKQPropertySetObject& set, const QString& message, bool fails);
  bool ReportLoaded();

 private:
  TStringList FValuesToSet, FSetValuesTo;
};

class TKQPropertySetSaveToINIAction : public TKQPropertySetSaveAction {
 public:
  static void Describe(TClass<TKQPropertySetSaveToINIAction, TPropertySetBaseAction>& c);

 protected:
  QString GetPlace() const override { return u"To [ "_s + FINIFilename + u" ]"_s; }
  bool DoPropertySetOperation(TKQPropertySetObject& set) override;

 private:
  QString FINIFilename, FSection;
};

class TKQPropertySetLoadFromINIAction : public TKQPropertySetLoadAction {
 public:
  static void Describe(TClass<TKQPropertySetLoadFromINIAction, TKQPropertySetLoadAction>& c);

 protected:
  QString GetPlace() const override { return u"[ "_s + FINIFilename + u" ]"_s; }
  bool DoPropertySetOperation(TKQPropertySetObject& set) override;

 private:
  QString FINIFilename, FSection;
  bool FFailIfFileMissing = true;
};

// Files have the number of a registry root with its sign, and some of them without.
qint32 WithSign(qint64 root);

class TKQPropertySetSaveToRegAction : public TKQPropertySetSaveAction {
 public:
  static void Describe(TClass<TKQPropertySetSaveToRegAction, TPropertySetBaseAction>& c);

 protected:
  QString GetPlace() const override { return u"To [ "_s + FRegKey + u" ]"_s; }
  bool DoPropertySetOperation(TKQPropertySetObject& set) override;

 private:
  void SetRegRoot(qint64 root) { FRegRoot = WithSign(root); }

  qint64 FRegRoot = 0;  // a TRegistryRoot
  QString FRegKey;
};

class TKQPropertySetLoadFromRegAction : public TKQPropertySetLoadAction {
 public:
  static void Describe(TClass<TKQPropertySetLoadFromRegAction, TKQPropertySetLoadAction>& c);

 protected:
  QString GetPlace() const override { return u"[ "_s + FRegKey + u" ]"_s; }
  bool DoPropertySetOperation(TKQPropertySetObject& set) override;

 private:
  void SetRegRoot(qint64 root) { FRegRoot = WithSign(root); }

  qint64 FRegRoot = 0;
  QString FRegKey;
  bool FFailIfRegKeyMissing = true;
};

// Included projects keep their sets with the outermost project.
class TKQPropertySetSaveToKQDAction : public TKQPropertySetSaveAction {
 public:
  static void Describe(TClass<TKQPropertySetSaveToKQDAction, TPropertySetBaseAction>& c);

 protected:
  QString GetPlace() const override { return u"to Proj Info"_s; }
  bool DoPropertySetOperation(TKQPropertySetObject& set) override;
};

class TKQPropertySetLoadFromKQDAction : public TKQPropertySetLoadAction {
 public:
  static void Describe(TClass<TKQPropertySetLoadFromKQDAction, TKQPropertySetLoadAction>& c);

 protected:
  QString GetPlace() const override { return u"Proj Info"_s; }
  bool DoPropertySetOperation(TKQPropertySetObject& set) override;

 private:
  bool FFailIfFileMissing = false;
};

}  // namespace Tarvo
