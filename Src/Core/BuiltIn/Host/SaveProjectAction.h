#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// Saves the project that the host has open, or a copy of it.
class TKQSaveProjectAction : public TKQAction {
 public:
  static void Describe(TClass<TKQSaveProjectAction, TKQAction>& c);
  QString GetFormattedDescription() const override;
  bool CanRunUnderAsync() const override { return false; }

 protected:
  bool Execute() override;

 private:
  bool FSaveAs = false;
  QString FTargetPath;
};

}  // namespace Tarvo
