// The start of every test program: all locations in a temporary folder, the core started once.
#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include "Init/Init.h"

int main(int argc, char** argv) {
  QTemporaryDir home;
  for (const char* variable : {"TARVO_USER_OPTIONS", "TARVO_MACHINE_OPTIONS", "TARVO_DOCUMENTS",
                               "TARVO_REGISTRY", "TARVO_TEMPORARY", "TARVO_LOCKS"}) {
    const QString folder = home.filePath(QString::fromLatin1(variable));
    QDir().mkpath(folder);
    qputenv(variable, folder.toLocal8Bit());
  }
  testing::InitGoogleTest(&argc, argv);
  Tarvo::InitCore();
  return RUN_ALL_TESTS();
}
