// What tests of .NET tools share.
#pragma once

#include <QTemporaryDir>

#include "Actions/Base.h"
#include "Options/Store.h"
#include "RunActions.h"
#include "Support.h"

namespace Tarvo {

// A folder for each test, and a framework whose tools are stand-ins where a test asks for them.
class TDotNetTest : public testing::Test {
 protected:
  void TearDown() override;

  QString File(const QString& name) const { return FFolder.filePath(name); }
  void Write(const QString& name, const QByteArray& content) const;
  std::vector<QString> GetLines(const QString& name) const;  // of a file; empty where there is none
  static QString Quoted(const QString& property, const QString& text) {
    return property + u" = \""_s + text + u'"';
  }
  static TStringList Validate(TKQAction& action);  // what it lacks, as lines name=message

  // From now on, the framework and its SDK have stand-ins only. Such a tool remembers how it is called, and
  // then does what the commands of the shell say.
  void StandIn(const QString& tool, const QByteArray& commands = {});
  // Its arguments in the last run; empty where it has not run.
  std::vector<QString> GetArguments(const QString& tool) const {
    return GetLines(u"4.5/"_s + tool + u".arguments"_s);
  }
  QString GetStartFolder(const QString& tool) const;

  // New ones, as the options dialog first sees them.
  template <class T>
  static std::shared_ptr<T> LoadOptions() {
    const auto options = New<T>();
    TKQOptionsStore store(options->GetOptionType());
    store.SetKey(u"None"_s);
    options->LoadOptions(store);
    return options;
  }

 private:
  QTemporaryDir FFolder;
  bool FHasStandIns = false;
};

}  // namespace Tarvo
