/*
 * Keeps the factory and the open pools in one state object, whose presence decides whether the
 * cache may be used. Requests find or make a pool by name and leave the rest to it. Cleaning
 * starts from the folders on the disk instead, so it also opens pools that nobody has asked for
 * yet.
 */
#include "services/caching/NimboCaching.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "foundation/core3d/CoreTimer.h"
#include "services/caching/BasicCacheQueue.h"
#include "services/caching/internal/CacheFiles.h"
#include "services/caching/internal/RemoteChecksumJobRunner.h"
#include "services/zqv/sys/Sys.h"

namespace Kestrum::Nimbo::Caching {
namespace {

// What exists from Intiailize to ClearEverything.
struct State : rt::Object {
  RT_LOCAL_OBJECT(State)
  rt::Ref<INimboCacheItemFactory> factory;
  std::vector<rt::Ref<NimboCachePool>> _pools;

  void OnTimeout() { NimboCaching::CleanAllPool(false); }
};
rt::Ref<State> state;

void Forget() {
  state = nullptr;
  NimboCaching::DefaultQueue = nullptr;
  RemoteChecksumJobRunner::ClearEverything();
}
const rt::StateReset reset(rt::Until::ProcessEnds, &Forget);

State& Require() {
  if (!state) throw rt::InvalidOperationException("NimboCaching is not initialized");
  return *state;
}

std::vector<std::string> FindPools(const std::string& root) {
  std::vector<std::string> names;
  if (!rt::Directory::Exists(root)) return names;
  for (const std::string& folder : rt::Directory::GetDirectories(root)) {
    const std::string name = rt::Path::GetFileName(folder);
    // A folder counts as a pool only if it holds settings named after itself, such as
    // default/default.meta. Other folders are left alone.
    if (rt::File::Exists(rt::Path::Combine(folder, name + ".meta"))) names.push_back(name);
  }
  return names;
}

}  // namespace

void NimboCaching::Intiailize(rt::Ref<INimboCacheItemFactory> factory) {
  if (state) return;
  state = rt::New<State>();
  const auto perf = ::ZQV::Sys::GetPerf();
  // Without a performance reading the smaller batch is used, which means a pause between any two
  // deletions.
  BATCH_PROCESS_FILE_NUM = perf && perf->GetIO() >= ::ZQV::Sys::PerfLevel::Average ? 3 : 1;
  DefaultQueue = rt::New<BasicCacheQueue>();
  if (!factory) throw rt::ArgumentException("factory");
  state->factory = std::move(factory);
  ::Kestrum::Zaziv::Core3D::CoreTimer::AddTimeout(state, {rt::WeakRef(state), &State::OnTimeout}, 60);
}

rt::Ref<INimboCacheItemFactory> NimboCaching::GetFactory() { return Require().factory; }

rt::Ref<NimboCachePool> NimboCaching::GetPool(const std::string& poolName, const std::string& checksum) {
  const std::string name = rt::IsBlank(poolName) ? DEFAULT_POOL_NAME : poolName;
  auto& pools = Require()._pools;
  const auto found = std::ranges::find_if(pools, [&](const auto& pool) { return pool->GetName() == name; });
  // The pool keeps the queue that is the default at this moment; a later change of DefaultQueue
  // does not reach it.
  const auto pool = found != pools.end() ? *found : pools.emplace_back(rt::New<NimboCachePool>(name, DefaultQueue));
  pool->UpdateChecksum(checksum);
  return pool;
}

rt::Ref<NimboCacheItem> NimboCaching::GetCacheFile(const std::string& url, const std::string& poolName,
                                                   const std::string& checksum, const std::string& customKey) {
  // The checksum is the item's alone. Given to GetPool, it would empty the whole pool whenever two
  // URLs differ in theirs.
  return GetPool(poolName)->GetCacheItem(url, checksum, customKey);
}

std::string NimboCaching::GetCachePath(const std::string& url, const std::string& poolName,
                                       const std::string& customKey) {
  // Called only for its exception, since the path itself needs nothing from the state.
  Require();
  return GetCacheFilePathInternal(GetPoolPath(poolName), url, customKey);
}

rt::Task<> NimboCaching::CleanAllPoolAsync(bool cleanAll) {
  try {
    // Tells whether the state in which the clean began still exists. Once ClearEverything has
    // dropped it, the remaining pools are skipped, even if a new state has been set up in the
    // meantime.
    const rt::WeakRef<State> begunIn(&Require());
    const auto names = co_await rt::RunOnWorker([root = GetCacheRoot()] { return FindPools(root); });
    for (const std::string& name : names) {
      if (begunIn.Lock()) co_await GetPool(name)->CleanPoolAsync(cleanAll);
    }
  } catch (...) {
    // An exception from one pool ends the loop, so the pools after it wait for the next clean.
    rt::LogException(std::current_exception());
  }
}

void NimboCaching::ClearEverything() {
  // The local reference keeps the pools alive while Forget already shuts the cache to new calls.
  // Trimming still works then, because CleanPool needs only the pool's own fields.
  const rt::Ref<State> ending = state;
  Forget();
  if (!ending) return;
  for (const auto& pool : ending->_pools) rt::Guarded([&] { pool->CleanPool(false); });
}

RT_CLASS(INimboCacheItemFactory);

}  // namespace Kestrum::Nimbo::Caching
