#include "rendering/tundri/groups/TundriBoneGroup.h"

#include "engine/core/Describe.h"
#include "engine/math/Random.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"
#include "rendering/corvane/core/Core.h"

namespace Kestrum::Tundri {

RT_CLASS(BoneRest, RT_FIELD(bone), RT_FIELD(position), RT_FIELD(rotation));
RT_CLASS(TundriBoneGroup, RT_BASES(TundriSway), RT_FIELD(m_Power), RT_FIELD(m_PressReduceSpeed),
         RT_FIELD(m_RandomSpeed), RT_FIELD(m_Rests).Hidden().With(rt::Serialized), RT_PROPERTY(PressReduceSpeed),
         RT_PROPERTY(RandomSpeed));

void TundriBoneGroup::TundriData::ChooseDirection() {
  direction = {};
  while (direction.SqrMagnitude() < 0.001f) direction = {0, random.NextFloat() * 2 - 1, random.NextFloat() * 2 - 1};
  direction = direction.Normalized();
}

void TundriBoneGroup::OnEnabled() {
  Relax();
  std::vector<rt::Ref<rt::Transform>> roots, bones;
  for (const auto& strand : GetComponentsInChildren<BaseTundri>()) {
    const int index = int(roots.size());
    const rt::Ref<rt::Transform> root = roots.emplace_back(strand->GetTransform());
    m_Datas.push_back({.offset = rt::Random::GetValue() * 2 * rt::kPi, .random = rt::SeededRandom::FromIndex(index)});
    m_Datas.back().ChooseDirection();
    for (rt::Ref<rt::Transform> bone = root; bone->GetChildCount() > 0;) {
      bone = bones.emplace_back(bone->GetChild(0));
      m_Bones.push_back({index, root->InverseTransformPoint(bone->GetPosition()), {}});
      m_Rests.push_back({bone, bone->GetLocalPosition(), bone->GetLocalRotation()});
    }
  }
  m_RootTransforms.emplace(roots);
  m_BoneTransforms.emplace(bones);
}

void TundriBoneGroup::Relax() {
  for (const BoneRest& rest : std::exchange(m_Rests, {})) {
    if (!rest.bone) continue;
    rest.bone->SetLocalPosition(rest.position);
    rest.bone->SetLocalRotation(rest.rotation);
  }
}

void TundriBoneGroup::OnDisabled() {
  Relax();
  m_Datas.clear();
  m_Bones.clear();
  m_RootTransforms.reset();
  m_BoneTransforms.reset();
}

void TundriBoneGroup::OnFrame() {
  const float seconds = float(rt::Time::GetDeltaTime());
  m_Timer += seconds * m_Speed;
  m_RandomTimer += seconds * m_RandomSpeed;
  auto ComputeJob = [&](int i, const rt::Transform& root) {
    m_Datas[i].localToWorldMatrix = root.GetLocalToWorldMatrix();
    m_Datas[i].worldToLocalMatrix = root.GetWorldToLocalMatrix();
    Swing(m_Datas[i], std::ranges::equal_range(m_Bones, i, {}, &Bone::root), seconds);
  };
  auto ApplyJob = [&](int i) { Bend(m_Bones[i]); };
  // Bones are placed after their parents have been turned, which would else carry them away. Each turns as far from its
  // rest as the way to it does.
  auto FinalJob = [&](int i, rt::Transform& transform) {
    const Bone& bone = m_Bones[i];
    transform.SetPosition(bone.position);
    if (i == 0 || m_Bones[i - 1].root != bone.root) return;
    const rt::Transform& parent = *m_Rests[i - 1].bone;
    const auto turn =
        rt::Quaternion::FromTo(parent.TransformVector(m_Rests[i].position), bone.position - m_Bones[i - 1].position);
    transform.SetRotation(turn * parent.GetRotation() * m_Rests[i].rotation);
  };
  rt::JobHandle work =
      m_RootTransforms->ScheduleReadOnly(ComputeJob, ::Corvane::Core::ComputeInnerloopBatchCount(int(m_Datas.size())));
  work = ::Corvane::Core::ScheduleParallel(ApplyJob, int(m_Bones.size()), work);
  m_BoneTransforms->Schedule(FinalJob, work).Complete();
  m_Colliders.clear();
}

void TundriBoneGroup::Swing(TundriData& root, std::span<const Bone> bones, float seconds) const {
  const int period = rt::ToInt(std::floor(m_RandomTimer / (2 * rt::kPi)));
  if (std::exchange(root.index, period) != period) root.ChooseDirection();
  auto approach = [&](rt::Vector3 direction, float strength, float speed) {
    root.currentDirection = rt::Lerp(root.currentDirection, direction, speed * seconds);
    root.strength = rt::Lerp(root.strength, strength, speed * seconds);
  };
  bool isPressed = false;
  for (rt::Vector4 collider : m_Colliders) {
    rt::Vector3 away = root.localToWorldMatrix.GetPosition() - collider.XYZ();
    for (const Bone& bone : bones) {
      const rt::Vector3 other = root.localToWorldMatrix.MultiplyPoint3x4(bone.restPosition) - collider.XYZ();
      if (other.SqrMagnitude() < away.SqrMagnitude()) away = other;
    }
    if (!(away.Magnitude() < collider.w)) continue;
    isPressed = true;
    root.mixer = std::max(root.mixer, 1 - away.Magnitude() / collider.w);
    approach(root.worldToLocalMatrix.MultiplyVector(away).Normalized(), m_PressStrength, m_PressSpeed);
  }
  if (!isPressed) {
    root.mixer = std::max(root.mixer - m_PressReduceSpeed * seconds, 0.0f);
    approach(root.direction, 0, m_PressReduceSpeed);
  }
  root.currentDirection =
      root.currentDirection.SqrMagnitude() < 0.001f ? root.direction : root.currentDirection.Normalized();
  root.result = rt::Lerp(m_Strength * std::sin(m_Timer + root.offset), root.strength, root.mixer);
}

void TundriBoneGroup::Bend(Bone& bone) const {
  const TundriData& root = m_Datas[bone.root];
  // A bone behind its root may have no weight to the given power, and then stays.
  const float weight = std::pow(bone.restPosition.x, m_Power);
  const rt::Vector3 pushed =
      bone.restPosition + root.currentDirection * (std::isfinite(weight) ? root.result * weight : 0);
  bone.position = root.localToWorldMatrix.MultiplyPoint3x4(pushed.Normalized() * bone.restPosition.Magnitude());
}

}  // namespace Kestrum::Tundri
