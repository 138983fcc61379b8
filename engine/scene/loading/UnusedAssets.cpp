#include "engine/scene/loading/UnusedAssets.h"

#include <unordered_map>

#include "engine/scene/internal/AuthoredLayout.h"
#include "engine/tasks/Threads.h"

namespace rt {
namespace {

// Finds, among assets and what they consist of, those that only refer to each other.
class Circles {
 public:
  // The references that the list holds count for nobody.
  explicit Circles(const std::vector<Ref<EngineObject>>& assets) {
    for (const Ref<EngineObject>& asset : assets) Count(asset.Get());
    for (size_t i = 0; i < _parts.size(); ++i) ForEachTarget(*_parts[i], [&](Object* target) { Count(target); });
    // What somebody else holds keeps all that it refers to.
    std::vector<Object*> held;
    for (Object* part : _parts) {
      if (_strangers[part] > 0) held.push_back(part);
    }
    for (size_t i = 0; i < held.size(); ++i) {
      ForEachTarget(*held[i], [&](Object* target) {
        auto part = _strangers.find(target);
        if (part == _strangers.end() || part->second > 0) return;
        part->second = 1;
        held.push_back(target);
      });
    }
  }

  // Takes the references out of them, and gives these back.
  std::vector<Ref<Object>> Cut() {
    std::vector<Ref<Object>> cut;
    for (Object* part : _parts) {
      if (_strangers[part] > 0) continue;
      AuthoredLayout::ForEachReference(*part, [&](const ContainerOps& ops, void* place, bool) {
        if (Object* target = ops.get(place)) cut.emplace_back(target);
        ops.set(place, nullptr);
      });
    }
    return cut;
  }

 private:
  template <class F>
  static void ForEachTarget(Object& part, F use) {
    AuthoredLayout::ForEachReference(part, [&](const ContainerOps& ops, void* place, bool) {
      if (Object* target = ops.get(place)) use(target);
    });
  }
  // Another reference to it is known.
  void Count(Object* part) {
    auto [entry, isNew] = _strangers.try_emplace(part, part->GetHolderCount());
    if (isNew) _parts.push_back(part);
    --entry->second;
  }
  std::vector<Object*> _parts;
  std::unordered_map<Object*, int64_t> _strangers;  // the references to each that come from elsewhere
};

class Release : public AsyncOperation {
  RT_LOCAL_OBJECT(Release, AsyncOperation)
  void Run() {
    UnusedAssets::Releasing.Raise();
    Complete();
  }
};
Ref<Release> next;

void Run() { std::exchange(next, nullptr)->Run(); }

}  // namespace

Event<> UnusedAssets::Releasing;

void UnusedAssets::LetGo(std::vector<Ref<EngineObject>> assets) {
  // Most go by themselves.
  const std::vector<WeakRef<EngineObject>> all(assets.begin(), assets.end());
  std::exchange(assets, {});
  for (const WeakRef<EngineObject>& each : all) {
    if (Ref<EngineObject> left = each.Lock(); !left.IsNull()) assets.push_back(std::move(left));
  }
  const std::vector<Ref<Object>> cut = Circles(assets).Cut();
}

Ref<AsyncOperation> UnusedAssets::ReleaseAsync() {
  if (!next) {
    next = New<Release>();
    PostToMainThread(&Run);
  }
  return next;
}

}  // namespace rt
