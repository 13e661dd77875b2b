#include "Options/Service.h"

#include <algorithm>

#include "Options/OptionsFile.h"
#include "Utils/Bitmap.h"
#include "Utils/Constants.h"

namespace Tarvo {

namespace {

QString NameOf(const TKQOptionsObject& options) {
  return options.GetOptionsCategory() + u'\\' + options.GetOptionsName();
}

template <class T>
auto FindInfo(T& infos, const QString& name) {
  return std::ranges::find_if(infos,
                              [&name](const TOptionInfo& info) { return SameLetters(info.Name, name); });
}

}  // namespace

void TOptionsService::RegisterOptionsClass(TOptionsFactory create, const QString& imageName) {
  RegisterCustomOptions(std::move(create), IsIDE() ? LoadPicture(imageName) : QByteArray());
}

void TOptionsService::RegisterCustomOptions(TOptionsFactory create, const QByteArray& bitmap) {
  const auto options = create();
  TOptionInfo info = {.Name = NameOf(*options),
                      .Category = options->GetOptionsCategory(),
                      .SearchKeyWords = options->GetSearchKeyWords(),
                      .Bitmap = IsIcon(bitmap) ? bitmap : QByteArray(),
                      .Create = std::move(create)};
  const auto state = FState.Lock();
  if (FindInfo(state->Infos, info.Name) == state->Infos.end()) state->Infos.push_back(std::move(info));
}

void TOptionsService::RegisterOptionPages(const TKQOptionsObject& options,
                                          const std::vector<TOptionPageClass>& pages) {
  const auto state = FState.Lock();
  const auto info = FindInfo(state->Infos, NameOf(options));
  if (info != state->Infos.end())
    info->PageClasses.insert(info->PageClasses.end(), pages.begin(), pages.end());
}

std::optional<TOptionInfo> TOptionsService::FindOptionInfo(const TKQOptionsObject& options) const {
  const auto state = FState.Lock();
  const auto info = FindInfo(state->Infos, NameOf(options));
  return info == state->Infos.end() ? std::nullopt : std::optional(*info);
}

// Loading waits for other processes, so it goes without the lock. Where another thread was faster, its list
// counts.
std::shared_ptr<const TKQOptionsList> TOptionsService::GetOptionsList() {
  for (;;) {
    TState state;
    {
      const auto current = FState.Lock();
      if (current->List && current->List->GetObjects().size() == current->Infos.size()) return current->List;
      state = *current;
    }
    auto list = Extend(state);
    const auto current = FState.Lock();
    if (current->List == state.List) current->List = std::move(list);
  }
}

std::shared_ptr<const TKQOptionsList> TOptionsService::Extend(const TState& state) {
  TKQOptionsList::TObjects objects, added;
  if (state.List) objects = state.List->GetObjects();
  for (size_t i = objects.size(); i < state.Infos.size(); ++i) added.push_back(state.Infos[i].Create());
  TKQOptionsList::Load(added);
  objects.insert(objects.end(), added.begin(), added.end());
  return std::make_shared<TKQOptionsList>(std::move(objects));
}

void TOptionsService::ShutDown() {
  const auto list = std::exchange(FState.Lock()->List, nullptr);
  for (const TKQOptionType type : {TKQOptionType::ktUser, TKQOptionType::ktMachine})
    TOptionsFile::Get(type).Forget();
}

TOptionsService& OptionsService() {
  static TOptionsService service;
  return service;
}

}  // namespace Tarvo
