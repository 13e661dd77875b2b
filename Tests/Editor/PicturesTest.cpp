// The palette of an editor, with the plug-ins that stand beside the programs.
#include "Actions/Service.h"
#include "Packages/List.h"
#include "Packages/LoaderService.h"
#include "Support.h"
#include "Utils/Constants.h"

namespace Tarvo {
namespace {

// Before the core starts, which registers the types.
const bool IsEditor = (SetIsIDE(), true);

TEST(Palette, HasAPictureForEveryType) {
  ASSERT_TRUE(IsEditor);
  for (const QString& plugIn : {u"KQCDBurner.bpl"_s, u"KQDotNetFrameWork.bpl"_s, u"KQProfessional.bpl"_s})
    CorePackageLoaderService().LoadPackages(true, false, {}, ExpandPackagePath(plugIn));
  const size_t count = ActionService().GetImageList().size();
  int types = 0;
  for (const TBuildActionCategory& category : ActionService().GetCategories())
    for (const TActionType& type : category.Actions) {
      EXPECT_TRUE(type->ImageIndex >= 0 && size_t(type->ImageIndex) < count) << type->Name.toStdString();
      ++types;
    }
  EXPECT_GE(types, 75);
}

}  // namespace
}  // namespace Tarvo
