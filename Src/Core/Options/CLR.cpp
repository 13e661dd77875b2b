#include "Options/CLR.h"

#include "Options/Service.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQCLROptions::Describe(TClass<TKQCLROptions, TKQOptionsObject>& c) {
  using T = TKQCLROptions;
  c.Title(".NET Framework Version");
  c.Property("HostedFrameworkVersion", &T::GetHostedFrameworkVersion, &T::SetHostedFrameworkVersion);
  c.Property("UseCustomAppDomain", &T::GetUseCustomAppDomain, &T::SetUseCustomAppDomain);
  c.Property("UnloadOnBuildEnd", &T::GetUnloadOnBuildEnd, &T::SetUnloadOnBuildEnd);
}

void TKQCLROptions::LoadOptions(TKQOptionsStore& store) {
  TKQOptionsObject::LoadOptions(store);
  // As the list of frameworks writes it.
  if (!store.ValueExists(u"HostedFrameworkVersion"_s)) SetHostedFrameworkVersion(u"v4.0"_s);
}

std::shared_ptr<TKQCLROptions> CLROptions() { return FindOptions<TKQCLROptions>(); }

}  // namespace Tarvo
