#include "Utils/Constants.h"

#include <atomic>
#include <optional>

#include <QCoreApplication>
#include <QDir>
#include <QFile>

#include "Platform/Locations.h"
#include "Utils/Guarded.h"
#include "Utils/Path.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

std::atomic<bool> IDE = false;
TGuarded<std::optional<bool>> ProductIniWritable;  // empty until somebody asks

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
  const auto writable = ProductIniWritable.Lock();
  if (!*writable) *writable = CanReplaceFile(GetProductIniFileName());
  return **writable;
}

void EnsureProductIniFile() {
  const QString fileName = GetProductIniFileName();
  QDir().mkpath(ExtractFilePath(fileName));
  if (QFile(fileName).open(QIODevice::ReadWrite | QIODevice::NewOnly)) ProductIniWritable.Set(true);
}

}  // namespace Tarvo
