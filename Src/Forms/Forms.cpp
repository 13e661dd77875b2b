#include "Forms/Forms.h"

#include <QApplication>

#include "Forms/DesktopDialogs.h"
#include "Forms/Handlers.h"
#include "Utils/MainThread.h"
#include "Utils/Objects/IoC.h"

namespace Tarvo {

namespace {

void ServeQueue() {
  try {
    TMainThread::Pump();
  } catch (const std::exception&) {
    ShowCurrentException();
  }
}

}  // namespace

void InitForms() {
  TCoreIoCRegister::RegisterSingleton<IDialogs, TDesktopDialogs>();
  ServeMainThread();
}

void ServeMainThread() {
  TMainThread::SetOnQueued([] { QMetaObject::invokeMethod(qApp, ServeQueue, Qt::QueuedConnection); });
  QObject::connect(qApp, &QObject::destroyed, [] { TMainThread::SetOnQueued(nullptr); });
}

}  // namespace Tarvo
