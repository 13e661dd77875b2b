// The project in memory, and its way through files.
#include <QTemporaryDir>

#include "Actions/Root.h"
#include "Actions/Service.h"
#include "Project/ApplicationInstance.h"
#include "Support.h"

namespace Tarvo {
namespace {

TEST(Project, BeginsWithOneEmptyList) {
  const auto project = New<TKQProject>();
  ASSERT_EQ(project->GetActionLists().GetCount(), 1);
  const auto list = project->GetActionLists().GetStartActionList();
  EXPECT_TRUE(list->GetIsMain());
  EXPECT_EQ(list->GetRootAction()->GetProject(), project);
  EXPECT_EQ(project->GetProjectID(), project->GetObjectID());
  EXPECT_TRUE(project->GetModified());
  EXPECT_FALSE(project->GetProjectHasActions());
}

}  // namespace
}  // namespace Tarvo
