#pragma once

#include <array>
#include <functional>

#include "Scripting/ActiveScripting.h"
#include "Utils/Objects/ValueTypes.h"

namespace Tarvo {

// Lets a procedure of a script handle an event of a host's object. Both must outlive this object, which gives
// the event its former handler back.
//
//   std::function<void(const std::shared_ptr<TObject>& sender, QChar& key)> OnKeyPress;
//   const TEventWrapper keyPress(script, OnKeyPress, u"TextKeyPress"_s);
//
// The procedure gets the arguments, and a VBScript can change those that are passed by reference. The former
// handler may be called behind it. What the script raises goes to whoever has raised the event.
template <class... A>
class TEventWrapper {
 public:
  using TEvent = std::function<void(A...)>;

  TEventWrapper(TTarvoActiveScriptingEngine& script, TEvent& event, const QString& procedure,
                bool callExisting = false)
      : FEvent(event), FFormer(event) {
    event = [&script, procedure, former = callExisting ? event : nullptr](A... arguments) {
      std::array<TVariant, sizeof...(A)> values = {TValueOf<std::remove_cvref_t<A>>::ToVariant(arguments)...};
      script.DispatchMethod(procedure, values);
      auto value = values.begin();
      (GiveBack<A>(*value++, arguments), ...);
      if (former) former(arguments...);
    };
  }
  ~TEventWrapper() { FEvent = FFormer; }
  TEventWrapper(const TEventWrapper&) = delete;
  TEventWrapper& operator=(const TEventWrapper&) = delete;

 private:
  template <class P, class V>
  static void GiveBack(const TVariant& value, V& argument) {
    if constexpr (std::is_lvalue_reference_v<P> && !std::is_const_v<std::remove_reference_t<P>>)
      argument = TValueOf<std::remove_cvref_t<P>>::FromVariant(value);
  }

  TEvent& FEvent;
  const TEvent FFormer;
};

}  // namespace Tarvo
