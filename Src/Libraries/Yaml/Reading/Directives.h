// The lines "%YAML" and "%TAG" before a document.
#pragma once

#include <unordered_map>
#include <vector>

#include "Yaml/Document.h"
#include "Yaml/Reading/Lexer.h"

namespace Tarvo::Yaml {

class TYAMLDirectives {
 public:
  TYAMLDirectives();

  void Process(const TYAMLToken& directive);  // ignores those that it does not know
  const TYAMLVersionDirective& GetVersion() const { return FVersion; }
  const std::vector<TYAMLTagDirective>& GetTagDirectives() const { return FTagDirectives; }

  // What a tag of the document means.
  TYAMLTagInfoPtr ResolveTag(const QString& tag) const;

 private:
  void ParseYAMLDirective(const TYAMLToken& directive, const QString& arguments);
  void ParseTAGDirective(const TYAMLToken& directive, const QString& arguments);
  void SetTagDirective(const TYAMLTagDirective& directive);

  TYAMLVersionDirective FVersion = TYAMLVersionDirective::YAML_1_2();
  bool FHasVersion = false;
  std::vector<TYAMLTagDirective> FTagDirectives;
  std::unordered_map<QString, size_t> FPlaces;  // in the list, by handle
};

}  // namespace Tarvo::Yaml
