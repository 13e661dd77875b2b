#include <QDir>

#include "Actions/Service.h"
#include "PlugIns/DotNetFramework/GACActions.h"
#include "PlugIns/DotNetFramework/StrongNameActions.h"
#include "Scripting/DotNet/FrameWorks.h"
#include "Tools.h"
#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {
namespace {

using testing::Contains;
using testing::ElementsAre;

class DotNetValidation : public TDotNetTest {
 protected:
  void SetUp() override { StandIn(u"sn.exe"_s); }
};

TEST_F(DotNetValidation, SaysWhatNewActionsLack) {
  const struct {
    QString Type;
    TStringList Errors;
  } cases[] = {
      {u"SandCastle - MRefBuilder"_s,
       {u"Assemblies=One or more input assemblies must be specified"_s,
        u"Output File=An output file must be specified"_s}},
      {u"SandCastle - BuildAssembler"_s,
       {u"Manifest=The Manifest file must be specified"_s,
        u"Configuration=The Configuration file must be specified"_s}},
      {u"SandCastle - XslTransform"_s,
       {u"Output File=An output file must be specified"_s, u"Input File=An input file must be specified"_s,
        u"Transform Files=One or more transform files need to be specified"_s}},
      {u"FxCop"_s,
       {u"FxCop Options=The path to FxCopCmd.exe has not been set in the options"_s,
        u"ProjectFile=Either ProjectFile or both Targets and Rules must be specified"_s}},
      {u"GAC Install"_s, {u"Assembly Path=Assembly path has not been set"_s}},
      {u"GAC Uninstall"_s, {u"Assembly Name=Assembly name has not been set"_s}},
      {u"GAC Download Cache"_s, {}},
      {u"Register Assembly in COM [REGASM]"_s, {u"Assembly=Assembly has not been set"_s}},
      {u"Serviced Components Installation Tool  [REGSVCS]"_s,
       {u"Assembly File Name=No Assembly specified to register."_s}},
      {u"ASP.Net IIS Registration"_s, {u"Working folder=Working folder has not been set"_s}},
      {u"Precompile ASP.NET 2.0 Application"_s, {}},
      {u"Generate Key Pair"_s, {u"Output file=Output filename has not been set"_s}},
      {u"Verify Assembly Strong Name"_s, {u"Assembly=Assembly filename has not been set"_s}},
      {u"Install Key file"_s, {u"Key file=Key filename has not been set"_s}},
      {u"Extract Public Key"_s,
       {u"Key File=Key file has not been set"_s, u"Key File=Extract to key filename has not been set"_s}},
      {u"Re-sign Assembly"_s,
       {u"Assembly=Assembly filename has not been set"_s, u"Key File=Key file has not been set"_s}},
      {u"Run SN.EXE"_s, {u"Starting directory=Starting directory has not been set"_s}},
      {u"Run AL.EXE"_s, {u"Working folder=Working folder has not been set"_s}},
      {u"Manifest Generation and Editing Tool [MAGE]"_s,
       {u"Project Path=Project path is not set"_s, u"Project Name=Project name is not set"_s,
        u"Application Files=Application files path is not set"_s}},
      {u"Type Library Export"_s,
       {u"Output filename=Output filename has not been set"_s, u"Assembly=Assembly name has not been set"_s}},
      {u"Type Library Import"_s,
       {u"Type Library name=Type Library name has not been set"_s,
        u"Assembly=Assembly output filename has not been set"_s}},
      {u"NGen 2.0 Install Native Image"_s, {}},
      {u"MSIL Assembler [ILASM]"_s, {u"Source File(s)=No source file specified."_s}},
      {u"Resource Compiler [ResGen]"_s, {u"Input files=The input file(s) need to be specified"_s}},
      {u"Microsoft C# Compiler"_s,
       {u"Project Directory=Project directory has not been set"_s,
        u"Files=Files to compile has not been set"_s}},
      {u"Microsoft J# Project Compiler"_s,
       {u"Project File=Project file has not been set"_s,
        u"Configuration=The configuration to use has not been set"_s}}};
  for (const auto& [name, errors] : cases) {
    const auto type = ActionService().FindTypeByName(name);
    ASSERT_NE(type, nullptr) << name.toStdString();
    EXPECT_EQ(Validate(dynamic_cast<TKQAction&>(*type->ActionClass->Create())), errors) << name.toStdString();
  }
}

TEST_F(DotNetValidation, KnowsWhenNothingIsInstalled) {
  QDir(File(u"4.5"_s)).removeRecursively();
  DotNetFrameWorkInfoService().Refresh();
  const auto action = New<TGACListAction>();
  EXPECT_EQ(action->GetSDKVersion(), u"None"_s);
  EXPECT_THAT(
      Validate(*action),
      ElementsAre(u".NET SDK=No .NET SDKs are currently installed. You will need to install at least one "
                  ".NET Framework SDK in order to use this action."_s));
  EXPECT_THAT(
      RunActions({}, ActionText(u"action.dotnet.gac.list"_s)),
      Contains(
          u"  Error: The current SDK version (None) is less than the minimum version required (v1.0)"_s));
}

}  // namespace
}  // namespace Tarvo
