#include "Process/Environment.h"

#include "Utils/Exceptions.h"

namespace Tarvo {

void TEnvBlock::AddOrSet(const QString& name, const QString& value) {
  QString error;
  if (!FVariables.SetAsSpelt(name, value, error))
    throw EException(Format(u"Cannot set the environment variable \"%s\". %s", name, error));
}

void TEnvBlock::RemoveVariable(const QString& name) {
  while (FVariables.Get(name)) FVariables.Remove(name);
}

void TEnvBlock::ApplyValues(const TStringList& values) {
  for (const QString& line : values) {
    // Windows keeps the current folder of each drive in lines such as "=C:=C:\dir".
    const qsizetype end = line.indexOf(u'=');
    if (end > 0) AddOrSet(line.first(end), line.sliced(end + 1));
  }
}

QString TEnvBlock::GetEnvironmentBlockText() const {
  TStringList lines;
  for (const QByteArray& entry : FVariables.GetEntries()) lines.push_back(QString::fromLocal8Bit(entry));
  return lines.GetText();
}

}  // namespace Tarvo
