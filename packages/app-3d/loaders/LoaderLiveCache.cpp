#include "app-3d/loaders/LoaderLiveCache.h"

#include "engine/assets/AssetBundle.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"

namespace App::Main {
namespace {

// They outlive games, until somebody disposes of them: a hall may want its pictures back.
std::unordered_map<std::string, rt::Ref<LoaderLiveCachePool>> _poolDict;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { std::exchange(_poolDict, {}); });

}  // namespace

void LoaderLiveCachePool::Add(const std::string& url, const rt::Ref<rt::EngineObject>& obj) {
  ThrowIfDisposed();
  if (rt::IsBlank(url)) throw rt::ArgumentNullException("url");
  if (!obj) throw rt::ArgumentNullException("obj");
  if (const auto old = std::exchange(_caches[url], obj); old != obj) Destroy(old);
}

rt::Ref<rt::EngineObject> LoaderLiveCachePool::Get(const std::string& url) const {
  const auto found = _caches.find(url);
  return found == _caches.end() ? nullptr : found->second;
}

void LoaderLiveCachePool::Destroy(const std::string& url) {
  ThrowIfDisposed();
  if (rt::IsBlank(url)) throw rt::ArgumentNullException("url");
  if (const auto entry = _caches.extract(url)) Destroy(entry.mapped());
}

void LoaderLiveCachePool::Destroy(const rt::Ref<rt::EngineObject>& obj) {
  ThrowIfDisposed();
  if (const auto bundle = rt::Cast<rt::AssetBundle>(obj)) bundle->Unload(true);
  rt::Destroy(obj);
}

void LoaderLiveCachePool::Dispose() {
  if (_disposed) return;
  for (const auto& [url, obj] : std::unordered_map(_caches)) Destroy(obj);
  _disposed = true;
}

void LoaderLiveCachePool::ThrowIfDisposed() const {
  if (_disposed) throw rt::ObjectDisposedException(_name);
}

rt::Ref<LoaderLiveCachePool> LoaderLiveCache::GetPool(const std::string& name) {
  if (rt::IsBlank(name)) throw rt::ArgumentNullException("name");
  auto& pool = _poolDict[name];
  if (!pool) pool = rt::New<LoaderLiveCachePool>(name);
  return pool;
}

void LoaderLiveCache::DisposePool(rt::Ref<LoaderLiveCachePool> pool) {
  if (!pool) return;
  _poolDict.erase(pool->GetName());
  pool->Dispose();
}

RT_CLASS(LoaderLiveCachePool, RT_BASES(rt::IDisposable));

}  // namespace App::Main
