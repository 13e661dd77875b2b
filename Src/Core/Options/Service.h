// The registry of all groups of options. The engine, hosts, plug-ins and action packages register theirs:
//
//   OptionsService().RegisterOptionsClass<TKQLogOptions>(u"LOGOPT"_s);
//   ...
//   const std::shared_ptr<TKQLogOptions> options = FindOptions<TKQLogOptions>();
#pragma once

#include <functional>
#include <optional>

#include "Options/Interfaces.h"
#include "Options/List.h"

namespace Tarvo {

using TOptionsFactory = std::function<std::shared_ptr<TKQOptionsObject>()>;

// A registered group, as an options dialog shows it.
struct TOptionInfo {
  QString Name;  // the category, a backslash and the title
  QString Category;
  QString SearchKeyWords;
  QByteArray Bitmap;  // of 16 by 16 pixels, or none
  std::vector<TOptionPageClass> PageClasses;
  TOptionsFactory Create;
};

// Keeps the groups in the order of their registration. Any thread may use it at any time.
class TOptionsService {
 public:
  // The first group of a name stays. The picture is one of the module's resources; only the IDE needs it.
  template <std::derived_from<TKQOptionsObject> T>
  void RegisterOptionsClass(const QString& imageName) {
    RegisterOptionsClass([] { return New<T>(); }, imageName);
  }
  // A group that an action package defines. Its class stands for many, so the package makes the object.
  void RegisterCustomOptions(TOptionsFactory create, const QByteArray& bitmap);

  // Further pages of a group, behind those that it has. Those of an unknown group are dropped.
  template <std::derived_from<TKQOptionsObject> T>
  void RegisterOptionPages(const std::vector<TOptionPageClass>& pages) {
    RegisterOptionPages(*New<T>(), pages);
  }
  void RegisterOptionPages(const TKQOptionsObject& options, const std::vector<TOptionPageClass>& pages);

  std::vector<TOptionInfo> GetOptionInfos() const { return FState.Lock()->Infos; }
  std::optional<TOptionInfo> FindOptionInfo(const TKQOptionsObject& options) const;

  // The live objects of all groups. Their options are loaded when somebody first asks for them; an object
  // stays the same when others are registered.
  std::shared_ptr<const TKQOptionsList> GetOptionsList();

  void ShutDown();  // drops them, with what is in memory of their files

 private:
  struct TState {
    std::vector<TOptionInfo> Infos;
    std::shared_ptr<const TKQOptionsList> List;  // may lack the last ones
  };

  void RegisterOptionsClass(TOptionsFactory create, const QString& imageName);
  static std::shared_ptr<const TKQOptionsList> Extend(const TState& state);  // with objects for all of them

  TGuarded<TState> FState;
};

TOptionsService& OptionsService();

// The live options of a class, or none when it is not registered.
template <std::derived_from<TKQOptionsObject> T>
std::shared_ptr<T> FindOptions() {
  const auto list = OptionsService().GetOptionsList();  // others may replace it
  for (const auto& options : list->GetObjects())
    if (&options->GetClass() == &ClassOf<T>()) return std::static_pointer_cast<T>(options);
  return nullptr;
}

}  // namespace Tarvo
