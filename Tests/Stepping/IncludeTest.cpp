// A project that another one includes, where the host shows it.
#include <QTemporaryDir>

#include "BuiltIn/FlowControl/IncludeProjectAction.h"
#include "Stepping/TestRun.h"
#include "Utils/Files/Files.h"

namespace Tarvo {
namespace {

using IncludedProject = TRunTest;

TEST_F(IncludedProject, IsHandedBackToTheHostWhateverEndsIt) {
  const QTemporaryDir folder;
  TVariant file = folder.filePath(u"inner.orp5"_s);
  TFileWriter::SaveToFile(file.ToText(),
                          u"project\nbegin\ntarget\nbegin\nname = Default\ntargetid = L\nrootaction\nbegin\n"
                          "action.group\nbegin\nid = A\nend\nend\nend\nend"_s,
                          true, TTextEncoding::Utf8);
  Add<TIncludeProjectAction>()->Put(u"ProjectFile", {&file, 1});

  std::shared_ptr<TKQApplication> shown;
  QString told;
  const auto stepper = std::make_shared<TStepper>();
  stepper->SetHooks({.OnOpenProject =
                         [&](const QString& name, const std::shared_ptr<IKQApplicationInstance>& parent, bool,
                             bool hookNamespace) {
                           shown = NewApplicationInstance();
                           shown->LoadProject(name, parent, hookNamespace);
                           told += u"open "_s;
                           return shown;
                         },
                     .OnReleaseProject =
                         [&](const QString&, const QString&) {
                           told += u"release"_s;
                           return false;  // it stays open
                         },
                     .OnProjectReady = [&](const auto&) { told += u"ready "_s; }});
  TProjectRunner runner;
  runner.Init(stepper);
  runner.SetProject(Application);
  for (int i = 0; i < 2; ++i) {
    runner.StepInto();
    Wait([&] { return runner.GetState().IsWaiting || !runner.GetIsRunning(); });
  }
  ASSERT_TRUE(shown);
  const auto list = shown->GetProject()->GetRootProject()->GetActionLists().GetStartActionList();
  EXPECT_NE(list->GetTargetID(), u"L"_s);
  runner.Stop();
  Wait([&] { return !runner.GetIsRunning(); });

  EXPECT_EQ(told, u"open ready release"_s);
  EXPECT_EQ(list->GetTargetID(), u"L"_s);
  EXPECT_EQ(list->GetRootAction()->GetChildAction(0)->GetObjectID(), u"A"_s);
  EXPECT_EQ(shown->GetParent(), nullptr);
  EXPECT_FALSE(shown->GetProject()->GetRootProject()->GetIsIncluded());
}

}  // namespace
}  // namespace Tarvo
