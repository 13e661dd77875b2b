#include "Packages/UserActions/CLRHostReg.h"

#include "Packages/UserActions/DotNetBackend.h"
#include "Packages/UserActions/Register.h"
#include "Scripting/DotNet/FrameWorks.h"

namespace Tarvo {

void KQRegister() {
  const QString version = u"v4.0"_s;
  if (!DotNetFrameWorkInfoService().GetFrameWorkByVersion(version))
    throw EException(u"Unable to load the CLR for .NET Framework version "_s + version +
                     u" - Orvane requires at least version 2.0 of the .NET framework."_s);
  CustomActionClasses()[size_t(TKQUserActionImplType::atDotNet)] = CreateDotNetBackend;
}

}  // namespace Tarvo
