#include "play/jelly-softbody/JellySoftbody.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/jobs/Jobs.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/content/Authored.h"

namespace Tovu::Nimbo::Softbody {

using rt::Vector3;

// Fewer bones are moved before a job could start, and without the memory that it takes.
constexpr int kBonesWorthAJob = 64;

const JellyProp JellyProp::Default;

bool JellyKnot::Shake(Vector3 target, float stiffness, float damping) {
  const Vector3 force = (target - position) * stiffness;
  _velocity = (_velocity + force) * damping;
  const bool isMoving = !((force * 2 + _velocity).SqrMagnitude() < 1e-6f);
  position = isMoving ? position + _velocity : target;
  return isMoving;
}

void JellySoftbody::FillBones() {
  if (!_renderer) return rt::LogError("请先设置Skinned Mesh Renderer对象");
  SetBones(_renderer->bones);
}

void JellySoftbody::SetBones(Bones bones) {
  Relax();
  _bones = std::move(bones);
}

void JellySoftbody::OnEnabled() {
  if (_bones.empty() && _renderer) FillBones();
  ResumeOriginal();
  ApplyProperties();
}

void JellySoftbody::Relax() {
  ResumeOriginal();
  _springs.clear();
  _originals.clear();
}

void JellySoftbody::ApplyProperties() {
  const std::vector<Spring> before = std::exchange(_springs, {});
  const std::vector<Vector3> rest = std::exchange(_originals, {});
  for (size_t i = 0; i < _bones.size(); ++i) {
    const auto& bone = _bones[i];
    const Vector3 place = bone ? bone->GetLocalPosition() : Vector3();
    _originals.push_back(i < before.size() && place == before[i].local ? rest[i] : place);
    const auto custom = std::ranges::find(_customs, int32_t(i), &JellyProp::index);
    // Where a bone hangs on another one, it stands elsewhere than the step takes it to. That must not look like a push.
    _springs.push_back({.local = place,
                        .knot = {.position = GetTransform()->TransformPoint(place)},
                        .prop = custom != _customs.end() ? *custom : _global});
  }
}

void JellySoftbody::UpdateSoftbody() {
  if (!_isSimulation || !_renderer || (_codeMode != CodeMode::Loop && _codeMode != CodeMode::Job)) return;
  if (_springs.size() != _bones.size()) ApplyProperties();
  const rt::Bounds bounds = _renderer->GetBounds();
  const rt::Matrix4x4 toWorld = GetTransform()->GetLocalToWorldMatrix(),
                      toLocal = GetTransform()->GetWorldToLocalMatrix();
  auto step = [&](int i) {
    Spring& spring = _springs[i];
    const Vector3 original = spring.local = _originals[i];
    const Vector3 target = toWorld.MultiplyPoint3x4(original);
    if (!spring.knot.Shake(target, spring.prop.stiffness, spring.prop.damping)) return;
    const Vector3 lag = toLocal.MultiplyPoint3x4(spring.knot.position) - original;
    const float length = lag.Magnitude() + 1e-6f, height = bounds.GetSize().y;
    const float weight = spring.prop.intensity * (height > 0 ? 1 - (bounds.Max().y - target.y) / height : 1);
    spring.local += lag * (std::min(length, spring.prop.threshold) / length *
                           (_codeMode == CodeMode::Job ? weight : rt::Clamp01(weight)));
  };
  const int count = int(_springs.size()), threads = rt::GetJobWorkerCount() + 1;
  if (_codeMode == CodeMode::Job && count >= kBonesWorthAJob)
    rt::ScheduleParallel(step, count, std::max(count - threads, 0) / threads + 1).Complete();
  else
    rt::RunInline(step, count);
  for (int i = 0; i < count; ++i)
    if (_bones[i]) _bones[i]->SetLocalPosition(_springs[i].local);
}

void JellySoftbody::ResumeOriginal() {
  for (size_t i = 0; _renderer && i < std::min(_originals.size(), _bones.size()); ++i)
    if (_bones[i]) _bones[i]->SetLocalPosition(_originals[i]);
}

void JellySoftbody::OnPhysicsStep() {
  if (_updateMode == UpdateMode::PhysicsStep) UpdateSoftbody();
}

void JellySoftbody::OnLateFrame() {
  if (_updateMode == UpdateMode::AfterFrame) UpdateSoftbody();
}

RT_CLASS(JellyProp, RT_FIELD(index), RT_FIELD(intensity), RT_FIELD(stiffness), RT_FIELD(damping), RT_FIELD(threshold));
RT_CLASS(JellySoftbody, RT_BASES(rt::Behaviour), RT_FIELD(_codeMode), RT_FIELD(_updateMode), RT_FIELD(_renderer),
         RT_FIELD(_bones), RT_FIELD(_global), RT_FIELD(_customs), RT_FIELD(_threshold), RT_FIELD(_isSimulation),
         RT_FIELD(_originals).Hidden().With(rt::Serialized));

}  // namespace Tovu::Nimbo::Softbody
