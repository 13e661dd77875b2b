#include "PlugIns/DotNetFramework/Compilers/ProjectFile.h"

#include "Actions/Base.h"
#include "Utils/Files/Files.h"
#include "Utils/Path.h"
#include "Utils/RegularExpression.h"

namespace Tarvo {

namespace {

// Visual Studio also opens projects that people have edited without escaping "&".
QString RepairAmpersands(const QString& text) {
  static const TRegularExpression bare(uR"(&(?!(?:amp|lt|gt|quot|apos|#\d+|#x[\dA-Fa-f]+);))"_s);
  return bare.Replace(text, u"&amp;"_s);
}

}  // namespace

bool IsBuilderProject(const QString& projectFile) {
  return SameLetters(ExtractFileExt(projectFile), u".bdsproj");
}

bool IsCompactProject(const QString& projectFile) {
  const QString extension = ExtractFileExt(projectFile);
  return SameLetters(extension, u".csdproj") || SameLetters(extension, u".vbdproj");
}

TXMLDocument ReadProject(const QString& projectFile) {
  const QString text = FailWith(u"Error Opening Project File : "_s,
                                [&] { return TFileReader::LoadFromFile(projectFile).Text; });
  TXMLDocument document;
  if (document.LoadFromText(IsBuilderProject(projectFile) ? text : RepairAmpersands(text))) return document;
  const TXMLParseError& error = document.GetParseError();
  throw EFailAction(Format(u"Error Loading Project File : %s\r\nReason : %s\r\nLine   : %d", projectFile,
                           error.Reason, error.Line));
}

TStringList LoadConfigListFromProject(const QString& projectFile, const QString& language) {
  const QString path = IsBuilderProject(projectFile) ? u"/*/CSharp.Personality/Options/OptionsSet"_s
                                                     : u"/*/"_s + language + u"/Build/Settings/Config"_s;
  TStringList names;
  try {
    const TXMLDocument project = ReadProject(projectFile);
    for (const TXMLNode& config : project.SelectNodes(path)) names.push_back(config.GetAttribute(u"Name"));
  } catch (const EException&) {
  }
  return names;
}

bool GetAttributeValueBoolean(const TXMLNode& element, QStringView name) {
  const QString value = element.GetAttribute(name);
  return SameLetters(value, u"true") || SameLetters(value, u"on");
}

QString GetFilePath(const TXMLNode& file, const QString& projectFolder) {
  const QString path = file.GetAttribute(u"Link", file.GetAttribute(u"RelPath"));
  return TPathUtils::ExpandRelativePath(path, projectFolder);
}

QString GetControlName(const TXMLNode& reference) {
  const QString name = reference.GetAttribute(u"Name");
  return name.startsWith(u"Ax") && name.size() > 2 ? name.mid(2) : name;
}

QString AddLibraryExt(const QString& assembly) {
  return assembly.contains(u".dll", Qt::CaseInsensitive) ? assembly : assembly + u".dll"_s;
}

QString GetOptionValueString(const TXMLNode& config, const QString& name) {
  return config.SelectNode(u"Options/Options[@Name="_s + QuoteForXPath(name) + u']').GetText();
}

bool GetOptionValueBoolean(const TXMLNode& config, const QString& name) {
  return SameLetters(GetOptionValueString(config, name), u"true");
}

}  // namespace Tarvo
