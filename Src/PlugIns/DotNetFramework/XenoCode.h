#pragma once

#include <array>

#include "BuiltIn/Programs/ExecuteBaseAction.h"
#include "Options/OptionsObject.h"

namespace Tarvo {

enum class TXenoCodeVersion { XenoCode2004, XenoCode2005, XenoCode2006, XenoCode2007, XenoCode2008 };

// Where the tools of all versions are, and which of them new actions use. What the user has not said follows
// from what is installed.
class TKQXenoCodeOptions : public TKQOptionsObject {
 public:
  static void Describe(TClass<TKQXenoCodeOptions, TKQOptionsObject>& c);
  QString GetOptionsCategory() const override { return u".Net Tools"_s; }
  QString GetOptionKey() const override { return u"XenoCode"_s; }
  void LoadOptions(TKQOptionsStore& store) override;

  QString GetExe(TXenoCodeVersion version) const;
  QString GetXenoCode2004Exe() const { return GetExe(TXenoCodeVersion::XenoCode2004); }
  void SetXenoCode2004Exe(const QString& path) { Change(FExes[0], path); }
  QString GetXenoCode2005Exe() const { return GetExe(TXenoCodeVersion::XenoCode2005); }
  void SetXenoCode2005Exe(const QString& path) { Change(FExes[1], path); }
  QString GetXenoCode2006Exe() const { return GetExe(TXenoCodeVersion::XenoCode2006); }
  void SetXenoCode2006Exe(const QString& path) { Change(FExes[2], path); }
  QString GetXenoCode2007Exe() const { return GetExe(TXenoCodeVersion::XenoCode2007); }
  void SetXenoCode2007Exe(const QString& path) { Change(FExes[3], path); }
  QString GetXenoCode2008Exe() const { return GetExe(TXenoCodeVersion::XenoCode2008); }
  void SetXenoCode2008Exe(const QString& path) { Change(FExes[4], path); }

  TXenoCodeVersion GetXenoCodeVersion() const;
  void SetXenoCodeVersion(TXenoCodeVersion version) { SetVersionName(EnumName(version)); }

 private:
  QString GetVersionName() const { return EnumName(GetXenoCodeVersion()); }
  void SetVersionName(const QString& name) { Change(FVersionName, name); }

  std::array<TGuarded<QString>, 5> FExes;  // by version
  TGuarded<QString> FVersionName;
};

enum class TXenoCodePreset { xcpUseDefault, xcpAgressive, xcpConservative, xcpNull, xpcSize, xpcMeta };

// Makes assemblies hard to read, as a project of the tool says.
class TKQXenoCodeAction : public TKQExecuteAbstractAction {
 public:
  static void Describe(TClass<TKQXenoCodeAction, TKQExecuteAbstractAction>& c);
  void AfterConstruction() override;
  QString GetFormattedDescription() const override;
  QString GetCopyRight() const override;

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  QString GetExecutable() override;
  QString GetStartingDir(const QString&) override;
  bool GetCommandLine(TCommandLine& line) override;
  bool InterpretResult(int exitCode) override;

 private:
  QString ExpandConfigFile() const;
  QString PrepareOutputFolder();
  void AddPreset(TCommandLine& line) const;
  void AddPathMap(TCommandLine& line) const;

  TXenoCodeVersion FXenoCodeVersion = TXenoCodeVersion::XenoCode2008;
  QString FConfigFile, FOutputFolder, FMapFile, FPassPhrase, FPathPrefix, FPathReplacement, FMSIPath;
  TStringList FWatermarks;
  TXenoCodePreset FPreset = TXenoCodePreset::xcpUseDefault;
  bool FEncryptStrings = false, FSuppressMarker = false;
};

void RegisterXenoCode();

}  // namespace Tarvo
