// Actions for projects in tests.
#pragma once

#include "Actions/Base.h"
#include "Actions/Facets.h"
#include "Project/Target.h"
#include "Serialization/Registry.h"
#include "Support.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

// Calls an action list, and remembers a number from run to run.
class TTestAction : public TKQAction {
 public:
  static void Describe(TClass<TTestAction, TKQAction>& c) {
    c.StoredAs("test.action").Title("Test");
    c.Property("ActionListID", &TTestAction::ActionListID);
    c.Property("Count", &TTestAction::Count).Default(0);
  }
  void AfterConstruction() override {
    TKQAction::AfterConstruction();
    RegisterDynamicProperty(u"Count"_s);
  }

  QString ActionListID;
  int Count = 0;

 protected:
  bool Execute() override { return true; }
  bool Validate(TKQActionValidationError&) override { return !ActionListID.isEmpty(); }
};

inline std::shared_ptr<TTestAction> AddAction(const std::shared_ptr<TKQAction>& parent,
                                              std::shared_ptr<TTestAction> action = New<TTestAction>()) {
  action->SetParent(parent);
  return action;
}

}  // namespace Tarvo
