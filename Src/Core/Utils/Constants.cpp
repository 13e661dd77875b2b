#include "Utils/Constants.h"

#include <atomic>

#include <QCoreApplication>
#include <QDir>
#include <QFile>

#include "Platform/Locations.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

std::atomic<bool> IDE = false;

QString UserFile(const QString& name) { return Platform::UserOptionsFolder() + u"/Orvane5/"_s + name; }

}  // namespace

void SetIsIDE() { IDE = true; }
bool IsIDE() { return IDE; }

QString GetProductIniFileName() { return Platform::MachineOptionsFolder() + u"/Tarvo/Orvane5/Orvane5.ini"_s; }
QString GetProductUserIniFileName() { return UserFile(u"Orvane5.ini"_s); }
QString GetKQUserVariablesIniFileName() { return UserFile(u"UserVariables.ini"_s); }
QString GetUserPersistentVarFile() { return UserFile(u"PersistentVars.xml"_s); }

QString GetDefaultProjectDir() {
  const QString documents = Platform::DocumentsFolder();
  const QString folder = documents.isEmpty() ? QCoreApplication::applicationDirPath() + u"/Projects/"_s
                                             : documents + u"/Orvane Projects/"_s;
  return QDir().mkpath(folder) ? folder : QString();
}

bool IsKelquinINIWritable() {
  static const bool writable = [] {
    QFile file(GetProductIniFileName());
    return file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly);
  }();
  return writable;
}

}  // namespace Tarvo
