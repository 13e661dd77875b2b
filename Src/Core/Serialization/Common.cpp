#include "Serialization/Common.h"

#include <cstdio>
#include <mutex>
#include <utility>

#include "Serialization/OmissionRecord.h"
#include "Serialization/Registry.h"
#include "Utils/Host.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

namespace {

// One lock for the identifiers of all objects: it is taken once in the life of each.
std::mutex IdentifierLock;

TGuarded<TOmissionProc> OmissionProc;
thread_local TOmissionRecord* CurrentRecord = nullptr;
TGuarded<QString> FileEncoding(u"UTF-16"_s);

void PrintOmission(const TOmission& omission) {
  std::fprintf(stderr, "%s\n", qUtf8Printable(omission.GetMessage()));
}

}  // namespace

void TSerializableObject::Describe(TClass<TSerializableObject, TObject>& c) {
  c.StoredAs("tserializableobject");
}

void TSerializableObject::CreateEx(const std::shared_ptr<TSerializableObject>&, const QString&) {}
void TSerializableObject::GetChildren(const TSerializeChildProc&) const {}
bool TSerializableObject::AddChildObject(const std::shared_ptr<TSerializableObject>&) { return false; }

QString TSerializableObject::GetObjectID() const {
  if (!FHasId.load(std::memory_order_acquire)) {
    std::lock_guard lock(IdentifierLock);
    if (!FHasId) {
      FId = NewGUIDString();
      FHasId.store(true, std::memory_order_release);
    }
  }
  return FId;
}

void TSerializableObject::SetObjectID(const QString& id) {
  FId = id;
  FHasId = true;
}

void TSerializableObject::ResetID() {
  SetObjectID(NewGUIDString());
  GetChildren([](TSerializableObject& child) { child.ResetID(); });
}

void TSerializableObject::ResetAllIDs() {
  SetObjectID(NewGUIDString());
  GetChildren([](TSerializableObject& child) { child.ResetAllIDs(); });
}

void TSerializableObject::RestoreID() {
  GetChildren([](TSerializableObject& child) { child.RestoreID(); });
}

QString TSerializableObject::GetRenamedProperty(const QString& name) const {
  for (const TPropertyInfo* property : GetClass().GetProperties())
    if (SameAscii(property->GetFormerName(), name)) return property->GetName();
  return name;
}

QString TSerializableObject::GetUnreadableValue(const TPropertyInfo& property) const {
  for (const auto& [info, value] : FUnreadableValues)
    if (info == &property) return value;
  return {};
}

void TSerializableObject::SetUnreadableValue(const TPropertyInfo& property, const QString& value) {
  FUnreadableValues.emplace_back(&property, value);
}

void SetRootOfTree(TSerializableObject& object, const std::shared_ptr<TSerializableObject>& root) {
  object.SetRootObject(root);
  object.GetChildren([&root](TSerializableObject& child) { SetRootOfTree(child, root); });
}

QString TOmission::GetMessage() const { return Place.IsEmpty() ? Reason : Reason + u' ' + Place.Describe(); }

TOmissionRecord::TOmissionRecord() : FOuter(std::exchange(CurrentRecord, this)) {}
TOmissionRecord::~TOmissionRecord() { CurrentRecord = FOuter; }

void TOmissionRecord::RaiseRefused() const {
  if (!FRefused.empty()) throw EException(FRefused.Join(u"\r\n"));
}

void SetOmissionProc(TOmissionProc proc) { OmissionProc.Set(std::move(proc)); }

void ReportOmission(const TOmission& omission) {
  if (CurrentRecord) CurrentRecord->FMessages.push_back(omission.GetMessage());
  const TOmissionProc proc = OmissionProc.Get();
  if (!proc) return PrintOmission(omission);
  bool raise = false;
  proc(omission, raise);
  if (!raise) return;
  if (CurrentRecord) return CurrentRecord->FRefused.push_back(omission.GetMessage());
  if (omission.Kind == TOmission::TKind::UnknownClass)
    throw ESerializableClassNotFound(omission.Name, omission.GetMessage());
  throw EException(omission.GetMessage());
}

void RefuseIncompleteProjects() {
  SetOmissionProc([](const TOmission& omission, bool& raiseException) {
    raiseException = omission.Kind != TOmission::TKind::Value;
    if (!raiseException) PrintOmission(omission);
  });
}

QString GetSerializeName(const TSerializableObject& object) {
  if (const auto* named = dynamic_cast<const ISerializeAs*>(&object)) return named->GetSerializeAs();
  return TSerializationRegistry::FindSerializeName(object.GetClass());
}

QString GetFileEncoding() { return FileEncoding.Get(); }
void SetFileEncoding(const QString& name) { FileEncoding.Set(name); }
TTextEncoding GetDefaultFileEncoding() {
  return GetFileEncoding() == u"UTF-8" ? TTextEncoding::Utf8 : TTextEncoding::Utf16LE;
}

}  // namespace Tarvo
