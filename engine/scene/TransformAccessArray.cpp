/*
 * Splits work on transforms by tree: indexes are grouped by root and each group is one job item,
 * so threads do not share parents or cached matrices. Read-only jobs instead wait for one job that
 * fills those caches.
 */
#include "engine/scene/TransformAccessArray.h"

namespace rt {

JobHandle TransformAccessArray::ScheduleByTree(std::function<void(int, Transform&)> body,
                                               const JobHandle& dependency) const {
  auto trees = std::make_shared<std::vector<std::vector<int>>>();
  std::unordered_map<const Transform*, size_t> treeOfRoot;
  // Grouping happens now, not when the job starts.
  for (int i = 0; i < GetLength(); ++i) {
    if (!_transforms[i]) continue;
    auto [entry, isNew] = treeOfRoot.try_emplace(&*_transforms[i]->GetRoot(), trees->size());
    if (isNew) trees->emplace_back();
    (*trees)[entry->second].push_back(i);
  }
  auto moveTree = [this, trees, body](int tree) {
    for (int i : (*trees)[tree]) body(i, *_transforms[i]);
  };
  int count = static_cast<int>(trees->size());
  return ScheduleParallel(moveTree, count, count / (2 * GetJobWorkerCount()), dependency);
}

JobHandle TransformAccessArray::ComputeWorldPlacements(const JobHandle& dependency) const {
  auto compute = [this] {
    for (const Ref<Transform>& transform : _transforms) {
      // Asked for its effect: it caches the matrices here and above.
      if (transform) transform->GetLocalToWorldMatrix();
    }
  };
  return rt::Schedule(compute, dependency);
}

}  // namespace rt
