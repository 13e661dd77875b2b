#include "Actions/MetricsRegistry.h"

#include <algorithm>

#include "Scripting/Interfaces.h"
#include "Utils/Text.h"

namespace Tarvo {

template <class T>
auto TKQMetricsRegistry::Find(T& items, const QString& name) {
  return std::ranges::find_if(items, [&name](const auto& item) { return SameLetters(item.Name, name); });
}

void TKQMetricsRegistry::RegisterCategory(const QString& category) {
  {
    const auto categories = FCategories.Lock();
    if (Find(*categories, category) != categories->end()) return;
    categories->push_back({category, {}});
  }
  CoreScriptingService().RegisterConstant(u"mc"_s + MetricDisplayName(category), category);
}

void TKQMetricsRegistry::RegisterMetric(const QString& category, const QString& metric,
                                        TKQMetricsValueType type) {
  RegisterCategory(category);
  {
    const auto categories = FCategories.Lock();
    auto& metrics = Find(*categories, category)->Metrics;
    if (Find(metrics, metric) == metrics.end()) metrics.push_back({metric, type});
  }
  CoreScriptingService().RegisterConstant(u"mn"_s + MetricDisplayName(metric), metric);
}

bool TKQMetricsRegistry::MetricExists(const QString& category, const QString& metric) const {
  const std::vector<TKQMetric> metrics = GetMetrics(category);
  return Find(metrics, metric) != metrics.end();
}

std::vector<QString> TKQMetricsRegistry::GetCategories() const {
  std::vector<QString> names;
  const auto categories = FCategories.Lock();
  for (const TCategory& category : *categories) names.push_back(category.Name);
  return names;
}

std::vector<TKQMetric> TKQMetricsRegistry::GetMetrics(const QString& category) const {
  const auto categories = FCategories.Lock();
  const auto found = Find(*categories, category);
  return found == categories->end() ? std::vector<TKQMetric>() : found->Metrics;
}

QString TKQMetricsRegistry::MetricNameFromDisplayName(const QString& name) {
  QString result;
  for (const QChar c : name) {
    if (!result.isEmpty() && c >= u'A' && c <= u'Z') result += u'_';
    result += c;
  }
  return result;
}

QString TKQMetricsRegistry::GetCategoryKey(const QString& displayName) const {
  for (const QString& name : GetCategories())
    if (SameLetters(MetricDisplayName(name), displayName) || SameLetters(name, displayName)) return name;
  return MetricNameFromDisplayName(displayName);
}

QString TKQMetricsRegistry::GetMetricKey(const QString& category, const QString& displayName) const {
  for (const TKQMetric& metric : GetMetrics(category))
    if (SameLetters(MetricDisplayName(metric.Name), displayName) || SameLetters(metric.Name, displayName))
      return metric.Name;
  return MetricNameFromDisplayName(displayName);
}

TKQMetricsRegistry& KQMetricsRegistry() {
  static TKQMetricsRegistry registry;
  return registry;
}

void RegisterMetrics() {
  using enum TKQMetricsValueType;
  static const struct {
    QString Category;
    TKQMetricsValueType Type;
    std::vector<QString> Metrics;
  } categories[] = {
      {u"Build_Duration"_s, vtString, {u"BuildDuration"_s}},
      {u"Compiler"_s, vtInteger, {u"Hints"_s, u"Warnings"_s, u"Errors"_s, u"Lines"_s}},
      {u"Help_Compilers"_s,
       vtInteger,
       {u"Warnings"_s, u"Topics"_s, u"Graphics"_s, u"Notes"_s, u"Local_Links"_s, u"Internet_Links"_s,
        u"File_Size"_s, u"Keywords"_s, u"Files_Indexed"_s, u"Files_Skipped"_s, u"Files_Filtered"_s,
        u"Files_Downloaded"_s, u"Unique_Words"_s, u"Total_Words"_s, u"Ave_Unique_Words_Per_Page"_s,
        u"Ave_Words_Per_Page"_s, u"Errors"_s, u"Total_Bytes"_s}},
      {u"Unit_Tests"_s,
       vtInteger,
       {u"Tests_Successful"_s, u"Tests_Failed"_s, u"Tests_Not_Run"_s, u"Tests_Run_Time"_s}},
      {u"Static_Analysis"_s, vtInteger, {u"Messages"_s}},
      {u"Variables"_s, vtString, {}},
      {u"Artifacts"_s,
       vtString,
       {u"File"_s, u"Folder"_s, u"URL"_s, u"Installer"_s, u"Exe_File"_s, u"Zip_File"_s, u"Rar_File"_s,
        u"Jar_File"_s, u"War_File"_s, u"Html_File"_s, u"Txt_File"_s}},
      {u"Build_Info"_s,
       vtString,
       {u"Custom_Message"_s, u"Build_Version"_s, u"Download_Url"_s, u"Website"_s}}};
  for (const auto& [category, type, metrics] : categories) {
    KQMetricsRegistry().RegisterCategory(category);
    for (const QString& metric : metrics) KQMetricsRegistry().RegisterMetric(category, metric, type);
  }
}

}  // namespace Tarvo
