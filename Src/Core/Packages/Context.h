// What a plug-in package exports, and what it is given:
//
//   extern "C" void Initialize() {}
//
//   extern "C" void KQRegister(Tarvo::IPackageLoadContext& context) {
//     ActionService().RegisterAction<TGreetAction>(u"Example"_s, u"GREET"_s);
//     context.AddSystemVariable(u"Greeting"_s, u"Hello"_s, u"What the action Greet says first"_s);
//   }
//
// Initialize is called first, once. Both run on the main thread, and are called again only after they have
// raised.
#pragma once

#include <QString>

namespace Tarvo {

class IPackageLoadContext {
 public:
  virtual ~IPackageLoadContext() = default;

  virtual bool GetIsIDE() const = 0;  // only then are property pages and option pages registered
  // Replaces a variable of the same name.
  virtual void AddSystemVariable(const QString& name, const QString& defaultValue,
                                 const QString& comment) const = 0;
  virtual bool IsSystemVariableDefined(const QString& name) const = 0;
};

}  // namespace Tarvo
