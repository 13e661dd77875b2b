#include "ProjectObjects/List.h"

#include <algorithm>

#include "Variables/Namespace.h"

namespace Tarvo {

namespace {

QString KeyOf(const QString& name, const QString& category) { return category + u' ' + name; }

TGuarded<std::shared_ptr<TKQProjectObjectList>> DesignObjects;

}  // namespace

void TKQProjectObjectList::AddObject(const std::shared_ptr<TProjectObject>& object) {
  if (object) FObjects.Lock()->push_back(object);
}

void TKQProjectObjectList::DeleteObject(const TProjectObject& object) {
  std::erase_if(*FDefined.Lock(), [&](const auto& defined) { return defined.second.get() == &object; });
  std::erase_if(*FObjects.Lock(), [&](const auto& listed) { return listed.get() == &object; });
}

void TKQProjectObjectList::SetDefined(const std::shared_ptr<TProjectObject>& object) {
  FDefined.Lock()->insert_or_assign(KeyOf(object->GetName(), object->GetCategory()), object);
  TVariableNamespace::NoteChangedPassword();  // expressions now see the passwords in this object
}

std::shared_ptr<TProjectObject> TKQProjectObjectList::FindDefined(const QString& name,
                                                                  const QString& category) const {
  {
    const auto defined = FDefined.Lock();
    if (const auto* found = FindName(*defined, KeyOf(name, category))) return *found;
  }
  return FRoot ? FRoot->FindDefined(name, category) : nullptr;
}

void TKQProjectObjectList::ResetObjects() {
  FDefined.Set({});
  for (const auto& object : FObjects.Get()) object->Reset();
}

std::shared_ptr<TProjectObject> TKQProjectObjectList::FindListed(const QString& name,
                                                                 const QString& category) const {
  const auto objects = FObjects.Lock();
  const auto found = std::ranges::find_if(*objects, [&](const auto& object) {
    return SameLetters(object->GetName(), name) && SameLetters(object->GetCategory(), category);
  });
  return found == objects->end() ? nullptr : *found;
}

std::shared_ptr<TProjectObject> TKQProjectObjectList::GetObjectByName(const QString& name,
                                                                      const QString& category) const {
  if (auto defined = FindDefined(name, category)) return defined;
  const auto found = FindListed(name, category);
  return found || !FRoot ? found : FRoot->GetObjectByName(name, category);
}

bool TKQProjectObjectList::IsDuplicateObject(const QString& name, const QString& category) const {
  return !name.isEmpty() && FindListed(name, category);
}

std::shared_ptr<TKQProjectObjectList> KQProjectObjectDesignServices() {
  const auto objects = DesignObjects.Get();
  return objects ? objects : std::make_shared<TKQProjectObjectList>();
}

void SetKQProjectObjectDesignServices(std::shared_ptr<TKQProjectObjectList> objects) {
  DesignObjects.Set(std::move(objects));
}

}  // namespace Tarvo
