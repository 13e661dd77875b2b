// Classes that plug-ins offer by a name, for whoever finds that name in a file.
#pragma once

#include <memory>

#include <QString>

namespace Tarvo::Platform {

class IComponent {
 public:
  virtual ~IComponent() = default;
};

using TComponentFactory = std::shared_ptr<IComponent> (*)();

// Both for any thread. Letter case does not matter, and the first class keeps a name.
void RegisterComponent(const QString& progID, TComponentFactory factory);
std::shared_ptr<IComponent> CreateComponent(const QString& progID);  // none when there is no such class

}  // namespace Tarvo::Platform
