#include "Options/CLR.h"

#include "Options/Service.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQCLROptions::Describe(TClass<TKQCLROptions, TKQOptionsObject>& c) {
  using T = TKQCLROptions;
  c.Title(".NET Framework Version").Help("How .NET is used.");
  c.Property("HostedFrameworkVersion", &T::GetHostedFrameworkVersion, &T::SetHostedFrameworkVersion)
      .Help("The version whose tools actions run, such as v4.0, where they name none");
  c.Property("UseCustomAppDomain", &T::GetUseCustomAppDomain, &T::SetUseCustomAppDomain)
      .Help("Assemblies of action packages can be unloaded");
  c.Property("UnloadOnBuildEnd", &T::GetUnloadOnBuildEnd, &T::SetUnloadOnBuildEnd)
      .Help("Assemblies of action packages are unloaded after each run");
}

void TKQCLROptions::LoadOptions(TKQOptionsStore& store) {
  TKQOptionsObject::LoadOptions(store);
  // The version is written as in the list of frameworks.
  if (!store.ValueExists(u"HostedFrameworkVersion"_s)) SetHostedFrameworkVersion(u"v4.0"_s);
}

std::shared_ptr<TKQCLROptions> CLROptions() { return FindOptions<TKQCLROptions>(); }

}  // namespace Tarvo
