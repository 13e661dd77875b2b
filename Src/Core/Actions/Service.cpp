#include "Actions/Service.h"

#include <algorithm>

namespace Tarvo {

namespace {

const QString& KeyOf(const TKQActionTypeData& type) {
  return type.ActionTypeID.isEmpty() ? type.ActionClass->GetName() : type.ActionTypeID;
}

// Calls of a notifier that belong together.
class TNotifierUpdate {
 public:
  explicit TNotifierUpdate(IActionRegistrationNotifier& notifier) : FNotifier(notifier) {
    notifier.BeginUpdate();
  }
  ~TNotifierUpdate() { FNotifier.EndUpdate(); }
  TNotifierUpdate(const TNotifierUpdate&) = delete;
  TNotifierUpdate& operator=(const TNotifierUpdate&) = delete;

 private:
  IActionRegistrationNotifier& FNotifier;
};

}  // namespace

template <class F>
void TCoreActionService::Notify(F call) const {
  const auto notifiers = FState.Lock()->Notifiers;
  for (const auto& notifier : notifiers) call(*notifier);
}

// Registration.

void TCoreActionService::RegisterAction(const TClassInfo& info, const QString& category, const QString&,
                                        const QString& keywords) {
  Insert(std::make_shared<TKQActionTypeData>(TKQActionTypeData{.ActionClass = &info,
                                                               .Name = info.GetTitle(),
                                                               .Category = category,
                                                               .Package = GetCurrentPackage(),
                                                               .Keywords = keywords}));
}

void TCoreActionService::RegisterCustomAction(const TCustomActionRegoRec& type) {
  if (type.CustomActionID.isEmpty()) return;
  if (type.SerializeAs.isEmpty())
    throw EException(u"Action ["_s + type.Name + u"] had no serialize as value"_s);
  const bool isNew =
      Insert(std::make_shared<TKQActionTypeData>(TKQActionTypeData{.ActionClass = type.ActionClass,
                                                                   .Name = type.Name,
                                                                   .Category = type.Category,
                                                                   .ActionTypeID = type.CustomActionID,
                                                                   .Package = type.Package,
                                                                   .Keywords = type.SearchKeyWords}));
  if (isNew) TSerializationRegistry::RegisterClass(*type.ActionClass, type.SerializeAs, true);
}

bool TCoreActionService::Insert(const TActionType& type) {
  {
    const auto state = FState.Lock();
    if (!state->ByKey.emplace(KeyOf(*type), type).second) return false;
    state->ByName.insert_or_assign(type->Name, type);

    auto& categories = state->Categories;
    auto category = std::ranges::find_if(categories, [&type](const TBuildActionCategory& other) {
      return SameLetters(other.Name, type->Category);
    });
    if (category == categories.end())
      category = categories.insert(
          std::ranges::lower_bound(categories, type->Category, {}, &TBuildActionCategory::Name),
          {type->Category, {}});
    category->Actions.push_back(type);
  }
  Notify([&type](IActionRegistrationNotifier& notifier) {
    const TNotifierUpdate update(notifier);
    notifier.ActionRegistered(*type);
  });
  return true;
}

void TCoreActionService::UnregisterCustomAction(const QString& customActionID) {
  Notify([&customActionID](IActionRegistrationNotifier& notifier) {
    const TNotifierUpdate update(notifier);
    notifier.ActionUnregistered(customActionID);
  });
  const auto state = FState.Lock();
  const auto found = state->ByKey.find(customActionID);
  if (found == state->ByKey.end() || found->second->ActionTypeID.isEmpty()) return;
  const TActionType type = found->second;
  state->ByKey.erase(found);

  // The name then leads to the type that had it before.
  if (state->ByName[type->Name] == type) state->ByName.erase(type->Name);
  for (TBuildActionCategory& category : state->Categories) std::erase(category.Actions, type);
}

void TCoreActionService::BeginCustomActionUpdate() {
  Notify([](IActionRegistrationNotifier& notifier) { notifier.BeginCustomActionUpdate(); });
}

void TCoreActionService::EndCustomActionUpdate() {
  Notify([](IActionRegistrationNotifier& notifier) { notifier.EndCustomActionUpdate(); });
}

// Look-ups.

TActionType TCoreActionService::FindTypeByName(const QString& name) const {
  const auto state = FState.Lock();
  const TActionType* const found = FindName(state->ByName, name);
  return found ? *found : nullptr;
}

TActionType TCoreActionService::FindTypeByKey(const QString& key) const {
  const auto state = FState.Lock();
  const TActionType* const found = FindName(state->ByKey, key);
  return found ? *found : nullptr;
}

TActionType TCoreActionService::FindType(const TKQAction& action) const {
  const QString& id = action.GetActionTypeID();
  return FindTypeByKey(id.isEmpty() ? action.GetClass().GetName() : id);
}

std::vector<TBuildActionCategory> TCoreActionService::GetCategories() const {
  return FState.Lock()->Categories;
}

void TCoreActionService::SetCurrentPackage(const QString& name) { FState.Lock()->CurrentPackage = name; }
QString TCoreActionService::GetCurrentPackage() const { return FState.Lock()->CurrentPackage; }

// Pages and editors for the IDE.

void TCoreActionService::RegisterPropertyPages(const TClassInfo& actionClass,
                                               const std::vector<TPropertyPageClass>& pages) {
  const auto state = FState.Lock();
  auto& known = state->Pages[&actionClass];
  known.insert(known.end(), pages.begin(), pages.end());
}

std::vector<TPropertyPageClass> TCoreActionService::GetPropertyPageClasses(
    const TClassInfo& actionClass) const {
  const auto state = FState.Lock();
  const auto found = state->Pages.find(&actionClass);
  return found == state->Pages.end() ? std::vector<TPropertyPageClass>() : found->second;
}

void TCoreActionService::RegisterPropertyEditor(const TClassInfo& actionClass, const QString& propertyName,
                                                TPropertyEditorClass editor) {
  FState.Lock()->Editors[&actionClass].insert_or_assign(propertyName, editor);
}

TPropertyEditorClass TCoreActionService::GetPropertyEditor(const TClassInfo& actionClass,
                                                           const QString& propertyName) const {
  const auto state = FState.Lock();
  const auto editors = state->Editors.find(&actionClass);
  if (editors == state->Editors.end()) return nullptr;
  const TPropertyEditorClass* const found = FindName(editors->second, propertyName);
  return found ? *found : nullptr;
}

// Notifiers.

void TCoreActionService::AddNotifier(const std::shared_ptr<IActionRegistrationNotifier>& notifier,
                                     bool replay) {
  FState.Lock()->Notifiers.push_back(notifier);
  if (!replay) return;
  const TNotifierUpdate update(*notifier);
  for (const TBuildActionCategory& category : GetCategories())
    for (const TActionType& type : category.Actions) notifier->ActionRegistered(*type);
}

void TCoreActionService::RemoveNotifier(const std::shared_ptr<IActionRegistrationNotifier>& notifier) {
  std::erase(FState.Lock()->Notifiers, notifier);
}

TCoreActionService& ActionService() {
  static TCoreActionService service;
  return service;
}

}  // namespace Tarvo
