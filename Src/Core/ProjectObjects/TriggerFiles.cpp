#include "ProjectObjects/TriggerFiles.h"

#include <QFileInfo>

#include "ProjectObjects/CorvandContext.h"
#include "Utils/Objects/ClassTable.h"
#include "Utils/Path.h"
#include "Utils/XML/XML.h"
#include "Utils/XML/XMLText.h"

namespace Tarvo {

namespace {

// A file of the list, as scripts see it.
class TKQTriggerFileInfo : public TObject {
 public:
  static void Describe(TClass<TKQTriggerFileInfo, TObject>& c) {
    c.Property("FileName", &TKQTriggerFileInfo::Get<&TTriggerFile::FileName>);
    c.Property("Version", &TKQTriggerFileInfo::Get<&TTriggerFile::Version>);
    c.Property("UserName", &TKQTriggerFileInfo::Get<&TTriggerFile::UserName>);
    c.Property("Action", &TKQTriggerFileInfo::Get<&TTriggerFile::Action>);
    c.Property("Comment", &TKQTriggerFileInfo::Get<&TTriggerFile::Comment>);
    c.Method("ToString", &TKQTriggerFileInfo::ToString);
  }
  explicit TKQTriggerFileInfo(TTriggerFile file) : FFile(std::move(file)) {}

  template <auto Field>
  const QString& Get() const {
    return FFile.*Field;
  }
  QString ToString() const { return FFile.ToString(); }

 private:
  const TTriggerFile FFile;
};

QString ValueOf(const TXMLNode& item, const QString& type) {
  return item.SelectNode(u"values/value[@type=\""_s + type + u"\"]"_s).GetText();
}

}  // namespace

QString TTriggerFile::ToString() const { return FileName + u'|' + Action + u'|' + UserName + u'|' + Comment; }

QString TTriggerFile::ToXMLString() const {
  QString text = u"<FileModificationItem name=\""_s + EscapeForXML(FileName, true, false) + u"\"><values>"_s;
  const std::pair<QString, const QString&> values[] = {
      {u"Version"_s, Version}, {u"Action"_s, Action}, {u"User"_s, UserName}, {u"Comment"_s, Comment}};
  for (const auto& [type, value] : values)
    if (!value.isEmpty())
      text += u"<value type=\""_s + type + u"\">"_s + EscapeForXML(value, false, false) + u"</value>"_s;
  return text + u"</values></FileModificationItem>"_s;
}

void TKQTriggerFiles::Describe(TClass<TKQTriggerFiles, TObject>& c) {
  c.Property("Count", &TKQTriggerFiles::GetCount);
  c.Property("FileName", &TKQTriggerFiles::GetFileName);
  c.Property("TriggerName", &TKQTriggerFiles::GetTriggerName);
  c.Method("Item", &TKQTriggerFiles::GetItem).Parameters({"index"});
  c.Method("ToString", &TKQTriggerFiles::ToString);
}

bool TKQTriggerFiles::LoadFromFile(const QString& fileName) {
  if (!QFileInfo::exists(ToHostPath(fileName))) return false;
  TXMLDocument document;
  const bool isLoaded = document.LoadFromFile(fileName);
  const auto state = FState.Lock();
  state->Files.clear();
  if (!isLoaded) return false;
  state->FileName = fileName;
  state->TriggerName = document.GetElement().GetAttribute(u"TriggerName", state->TriggerName);
  for (const TXMLNode& item :
       document.SelectNodes(u"TriggerOutput/ArrayOfModifications/FileModificationItem"_s))
    state->Files.push_back({.FileName = item.GetAttribute(u"name"),
                            .Version = ValueOf(item, u"Version"_s),
                            .UserName = ValueOf(item, u"User"_s),
                            .Action = ValueOf(item, u"Action"_s),
                            .Comment = ValueOf(item, u"Comment"_s)});
  return true;
}

bool TKQTriggerFiles::LoadFromCorvandContext(const TKQCorvandContext& context) {
  if (!context.GetBuild()) return false;
  std::vector<TTriggerFile> files;
  for (const auto& changeSet : context.GetBuild()->ChangeSets->GetItems()) {
    const TKQCorvandContextUser& user = *changeSet->User;
    for (const auto& file : changeSet->Files->GetItems())
      files.push_back({.FileName = file->RelativePathToFile,
                       .Version = changeSet->RepoChangeSetID,
                       .UserName = user.Fullname.isEmpty() ? user.Name : user.Fullname,
                       .Action = file->ActionName,
                       .Comment = changeSet->Comment});
  }
  FState.Lock()->Files = std::move(files);
  return true;
}

QString TKQTriggerFiles::ToString() const {
  QString text;
  for (const TTriggerFile& file : GetFiles()) text += file.ToString() + u"\r\n"_s;
  return text;
}

std::shared_ptr<TObject> TKQTriggerFiles::GetItem(qsizetype index) const {
  const std::vector<TTriggerFile> files = GetFiles();
  return index >= 0 && index < std::ssize(files) ? New<TKQTriggerFileInfo>(files[index]) : nullptr;
}

const std::shared_ptr<TKQTriggerFiles>& TriggerFiles() {
  static const std::shared_ptr<TKQTriggerFiles> files = New<TKQTriggerFiles>();
  return files;
}

}  // namespace Tarvo
