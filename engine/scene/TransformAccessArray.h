#pragma once
#include "engine/jobs/Jobs.h"
#include "engine/scene/Transform.h"

namespace rt {

// Transforms for jobs whose body takes an index and a Transform&. Bodies keep to that transform's placement. Until the
// handle is completed the array lives on, and nobody else touches the trees that its transforms belong to.
class TransformAccessArray {
 public:
  // Missing and destroyed transforms keep their index and are passed over.
  explicit TransformAccessArray(std::span<const Ref<Transform>> transforms)
      : _transforms(transforms.begin(), transforms.end()) {}
  int GetLength() const { return static_cast<int>(_transforms.size()); }

  // The body may move the transforms. Those of one tree are worked on by one thread, in the array's order.
  template <class J>
  [[nodiscard]] JobHandle Schedule(J job, const JobHandle& dependency = {}) const {
    return ScheduleByTree([job](int i, Transform& transform) { detail::ExecuteJob(job, i, transform); }, dependency);
  }
  template <class J>
  [[nodiscard]] JobHandle ScheduleReadOnly(J job, int batchSize, const JobHandle& dependency = {}) const {
    auto body = [this, job](int i) {
      if (_transforms[i]) detail::ExecuteJob(job, i, std::as_const(*_transforms[i]));
    };
    return ScheduleParallel(body, GetLength(), batchSize, ComputeWorldPlacements(dependency));
  }

 private:
  JobHandle ScheduleByTree(std::function<void(int, Transform&)> body, const JobHandle& dependency) const;
  // A transform computes its world matrix when it is first asked, which readers must not do side by side.
  JobHandle ComputeWorldPlacements(const JobHandle& dependency) const;

  std::vector<Ref<Transform>> _transforms;
};

}  // namespace rt
