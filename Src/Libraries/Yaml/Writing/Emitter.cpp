#include "Yaml/Writing/Emitter.h"

#include "Utils/Exceptions.h"
#include "Yaml/Limits.h"

namespace Tarvo::Yaml {

TWriteLimits::TStep::TStep(TWriteLimits& limits, const TYAMLValue& parent, const TYAMLValue& value)
    : FLimits(limits), FIsAliased(value.GetParent().get() != &parent) {
  if (value.IsCollection() && FLimits.FDepth >= MaxDepth) throw EException(MaxDepthMessage);
  const bool isWrittenAgain = FIsAliased || FLimits.FAliasDepth > 0;
  if (isWrittenAgain && ++FLimits.FAliasedValues > MaxAliasedValues)
    throw EException(Format(MaxAliasesMessage, MaxAliasedValues));
  ++FLimits.FDepth;
  if (FIsAliased) ++FLimits.FAliasDepth;
}

TWriteLimits::TStep::~TStep() {
  --FLimits.FDepth;
  if (FIsAliased) --FLimits.FAliasDepth;
}

}  // namespace Tarvo::Yaml
