#pragma once

#include <type_traits>

#include <QObject>

namespace Tarvo {

void ShowCurrentException();  // in a catch block: tells the user what went wrong

// Connects a signal with work that may raise: no exception may leave a handler that Qt calls.
template <class TSender, class TSignal, class F>
void Connect(TSender* sender, TSignal signal, F work) {
  QObject::connect(sender, signal, sender, [work = std::move(work)](const auto&... arguments) -> void {
    try {
      if constexpr (std::is_invocable_v<const F&, decltype(arguments)...>)
        work(arguments...);
      else
        work();
    } catch (const std::exception&) {
      ShowCurrentException();
    }
  });
}

}  // namespace Tarvo
