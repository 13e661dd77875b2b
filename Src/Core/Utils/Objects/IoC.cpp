#include "Utils/Objects/IoC.h"

#include <atomic>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

#include "Utils/Text.h"

namespace Tarvo {

namespace {

struct TIoCRegistration {
  std::type_index Interface;
  Detail::TActivator Activator;
  bool IsSingleton;
  std::shared_ptr<void> Instance;
  std::atomic<bool> IsReady = false;  // Instance is set and may be read without the lock
};

struct TStore {
  // Looking up shares it, registering excludes.
  std::shared_mutex RegistrationsLock;
  std::unordered_map<QString, std::shared_ptr<TIoCRegistration>> Registrations;
  // Held while objects are made; a constructor may resolve further services.
  std::recursive_mutex CreationLock;
};

TStore& Store() {
  static TStore store;
  return store;
}

QString KeyOf(const QString& interface, const QString& name) {
  return LowerLetters(name.isEmpty() ? interface : interface + u'_' + name);
}

std::shared_ptr<TIoCRegistration> Find(const QString& interface, const QString& name) {
  std::shared_lock lock(Store().RegistrationsLock);
  const auto found = Store().Registrations.find(KeyOf(interface, name));
  if (found == Store().Registrations.end())
    throw EIoCResolutionException(Format(u"No implementation registered for type %s", interface));
  return found->second;
}

std::shared_ptr<void> Activate(const QString& interface, const TIoCRegistration& registration) {
  std::shared_ptr<void> instance = registration.Activator();
  if (!instance)
    throw EIoCResolutionException(
        Format(u"The Activator Delegate registered for type %s did not instantiate an instance", interface));
  return instance;
}

}  // namespace

namespace Detail {

void RegisterService(const QString& interface, std::type_index type, const QString& name, bool isSingleton,
                     TActivator activator) {
  auto registration = std::make_shared<TIoCRegistration>(type, std::move(activator), isSingleton);
  std::unique_lock lock(Store().RegistrationsLock);
  if (!Store().Registrations.emplace(KeyOf(interface, name), std::move(registration)).second)
    throw EIoCException(Format(u"An implementation for type %s with name %s is already registered with IoC",
                               interface, name));
}

std::shared_ptr<void> ResolveService(const QString& interface, std::type_index type, const QString& name) {
  const std::shared_ptr<TIoCRegistration> registration = Find(interface, name);
  // Two interfaces of one name, in different namespaces, share a key.
  if (registration->Interface != type)
    throw EIoCResolutionException(Format(
        u"The Implementation registered for type %s does not actually implement %s", interface, interface));
  if (registration->IsReady.load(std::memory_order_acquire)) return registration->Instance;

  std::lock_guard lock(Store().CreationLock);
  if (!registration->IsSingleton) return Activate(interface, *registration);
  if (!registration->Instance) {
    registration->Instance = Activate(interface, *registration);
    registration->IsReady.store(true, std::memory_order_release);
  }
  return registration->Instance;
}

void ReleaseService(const QString& interface) {
  const std::shared_ptr<TIoCRegistration> registration = Find(interface, {});
  std::shared_ptr<void> released;
  std::lock_guard lock(Store().CreationLock);
  registration->IsReady = false;
  released.swap(registration->Instance);
}

}  // namespace Detail

void TCoreIoC::ReleaseSingletons() {
  std::unordered_map<QString, std::shared_ptr<TIoCRegistration>> released;
  std::unique_lock lock(Store().RegistrationsLock);
  released.swap(Store().Registrations);
  lock.unlock();  // destructors may still ask for services
}

}  // namespace Tarvo
