#include "Yaml/Document.h"

#include "Yaml/Queries/Path.h"
#include "Yaml/YAML.h"

namespace Tarvo::Yaml {

std::shared_ptr<TYAMLSequence> TYAMLDocument::Query(const QString& path) const {
  return TYAMLPathProcessor::Query(FRoot, path);
}

bool TYAMLDocument::QuerySingle(const QString& path, std::shared_ptr<TYAMLValue>& value) const {
  return TYAMLPathProcessor::QuerySingle(FRoot, path, value);
}

void TYAMLDocument::WriteToFile(const QString& fileName) const { TYAML::WriteToFile(*this, fileName); }
QString TYAMLDocument::ToYAMLString() const { return TYAML::WriteToString(*this); }

}  // namespace Tarvo::Yaml
