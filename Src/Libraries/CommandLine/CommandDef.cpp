#include "CommandLine/CommandDef.h"

#include <algorithm>

namespace Tarvo::CommandLine {

TCommandDefinition::TCommandDefinition(const QString& name, const QString& alias, const QString& usage,
                                       const QString& description, const QString& helpText, bool visible,
                                       bool isDefault)
    : FName(name),
      FAlias(alias),
      FDescription(description),
      FHelpText(helpText),
      FUsage(usage),
      FVisible(visible),
      FIsDefault(isDefault) {}

void TCommandDefinition::AddOption(std::shared_ptr<IOptionDefinition> option) {
  if (option->IsUnnamed()) {
    FUnnamedOptions.push_back(std::move(option));
    return;
  }
  FOptionsLookup[option->LongName()] = option;
  if (const QString name = option->ShortName(); !name.isEmpty()) FOptionsLookup[name] = option;
  FRegisteredOptions.push_back(std::move(option));
}

std::shared_ptr<IOptionDefinition> TCommandDefinition::TryGetOption(QStringView name) const {
  const auto* option = FindName(FOptionsLookup, name);
  return option ? *option : nullptr;
}

void TCommandDefinition::Clear() {
  FOptionsLookup.clear();
  FUnnamedOptions.clear();
  FRegisteredOptions.clear();
}

TOptionList TCommandDefinition::GetAllRegisteredOptions() const {
  TOptionList options = FUnnamedOptions;
  options.insert(options.end(), FRegisteredOptions.begin(), FRegisteredOptions.end());
  return options;
}

void TCommandDefinition::EnumerateCommandOptions(
    const std::function<void(const IOptionDefinition&)>& proc) const {
  TOptionList options = GetAllRegisteredOptions();
  std::ranges::stable_sort(options, [](const auto& left, const auto& right) {
    return CompareLetters(left->LongName(), right->LongName()) < 0;
  });
  for (const auto& option : options) proc(*option);
}

void TCommandDefinition::EnumerateCommandOptions(const TOptionTextProc& proc) const {
  EnumerateCommandOptions([&](const IOptionDefinition& option) {
    proc(option.LongName(), option.ShortName(), option.HelpText());
  });
}

}  // namespace Tarvo::CommandLine
