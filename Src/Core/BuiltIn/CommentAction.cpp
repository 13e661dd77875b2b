#include "BuiltIn/CommentAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TCustomCommentAction::GetHiddenProperties(TStringList& properties) const {
  TKQAction::GetHiddenProperties(properties);
  properties.insert(properties.end(), {u"IgnoreFailure"_s, u"PauseInterval"_s, u"Enabled"_s});
}

void TCommentAction::Describe(TClass<TCommentAction, TCustomCommentAction>& c) {
  c.StoredAs("action.comment").Title("Comment");
  c.Property("ActionTextColor", &TCommentAction::GetActionTextColor, &TCommentAction::SetActionTextColor)
      .Default(0x808000)
      .Forced();
}

}  // namespace Tarvo
