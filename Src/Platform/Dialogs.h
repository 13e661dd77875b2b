// What the shared library around windows and the accessibility bus offers (Src/Bridges/Dialogs).
#pragma once

#include <optional>
#include <set>

#include <QStringList>
#include <sys/types.h>

namespace Tarvo::Platform {

// A dialog that another program shows.
struct TDialogWindow {
  QByteArray Display;
  quint32 ID = 0;
  pid_t Program = 0;
};

class IDialogWindows {
 public:
  virtual ~IDialogWindows() = default;

  // The topmost one of these programs. None also where there is no display.
  virtual std::optional<TDialogWindow> FindDialog(const std::set<pid_t>& programs) = 0;
  virtual bool IsDialog(const TDialogWindow& window) = 0;         // it is still there
  virtual QStringList GetTexts(const TDialogWindow& window) = 0;  // its title, and those in it
  virtual void RequestClose(const TDialogWindow& window) = 0;     // as its close button does
};

}  // namespace Tarvo::Platform

extern "C" {

using TTarvoDialogWindows = Tarvo::Platform::IDialogWindows&();
TTarvoDialogWindows TarvoDialogWindows;
}
