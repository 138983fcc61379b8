#include "rendering/tundri/groups/TundriGroup.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Tundri {

RT_CLASS(TundriGroup, RT_BASES(TundriSway), RT_FIELD(m_PeriodOffset), RT_FIELD(m_Difference), RT_FIELD(m_Attacher),
         RT_PROPERTY(PeriodOffset), RT_PROPERTY(Difference));

struct TundriGroup::ComputeJob {
  TundriGroup& group;
  const Tundri3D::Surface& surface;
  std::span<const rt::Vector4> colliders, speeds;
  rt::Matrix4x4 toWorld;
  float seconds;

  void Execute(int i, rt::Transform& strand) const {
    Data& data = group.m_Datas[i];
    if (data.attachIndex >= 0 && data.attachIndex < surface.GetTriangleCount())
      strand.SetPosition(toWorld.MultiplyPoint3x4(surface.GetTriangle(data.attachIndex).ToParent(data.attachPosition)));
    const rt::Vector3 up = strand.TransformVector(rt::Vector3::Up()).Normalized();
    const rt::Vector3 tip = strand.GetPosition() + up * group.m_Strands[i]->Offset;
    if (!Press(data, strand, tip)) {
      data.mixer = std::max(data.mixer - seconds, 0.0f);
      data.strength = rt::Lerp(data.strength, 0.0f, seconds);
    }
    const float phase = group.m_PeriodOffset * 2 * rt::kPi + data.timer + group.m_Difference * (tip.x + tip.y + tip.z);
    data.result = rt::Lerp(group.m_Strength * std::sin(phase), data.strength, data.mixer);
    data.timer += GetSpeedFactor(tip) * seconds * group.m_Speed;
  }

  // Returns whether any collider reaches the tip.
  bool Press(Data& data, const rt::Transform& strand, rt::Vector3 tip) const {
    bool isPressed = false;
    for (rt::Vector4 collider : colliders) {
      const float distance = Distance(collider.XYZ(), tip);
      if (!(distance < collider.w)) continue;
      isPressed = true;
      data.mixer = std::max(data.mixer, 1 - distance / collider.w);
      const float away = strand.InverseTransformPoint(collider.XYZ()).x < 0 ? 1 : -1;
      data.strength = rt::Lerp(data.strength, away * group.m_PressStrength, seconds * group.m_PressSpeed);
    }
    return isPressed;
  }

  float GetSpeedFactor(rt::Vector3 tip) const {
    float factor = 1;
    for (rt::Vector4 zone : speeds) {
      if (Distance(rt::Vector2{zone.x, zone.y}, tip.XY()) <= zone.w) factor = std::max(factor, zone.z);
    }
    return factor;
  }
};

void TundriGroup::PrecomputeTundri() {
  const Tundri3D::Surface& surface = m_Attacher->GetSurface();
  for (const auto& strand : GetComponentsInChildren<Tundri>()) {
    const rt::Vector3 root = m_Attacher->GetTransform()->InverseTransformPoint(strand->GetTransform()->GetPosition());
    strand->AttachIndex = -1;
    float nearest = INFINITY;
    for (int i = 0; i < surface.GetTriangleCount(); ++i) {
      const float distance = (surface.GetTriangle(i).GetBaryCenter() - root).SqrMagnitude();
      if (!(distance < nearest)) continue;
      nearest = distance;
      strand->AttachIndex = i;
    }
    if (strand->AttachIndex >= 0) strand->AttachPosition = surface.GetTriangle(strand->AttachIndex).ToLocalPlus(root);
  }
  m_Strands.clear();  // The next frame reads them anew.
}

void TundriGroup::ReadStrands(const std::vector<rt::Ref<Tundri>>& strands) {
  std::vector<rt::Ref<rt::Transform>> transforms;
  m_Strands = strands;
  m_Datas.clear();
  for (const auto& strand : strands) {
    transforms.push_back(strand->GetTransform());
    m_Datas.push_back({strand->Mixer, strand->Strength, 0, strand->AttachIndex, strand->AttachPosition, 0});
  }
  m_Transforms.emplace(transforms);
}

void TundriGroup::OnLateFrame() {
  const std::vector<rt::Ref<Tundri>> strands = GetComponentsInChildren<Tundri>();
  if (!m_Transforms || m_Strands != strands) ReadStrands(strands);
  const std::vector<rt::Vector4> colliders = std::exchange(m_Colliders, {}), speeds = std::exchange(m_Speeds, {});
  if (!m_Attacher) return;
  const ComputeJob job{*this,
                       m_Attacher->GetSurface(),
                       colliders,
                       speeds,
                       m_Attacher->GetTransform()->GetLocalToWorldMatrix(),
                       float(rt::Time::GetDeltaTime())};
  m_Transforms->Schedule(job).Complete();
  for (size_t i = 0; i < strands.size(); ++i) {
    strands[i]->Mixer = m_Datas[i].mixer;
    strands[i]->Strength = m_Datas[i].strength;
    if (strands[i]->GetValid()) strands[i]->Mat->SetFloat(StrengthId, m_Datas[i].result);
  }
}

void TundriGroup::OnDisabled() {
  m_Strands.clear();
  m_Datas.clear();
  m_Transforms.reset();
}

}  // namespace Kestrum::Tundri
