#pragma once

#include <memory>
#include <stop_token>

#include "Serialization/Common.h"
#include "Utils/Guarded.h"
#include "Utils/LockList.h"

namespace Tarvo {

// What a project keeps under a name for its actions, expressions and scripts: a file set, a property set, a
// stack or queue, an XML document.
class TProjectObject : public TSerializableObject {
 public:
  static void Describe(TClass<TProjectObject, TSerializableObject>& c);

  virtual QString GetCategory() const = 0;  // a name is unique among the objects of one category
  virtual QString GetTypeName() const;      // as people call it, such as "Win32 Version Info"
  QString GetName() const { return FName.Get(); }
  void SetName(const QString& name) { FName.Set(name); }
  virtual void Reset() {}  // before a run

  // By the names that people see. A property that does not exist raises, or gives nothing.
  virtual bool HasProperty(const QString& name) const;
  virtual QString GetPropertyAsString(const QString& name, bool raise) const;

  // Keep other threads from working with the object meanwhile; TAcquiredObject does both. A thread may take
  // an object that it holds again, and releases it as often. False when stop is requested while it waits.
  bool Acquire(const std::stop_token& stop = {}) { return FHolder.Lock({}, stop); }
  void Release() { FHolder.Unlock({}); }  // nothing when this thread does not hold it

 private:
  TGuarded<QString> FName;
  TKQLockList FHolder;  // of a single lock
};

// Holds an object as long as it lives.
//
//   const TAcquiredObject held(*fileSet, GetTerminateToken());
//   if (!held) return false;  // stopped while another thread had it
class TAcquiredObject {
 public:
  explicit TAcquiredObject(TProjectObject& object, const std::stop_token& stop = {})
      : FObject(object.Acquire(stop) ? Self(object) : nullptr) {}
  ~TAcquiredObject() {
    if (FObject) FObject->Release();
  }
  TAcquiredObject(const TAcquiredObject&) = delete;
  TAcquiredObject& operator=(const TAcquiredObject&) = delete;

  explicit operator bool() const { return FObject != nullptr; }

 private:
  const std::shared_ptr<TProjectObject> FObject;
};

}  // namespace Tarvo
