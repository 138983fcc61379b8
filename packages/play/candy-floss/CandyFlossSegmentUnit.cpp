/*
 * Winds caught strands into nested layers. A touch on the group's collider goes to the innermost
 * layer, which binds the strand to a slice. Each frame the group has its layers pull in their
 * strands, turn the length into slice fill and rewrite their meshes. What a layer can't hold goes
 * through m_Super to the next one out. The group's list runs from the outermost layer to the
 * innermost, and both the links and the drawing rules depend on that order.
 */
#include "play/candy-floss/CandyFlossSegmentUnit.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/AddChild.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"
#include "sub-apps/frwk/events/SceneObjectExtensions.h"

namespace App::Main::TinyModule::CandyFloss {

using rt::Vector3;
using Unit = CandyFlossSegmentUnit;
using Group = CandyFlossSegmentUnitGroup;

void Unit::Initialize(const rt::Ref<rt::Mesh>& mesh, int32_t segments, float radius, const rt::Ref<Unit>& super) {
  // Each layer writes its own visibility into its vertices, so it needs a mesh of its own.
  m_CurrentMesh = mesh->Clone();
  m_CandyFlossMesh.Load(m_CurrentMesh, segments);
  GetComponent<rt::MeshFilter>()->mesh = m_CurrentMesh;
  m_Material = GetRenderer()->GetMaterial();
  m_Super = super;
  m_Radius = radius;
  m_IsCompleted = false;
}

Vector3 Unit::GetSegmentPosition(int32_t segmentIndex) const {
  const auto transform = GetTransform();
  // The up vector carries no scale, so the height is scaled here. A slice at height -0.45 in a
  // ball of scale 4 lies 1.8 below the centre.
  return transform->GetPosition() +
         transform->GetUp() * (m_CandyFlossMesh.GetHeight(segmentIndex) * transform->GetLossyScale().y);
}

void Unit::SetupMaterial(rt::Vector4 uvRange, rt::Color startColor, rt::Color endColor, float colorCrossPower) {
  static const rt::PropertyId kUVRange("_CFS_UVRange"), kStartColor("_CFS_StartColor"), kEndColor("_CFS_EndColor"),
      kParams("_CFS_Params0");
  const rt::Vector2 range = m_CandyFlossMesh.GetVerticesRange();
  m_Material->SetVector(kUVRange, uvRange);
  m_Material->SetColor(kStartColor, startColor);
  m_Material->SetColor(kEndColor, endColor);
  m_Material->SetVector(kParams, {range.x, range.y, colorCrossPower, 0});
}

void Unit::BindFreeUnit(const rt::Ref<CandyFlossFreeUnit>& freeUnit) {
  // A listener may destroy this ball or the strand. The reference keeps this object valid through
  // the call, and the test after it stops when the slices or the strand have gone.
  const rt::Ref self(this);
  OnBindFreeUnit.Raise(freeUnit->GetSceneObject());
  const int32_t count = m_CandyFlossMesh.GetSegmentsCount();
  if (count == 0 || !freeUnit) return;
  // Strands keep away from the ball's two tips.
  const int32_t touched = m_CandyFlossMesh.GetSegmentIndex(
      GetTransform()->InverseTransformPoint(freeUnit->GetTransform()->GetPosition()).y);
  // With 10 slices, 0 becomes 1 and 9 becomes 8.
  const int32_t index = count == 1 ? 0 : touched < 1 ? 1 : std::min(touched, count - 2);
  const Vector3 middle = GetSegmentPosition(index), up = GetTransform()->GetUp();
  if (!freeUnit->SetTarget(middle - up, middle + up, m_Radius)) return;
  m_BindedFreeUnits.push_back({freeUnit, index});
  freeUnit->GetComponent<rt::Collider>()->SetEnabled(false);
}

void Unit::OnDisabled() {
  // A segment count of 0 is how BindFreeUnit and GameUpdate know that the layer is out of use.
  m_CandyFlossMesh.Dispose();
  // A bound strand neither drifts nor ages, and would hang in the air for good.
  for (const BindedFreeUnit& bound : std::exchange(m_BindedFreeUnits, {}))
    if (bound.FreeUnit) rt::Destroy(bound.FreeUnit->GetSceneObject());
}

void Unit::AddSegment(int32_t segmentIndex, float deltaLength) {
  const int32_t count = m_CandyFlossMesh.GetSegmentsCount();
  for (int32_t i = 0; i < count; ++i) {
    // The offsets run 0, -1, 1, -2, 2 and so on, and wrap round the ends, so each slice gets one
    // turn. From slice 1 of 10 the order is 1, 0, 2, 9, 3, 8, 4, 7, 5, 6.
    const int32_t offset = i % 2 ? -(i + 1) / 2 : i / 2;
    deltaLength = m_CandyFlossMesh.AddSegment((segmentIndex + offset + count) % count, deltaLength);
    if (deltaLength < 1e-6f) return;
  }
  // Without an outer layer the rest is lost.
  if (m_Super) m_Super->AddSegment(segmentIndex, deltaLength);
}

void Unit::GameUpdate(float deltaTime, float angleSpeed, float segmentScale) {
  if (m_CandyFlossMesh.GetSegmentsCount() == 0) return;
  // A used-up strand destroys its own object, so its entry has to go before the loop calls it
  // again.
  std::erase_if(m_BindedFreeUnits, [](const BindedFreeUnit& bound) { return !bound.FreeUnit; });
  for (const auto& [strand, index] : m_BindedFreeUnits) {
    const Vector3 middle = GetSegmentPosition(index);
    // Dividing by the initial length below makes long and short strands fill equally. At 40
    // degrees a second and 10 slices a strand, a frame of 0.02 seconds adds about 0.022 of a
    // slice.
    const float taken = strand->Reduce(strand->GetInitLength() * angleSpeed / 360 * deltaTime, middle, middle);
    AddSegment(index, segmentScale * taken / strand->GetInitLength());
  }
  // A full layer still winds its strands above, because their floss now feeds the layers further
  // out. Only the mesh work ends here.
  if (m_IsCompleted) return;
  m_IsCompleted = m_CandyFlossMesh.GetPercent() > 0.999f;
  // The mesh is not written again, and what is still missing would stay a hole.
  if (m_IsCompleted)
    for (int32_t i = 0; i < m_CandyFlossMesh.GetSegmentsCount(); ++i) m_CandyFlossMesh.AddSegment(i, 1);
  m_CandyFlossMesh.Apply(m_CurrentMesh);
}

float Group::GetPercent() const {
  float sum = 0;
  for (const auto& unit : m_Units) sum += unit->GetPercent();
  return m_Units.empty() ? 0 : sum / float(m_Units.size());
}

void Group::OnCreated() {
  // A copy has come with what its original had built.
  if (m_Collider) rt::Destroy(m_Collider->GetSceneObject());
  for (const auto& unit : GetComponentsInChildren<Unit>(true)) rt::Destroy(unit->GetSceneObject());
  const auto catcher = AddChild(*this, "Collider");
  catcher->SetLayer(GetSceneObject()->GetLayer());
  m_Collider = catcher->AddComponent<rt::MeshCollider>();
  m_Collider->convex = true;
  ::SceneObjectExtensions::HandleOnTriggerEnterEvent(catcher, {rt::WeakRef(this), &Group::OnTouched});
}

void Group::OnEnabled() {
  // A group added by code is enabled before it has a mesh, and Initialize would throw.
  if (m_InitializeOnEnable && m_UnitMesh) Initialize();
}

void Group::OnTouched(rt::Box other) {
  const auto collider = rt::Cast<rt::Component>(other.GetObject());
  const auto strand = collider ? collider->GetComponent<CandyFlossFreeUnit>() : nullptr;
  // The last unit is the innermost, so floss starts there and moves outwards only as layers fill.
  if (strand && !m_Units.empty() && m_Units.back()) m_Units.back()->BindFreeUnit(strand);
}

void Group::ForwardBinding(const rt::Ref<rt::SceneObject>& strand) {
  if (OnBindFreeUnit) OnBindFreeUnit(strand);
}

void Group::Initialize() {
  if (!m_UnitMesh || !m_UnitMaterial)
    throw rt::NullReferenceException("The floss has no mesh or no material for its layers.");
  for (int32_t i = 0; i < m_UnitCount; ++i) {
    const auto object = AddChild(*this, "Unit " + std::to_string(i));
    // With 4 layers, scales from 0.5 to 1 and a power of 1, this gives 1, 0.875, 0.75 and 0.625. A
    // minimum above the maximum leaves the layers at the maximum.
    const float scale = m_MaxUnitScale - std::max(m_MaxUnitScale - m_MinUnitScale, 0.0f) *
                                             std::pow(float(i) / float(m_UnitCount), m_UnitScalePower);
    object->GetTransform()->SetLocalScale({scale, 1, scale});
    object->AddComponent<rt::MeshFilter>();
    const auto renderer = object->AddComponent<rt::MeshRenderer>();
    renderer->SetSharedMaterial(m_UnitMaterial);
    // With 4 layers the queue falls from 3004 for the outermost to 3001 for the innermost.
    renderer->GetMaterial()->SetRenderQueue(3000 + m_UnitCount - i);
    const auto unit = object->AddComponent<Unit>();
    unit->OnBindFreeUnit.Add({rt::WeakRef(this), &Group::ForwardBinding});
    // The unit added before this one is the next layer out and takes its overflow.
    unit->Initialize(m_UnitMesh, m_Segments, m_CenterRadius, m_Units.empty() ? nullptr : m_Units.back());
    m_Units.push_back(unit);
  }
  if (!m_Collider) return rt::LogError("not find collider");
  m_Collider->mesh = m_UnitMesh;
  m_Collider->GetTransform()->SetLocalScale({m_MinUnitScale, 1, m_MinUnitScale});
}

void Group::Clear() {
  for (const auto& unit : std::exchange(m_Units, {}))
    if (unit) rt::Destroy(unit->GetSceneObject());
}

void Group::OnFrame() {
  std::erase_if(m_Units, [](const auto& unit) { return !unit; });
  int32_t completed = 0;
  float reach = m_MinUnitScale;
  for (const auto& unit : m_Units) {
    unit->SetupMaterial(m_UVRange, m_StartColor, m_EndColor, m_ColorCrossPower);
    unit->GameUpdate(rt::Time::GetDeltaTime(), m_EntadSpeed, float(m_NumSegmentPerFloss));
    // The first full layer met is the outermost full one, and the collider grows to its scale.
    // With three full layers and a limit of 2, the third from outside is hidden.
    if (unit->IsCompleted() && ++completed == 1) reach = std::max(reach, unit->GetTransform()->GetLocalScale().x);
    unit->GetRenderer()->SetEnabled(completed <= m_MaxDisplayUnitCount);
  }
  if (m_Collider) m_Collider->GetTransform()->SetLocalScale({reach, 1, reach});
}

RT_CLASS(CandyFlossSegmentUnit, RT_BASES(rt::Behaviour));
RT_CLASS(CandyFlossSegmentUnitGroup, RT_BASES(rt::Behaviour), RT_FIELD(m_InitializeOnEnable), RT_FIELD(m_UnitCount),
         RT_FIELD(m_MaxDisplayUnitCount), RT_FIELD(m_Segments), RT_FIELD(m_NumSegmentPerFloss),
         RT_FIELD(m_MinUnitScale), RT_FIELD(m_MaxUnitScale), RT_FIELD(m_UnitScalePower), RT_FIELD(m_EntadSpeed),
         RT_FIELD(m_CenterRadius), RT_FIELD(m_ColorCrossPower), RT_FIELD(m_UVRange), RT_FIELD(m_StartColor),
         RT_FIELD(m_EndColor), RT_FIELD(m_UnitMesh), RT_FIELD(m_UnitMaterial),
         RT_FIELD(m_Collider).Hidden().With(rt::Serialized));

}  // namespace App::Main::TinyModule::CandyFloss
