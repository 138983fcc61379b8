#include "rendering/corvane/core/SceneExtensions.h"

#include "engine/jobs/TransformAccessArray.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::TransformArrayExtension {

void GetPositions(Transforms transforms, rt::NativeArray<rt::Vector2> positions) {
  rt::TransformAccessArray access(transforms.first(std::min(transforms.size(), positions.size())));
  auto read = [=](int i, const rt::Transform& transform) { positions[i] = transform.GetPosition().XY(); };
  access.ScheduleReadOnly(read, Core::ComputeInnerloopBatchCount(access.GetLength())).Complete();
}

void SetPositions(Transforms transforms, rt::NativeArray<rt::Vector2> positions) {
  auto place = [=](int i, rt::Transform& transform) {
    transform.SetPosition({positions[i].x, positions[i].y, transform.GetPosition().z});
  };
  rt::TransformAccessArray(transforms.first(std::min(transforms.size(), positions.size()))).Schedule(place).Complete();
}

void SetTRS(Transforms transforms, rt::Vector3 localPosition, rt::Quaternion localRotation, rt::Vector3 localScale) {
  auto place = [=](int, rt::Transform& transform) {
    transform.SetLocalPosition(localPosition);
    transform.SetLocalRotation(localRotation);
    transform.SetLocalScale(localScale);
  };
  rt::TransformAccessArray(transforms).Schedule(place).Complete();
}

void SetLocalScale(Transforms transforms, rt::Vector3 localScale) {
  auto scale = [=](int, rt::Transform& transform) { transform.SetLocalScale(localScale); };
  rt::TransformAccessArray(transforms).Schedule(scale).Complete();
}

}  // namespace Corvane::TransformArrayExtension
