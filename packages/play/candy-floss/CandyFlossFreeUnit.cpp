/*
 * Spawns strands of floss that fly forward until their lifetime ends or a cylinder catches them. A
 * group draws random measures within its limits, places each strand at a point from its spawning
 * area, if it has one, and ticks it every frame. SetTarget ends the flight and works out where
 * each vertex has to end on the cylinder; repeated calls of Reduce then pull the vertices there
 * and use up the length, until the strand destroys its object. Initialize must come first, since
 * the later steps divide by the length and range it stores.
 */
#include "play/candy-floss/CandyFlossFreeUnit.h"

#include "engine/core/Describe.h"
#include "engine/math/Random.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Gizmos.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Time.h"
#include "play/candy-floss/CandyFlossLibraryCache.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/debug/GizmosHelper.h"

namespace App::Main::TinyModule::CandyFloss {

using rt::Random;
using rt::Vector3;

namespace {
Vector3 AtLeast(Vector3 size, float least) {
  return {std::max(size.x, least), std::max(size.y, least), std::max(size.z, least)};
}
}  // namespace

void CandyFlossFreeUnit::Initialize(float length, float width, float moveSpeed, float lifeTime,
                                    const rt::Ref<rt::Mesh>& mesh, rt::Color startColor, rt::Color endColor,
                                    float colorCrossPower, const rt::Ref<rt::Material>& material,
                                    Vector3 colliderSize) {
  // Written this way the test also rejects NaN. Reduce divides by this length.
  if (!(length > 0)) throw rt::ArgumentOutOfRangeException("length");
  m_InitLength = m_MaxLength = m_Length = length;
  m_Width = width;
  m_MoveSpeed = moveSpeed;
  m_LifeTime = lifeTime;
  // Colours and vertices are rewritten for each strand, so the mesh shared by the group must not
  // be touched.
  m_Mesh = mesh->Clone();
  // The small addition keeps the range above zero for a mesh lying flat at z = 0, since SetColor
  // divides by it.
  m_VerticesRange = {m_Mesh->GetBounds().Min().z, m_Mesh->GetBounds().Max().z + 1e-6f};
  m_Vertices = m_Mesh->GetVertices();
  m_TargetVertices.assign(m_Vertices.size(), {});
  m_Center = {};
  GetTransform()->SetLocalScale({width, 1, length});

  using CandyFlossLibraryCache::RequireComponent;
  const auto box = RequireComponent<rt::BoxCollider>(this);
  // The box lies behind the strand's origin in local units: with a depth of 1 it covers z from -1
  // to 0, which the scale stretches to the strand's length.
  box->SetCenter({0, 0, -0.5f});
  box->SetSize(colliderSize);
  box->SetIsTrigger(true);
  RequireComponent<rt::MeshFilter>(this)->mesh = m_Mesh;
  RequireComponent<rt::MeshRenderer>(this)->SetSharedMaterial(material);
  RequireComponent<rt::RigidBody>(this)->isKinematic = true;
  SetColor(startColor, endColor, colorCrossPower);
}

// Blends the colours along z with an S-curve. With a crossPower of 10 the share of endColor is
// about 0.007 at the low end, 0.5 in the middle and 0.993 at the high end; with 0 it is one half
// everywhere.
void CandyFlossFreeUnit::SetColor(rt::Color startColor, rt::Color endColor, float crossPower) {
  std::vector<rt::Color32> colors;
  for (const Vector3 vertex : m_Vertices) {
    const float along = (vertex.z - m_VerticesRange.x) / (m_VerticesRange.y - m_VerticesRange.x);
    colors.push_back(rt::Lerp(startColor, endColor, 1 / (1 + std::exp(-crossPower * (along - 0.5f)))).To32());
  }
  m_Mesh->SetColors(colors);
}

// A caught strand neither flies nor ages, so its lifetime cannot destroy it while it is being
// wound up.
void CandyFlossFreeUnit::Tick(float deltaTime) {
  if (m_HasTarget) return;
  GetTransform()->Translate(Vector3::Forward() * (m_MoveSpeed * deltaTime));
  m_LifeTime -= deltaTime;
  if (m_LifeTime <= 0) rt::Destroy(GetSceneObject());
}

bool CandyFlossFreeUnit::SetTarget(Vector3 cylinderStart, Vector3 cylinderEnd, float cylinderRadius) {
  // The first cylinder wins: a later call returns false and leaves the targets alone.
  if (std::exchange(m_HasTarget, true)) return false;
  const auto transform = GetTransform();
  const Vector3 axis = (cylinderEnd - cylinderStart).Normalized(), middle = (cylinderStart + cylinderEnd) / 2;
  // How far the strand lies from the cylinder's middle along the axis. For an axis along x from 0
  // to 4 and a strand at x = 3 the middle is 2 and the shift 1, which the targets lose so that the
  // floss gathers at the middle.
  const Vector3 shift = axis * Dot(axis, transform->GetPosition() - middle);
  for (size_t i = 0; i < m_Vertices.size(); ++i) {
    const Vector3 root = transform->TransformPoint({m_Vertices[i].x, m_Vertices[i].y, 0});
    const Vector3 onAxis = cylinderStart + axis * Dot(axis, root - cylinderStart);
    // Starting on the axis and going at most one radius towards the root gives a point on the
    // cylinder's surface, or the root itself if it is already inside.
    m_TargetVertices[i] = transform->InverseTransformPoint(MoveTowards(onAxis, root, cylinderRadius) - shift);
    // Keeps the longest way a vertex has to go, in local units, but never less than the initial
    // length.
    m_MaxLength = std::max(m_MaxLength, Distance(m_TargetVertices[i], m_Vertices[i]));
  }
  m_Center = transform->InverseTransformPoint(middle);
  return true;
}

// Winds up part of the strand and returns the length really taken: 0 before SetTarget, and only
// 0.2 if 0.5 is asked for when 0.2 is left.
float CandyFlossFreeUnit::Reduce(float deltaLength, Vector3 cylinderStart, Vector3 cylinderEnd) {
  if (!m_HasTarget) return 0;
  // The step is scaled so that using up the whole length moves each vertex far enough to arrive.
  // With an initial length of 2 and a longest way of 3, taking 0.5 moves them by 0.75, and four
  // such calls make 3.
  const float taken = std::clamp(deltaLength, 0.0f, m_Length), step = taken / m_InitLength * m_MaxLength;
  m_Length -= taken;
  const Vector3 center = GetTransform()->InverseTransformPoint((cylinderStart + cylinderEnd) / 2);
  // The cylinder may have moved since the last call, so vertices and targets both follow its
  // middle. Each parallel job touches only the entries of its own index, and all are complete
  // before the mesh is updated.
  const Vector3 offset = center - std::exchange(m_Center, center);
  ::Corvane::Core::ScheduleParallel(
      [&](int i) { m_Vertices[i] = MoveTowards(m_Vertices[i] + offset, m_TargetVertices[i] += offset, step); },
      int(m_Vertices.size()))
      .Complete();
  m_Mesh->SetVertices(m_Vertices);
  if (const auto renderer = GetComponent<rt::MeshRenderer>(); renderer->GetSharedMaterial())
    renderer->GetMaterial()->SetFloat("_FlossLength", m_Length / m_MaxLength);
  // The exact comparison is sound, because the last call takes precisely what is left.
  if (m_Length == 0) rt::Destroy(GetSceneObject());
  return taken;
}

void CandyFlossSpawningArea::OnLateFrame() {
  if (rt::Gizmos::Get().isShown) DrawGizmos();
}

void CandyFlossSpawingBoxArea::SetSpawningAreaSize(Vector3 size) { m_SpawningAreaSize = AtLeast(size, 0); }

// Gives a point relative to the group, within half the size on either side of its origin; Create
// uses it as a local position.
Vector3 CandyFlossSpawingBoxArea::GetPosition() const {
  return Vector3{Random::GetValue() - 0.5f, Random::GetValue() - 0.5f, Random::GetValue() - 0.5f} * m_SpawningAreaSize;
}

void CandyFlossSpawingBoxArea::DrawGizmos() const {
  rt::Gizmos::Get().color = {0, 1, 0, 1};
  ::Corvane::GizmosHelper::Draw(
      rt::Bounds{{}, m_SpawningAreaSize},
      rt::Matrix4x4::TRS(GetTransform()->GetPosition(), GetTransform()->GetRotation(), Vector3::One()));
}

// The distance is drawn evenly between the radii, not by volume, so points lie denser towards the
// inner radius.
Vector3 CandyFlossSpawningSphereArea::GetPosition() const {
  return Random::OnUnitSphere() * Random::Range(m_MinimumRadius, m_MaximumRadius) * m_AxisScale;
}

void CandyFlossSpawningSphereArea::DrawGizmos() const {
  ::Corvane::GizmosHelper::DrawSphere(GetTransform()->GetPosition(), std::min(m_MinimumRadius, m_MaximumRadius),
                                      {1, 0, 0, 1});
  ::Corvane::GizmosHelper::DrawSphere(GetTransform()->GetPosition(), m_MaximumRadius, {0, 1, 0, 1});
}

// Unlike the spawning area, which may be flat, the collider keeps some thickness on every axis.
void CandyFlossFreeUnitGroup::SetColliderSize(Vector3 size) { m_ColliderSize = AtLeast(size, 0.001f); }

// Draws the next wait and restarts the timer. It runs on enabling, if so set, and again before
// each new strand.
void CandyFlossFreeUnitGroup::Initialize() {
  m_NextSpawningInterval = Random::Range(m_MinSpawningInterval, m_MaxSpawningInterval);
  m_SpawningTimer = 0;
}

rt::Ref<CandyFlossFreeUnit> CandyFlossFreeUnitGroup::Create() {
  // Without colours a strand is white. A negative index turns into a huge one in the cast and is
  // refused like one past the end.
  const auto pick = [&](int32_t index) {
    if (m_Colors.empty()) return rt::Color::White();
    if (size_t(index) >= m_Colors.size()) throw rt::ArgumentOutOfRangeException("Colors");
    return m_Colors[index];
  };
  const rt::Color start = pick(m_ColorStartIndex), end = pick(m_ColorEndIndex);
  // The colours and the mesh are checked before the object is made, so a throw here leaves no
  // half-built strand in the scene.
  if (!m_FreeFlossMesh) throw rt::NullReferenceException("The floss has no mesh for its strands.");
  const float length = Random::Range(m_MinLength, m_MaxLength), width = Random::Range(m_MinWidth, m_MaxWidth);
  const float speed = Random::Range(m_MinMoveSpeed, m_MaxMoveSpeed),
              lifeTime = Random::Range(m_MinLifeTime, m_MaxLifeTime);
  const auto object = rt::New<rt::SceneObject>("Free Floss");
  const auto unit = object->AddComponent<CandyFlossFreeUnit>();
  object->GetTransform()->SetParent(GetTransform(), false);
  if (const auto area = GetComponent<CandyFlossSpawningArea>())
    object->GetTransform()->SetLocalPosition(area->GetPosition());
  unit->Initialize(length, width, speed, lifeTime, m_FreeFlossMesh, start, end, m_ColorCrossPower, m_FreeFlossMaterial,
                   m_ColliderSize);
  if (OnCreateUnit) OnCreateUnit(object);
  return unit;
}

void CandyFlossFreeUnitGroup::Clear() {
  // The list is emptied before anything is destroyed. Entries may be null, as strands also destroy
  // themselves.
  for (const auto& unit : std::exchange(m_Units, {}))
    if (unit) rt::Destroy(unit->GetSceneObject());
}

void CandyFlossFreeUnitGroup::OnCreated() {
  // A copy has come with its original's strands, which nobody moves and no ball may catch.
  for (const auto& strand : GetComponentsInChildren<CandyFlossFreeUnit>(true)) {
    strand->GetSceneObject()->SetActive(false);
    rt::Destroy(strand->GetSceneObject());
  }
}

void CandyFlossFreeUnitGroup::OnEnabled() {
  if (m_InitializeOnEnable) Initialize();
}

void CandyFlossFreeUnitGroup::OnFrame() {
  if (!m_AutoSpawning) return;
  m_SpawningTimer += rt::Time::GetDeltaTime();
  if (m_NextSpawningInterval <= m_SpawningTimer) {
    // The timer restarts before Create, so if that throws, the next attempt waits a full interval
    // instead of coming in the next frame.
    Initialize();
    m_Units.push_back(Create());
    // A listener may have disabled the group, whose Clear did not know this strand yet.
    if (!IsActiveAndEnabled()) return Clear();
  }
  // Strands that ended in Tick or Reduce have left null references, which must go before the loop
  // calls through them.
  std::erase_if(m_Units, [](const auto& unit) { return !unit; });
  for (const auto& unit : m_Units) unit->Tick(rt::Time::GetDeltaTime());
}

RT_CLASS(CandyFlossFreeUnit, RT_BASES(rt::Behaviour));
RT_CLASS(CandyFlossSpawningArea, RT_BASES(rt::Behaviour));
RT_CLASS(CandyFlossSpawingBoxArea, RT_BASES(CandyFlossSpawningArea), RT_FIELD(m_SpawningAreaSize));
RT_CLASS(CandyFlossSpawningSphereArea, RT_BASES(CandyFlossSpawningArea), RT_FIELD(m_MinimumRadius),
         RT_FIELD(m_MaximumRadius), RT_FIELD(m_AxisScale));
// Only settings are listed; the timer, the next interval and the living strands belong to the
// running group.
RT_CLASS(CandyFlossFreeUnitGroup, RT_BASES(rt::Behaviour), RT_FIELD(m_InitializeOnEnable), RT_FIELD(m_AutoSpawning),
         RT_FIELD(m_MinLength), RT_FIELD(m_MaxLength), RT_FIELD(m_MinWidth), RT_FIELD(m_MaxWidth),
         RT_FIELD(m_MinMoveSpeed), RT_FIELD(m_MaxMoveSpeed), RT_FIELD(m_MinLifeTime), RT_FIELD(m_MaxLifeTime),
         RT_FIELD(m_MinSpawningInterval), RT_FIELD(m_MaxSpawningInterval), RT_FIELD(m_ColliderSize), RT_FIELD(m_Colors),
         RT_FIELD(m_ColorStartIndex), RT_FIELD(m_ColorEndIndex), RT_FIELD(m_ColorCrossPower), RT_FIELD(m_FreeFlossMesh),
         RT_FIELD(m_FreeFlossMaterial));

}  // namespace App::Main::TinyModule::CandyFloss
