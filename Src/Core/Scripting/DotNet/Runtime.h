// .NET assemblies that run in this process. Mono stands behind these interfaces, in a bridge
// (Src/Bridges/DotNet) that is opened when the first assembly is needed.
#pragma once

#include <memory>

#include "Utils/Exceptions.h"
#include "Utils/Objects/Variant.h"

namespace Tarvo {

// What managed code has raised. The message holds its type and stack too.
class ECLRException : public EException {
 public:
  ECLRException(const QString& message, const QString& source, const QString& stackTrace)
      : EException(message), FSource(source), FStackTrace(stackTrace) {}

  const QString& GetSource() const { return FSource; }
  const QString& GetStackTrace() const { return FStackTrace; }

 private:
  QString FSource, FStackTrace;
};

// There is no such assembly, or one that it needs is missing.
class EAssemblyNotFound : public ECLRException {
 public:
  using ECLRException::ECLRException;
};

// An object of an assembly. As IDispatch it shows its public members. It keeps its domain. All that it does
// raises ECLRException for what the managed code raises.
class IManagedObject : public IDispatch {
 public:
  // The interfaces are those of KQ80CustomActionInterfaces, by their bare names. What a method changes in
  // parameters passed by reference stands in the arguments afterwards.
  virtual bool Implements(const QString& interface) const = 0;
  virtual TVariant Call(const QString& interface, const QString& method,
                        std::span<TVariant> arguments = {}) = 0;
};

class IManagedAssembly {
 public:
  virtual ~IManagedAssembly() = default;
  // None when there is no such class, whose letter case does not matter.
  virtual std::shared_ptr<IManagedObject> CreateInstance(const QString& className) = 0;
};

// A domain lives as long as anything of it, and takes its assemblies with it when it goes.
class IManagedDomain {
 public:
  virtual ~IManagedDomain() = default;
  virtual std::shared_ptr<IManagedAssembly> LoadAssembly(const QString& name) = 0;
};

class IManagedRuntime {
 public:
  virtual ~IManagedRuntime() = default;
  // Finds its assemblies in the folder, and in the private folders below it, which semicolons separate. They
  // may be replaced while they are in use.
  virtual std::shared_ptr<IManagedDomain> CreateDomain(const QString& name, const QString& folder,
                                                       const QString& privateFolders) = 0;
};

// What the bridge exports as TarvoStartDotNet. It is called once. None, with the reason, when the runtime
// does not start.
using TStartManagedRuntime = IManagedRuntime* (*)(const QString& version, const QString& engineFolder,
                                                  QString& error);

}  // namespace Tarvo
