#include "ProjectObjects/Descriptors.h"
#include "ProjectObjects/TriggerFiles.h"
#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

using enum TDescriptorType;

// %KQTriggerFiles.File(0).UserName%: File is a function, whose parameter chooses the file. Its members are
// looked up before the parameter is set, so they read the file only when their value is asked for.
class TTriggerFileInfoDescriptor : public IDescriptor {
 public:
  QString GetObjectTypeName() const override { return {}; }
  TVariant GetValue() const override { return TMarkedText::Data(FFile.FileName); }
  bool IsFunction() const override { return true; }

  std::vector<QString> GetMemberNames() const override {
    std::vector<QString> names;
    for (const TMember& member : Members) names.push_back(member.Name.toString());
    return names;
  }

  std::shared_ptr<IDescriptor> FindMember(QStringView name) const override {
    const auto self = std::static_pointer_cast<const TTriggerFileInfoDescriptor>(shared_from_this());
    for (const TMember& member : Members)
      if (SameAscii(member.Name, name))
        return std::make_shared<TValueDescriptor>(
            String, [self, field = member.Field] { return TMarkedText::Data(self->FFile.*field); });
    return nullptr;
  }

  void SetParameters(const std::vector<QString>& parameters) override {
    if (parameters.size() != 1)
      throw EException(
          Format(u"No known definition of File takes [%d] argument(s). File function is defined "
                 u"as File(index : integer).",
                 parameters.size()));
    qint64 index = 0;  // also for what is no number
    TryTextToInteger(parameters[0], index);
    const std::vector<TTriggerFile> files = TriggerFiles()->GetFiles();
    const bool isThere = index >= 0 && index < std::ssize(files);
    if (!isThere && !files.empty())
      throw EException(
          Format(u"Invalid File index. The trigger files contains [%d] items, the requested "
                 u"index [%s] is invalid.",
                 files.size(), parameters[0]));
    FFile = isThere ? files[index] : TTriggerFile();
  }

 private:
  struct TMember {
    QStringView Name;
    QString TTriggerFile::*Field;
  };
  static constexpr TMember Members[] = {{u"FileName", &TTriggerFile::FileName},
                                        {u"UserName", &TTriggerFile::UserName},
                                        {u"Action", &TTriggerFile::Action},
                                        {u"Comment", &TTriggerFile::Comment}};

  TTriggerFile FFile;
};

class TTriggerFilesDescriptor : public IDescriptor {
 public:
  QString GetObjectTypeName() const override { return u"TriggerFiles"_s; }
  TVariant GetValue() const override { return TMarkedText::Data(TriggerFiles()->GetFileName()); }
  std::vector<QString> GetMemberNames() const override { return {u"Count"_s, u"FileName"_s, u"File"_s}; }
  std::shared_ptr<IDescriptor> FindMember(QStringView name) const override {
    if (SameAscii(name, u"Count"))
      return std::make_shared<TValueDescriptor>(Integer, [] { return TriggerFiles()->GetCount(); });
    if (SameAscii(name, u"FileName"))
      return std::make_shared<TValueDescriptor>(
          String, [] { return TMarkedText::Data(TriggerFiles()->GetFileName()); });
    return name.startsWith(u"File") ? std::make_shared<TTriggerFileInfoDescriptor>() : nullptr;
  }
};

}  // namespace

std::shared_ptr<IDescriptor> FindTriggerFiles(IKQProject&, QStringView name) {
  return SameAscii(name, u"KQTriggerFiles") ? std::make_shared<TTriggerFilesDescriptor>() : nullptr;
}

}  // namespace Tarvo
