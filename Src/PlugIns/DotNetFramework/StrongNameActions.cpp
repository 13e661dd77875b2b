#include "PlugIns/DotNetFramework/StrongNameActions.h"

#include <QFileInfo>

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

using enum TQuoted;
using enum TSNExtractFromType;
using enum TSNExtractToType;

void TSNGenerateKeyPair::Describe(TClass<TSNGenerateKeyPair, TSNBaseAction>& c) {
  c.StoredAs("action.dotnet.sn.keypair.generate").Title("Generate Key Pair");
  c.HelpPage("Plugins\\DotNetGenerateKeyPair.html", 2660);
  c.Property("OutputFile", &TSNGenerateKeyPair::FOutputFile);
}

bool TSNGenerateKeyPair::Validate(TKQActionValidationError& errors) {
  const bool result = TSNBaseAction::Validate(errors);
  return CheckIsSet(errors, FOutputFile, u"Output file"_s, u"Output filename has not been set"_s) && result;
}

bool TSNGenerateKeyPair::GetCommandLine(TCommandLine& line) {
  line.AddArgument(u"-k"_s, ExpandPath(u"Output File"_s, FOutputFile, true), qtDouble);
  return true;
}

void TSNVerifyAssembly::Describe(TClass<TSNVerifyAssembly, TSNBaseAction>& c) {
  c.StoredAs("action.dotnet.sn.verify").Title("Verify Assembly Strong Name");
  c.HelpPage("Plugins\\DotNetVerifyAssembly.html", 2670);
  c.Property("Assembly", &TSNVerifyAssembly::FAssembly);
  c.Property("Force", &TSNVerifyAssembly::FForce).Default(false);
  c.Property("FailIfValid", &TSNVerifyAssembly::FFailIfValid).Default(false);
}

bool TSNVerifyAssembly::Validate(TKQActionValidationError& errors) {
  const bool result = TSNBaseAction::Validate(errors);
  return CheckIsSet(errors, FAssembly, u"Assembly"_s, u"Assembly filename has not been set"_s) && result;
}

// For the tool, an assembly that does not exist is as good as one without a strong name.
bool TSNVerifyAssembly::GetCommandLine(TCommandLine& line) {
  const QString assembly = ExpandPath(u"Assembly"_s, FAssembly, true);
  const QString path = TPathUtils::ExpandRelativePath(assembly, GetStartingDir(GetExecutable()));
  if (FFailIfValid && !QFileInfo(path).isFile()) throw EFailAction(u"Assembly not found : "_s + assembly);
  line.AddArgument(FForce ? u"-vf"_s : u"-v"_s, assembly, qtDouble);
  return true;
}

void TSNInstallKeyPair::Describe(TClass<TSNInstallKeyPair, TSNBaseAction>& c) {
  c.StoredAs("action.dotnet.sn.keypair.install").Title("Install Key file");
  c.HelpPage("Plugins\\DotNetInstallKeyPair.html", 2680);
  c.Property("KeyFile", &TSNInstallKeyPair::FKeyFile);
  c.Property("ContainerFile", &TSNInstallKeyPair::FContainerFile);
}

bool TSNInstallKeyPair::Validate(TKQActionValidationError& errors) {
  const bool result = TSNBaseAction::Validate(errors);
  return CheckIsSet(errors, FKeyFile, u"Key file"_s, u"Key filename has not been set"_s) && result;
}

bool TSNInstallKeyPair::GetCommandLine(TCommandLine& line) {
  line.AddArgument(u"-i"_s, ExpandPath(u"Key File"_s, FKeyFile, true), qtDouble);
  line.AddArgument({}, ExpandOrFail(u"Container File"_s, FContainerFile, true), qtDouble);
  return true;
}

void TSNExtractPublicKey::Describe(TClass<TSNExtractPublicKey, TSNBaseAction>& c) {
  using T = TSNExtractPublicKey;
  c.StoredAs("action.dotnet.sn.publickey.extract").Title("Extract Public Key");
  c.HelpPage("Plugins\\DotNetExtractPublicKey.html", 2690);
  c.Property("FromKeyFile", &T::FFromKeyFile);
  c.Property("FromAssembly", &T::FFromAssembly);
  c.Property("FromContainer", &T::FFromContainer);
  c.Property("ToKeyFile", &T::FToKeyFile);
  c.Property("ToCSV", &T::FToCSV);
  c.Property("ExtractFromType", &T::FExtractFromType).Default(extractFromKeyFile);
  c.Property("ExtractToType", &T::FExtractToType).Default(extractToKeyFile);
}

