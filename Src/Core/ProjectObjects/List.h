#pragma once

#include <memory>
#include <unordered_set>
#include <vector>

#include "ProjectObjects/ProjectObject.h"
#include "Utils/NameMap.h"
#include "Utils/StringList.h"

namespace Tarvo {

// The named objects of a project. Any thread may use the list; it waits for no object.
//
// A copy of an action list that runs beside the original has a list of its own, which knows the project's as
// its root: what is not found here is looked for there.
class TKQProjectObjectList {
 public:
  explicit TKQProjectObjectList(std::shared_ptr<TKQProjectObjectList> root = nullptr)
      : FRoot(std::move(root)) {}

  const std::shared_ptr<TKQProjectObjectList>& GetRoot() const { return FRoot; }

  // Of several objects with one name and category, only one is seen: that whose definition has run last, or
  // before any has run, the first one.
  void AddObject(const std::shared_ptr<TProjectObject>& object);
  void SetDefined(const std::shared_ptr<TProjectObject>& object);
  void DeleteObject(const TProjectObject& object);  // whoever holds it keeps it
  void ResetObjects();                              // before a run

  // Letter case does not matter. None when there is none.
  std::shared_ptr<TProjectObject> GetObjectByName(const QString& name, const QString& category) const;
  template <std::derived_from<TProjectObject> T>
  std::shared_ptr<T> FindObject(QStringView name) const;
  bool IsDuplicateObject(const QString& name, const QString& category) const;  // in this list

  // Those of this list, in its order. Where types are given, only objects of these.
  template <std::derived_from<TProjectObject> T = TProjectObject>
  std::vector<std::shared_ptr<T>> GetObjects(const TStringList& types = {}) const;

 private:
  std::shared_ptr<TProjectObject> FindListed(const QString& name, const QString& category) const;
  std::shared_ptr<TProjectObject> FindDefined(const QString& name, const QString& category) const;

  const std::shared_ptr<TKQProjectObjectList> FRoot;
  TGuarded<std::vector<std::shared_ptr<TProjectObject>>> FObjects;
  TGuarded<TNameMap<std::shared_ptr<TProjectObject>>> FDefined;  // in this run, by category and name
};

// What editors offer: the objects of the project that the IDE has open. It sets the list; without an IDE
// there are none.
std::shared_ptr<TKQProjectObjectList> KQProjectObjectDesignServices();
void SetKQProjectObjectDesignServices(std::shared_ptr<TKQProjectObjectList> objects);

template <std::derived_from<TProjectObject> T>
std::shared_ptr<T> TKQProjectObjectList::FindObject(QStringView name) const {
  std::shared_ptr<T> found;
  {
    const auto objects = FObjects.Lock();
    for (auto next = objects->begin(); !found && next != objects->end(); ++next)
      if (SameLetters((*next)->GetName(), name)) found = std::dynamic_pointer_cast<T>(*next);
  }
  if (!found) return FRoot ? FRoot->FindObject<T>(name) : nullptr;
  const auto defined = std::dynamic_pointer_cast<T>(FindDefined(found->GetName(), found->GetCategory()));
  return defined ? defined : found;
}

template <std::derived_from<TProjectObject> T>
std::vector<std::shared_ptr<T>> TKQProjectObjectList::GetObjects(const TStringList& types) const {
  std::vector<std::shared_ptr<T>> found;
  std::unordered_set<QString> names;
  for (auto& object : FObjects.Get()) {
    const QString name = object->GetName(), category = object->GetCategory();
    if (!names.insert(LowerLetters(category + u' ' + name)).second) continue;
    if (const auto defined = FindDefined(name, category)) object = defined;
    if (types.empty() || types.Contains(object->GetTypeName()))
      if (auto match = std::dynamic_pointer_cast<T>(object)) found.push_back(std::move(match));
  }
  return found;
}

}  // namespace Tarvo
