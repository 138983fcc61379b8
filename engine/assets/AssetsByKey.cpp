#include "engine/assets/AssetsByKey.h"

#include "engine/assets/Assets.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Delay.h"

namespace rt {

RT_CLASS(AssetList, RT_FIELD(assets));

namespace {

class FailedLoad : public AssetHandle {
  RT_LOCAL_OBJECT(FailedLoad, AssetHandle)
  static Ref<AssetHandle> Make(const std::string& message) {
    auto handle = New<FailedLoad>();
    handle->Fail(std::make_exception_ptr(KeyNotFoundException(message)));
    return handle;
  }

 protected:
  void Begin() override {}
};

class ListLoad : public AssetHandle {
  RT_LOCAL_OBJECT(ListLoad, AssetHandle)
  ListLoad(std::vector<Ref<AssetHandle>> parts, AssetsByKey::EachAsset each)
      : _parts(std::move(parts)), _each(std::move(each)) {}
  using AssetHandle::Start;

  float GetProgress() const override { return IsDone() ? 1 : float(_list->assets.size()) / float(_parts.size()); }
  void Release() override {
    ReleaseParts();
    AssetHandle::Release();
  }

 protected:
  void Begin() override { Follow().Forget(); }
  void FinishNow() override {
    while (!IsDone()) TakeNext();
  }

 private:
  Task<> Follow() {
    co_await LastUpdate();
    while (!IsDone()) {
      if (Ref<AssetHandle> next = GetNext()) co_await next;
      // Somebody may have waited for it meanwhile.
      if (!IsDone() && (!GetNext() || GetNext()->IsDone())) TakeNext();
    }
  }
  Ref<AssetHandle> GetNext() const {
    return _list->assets.size() < _parts.size() ? _parts[_list->assets.size()] : nullptr;
  }
  void TakeNext() {
    const Ref<AssetHandle> part = GetNext();
    if (!part || !IsValid()) {
      _each = nullptr;
      return Succeed(std::exchange(_list, New<AssetList>()));
    }
    if (!part->IsDone()) return part->WaitForCompletion();
    if (part->GetError()) {
      ReleaseParts();
      _each = nullptr;
      return Fail(part->GetError());
    }
    Ref<EngineObject> asset = _list->assets.emplace_back(part->GetResult<EngineObject>());
    if (auto each = _each) Guarded([&] { each(asset); });
  }
  void ReleaseParts() {
    for (const Ref<AssetHandle>& part : _parts) part->Release();
  }

  const std::vector<Ref<AssetHandle>> _parts;
  AssetsByKey::EachAsset _each;
  Ref<AssetList> _list = New<AssetList>();
};

}  // namespace

AssetsByKey::Locations AssetsByKey::FindAll(const std::string& key, const std::string& appId) {
  Locations found;
  for (const Ref<Catalog>& catalog : Assets::GetCatalogs()) {
    Locations own = catalog->FindLabelled(key);
    if (Ref<AssetLocation> location = catalog->Find(key)) own.push_back(location);
    for (const Ref<AssetLocation>& location : own) {
      if (Assets::Find(location->GetName(), appId) == location) found.push_back(location);
    }
  }
  return found;
}

AssetsByKey::Locations AssetsByKey::FindAll(const std::vector<std::string>& keys, MergeMode mode,
                                            const std::string& appId) {
  Locations all;
  std::unordered_map<AssetLocation*, size_t> keysOf;
  for (const std::string& key : keys) {
    for (const Ref<AssetLocation>& location : FindAll(key, appId)) {
      if (keysOf[location.Get()]++ == 0) all.push_back(location);
    }
    if (mode == MergeMode::UseFirst && !all.empty()) break;
  }
  if (mode == MergeMode::Intersection)
    std::erase_if(all, [&](const Ref<AssetLocation>& location) { return keysOf[location.Get()] < keys.size(); });
  return all;
}

Ref<AssetHandle> AssetsByKey::LoadAsync(const std::string& address, const std::string& appId, const Type& type) {
  if (Ref<AssetLocation> location = Assets::Find(address, appId, &type)) return Assets::LoadAsync(location, type);
  return FailedLoad::Make("There is no " + std::string(type.GetName()) + " at the address " + address);
}

Ref<AssetHandle> AssetsByKey::LoadAllAsync(const Locations& locations, const Type& type, EachAsset each) {
  std::vector<Ref<AssetHandle>> parts;
  for (const Ref<AssetLocation>& location : locations) {
    if (location->Provides(type)) parts.push_back(Assets::LoadAsync(location, type));
  }
  if (parts.empty()) return FailedLoad::Make("No " + std::string(type.GetName()) + " has these keys");
  auto handle = New<ListLoad>(std::move(parts), std::move(each));
  handle->Start({});
  return handle;
}

}  // namespace rt
