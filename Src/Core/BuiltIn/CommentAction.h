#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// What all comments do: nothing. The description is the comment.
class TCustomCommentAction : public TKQAction {
 public:
  static void Describe(TClass<TCustomCommentAction, TKQAction>& c);
  TCustomCommentAction() { SetActionTextColor(0x808000); }

  TKQActionType GetActionType() const override { return TKQActionType::atCommentAction; }
  bool GetCanIgnoreFailure() const override { return false; }
  bool GetCanHaveScripts() const override { return false; }

 protected:
  bool Execute() override { return true; }
};

class TCommentAction : public TCustomCommentAction {
 public:
  static void Describe(TClass<TCommentAction, TCustomCommentAction>& c);
};

}  // namespace Tarvo
