#include "BuiltIn/CommentAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TCustomCommentAction::Describe(TClass<TCustomCommentAction, TKQAction>& c) {
  c.NotShown({"IgnoreFailure", "PauseInterval", "Enabled"});
}

void TCommentAction::Describe(TClass<TCommentAction, TCustomCommentAction>& c) {
  c.StoredAs("action.comment")
      .Title("Comment")
      .Help("Says something to whoever reads the project, and does nothing.")
      .HelpPage("Comment.html", 1580);
  c.Property("ActionTextColor", &TCommentAction::GetActionTextColor, &TCommentAction::SetActionTextColor)
      .Default(0x808000)
      .Forced();
}

}  // namespace Tarvo
