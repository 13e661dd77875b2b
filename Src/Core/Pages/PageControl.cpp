#include "Pages/PageControl.h"

#include <algorithm>

#include "Pages/PropertyPage.h"

namespace Tarvo {

TPageControl::TPageControl(TPropertyPage& page, TKind kind, const QString& name, const char* label)
    : FPage(page), FData{.Kind = kind, .Name = name, .Label = QString::fromUtf8(label)} {}

TPageControl& TPageControl::Hint(const char* text) {
  FData.Hint = QString::fromUtf8(text);
  return *this;
}

TPageControl& TPageControl::EnabledWhen(std::function<bool()> rule) {
  FEnabledRules.push_back(std::move(rule));
  return *this;
}

TPageControl& TPageControl::DependsOn(const char* name, std::vector<TVariant> values) {
  if (FData.Governor.isEmpty()) {
    FData.Governor = QString::fromLatin1(name);
    FData.GovernorValues = values;
  }
  return EnabledWhen([this, name, values = std::move(values)] {
    return values.empty() ? FPage.IsChecked(name)
                          : std::ranges::find(values, FPage.GetValue(name)) != values.end();
  });
}

TPageControl& TPageControl::VisibleWhen(std::function<bool()> rule) {
  FVisibleRules.push_back(std::move(rule));
  return *this;
}

TPageControl& TPageControl::Required(const char* message) {
  FRequired = QString::fromUtf8(message);
  return *this;
}

TPageControl& TPageControl::OnChange(std::function<void()> follow) {
  FOnChange = std::move(follow);
  return *this;
}

TPageControl& TPageControl::OnPress(std::function<void()> work) {
  FOnPress = std::move(work);
  return *this;
}

TPageControl& TPageControl::Button(TTextEditor editor, const char* caption, const char* hint) {
  FData.Buttons.push_back({QString::fromUtf8(caption), QString::fromUtf8(hint), std::move(editor)});
  return *this;
}

TPageControl& TPageControl::Range(qint64 lowest, qint64 highest) {
  FData.Lowest = lowest;
  FData.Highest = highest;
  return *this;
}

TPageControl& TPageControl::Unit(const char* text) {
  FData.Unit = QString::fromUtf8(text);
  return *this;
}

TPageControl& TPageControl::Choices(std::vector<TPageChoice> choices) {
  FData.Choices = std::move(choices);
  return *this;
}

TPageControl& TPageControl::Names(TNameSource source) {
  FNames = std::move(source);
  return *this;
}

TPageControl& TPageControl::OrNone() {
  FHasNone = true;
  return *this;
}

TPageControl& TPageControl::Titles(const char* names, const char* values) {
  FData.NameTitle = QString::fromUtf8(names);
  FData.ValueTitle = QString::fromUtf8(values);
  return *this;
}

TPageControl& TPageControl::ValueButton(TTextEditor editor) {
  FData.ValueEditor = std::move(editor);
  return *this;
}

TPageControl& TPageControl::UniqueNames() {
  FData.HasUniqueNames = true;
  return *this;
}

TPageControl& TPageControl::Add(const char* caption, TTextEditor editor) {
  FData.Additions.push_back({QString::fromUtf8(caption), {}, std::move(editor)});
  return *this;
}

TPageControl& TPageControl::EditWith(TTextEditor editor) {
  FData.EntryEditor = std::move(editor);
  return *this;
}

TPageControl& TPageControl::Accepts(std::function<bool(QString& entry)> accept) {
  FData.Accept = std::move(accept);
  return *this;
}

TPageControl& TPageControl::ShownAs(std::function<QString(const QString& entry)> show) {
  FData.Show = std::move(show);
  return *this;
}

TPageControl& TPageControl::AskBeforeDelete(const char* question) {
  FData.DeleteQuestion = QString::fromUtf8(question);
  return *this;
}

void TPageControl::SetNames(const TStringList& names) {
  FData.Choices.clear();
  if (FHasNone) FData.Choices.emplace_back(QString());
  for (const QString& name : names) FData.Choices.emplace_back(name);
}

bool TPageControl::IsEnabled() const {
  return std::ranges::all_of(FEnabledRules, [](const auto& rule) { return rule(); });
}

bool TPageControl::IsVisible() const {
  return std::ranges::all_of(FVisibleRules, [](const auto& rule) { return rule(); });
}

}  // namespace Tarvo
