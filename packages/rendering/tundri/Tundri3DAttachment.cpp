/*
 * Builds the tufts of a fur, lets them spring back frame by frame, and keeps what is computed from
 * them up to date. Enabling runs Cleanup() and then Initialize(), which loads the map's meshes,
 * fills m_Elements and sets up meshes, drawing and wind. Create() and RemoveElements() change the
 * tufts later and mostly just raise dirty flags, which Prepare() works off at the end of the late
 * frame. Only the first m_ElementCount places of m_Elements are in use, and m_SceneElements runs
 * parallel to them, so the two must grow and move together.
 */
#include "rendering/tundri/Tundri3DAttachment.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/content/Authored.h"
#include "rendering/corvane/core/ArrayJobs.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/core/ShapeExtensions.h"
#include "rendering/corvane/math/Algorithm.h"

namespace Kestrum::Tundri3D {

// m_DynamicLocation is hidden but still saved, because Initialize() decides by it whether to look
// for scene elements that already exist.
RT_CLASS(Tundri3DAttachment, RT_BASES(rt::Behaviour, rt::IEditorHooks), RT_FIELD(m_Map), RT_FIELD(m_Material),
         RT_FIELD(m_Distance), RT_FIELD(m_CascadeMaterial), RT_FIELD(m_CascadeDistance),
         RT_FIELD(m_PositionNoiseDensity), RT_FIELD(m_PositionNoiseStrength), RT_FIELD(m_Resistance),
         RT_FIELD(m_BendPower), RT_FIELD(m_Lightmap), RT_FIELD(m_LightmapST), RT_FIELD(m_StaticMode),
         RT_FIELD(m_SceneWindFields), RT_FIELD(m_DynamicLocation).Hidden().With(rt::Serialized),
         RT_PROPERTY(PositionNoiseDensity), RT_PROPERTY(PositionNoiseStrength), RT_PROPERTY(Resistance),
         RT_PROPERTY(BendPower), RT_PROPERTY(StaticMode));

namespace {

namespace Core = ::Corvane::Core;
namespace Arrays = ::Corvane::NativeArrayExtension;
constexpr rt::Allocator kPersistent = rt::Allocator::Persistent;

bool CheckReadable(const rt::Mesh& mesh) {
  if (!mesh.IsReadable()) rt::LogError("初始化绒毛失败, 模型(" + mesh.GetName() + ")不支持读取数据.");
  return mesh.IsReadable();
}

// Stops at the first bad mesh. Initialize() then returns before it allocates anything, so one
// missing mesh leaves out the whole map.
bool CheckMeshes(const std::vector<rt::Ref<rt::Mesh>>& meshes) {
  for (size_t i = 0; i < meshes.size(); ++i) {
    if (!meshes[i]) rt::LogError(fmt::format("初始化绒毛失败, 丢失的模型({0}).", i));
    if (!meshes[i] || !CheckReadable(*meshes[i])) return false;
  }
  return true;
}

}  // namespace

void Element::UpdateNoise(float density, float strength) {
  const rt::Vector3 p = objectToWorld.GetPosition();
  // The place and the density choose only the angle. Sine and cosine of one angle make a vector of
  // length 1, so a strength of 0.2 gives a noise of length 0.2. An unmoved tuft gets the same
  // value each time.
  const float angle =
      ::Corvane::Math::Algorithm::Noise::InterleavedGradientNoise(rt::Vector2{p.x + p.z, p.y + p.z} * density, 0);
  noise = rt::Vector2{std::sin(angle), std::cos(angle)} * strength;
}
void Element::UpdateBounds(rt::NativeArray<rt::Bounds> meshBounds) {
  bounds = rt::TransformBounds(objectToWorld, meshBounds[meshId]);
}

bool Tundri3DAttachment::IsSupported() { return ::Corvane::GraphicsInfo::Get().GraphicsLevel > 44; }

void Tundri3DAttachment::SetPositionNoiseDensity(float density) {
  m_PositionNoiseDensity = std::max(density, 1.0f);
  m_DirtyNoise = true;
}
void Tundri3DAttachment::SetPositionNoiseStrength(float strength) {
  m_PositionNoiseStrength = std::max(strength, 0.0f);
  m_DirtyNoise = true;
}
void Tundri3DAttachment::SetStaticMode(bool isStatic) {
  m_StaticMode = isStatic;
  if (!isStatic) DestroyStaticMesh();
}
bool Tundri3DAttachment::IsAnyDirty() const {
  // In static mode Prepare() returns before it looks at the mesh and rendering flags, so they must
  // not count as waiting work here.
  return m_DirtyNoise || m_DirtyBounds || (!m_StaticMode && (m_DirtyMesh || m_DirtyRendering));
}

void Tundri3DAttachment::OnCreated() { m_Collider = GetComponent<rt::MeshCollider>(); }

void Tundri3DAttachment::OnEnabled() {
  m_Next = std::exchange(Singleton, this);
  if (m_Next) m_Next->m_Prev = this;
  Cleanup();  // of what was made while it was hidden
  Initialize();
}

void Tundri3DAttachment::OnDisabled() {
  (m_Prev ? m_Prev->m_Next : Singleton) = m_Next;
  if (m_Next) m_Next->m_Prev = m_Prev;
  // OnEnabled() sets only m_Next of the new head, so a stale m_Prev would break the list when this
  // one is enabled again.
  m_Prev = m_Next = nullptr;
  Cleanup();
}

void Tundri3DAttachment::Rebuild() {
  // This has to come before Cleanup(), which forgets the scene elements without destroying them.
  // Initialize() would otherwise find the old objects and take them up again.
  DestroySceneElements();
  Cleanup();
  Initialize();
}

// Cleanup() must have run: m_MeshBounds is assigned without releasing an old array, and the map's
// elements are expected to start at place 0.
void Tundri3DAttachment::Initialize() {
  if (!IsSupported() || (m_Map && !CheckMeshes(m_Map->Meshes))) return;
  if (m_Map) m_RawMeshes = m_Map->Meshes;
  m_MeshBounds = {std::max(16, int(m_RawMeshes.size())), kPersistent};
  ::Corvane::MeshExtension::ComputeBounds(m_RawMeshes, m_MeshBounds);
  IncreaseCapacity(std::max(64, m_Map ? int(m_Map->Elements.size()) : 0));
  if (!m_RawMeshes.empty()) AddMapElements();
  m_DirtyNoise = m_DirtyBounds = true;
  SetupMeshes();
  SetupRendering();
  // UpdateLocation() applies the wind itself. Existing scene elements are taken up first, so that
  // CreateSceneElements() makes only the ones still lacking.
  if (!m_DynamicLocation) return ApplyWind();
  FindSceneElements();
  CreateSceneElements();
  UpdateLocation();
}

void Tundri3DAttachment::AddMapElements() {
  const bool isInWorld = m_Map->ElementSpace == rt::Space::World;
  const rt::Matrix4x4 toWorld = isInWorld ? rt::Matrix4x4::Identity() : GetUnscaledPlacement();
  const int meshCount = int(m_RawMeshes.size());
  for (const Tundri3DMap::Element& placed : m_Map->Elements) {
    const auto place = rt::Matrix4x4::TRS(placed.position, placed.rotation, rt::Vector3::One());
    // The mesh index is wrapped into the valid range, negative ones too: with 3 meshes, 4 becomes
    // 1 and -1 becomes 2. mapIndex equals the element's place here, and FindSceneElements() relies
    // on that.
    m_Elements[m_ElementCount] = {.resistance = m_Resistance,
                                  .object_to_attachment = place,
                                  .objectToWorld = toWorld * place,
                                  .color = m_Map->Version > 0 ? placed.color : rt::Vector3(),
                                  .lightmap = placed.lightmap,
                                  .meshId = (placed.meshIndex % meshCount + meshCount) % meshCount,
                                  .mapIndex = m_ElementCount};
    ++m_ElementCount;
  }
  InitializeElements(0, m_ElementCount);
}

// Expects objectToWorld and meshId to be set, and derives the rest from them. The wind rotation is
// the tuft's own until ApplyWind() replaces it.
void Tundri3DAttachment::InitializeElements(int first, int count) {
  auto InitializeElementsJob = [&](int i) {
    Element& element = m_Elements[first + i];
    element.UpdateNoise(m_PositionNoiseDensity, m_PositionNoiseStrength);
    element.worldToObject = ::Corvane::Matrix4x4Extension::FastInverse(element.objectToWorld);
    element.wind_rotation = element.objectToWorld.GetRotation();
    element.UpdateBounds(m_MeshBounds);
  };
  // Few elements are not worth starting jobs for: with 8 processors, 31 run inline and 32 in
  // parallel.
  if (count < 4 * ::Corvane::ApplicationInfo::GetProcessorCount()) return rt::RunInline(InitializeElementsJob, count);
  Core::RunParallel(InitializeElementsJob, count);
}

rt::Matrix4x4 Tundri3DAttachment::GetUnscaledPlacement() const {
  return rt::Matrix4x4::TRS(GetTransform()->GetPosition(), GetTransform()->GetRotation(), rt::Vector3::One());
}

void Tundri3DAttachment::Cleanup() {
  m_ElementCount = 0;
  m_Bounds = {};
  m_RawMeshes.clear();
  // Only the references go. The objects live on, for FindSceneElements() to pick up at the next
  // enabling.
  m_SceneElements.clear();
  DestroyMeshes();
  ReleaseArrays();
}
void Tundri3DAttachment::ReleaseArrays() {
  Arrays::Release(m_Elements, m_MeshBounds, m_MeshElementsIndexMap, m_MeshElementsIndex);
}

void Tundri3DAttachment::OnLateFrame() {
  if (m_StaticMode && m_StaticMesh) return;
  UpdateLocation();
  // After UpdateLocation() has applied the wind, both sides are equal and it is not done twice.
  if (m_Winds != FindWinds()) ApplyWind();
  auto UpdateJob = [this](int i) {
    Element& element = m_Elements[i];
    // A resistance of 0.2 leaves 0.8 of the bend: 1 becomes 0.8, then 0.64, and is cleared in the
    // 42nd frame, once its length is below 0.0001.
    element.bend *= 1 - element.resistance;
    if (element.bend.SqrMagnitude() < 1e-8f) element.bend = {};  // nobody sees it, and it would shrink for ever
  };
  Core::RunParallel(UpdateJob, m_ElementCount);
  Prepare();
}

void Tundri3DAttachment::Prepare() {
  if (m_StaticMode && m_StaticMesh) return;
  auto UpdateNoiseJob = [this](int i) { m_Elements[i].UpdateNoise(m_PositionNoiseDensity, m_PositionNoiseStrength); };
  if (std::exchange(m_DirtyNoise, false)) Core::RunParallel(UpdateNoiseJob, m_ElementCount);
  if (std::exchange(m_DirtyBounds, false)) {
    // Starts from a real element's box, since an empty one at the origin would stretch the result
    // to there.
    m_Bounds = m_ElementCount > 0 ? m_Elements[0].bounds : rt::Bounds();
    for (int i = 1; i < m_ElementCount; ++i) m_Bounds.Encapsulate(m_Elements[i].bounds);
  }
  // Noise and box are brought up to date above, before the elements are baked.
  if (m_StaticMode) return SetupStaticMesh();
  DestroyStaticMesh();
  if (m_DirtyMesh) SetupMeshes();
  if (m_DirtyRendering) SetupRendering();
}

void Tundri3DAttachment::Create(std::span<const rt::Ref<rt::Mesh>> meshes, std::span<const rt::Vector3> positions,
                                std::span<const rt::Quaternion> rotations, int count) {
  rt::CheckRange(0, count, std::min({meshes.size(), positions.size(), rotations.size()}));
  if (!IsSupported()) return;
  IncreaseCapacity(count);
  const rt::Matrix4x4 toAttachment = ::Corvane::Matrix4x4Extension::FastInverse(GetUnscaledPlacement());
  int added = 0;
  for (int i = 0; i < count; ++i) {
    // Registering may move m_MeshBounds to a larger array, so all meshes are registered before
    // InitializeElements() reads it. Skipped ones leave no gap, because the place follows `added`
    // and not i.
    const int meshId = Register(meshes[i]);
    if (meshId < 0) continue;
    const auto place = rt::Matrix4x4::TRS(positions[i], rotations[i], rt::Vector3::One());
    m_Elements[m_ElementCount + added++] = {.resistance = m_Resistance,
                                            .object_to_attachment = toAttachment * place,
                                            .objectToWorld = place,
                                            .meshId = meshId};
  }
  InitializeElements(m_ElementCount, added);
  ApplyLightmap(m_ElementCount, added);
  m_ElementCount += added;
  m_Winds.clear();  // The new ones have felt none.
  m_DirtyMesh = m_DirtyBounds = m_DirtyRendering = true;
  if (m_DynamicLocation) CreateSceneElements();
}

int Tundri3DAttachment::Register(const rt::Ref<rt::Mesh>& mesh) {
  if (!mesh) return -1;
  // Fur has a handful of meshes, which are searched quicker than a table.
  const int index = int(std::ranges::find(m_RawMeshes, mesh) - m_RawMeshes.begin());
  if (index < std::ssize(m_RawMeshes)) return index;
  if (!CheckReadable(*mesh)) return -1;
  // A full array grows by half, but by at least 8: 16 becomes 24, and 40 becomes 60.
  if (index == m_MeshBounds.GetLength()) Arrays::Expand(m_MeshBounds, index + std::max(index / 2, 8), kPersistent);
  m_MeshBounds[index] = mesh->GetBounds();
  m_RawMeshes.push_back(mesh);
  return index;
}

void Tundri3DAttachment::IncreaseCapacity(int count) {
  const int capacity = m_Elements.GetLength();
  if (count <= capacity - m_ElementCount) return;
  // Keeps the sum of capacity and count within an int. The array then grows by half or by the
  // count, whichever is more: a full 64 becomes 96 for one more element, and 114 for 50.
  rt::CheckRange(capacity, count, INT32_MAX);
  Arrays::Expand(m_Elements, capacity + std::max(count, capacity / 2), kPersistent);
  m_SceneElements.resize(m_Elements.size());
}

void Tundri3DAttachment::RemoveElements(std::span<const int> indices) {
  std::vector<int> sorted(indices.begin(), indices.end());
  std::ranges::sort(sorted);
  int kept = 0;
  // Closes the gaps in one pass: removing 3 and 1 of five moves 0, 2 and 4 to 0, 1 and 2. Since
  // kept never exceeds i, nothing unread is overwritten. Each slot is emptied first, so those past
  // the end hold no stale scene element when new tufts arrive there.
  for (int i = 0; i < m_ElementCount; ++i) {
    rt::Ref<Tundri3DElement> sceneElement = std::exchange(m_SceneElements[i], nullptr);
    if (std::ranges::binary_search(sorted, i)) continue;
    m_SceneElements[kept] = sceneElement;
    m_Elements[kept++] = m_Elements[i];
  }
  m_ElementCount = kept;
  m_DirtyBounds = m_DirtyRendering = true;
}

}  // namespace Kestrum::Tundri3D
