#include "PlugIns/CDBurner/BurnActions.h"

#include <QFile>
#include <QFileInfo>

#include "Actions/ValidationErrors.h"
#include "Utils/Path.h"

namespace Tarvo {

// Files

void TKQCDBurnCDAction::Describe(TClass<TKQCDBurnCDAction, TImageAction>& c) {
  c.StoredAs("action.burner.burn")
      .Title("Burn CD/DVD")
      .Help("Writes files to a disc.")
      .HelpPage("Plugins\\BurnCD.html", 2130);
  c.Section("Burn CD/DVD");
  DescribeImage(c);
  DescribeBurning(c);
  c.Property("ImportSession", &TKQCDBurnCDAction::FImportSession)
      .Default(false)
      .Caption("Import Session")
      .Help("Import the previous session on the disc if it exists");
}

QString TKQCDBurnCDAction::GetFormattedDescription() const {
  return Format(u"%s [ %s%s ]", GetActionName(), FCDBurner,
                FUseFileSet ? u" - ( FileSet : "_s + FFileSetName + u" )"_s : QString());
}

bool TKQCDBurnCDAction::DoAction() {
  SendProgress({}, 0);
  TImageContent content = NewContent();
  const TSources sources = FindSources();
  const TDisc disc = CheckMedia();
  if (disc.State == TDiscState::Appendable && (FImportSession || !disc.IsRewritable)) {
    content.Start = disc.NextSession;
    content.LastSession = disc.LastSession;
    if (FImportSession) content.ReadBlock = GetRecorder().GetReader();
  }
  const auto image = CreateImage(sources, content);
  content.ReadBlock = nullptr;
  Burn(*image, content.Start);
  return true;
}

// An ISO file

void TKQCDBurnISOAction::Describe(TClass<TKQCDBurnISOAction, TKQCDBurnerBaseAction>& c) {
  c.StoredAs("action.burner.burniso")
      .Title("Burn ISO Image")
      .Help("Writes a disc image to a disc.")
      .HelpPage("Plugins\\BurnISO.html", 2150);
  c.Section("Burn ISO");
  DescribeBurning(c);
  c.Property("ISOFile", &TKQCDBurnISOAction::FISOFile)
      .Caption("ISO Filename")
      .Help("The filename of the ISO image to burn");
}

QString TKQCDBurnISOAction::GetFormattedDescription() const {
  return Format(u"%s [ %s - %s ]", GetActionName(), FCDBurner, FISOFile);
}

bool TKQCDBurnISOAction::Validate(TKQActionValidationError& errors) {
  if (FISOFile.isEmpty()) errors.AddError(u"ISO File"_s, u"A ISO file has not been selected"_s);
  return TKQCDBurnerBaseAction::Validate(errors) && !FISOFile.isEmpty();
}

bool TKQCDBurnISOAction::DoAction() {
  SendProgress({}, 0);
  const QString fileName = ExpandOrFail(u"ISOFile"_s, FISOFile);
  QFile file(ToHostPath(fileName));
  if (!QFileInfo(file).isFile()) throw EFailAction(u"ISO file not found: "_s + fileName);
  if (!file.open(QIODevice::ReadOnly))
    throw EFailAction(Format(u"Unable to open iso file : %s\r\n%s", fileName, file.errorString()));
  CheckMedia();
  Burn(file);
  return true;
}

}  // namespace Tarvo
