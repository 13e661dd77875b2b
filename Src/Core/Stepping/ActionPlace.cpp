#include "Stepping/ActionPlace.h"

#include <ranges>

#include "Actions/Base.h"

namespace Tarvo {

namespace {

// The outermost one, of the action and those around it.
std::shared_ptr<TKQAction> FindDisabled(std::shared_ptr<TKQAction> action) {
  std::shared_ptr<TKQAction> disabled;
  for (; action; action = action->GetParent())
    if (!action->GetEnabled()) disabled = action;
  return disabled;
}

}  // namespace

TActionPlace::TActionPlace(TActionPtr action) : FWasDisabled(FindDisabled(action) != nullptr) {
  while (const TActionPtr parent = action->GetParent()) {
    const auto& children = parent->GetChildActions();
    const auto end = children.begin() + parent->GetChildActionIndexOf(*action);
    FLevels.insert(FLevels.begin(), {parent, action, {children.begin(), end}});
    action = parent;
  }
  FRoot = action;
}

// Behind the nearest one of those before that is still there.
int TActionPlace::TLevel::FindPosition() const {
  for (const TActionPtr& action : std::views::reverse(Before))
    if (action->GetParent() == Parent) return Parent->GetChildActionIndexOf(*action) + 1;
  return 0;
}

TActionPlace::TActionPtr TActionPlace::FindNext(const std::shared_ptr<IKQActionContext>& context,
                                                const TActionPtr& next) const {
  const TActionPtr action = SkipLeftOut(context, next);
  const auto isLeft = [&](const TLevel& level) {
    return level.Parent != FRoot && level.Parent != action && !(action && action->IsUnder(*level.Parent));
  };
  const auto left = std::ranges::find_if(FLevels, isLeft);
  if (left != FLevels.end()) left->Parent->ResetChildrenAtRuntime(true);
  return action;
}

TActionPlace::TActionPtr TActionPlace::SkipLeftOut(const std::shared_ptr<IKQActionContext>& context,
                                                   const TActionPtr& next) const {
  TActionPtr action = next;
  if (!next || !next->IsUnder(*FRoot)) {
    const auto isCut = [](const TLevel& level) { return level.Child->GetParent() != level.Parent; };
    const auto cut = std::ranges::find_if(FLevels, isCut);
    if (cut != FLevels.end()) action = cut->Parent->GetNextActionFrom(context, cut->FindPosition());
  }
  const TActionPtr disabled = FWasDisabled ? nullptr : FindDisabled(action);
  return disabled ? disabled->GetParent()->GetNextAction(context, *disabled) : action;
}

bool TActionPlace::IsLeftOut(const TActionPtr& action) const {
  return !action->IsUnder(*FRoot) || (!FWasDisabled && FindDisabled(action));
}

}  // namespace Tarvo
