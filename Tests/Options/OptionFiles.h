// What the tests of options share.
#pragma once

#include <QDir>
#include <QFile>

#include "Options/Crypto.h"
#include "Options/General.h"
#include "Options/Logging.h"
#include "Options/Service.h"
#include "Support.h"
#include "Utils/Constants.h"
#include "Utils/Files/Files.h"
#include "Utils/Path.h"

namespace Tarvo {

// Each test starts with no files and nothing loaded.
class TOptionsTest : public testing::Test {
 protected:
  void SetUp() override {
    Restart();
    QFile::remove(GetProductUserIniFileName());
    QFile::remove(GetProductIniFileName());
  }

  static void Restart() { OptionsService().ShutDown(); }
  static const TKQOptionsList& Options() { return *OptionsService().GetOptionsList(); }

  static void SetFile(const QString& fileName, const QString& text) {
    QDir().mkpath(ExtractFilePath(fileName));
    TFileWriter::SaveToFile(fileName, text, true, TTextEncoding::Utf8);
  }
  static QString GetFile(const QString& fileName) {
    return QFile::exists(fileName) ? TFileReader::LoadFromFile(fileName).Text : QString();
  }
  static void SetUserFile(const QString& text) { SetFile(GetProductUserIniFileName(), text); }
  static QString GetUserFile() { return GetFile(GetProductUserIniFileName()); }
};

}  // namespace Tarvo
