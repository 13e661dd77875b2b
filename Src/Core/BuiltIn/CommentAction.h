#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// What all comments do: nothing. The description is the comment.
class TCustomCommentAction : public TKQAction {
 public:
  TCustomCommentAction() { SetActionTextColor(0x808000); }

  TKQActionType GetActionType() const override { return TKQActionType::atCommentAction; }
  bool GetCanIgnoreFailure() const override { return false; }
  bool GetCanHaveScripts() const override { return false; }
  void GetHiddenProperties(TStringList& properties) const override;

 protected:
  bool Execute() override { return true; }
};

class TCommentAction : public TCustomCommentAction {
 public:
  static void Describe(TClass<TCommentAction, TCustomCommentAction>& c);
  int GetHelpTopicID() const override { return 1580; }
  QString GetQuickHelpFilename() const override { return u"Comment.html"_s; }
};

}  // namespace Tarvo
