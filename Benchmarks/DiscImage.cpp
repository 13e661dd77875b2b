// An image of a file of 2 GB, made by the action and by a program on the same libraries.
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

#include "Init/Init.h"
#include "Packages/List.h"
#include "Packages/LoaderService.h"
#include "Packages/PackageDef.h"
#include "RunProject.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Text.h"

namespace Tarvo {
namespace {

class TFiles {
 public:
  TFiles() {
    QFile source(Source);
    if (!source.open(QIODevice::WriteOnly)) throw EException(source.errorString());
    const QByteArray piece(1 << 20, 'x');
    for (int i = 0; i < 2048; ++i) source.write(piece);
    ReplaceFile(ProjectName, Format(uR"(project
begin
target
begin
name = Default
rootaction
begin
action.iso.create
begin
fileliststr = "\"FILE\",\"\",\"%s\",\"\",\"NO\",\"/\",\"NO\""
isofile = "%s"
end
end
end
end
)"_s,
                                    Source, Image)
                                 .toUtf8());
  }

 private:
  const QTemporaryDir FFolder;

 public:
  const QString Source = FFolder.filePath(u"source"_s), Image = FFolder.filePath(u"image.iso"_s);
  const QString ProjectName = FFolder.filePath(u"Create.orp5"_s);
};

const TFiles& Files() {
  static const TFiles files;
  return files;
}

void CreateWithAction(benchmark::State& state) {
  const auto instance = NewApplicationInstance();
  instance->SetDisableSaveLogtoArchive(true);
  instance->LoadProject(Files().ProjectName);
  for (auto _ : state) {
    if (!RunProject(instance)) state.SkipWithError("the action has failed");
    state.PauseTiming();
    QFile::remove(Files().Image);
    state.ResumeTiming();
  }
}
BENCHMARK(CreateWithAction)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

void CreateWithProgram(benchmark::State& state) {
  for (auto _ : state) {
    QProcess program;
    program.setStandardErrorFile(QProcess::nullDevice());
    program.start(u"xorriso"_s, {u"-as"_s, u"mkisofs"_s, u"-J"_s, u"-o"_s, Files().Image, Files().Source});
    program.waitForFinished(-1);
    if (program.exitCode() != 0) state.SkipWithError("the program has failed");
    state.PauseTiming();
    QFile::remove(Files().Image);
    state.ResumeTiming();
  }
}
BENCHMARK(CreateWithProgram)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

}  // namespace
}  // namespace Tarvo

int main(int argc, char** argv) {
  using namespace Tarvo;
  InitCore();
  CorePackageLoaderService().LoadPackages(true, false, {}, ExpandPackagePath(u"KQCDBurner.bpl"_s));
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
