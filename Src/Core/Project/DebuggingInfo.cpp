#include "Project/DebuggingInfo.h"

#include <QFileInfo>

#include "Project/SideFile.h"
#include "Utils/Path.h"
#include "Utils/Text.h"
#include "Utils/TypeConversions.h"
#include "Utils/XML/XMLText.h"

namespace Tarvo {

namespace {

constexpr QStringView Kind = u"project debugging";

std::shared_ptr<TActionBreakPoint> ReadBreakPoint(const TXMLNode& element) {
  const auto text = [&element](QStringView name) { return element.GetElement(name).GetText(); };
  auto breakPoint = std::make_shared<TActionBreakPoint>();
  breakPoint->ActionID = text(u"actionid");
  TryTextToBoolean(text(u"enabled"), breakPoint->Enabled);
  breakPoint->Condition = UnEscapeForXML(text(u"condition"));
  breakPoint->ConditionLang = UnEscapeForXML(text(u"language"));
  breakPoint->PassCount = text(u"passcount").toUInt();
  return breakPoint;
}

// The two texts are escaped once more than XML needs it.
void WriteBreakPoint(const TActionBreakPoint& breakPoint, TXMLNode element) {
  element.AddElement(u"actionid").SetText(breakPoint.ActionID);
  element.AddElement(u"enabled").SetText(breakPoint.Enabled ? u"-1" : u"0");
  element.AddElement(u"condition").SetText(EscapeForXML(breakPoint.Condition, true, false));
  element.AddElement(u"language").SetText(EscapeForXML(breakPoint.ConditionLang, true, false));
  element.AddElement(u"passcount").SetText(QString::number(breakPoint.PassCount));
}

}  // namespace

void TProjectDebuggingInfo::SetProjectFilename(const QString& fileName) {
  FProject = fileName;
  FFileName = GetSideFileName(fileName, u".orpbrk"_s);
}

void TProjectDebuggingInfo::SetBreakpoints(TActionBreakPointList breakPoints) {
  FBreakPoints = std::move(breakPoints);
  FModified = true;
}

void TProjectDebuggingInfo::Load() {
  if (FFileName.isEmpty() || !QFileInfo::exists(ToHostPath(FFileName))) return;
  TXMLDocument document;
  LoadSideFile(document, FProject, FFileName, Kind);
  FBreakPoints.clear();
  for (const TXMLNode& element : document.SelectNodes(u"/project/breakpoints/breakpoint"_s))
    FBreakPoints.push_back(ReadBreakPoint(element));
  FModified = false;
}

void TProjectDebuggingInfo::Save() {
  if (FFileName.isEmpty()) return;
  TXMLDocument document;
  TXMLNode list = document.AddElement(u"project").AddElement(u"breakpoints");
  for (const auto& breakPoint : FBreakPoints) WriteBreakPoint(*breakPoint, list.AddElement(u"breakpoint"));
  SaveSideFile(document, FProject, FFileName, Kind);
  FModified = false;
}

}  // namespace Tarvo
