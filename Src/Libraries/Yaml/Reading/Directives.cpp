#include "Yaml/Reading/Directives.h"

#include <QStringList>

#include "Yaml/Errors.h"

namespace Tarvo::Yaml {

namespace {

[[noreturn]] void Fail(const TYAMLToken& token, const QString& message) {
  throw EYAMLParseException(message, token.Line, token.Column);
}

}  // namespace

TYAMLDirectives::TYAMLDirectives() {
  SetTagDirective({u"!"_s, u"!"_s});
  SetTagDirective({StandardPrefix, u"!!"_s});
}

void TYAMLDirectives::Process(const TYAMLToken& directive) {
  const QString line = directive.Value.mid(1).simplified();
  const QString name = line.section(u' ', 0, 0), arguments = line.section(u' ', 1);
  if (SameAscii(name, u"YAML")) ParseYAMLDirective(directive, arguments);
  if (SameAscii(name, u"TAG")) ParseTAGDirective(directive, arguments);
}

void TYAMLDirectives::ParseYAMLDirective(const TYAMLToken& directive, const QString& arguments) {
  if (FHasVersion) Fail(directive, u"Multiple YAML directives are not allowed in the same document"_s);
  const QString text = arguments.section(u' ', 0, 0);  // a comment may follow
  const qsizetype point = text.indexOf(u'.');
  if (point < 0) Fail(directive, u"Invalid YAML directive format, expected \"major.minor\""_s);
  bool isMajorValid = false, isMinorValid = false;
  const TYAMLVersionDirective version(text.left(point).toInt(&isMajorValid),
                                      text.mid(point + 1).toInt(&isMinorValid));
  if (!isMajorValid || !isMinorValid) Fail(directive, u"Invalid YAML version numbers"_s);
  if (version.GetMajor() > 1)
    Fail(directive,
         Format(u"Unsupported YAML version %s - major version %d not supported", text, version.GetMajor()));
  const bool isLaterMinor = version.GetMajor() == 1 && version.GetMinor() > 2;
  if (!isLaterMinor && !version.IsCompatible(TYAMLVersionDirective::YAML_1_2()))
    Fail(directive, u"Incompatible YAML version "_s + text);
  FVersion = version;
  FHasVersion = true;
}

void TYAMLDirectives::ParseTAGDirective(const TYAMLToken& directive, const QString& arguments) {
  if (arguments.isEmpty()) Fail(directive, u"TAG directive requires handle and prefix"_s);
  const QString handle = arguments.section(u' ', 0, 0), prefix = arguments.section(u' ', 1, 1);
  if (prefix.isEmpty()) Fail(directive, u"TAG directive requires both handle and prefix"_s);
  if (!handle.startsWith(u'!')) Fail(directive, u"TAG handle must start with \"!\""_s);
  if (handle.size() > 1 && !handle.endsWith(u'!')) Fail(directive, u"Named TAG handle must end with \"!\""_s);
  SetTagDirective({prefix, handle});
}

void TYAMLDirectives::SetTagDirective(const TYAMLTagDirective& directive) {
  const auto [known, isNew] = FPlaces.try_emplace(directive.GetHandle(), FTagDirectives.size());
  if (isNew)
    FTagDirectives.push_back(directive);
  else
    FTagDirectives[known->second] = directive;
}

TYAMLTagInfoPtr TYAMLDirectives::ResolveTag(const QString& tag) const {
  const qsizetype second = tag.indexOf(u'!', 1);
  const QString handle = second < 0 ? u"!"_s : tag.left(second + 1);
  const auto known = FPlaces.find(handle);
  if (tag.startsWith(u"!<") || known == FPlaces.end()) return TYAMLTagInfoFactory::ParseTag(tag);
  const QString& prefix = FTagDirectives[known->second].GetPrefix();
  if (handle == u"!!" && prefix == StandardPrefix) return TYAMLTagInfoFactory::ParseTag(tag);
  const QString suffix = tag.mid(handle.size());
  return handle.size() > 2 ? TYAMLTagInfoFactory::CreateCustomTag(handle, suffix, prefix)
                           : TYAMLTagInfoFactory::ParseTag(prefix + suffix);
}

}  // namespace Tarvo::Yaml
