#include "Packages/UserActions/UserLoop.h"

#include "ProjectObjects/StringsObject.h"

namespace Tarvo {

TUserLoopStep::TUserLoopStep(TLoopState& state, std::shared_ptr<TStringsObject>& items,
                             ICustomIteratorAction& backend, TCustomActionExecuteContext& context,
                             bool isScripted, TAttempt attempt)
    : FState(state),
      FItems(items),
      FBackend(backend),
      FContext(context),
      FIsScripted(isScripted),
      FAttempt(std::move(attempt)) {}

TStoredProperty TUserLoopStep::GetSetting(const QString& name) const {
  const auto property = FContext.GetPropertyStore()->FindProperty(name);
  if (!property) throw EFailAction(Format(u"Iterator action invalid. %s Property not found.", name));
  return *property;
}

QString TUserLoopStep::GetLoopVariable() const { return GetSetting(u"Variable"_s).Text; }
bool TUserLoopStep::GetFailIfNoIterations() const {
  return GetSetting(u"FailIfNoIterations"_s).GetValue().ToBoolean();
}

bool TUserLoopStep::BeforeFirstIteration() {
  GetLoopVariable();  // both raise when the type does not have the property
  GetFailIfNoIterations();
  FItems = New<TStringsObject>();
  const bool result = FailWith<EException>(GetHeading(u"Error occurred in OnInitialiseIterator: "_s), [this] {
    return FBackend.OnInitialiseIterator(FContext, FItems);
  });
  if (!result && FIsScripted) return false;
  FState.IterationCount = int(FItems->GetCount());
  FState.CountKnown = true;
  FContext.GetAction()->LogInfo(Format(u"Iterator initialised with %d items", FState.IterationCount));
  return result;
}

TVariant TUserLoopStep::GetCurrentValue() {
  return FailWith<EException>(GetHeading(u"Error calling OnGetCurrentValue: "_s), [this] {
    return FBackend.OnGetCurrentValue(FContext, FItems, FState.CurrentIteration);
  });
}

}  // namespace Tarvo
