#include "RunActions.h"

#include <QTemporaryDir>

#include "Examples/RunPrinter.h"
#include "Messaging/Dispatchers.h"
#include "Messaging/Messages.h"
#include "Project/Project.h"
#include "Stepping/ProjectRunner.h"
#include "Utils/Files/Files.h"
#include "Utils/MainThread.h"
#include "Utils/ReplaceFile.h"

namespace Tarvo {

namespace {

// Also writes the metrics, which hosts show in ways of their own.
class TPrinter : public TRunPrinter {
 public:
  explicit TPrinter(std::vector<QString>& lines)
      : TRunPrinter([&lines](const QString& line) { lines.push_back(line); }), FLines(lines) {}

  void HandleMessage(const TCoreMessage& message) override {
    TRunPrinter::HandleMessage(message);
    if (message.MsgID != TCoreMetricsDataMessage::ID) return;
    const auto& metric = message.As<TCoreMetricsDataMessage>();
    const QString value =
        metric.MetricType == TCoreMetricType::mtInt ? QString::number(metric.IntValue) : metric.StringValue;
    FLines.push_back(u"  Metric: "_s + metric.Category + u' ' + metric.Name + u' ' + value);
  }

 private:
  std::vector<QString>& FLines;
};

}  // namespace

QString ActionText(const QString& name, const QStringList& properties, const QString& children) {
  return name + u"\nbegin\n"_s + properties.join(u'\n') + u'\n' + children + u"\nend\n"_s;
}

std::vector<QString> RunProject(const std::vector<TVariableDefinition>& variables, const QString& project,
                                const QString& extension) {
  const QTemporaryDir folder;
  const QString fileName = folder.filePath(u"Test"_s + extension);
  if (extension == u".orp")
    ReplaceFile(fileName, project.toLatin1());
  else
    TFileWriter::SaveToFile(fileName, project, true, TTextEncoding::Utf8);
  const auto instance = NewApplicationInstance();
  instance->LoadProject(fileName);
  for (const TVariableDefinition& variable : variables)
    instance->GetProject()->GetVariables()->AddVariable(variable);
  instance->ResetVariables();

  std::vector<QString> lines;
  const auto dispatcher = std::make_shared<TThreadedMessageDispatcher>();
  const auto printer = std::make_shared<TPrinter>(lines);
  dispatcher->SetTarget(printer);
  dispatcher->SetChannel(instance->GetActionMessageChannel());

  TProjectRunner runner;
  runner.Init(std::make_shared<TStepper>());
  runner.SetProject(instance);
  runner.Run();
  TMainThread::WaitUntil([&] { return !runner.GetIsRunning(); });
  dispatcher->WaitUntilDelivered();
  lines.push_back(runner.GetResult()->Success ? u"The run has succeeded."_s : u"The run has failed."_s);
  return lines;
}

std::vector<QString> RunActions(const std::vector<TVariableDefinition>& variables, const QString& actions) {
  const QString list =
      ActionText(u"target"_s, {u"name = Default"_s}, ActionText(u"rootaction"_s, {}, actions));
  return RunProject(variables, ActionText(u"project"_s, {}, list));
}

}  // namespace Tarvo
