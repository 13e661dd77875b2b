#include "Tools.h"

#include <QDir>

#include "Actions/ValidationErrors.h"
#include "Packages/List.h"
#include "Packages/LoaderService.h"
#include "Scripting/DotNet/FrameWorks.h"
#include "Utils/ForHosts/MiniReg.h"
#include "Utils/ReplaceFile.h"

extern "C" void RegisterOtherTools();

namespace Tarvo {

namespace {

const QString InstallRoot = u"Software\\Microsoft\\.NETFramework\\InstallRoot"_s;

// The plug-in as a host loads it, with all that it has.
class TPlugIn : public testing::Environment {
 public:
  void SetUp() override {
    const QString file = ExpandPackagePath(u"KQDotNetFrameWork.bpl"_s);
    CorePackageLoaderService().LoadPackages(true, false, {}, file);
    RegisterOtherTools();
  }
};
const auto* const PlugIn = testing::AddGlobalTestEnvironment(new TPlugIn);

}  // namespace

void TDotNetTest::TearDown() {
  if (!FHasStandIns) return;
  RegDelValue(TRegistryRoot::LocalMachine, InstallRoot);
  DotNetFrameWorkInfoService().Refresh();
}

void TDotNetTest::Write(const QString& name, const QByteArray& content) const {
  QDir().mkpath(File(name).section(u'/', 0, -2));
  ReplaceFile(File(name), content);
}

TStringList TDotNetTest::Validate(TKQAction& action) {
  TKQActionValidateErrorList errors;
  if (action.InternalValidate(nullptr, errors, false)) return {};
  return errors.GetValidationErrors().front()->GetErrors();
}

void TDotNetTest::StandIn(const QString& tool, const QByteArray& commands) {
  const QString path = u"4.5/"_s + tool;
  Write(path,
        "#!/bin/sh\npwd > \"$0.folder\"\n: > \"$0.arguments\"\n"
        "for argument; do printf '%s\\n' \"$argument\" >> \"$0.arguments\"; done\n" +
            commands + '\n');
  QFile::setPermissions(File(path), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  QFile::remove(File(path + u".arguments"_s));  // of the one before
  FHasStandIns = true;
  RegSetString(TRegistryRoot::LocalMachine, InstallRoot, FFolder.path());
  DotNetFrameWorkInfoService().Refresh();
}

std::vector<QString> TDotNetTest::GetLines(const QString& name) const {
  QFile file(File(name));
  return file.open(QIODevice::ReadOnly) ? TStringList::FromText(QString::fromUtf8(file.readAll()))
                                        : TStringList();
}

QString TDotNetTest::GetStartFolder(const QString& tool) const {
  const std::vector<QString> lines = GetLines(u"4.5/"_s + tool + u".folder"_s);
  return lines.empty() ? QString() : lines.front();
}

}  // namespace Tarvo
