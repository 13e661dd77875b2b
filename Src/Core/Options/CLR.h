#pragma once

#include "Options/OptionsObject.h"

namespace Tarvo {

// How .NET assemblies are run, and the framework that the tools of .NET come from by default.
class TKQCLROptions : public TKQOptionsObject {
 public:
  static void Describe(TClass<TKQCLROptions, TKQOptionsObject>& c);
  QString GetOptionsCategory() const override { return u"Orvane"_s; }
  QString GetOptionKey() const override { return u"CLRHOST"_s; }

  void LoadOptions(TKQOptionsStore& store) override;

  QString GetHostedFrameworkVersion() const { return FHostedFrameworkVersion.Get(); }
  void SetHostedFrameworkVersion(const QString& value) { Change(FHostedFrameworkVersion, value); }
  bool GetUseCustomAppDomain() const { return FUseCustomAppDomain.Get(); }  // one that can be unloaded
  void SetUseCustomAppDomain(bool value) { Change(FUseCustomAppDomain, value); }
  bool GetUnloadOnBuildEnd() const { return FUnloadOnBuildEnd.Get(); }
  void SetUnloadOnBuildEnd(bool value) { Change(FUnloadOnBuildEnd, value); }

 private:
  TGuarded<QString> FHostedFrameworkVersion{u"4.0"_s};
  TGuarded<bool> FUseCustomAppDomain{true};
  TGuarded<bool> FUnloadOnBuildEnd{false};
};

std::shared_ptr<TKQCLROptions> CLROptions();

}  // namespace Tarvo
