#include "Bridges/Dialogs/Texts.h"

#include <memory>
#include <mutex>

#include <atspi/atspi.h>

namespace Tarvo {

namespace {

constexpr int MaxDepth = 30, MaxTexts = 1000;  // a program can answer anything
constexpr int TimeOut = 2000;                  // in milliseconds, for a program that does not answer

struct TRelease {
  void operator()(AtspiAccessible* object) const { g_object_unref(object); }
};
using TAccessible = std::unique_ptr<AtspiAccessible, TRelease>;

QString Take(char* text) {
  const QString result = QString::fromUtf8(text);
  g_free(text);
  return result;
}

void AddTexts(AtspiAccessible* object, int depth, QStringList& texts) {
  const auto add = [&](const QString& text) {
    if (!text.isEmpty() && (texts.isEmpty() || texts.back() != text)) texts.push_back(text);
  };
  add(Take(atspi_accessible_get_name(object, nullptr)));
  if (AtspiText* text = atspi_accessible_get_text_iface(object)) {
    add(Take(atspi_text_get_text(text, 0, atspi_text_get_character_count(text, nullptr), nullptr)));
    g_object_unref(text);
  }
  const int count = atspi_accessible_get_child_count(object, nullptr);
  for (int i = 0; i < count && depth < MaxDepth && texts.size() < MaxTexts; ++i)
    if (const TAccessible child{atspi_accessible_get_child_at_index(object, i, nullptr)})
      AddTexts(child.get(), depth + 1, texts);
}

std::mutex Mutex;  // the library is for one thread

// Without the bus of the user's session, the library would start one.
bool HasBus() {
  static const bool hasBus = (qEnvironmentVariableIsSet("AT_SPI_BUS_ADDRESS") ||
                              qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS")) &&
                             atspi_init() <= 1;
  return hasBus;
}

}  // namespace

void ListenToTexts() {
  const std::lock_guard lock(Mutex);
  HasBus();
}

QStringList GetAccessibleTexts(pid_t program, const QString& title) {
  const std::lock_guard lock(Mutex);
  QStringList texts;
  if (!HasBus()) return texts;
  atspi_set_timeout(TimeOut, TimeOut);
  const TAccessible desktop(atspi_get_desktop(0));
  const int count = desktop ? atspi_accessible_get_child_count(desktop.get(), nullptr) : 0;
  for (int i = 0; i < count; ++i) {
    const TAccessible application(atspi_accessible_get_child_at_index(desktop.get(), i, nullptr));
    if (!application || pid_t(atspi_accessible_get_process_id(application.get(), nullptr)) != program)
      continue;
    const int windows = atspi_accessible_get_child_count(application.get(), nullptr);
    for (int w = 0; w < windows; ++w) {
      const TAccessible window(atspi_accessible_get_child_at_index(application.get(), w, nullptr));
      if (window && Take(atspi_accessible_get_name(window.get(), nullptr)) == title)
        AddTexts(window.get(), 0, texts);
    }
  }
  return texts;
}

}  // namespace Tarvo
