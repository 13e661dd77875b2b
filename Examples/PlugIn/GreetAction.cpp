#include "Actions/Service.h"
#include "Packages/Context.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

// Says hello in the log.
class TGreetAction : public TKQAction {
 public:
  static void Describe(TClass<TGreetAction, TKQAction>& c) {
    c.StoredAs("action.example.greet").Title("Greet");
    c.Property("Person", &TGreetAction::FPerson);
  }

 protected:
  bool Execute() override {
    LogInfo(ExpandOrFail(u"Person"_s, u"%Greeting%, "_s + FPerson));
    return true;
  }

 private:
  QString FPerson;
};

}  // namespace Tarvo

extern "C" void Initialize() {}

extern "C" void KQRegister(Tarvo::IPackageLoadContext& context) {
  using namespace Tarvo;
  ActionService().RegisterAction<TGreetAction>(u"Example"_s, u"GREET"_s);
  context.AddSystemVariable(u"Greeting"_s, u"Hello"_s, u"How the action Greet begins"_s);
}
