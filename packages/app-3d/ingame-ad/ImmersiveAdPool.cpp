/*
 * Keeps adverts as entries in the order they were added and reads each one's state from its fields
 * alone: loading while the advert reference is null, waiting once it is set, shown once
 * HasBeenShown is true. Get only adds an empty entry; its caller has to fill in the advert, or the
 * entry goes on counting as loading. Release and Clear take entries out again, and the queries
 * change nothing.
 */
#include "app-3d/ingame-ad/ImmersiveAdPool.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/scene/SceneObject.h"
#include "services/zqv/log/Log.h"

namespace Kestrum::Engine::IngameAd {

using ::ZQV::Log;
using Entry = ImmersiveAdPool::Entry;

template <class F>
Entry ImmersiveAdPool::Find(F isWanted) const {
  const auto found = std::ranges::find_if(_entries, [&](const Entry& entry) { return bool(isWanted(*entry)); });
  return found == _entries.end() ? nullptr : *found;
}

Entry ImmersiveAdPool::Get(const std::string& unitId, rt::InGameAdKind adType, bool ignoreFull) {
  // A game may destroy an advert that it has not shown. Its entry would count as loading for ever.
  std::erase_if(_entries, [](const Entry& entry) { return !entry->inGameAd && !entry->inGameAd.IsNull(); });
  // An entry without an advert blocks further calls, even with ignoreFull, until it is filled,
  // marked as shown or released.
  if (HasPreloadingAd()) {
    Log::Info("ImmersiveAdManager: 已有广告正在预加载中");
    return nullptr;
  }
  // With POOL_SIZE 3, two waiting adverts and one on show count as 2, so another may load.
  if (!ignoreFull && IsFull()) {
    Log::Info("ImmersiveAdManager: 广告池已满，不再创建新广告");
    return nullptr;
  }
  Log::Info(rt::Format("ImmersiveAdManager: 广告池中有{0}个广告", int32_t(_entries.size())));
  const Entry entry = _entries.emplace_back(rt::New<ImmersiveAdData>());
  entry->UnitId = unitId;
  entry->AdType = adType;
  return entry;
}

Entry ImmersiveAdPool::GetLoadedAd() const {
  return Find([](auto& entry) { return entry.IsLoaded(); });
}
Entry ImmersiveAdPool::GetLoadingAd() const {
  return Find([](auto& entry) { return entry.isLoading && !entry.HasBeenShown; });
}
Entry ImmersiveAdPool::GetAdByInstance(const rt::Ref<rt::InGameAd>& advert) const {
  return Find([&](auto& entry) { return entry.IsLoaded() && entry.inGameAd == advert; });
}
Entry ImmersiveAdPool::GetImmersiveAdData(const rt::Ref<rt::InGameAdLoader>& loader) const {
  return Find([&](auto& entry) { return entry.loader == loader; });
}
bool ImmersiveAdPool::HasPreloadingAd() const {
  // IsNull differs from the plain test on purpose: a destroyed advert tests false without being
  // null, and must not pass for one that loads.
  return bool(Find([](auto& entry) { return entry.inGameAd.IsNull() && !entry.HasBeenShown; }));
}
bool ImmersiveAdPool::IsFull() const {
  return std::ranges::count_if(_entries, [](const Entry& entry) { return !entry->HasBeenShown; }) >= POOL_SIZE;
}
bool ImmersiveAdPool::IsLastLoadedAd(const Entry& entry) const {
  return entry->IsLoaded() && std::ranges::count_if(_entries, [](const Entry& each) { return each->IsLoaded(); }) == 1;
}

// Taken by value, so that the entry outlives its removal from the list.
void ImmersiveAdPool::Release(Entry entry) {
  if (entry->IsLoaded()) return;
  if (auto advert = std::exchange(entry->inGameAd, nullptr)) rt::Destroy(advert->GetSceneObject());
  std::erase(_entries, entry);
}

void ImmersiveAdPool::ReleaseAll() {
  // Walks a copy, because Release erases from _entries.
  for (const Entry& entry : std::vector(_entries)) Release(entry);
}

void ImmersiveAdPool::Clear() {
  // The list is emptied before the first advert goes. Unlike Release, this takes waiting adverts
  // too.
  for (const Entry& entry : std::exchange(_entries, {}))
    if (entry->inGameAd) entry->inGameAd->GetSceneObject()->DestroyImmediate();
}

void ImmersiveAdPool::LogAdPoolStatus() const {
  Log::Info("ImmersiveAdManager: 当前广告池状态：");
  Log::Info(rt::Format("ImmersiveAdManager: 广告池中有{0}个广告", int32_t(_entries.size())));
  for (const Entry& entry : _entries) {
    Log::Info(rt::Format("广告UnitId: {0}, 类型: {1}, ", entry->UnitId, entry->AdType) +
              rt::Format("已展示: {0}, ", entry->HasBeenShown) + "广告实例: " + (entry->inGameAd ? "存在" : "不存在"));
  }
}

RT_CLASS(ImmersiveAdData);
RT_CLASS(ImmersiveAdPool);

}  // namespace Kestrum::Engine::IngameAd
