/*
 * Keeps at most one live resource manager listed for each pair of name and app id, and hands
 * catalog requests on to an installed indexer manager. Lookups, creation and catalog calls pass
 * through CheckInit first and give null or do nothing when it says no. The list, the factory, the
 * indexer manager and the start flag are shared by the static methods, and ClearEverything takes
 * all four back to their first state.
 */
#include "services/zqv/res/Res.h"

#include <optional>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "services/zqv/InitUtil.h"

namespace ZQV {

RT_CLASS(Res::IRes);
RT_CLASS(ISceneRes);
RT_CLASS(Res::IResourceManager, RT_BASES(rt::IDisposable));
RT_CLASS(Res::IResourceManagerFactory);
RT_CLASS(Res::IResIndexer);
RT_CLASS(Res::IIndexerManager);

namespace {
bool _initialized = false;
rt::Ref<Res::IIndexerManager> _indexerManager;
rt::Ref<Res::IResourceManagerFactory> _resourceManagerFactory;
// Empty until the first GetOrNewManager, and again after a reset. FindManager uses this to log an
// error when no list exists, while a plain miss in an existing list returns null silently.
std::optional<std::vector<rt::Ref<Res::IResourceManager>>> _resourceManagers;

// Dereferences the list unchecked, so callers must make sure that it exists. Each lookup sweeps
// out disposed managers of any name, so a match is always one still in use.
rt::Ref<Res::IResourceManager> Find(const std::string& name, const std::string& appId) {
  // Whoever uses a manager may have disposed it himself.
  std::erase_if(*_resourceManagers, [](const auto& manager) { return manager->GetDisposed(); });
  for (const rt::Ref<Res::IResourceManager>& manager : *_resourceManagers) {
    if (manager->GetName() == name && manager->GetAppId() == appId) return manager;
  }
  return nullptr;
}
}  // namespace

rt::Ref<Res::IResourceManager> Res::GetOrNewManager(const std::string& name, const std::string& appId) {
  if (!CheckInit()) return nullptr;
  if (!_resourceManagers) _resourceManagers.emplace();
  // An empty app id is logged but not refused; it serves as a key like any other.
  if (appId.empty()) rt::LogError("[GetOrNewManager] appId is null or empty, name=" + name);
  if (auto manager = Find(name, appId)) return manager;
  rt::Ref<IResourceManager> manager = _resourceManagerFactory->Create(name, appId);
  _resourceManagers->push_back(manager);
  return manager;
}

rt::Ref<Res::IResourceManager> Res::FindManager(const std::string& name, const std::string& appId) {
  if (!CheckInit()) return nullptr;
  if (_resourceManagers) return Find(name, appId);
  rt::LogError("Res.FindManager: _resourceManagers is null, name=" + name + ", appId=" + appId);
  return nullptr;
}

void Res::DisposeManager(const std::string& name, const std::string& appId) {
  // An unknown pair gives null here, which the other overload ignores.
  if (CheckInit() && _resourceManagers) DisposeManager(Find(name, appId));
}

void Res::DisposeManager(const rt::Ref<IResourceManager>& manager) {
  if (!manager) return;
  rt::Ref<IResourceManager> disposed = manager;  // the argument may lie in the list
  // Taken off the list before Dispose runs, so a Dispose that throws or looks up its own name does
  // not find it there.
  if (_resourceManagers) std::erase(*_resourceManagers, disposed);
  disposed->Dispose();
}

rt::Ref<Res::IResourceManager> Res::GetManager(const std::string&, bool, const std::string&) {
  throw rt::NotSupportedException("请使用GetOrNewManager(name, appId)");
}
rt::Ref<Res::IResourceManager> Res::FindManager(const std::string&) {
  throw rt::NotSupportedException("请使用FindManager(name, appId)");
}
void Res::DisposeManager(const std::string&) { throw rt::NotSupportedException("请使用DisposeManager(name, appId)"); }

rt::Ref<Res::IResIndexer> Res::AddIndexer(const rt::Box& data) {
  return CheckInit() && _indexerManager ? _indexerManager->AddIndexer(data) : nullptr;
}

// The box is taken by value because the coroutine may outlive the caller's argument.
rt::Task<rt::Ref<Res::IResIndexer>> Res::AddIndexerAsync(rt::Box data) {
  if (!CheckInit() || !_indexerManager) co_return nullptr;
  co_return co_await _indexerManager->AddIndexerAsync(std::move(data));
}

void Res::RemoveIndexer(const rt::Ref<IResIndexer>& indexer) {
  if (indexer && CheckInit() && _indexerManager) _indexerManager->RemoveIndexer(indexer);
}

// Neither setter calls CheckInit, so start code can install the parts first. A new factory does
// not touch managers already listed.
void Res::SetIndexerManager(rt::Ref<IIndexerManager> indexerManager) { _indexerManager = std::move(indexerManager); }
void Res::SetManagerFactory(rt::Ref<IResourceManagerFactory> managerFactory) {
  _resourceManagerFactory = std::move(managerFactory);
}

bool Res::CheckInit() {
  if (InitUtil::CheckInit(_initialized, "Res")) {
    InitUtil::CheckNull(_resourceManagerFactory, "Res", "_resourceManagerFactory");
    InitUtil::CheckNull(_indexerManager, "Res", "_indexerManager");
  }
  return _initialized;
}

void Res::ClearEverything() {
  _initialized = false;
  _indexerManager = nullptr;
  _resourceManagerFactory = nullptr;
  // The list is moved out first, so a Dispose that calls back into Res cannot change the vector
  // being walked.
  if (auto managers = std::exchange(_resourceManagers, std::nullopt)) {
    for (const rt::Ref<IResourceManager>& manager : *managers) {
      rt::Guarded([&] { manager->Dispose(); });
    }
  }
  rt::Log("[ZQV] ClearEverything: Res");
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &Res::ClearEverything);

}  // namespace ZQV
