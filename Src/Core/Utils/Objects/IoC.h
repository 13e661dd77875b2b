// The services container: who needs a service asks for its interface, and never names its class.
//
//   TCoreIoCRegister::RegisterSingleton<IDialogs, TDesktopDialogs>();
//   std::shared_ptr<IDialogs> dialogs = TCoreIoC::Resolve<IDialogs>();
#pragma once

#include <functional>
#include <memory>
#include <typeindex>

#include "Utils/Exceptions.h"
#include "Utils/Objects/Object.h"

namespace Tarvo {

class EIoCException : public EException {
 public:
  using EException::EException;
};

class EIoCRegistrationException : public EIoCException {
 public:
  using EIoCException::EIoCException;
};

class EIoCResolutionException : public EIoCException {
 public:
  using EIoCException::EIoCException;
};

template <class I>
using TActivatorDelegate = std::function<std::shared_ptr<I>()>;

namespace Detail {

using TActivator = std::function<std::shared_ptr<void>()>;

void RegisterService(const QString& interface, std::type_index type, const QString& name, bool isSingleton,
                     TActivator activator);
std::shared_ptr<void> ResolveService(const QString& interface, std::type_index type, const QString& name);
void ReleaseService(const QString& interface);

template <class I, class T>
std::shared_ptr<void> CreateService() {
  if constexpr (std::derived_from<T, TObject>)
    return std::shared_ptr<I>(New<T>());
  else
    return std::shared_ptr<I>(std::make_shared<T>());
}

}  // namespace Detail

// Registration happens at start-up and while a plug-in is loaded.
class TCoreIoCRegister {
 public:
  // A new object for every Resolve.
  template <class I, std::derived_from<I> T>
  static void RegisterType(const QString& name = {}) {
    Detail::RegisterService(TypeName<I>(), typeid(I), name, false, Detail::CreateService<I, T>);
  }
  // One object, made when first asked for.
  template <class I, std::derived_from<I> T>
  static void RegisterSingleton(const QString& name = {}) {
    Detail::RegisterService(TypeName<I>(), typeid(I), name, true, Detail::CreateService<I, T>);
  }
  // Objects that are made in another way than by their class.
  template <class I>
  static void RegisterActivator(TActivatorDelegate<I> activator, bool isSingleton, const QString& name = {}) {
    Detail::RegisterService(TypeName<I>(), typeid(I), name, isSingleton, std::move(activator));
  }
};

class TCoreIoC {
 public:
  template <class I>
  static std::shared_ptr<I> Resolve(const QString& name = {}) {
    return std::static_pointer_cast<I>(Detail::ResolveService(TypeName<I>(), typeid(I), name));
  }
  // For what only some hosts have: none where nobody has registered it.
  template <class I>
  static std::shared_ptr<I> Find(const QString& name = {}) {
    try {
      return Resolve<I>(name);
    } catch (const EIoCResolutionException&) {
      return nullptr;
    }
  }

  // Drops the object and keeps the registration, so the next Resolve makes a new one. Both releases belong
  // to the shut-down, when no other thread resolves.
  template <class I>
  static void ReleaseSingleton() {
    Detail::ReleaseService(TypeName<I>());
  }
  static void ReleaseSingletons();  // drops every registration as well
};

}  // namespace Tarvo