bool TSNExtractPublicKey::Validate(TKQActionValidationError& errors) {
  bool result = TSNBaseAction::Validate(errors);
  const auto check = [&](bool isUsed, const QString& text, const QString& name, const QString& message) {
    if (isUsed) result &= CheckIsSet(errors, text, name, message);
  };
  check(FExtractFromType == extractFromKeyFile, FFromKeyFile, u"Key File"_s, u"Key file has not been set"_s);
  check(FExtractFromType == extractFromAssembly, FFromAssembly, u"Assembly"_s,
        u"Assembly filename has not been set"_s);
  check(FExtractFromType == extractFromContainer, FFromContainer, u"Container"_s,
        u"Container has not been set"_s);
  check(FExtractToType == extractToKeyFile, FToKeyFile, u"Key File"_s,
        u"Extract to key filename has not been set"_s);
  check(FExtractToType == extractToCSV, FToCSV, u"CSV File"_s, u"Extract to CSV filename has not been set"_s);
  return result;
}

// Without a target, the tool copies the text of the key to the clipboard.
bool TSNExtractPublicKey::GetCommandLine(TCommandLine& line) {
  static constexpr struct {
    TSNExtractFromType From;
    TSNExtractToType To;
    QStringView Switch;
  } Ways[] = {{extractFromKeyFile, extractToKeyFile, u"-p"},
              {extractFromKeyFile, extractToCSV, u"-o"},
              {extractFromKeyFile, extractToClipboard, u"-o"},
              {extractFromAssembly, extractToKeyFile, u"-e"},
              {extractFromContainer, extractToKeyFile, u"-pc"}};
  for (const auto& way : Ways) {
    if (way.From != FExtractFromType || way.To != FExtractToType) continue;
    line.AddArgument(way.Switch.toString(), GetSource(), qtDouble);
    AddIfSet(line, {}, GetTarget(), qtDouble);
    return true;
  }
  throw EFailAction(u"The options for the infile and outfile are not valid"_s);
}

QString TSNExtractPublicKey::GetSource() const {
  const QString name = u"Extract From"_s;
  if (FExtractFromType == extractFromContainer) return ExpandOrFail(name, FFromContainer, true);
  return ExpandPath(name, FExtractFromType == extractFromAssembly ? FFromAssembly : FFromKeyFile, true);
}

QString TSNExtractPublicKey::GetTarget() const {
  const QString name = u"Extract To"_s;
  if (FExtractToType == extractToKeyFile) return ExpandPath(name, FToKeyFile, true);
  return FExtractToType == extractToCSV ? ExpandPath(name, FToCSV) : QString();
}

void TSNResignAssembly::Describe(TClass<TSNResignAssembly, TSNBaseAction>& c) {
  c.StoredAs("action.dotnet.sn.resign").Title("Re-sign Assembly");
  c.HelpPage("Plugins\\DotNetResignAssembly.html", 2700);
  c.Property("Assembly", &TSNResignAssembly::FAssembly);
  c.Property("KeyFile", &TSNResignAssembly::FKeyFile);
  c.Property("Container", &TSNResignAssembly::FContainer);
  c.Property("UseKeyFile", &TSNResignAssembly::FUseKeyFile).Default(true);
}

bool TSNResignAssembly::Validate(TKQActionValidationError& errors) {
  bool result = TSNBaseAction::Validate(errors);
  result &= CheckIsSet(errors, FAssembly, u"Assembly"_s, u"Assembly filename has not been set"_s);
  if (FUseKeyFile)
    return CheckIsSet(errors, FKeyFile, u"Key File"_s, u"Key file has not been set"_s) && result;
  return CheckIsSet(errors, FContainer, u"Container"_s, u"Container has not been set"_s) && result;
}

bool TSNResignAssembly::GetCommandLine(TCommandLine& line) {
  const QString key = FUseKeyFile ? ExpandPath(u"Key File"_s, FKeyFile, true)
                                  : ExpandOrFail(u"Container"_s, FContainer, true);
  line.AddArgument(FUseKeyFile ? u"-R"_s : u"-Rc"_s, ExpandPath(u"Assembly"_s, FAssembly, true), qtDouble);
  line.AddArgument({}, key, qtDouble);
  return true;
}

void TSNGenericSN::Describe(TClass<TSNGenericSN, TDotNetOptionsAction>& c) {
  c.StoredAs("action.dotnet.sn.execute").Title("Run SN.EXE").HelpPage("Plugins\\DotNetRunSN.html", 2740);
}

}  // namespace Tarvo
