// What an attachment prepares for drawing: its meshes, the order of its elements, and their baked light.
#include <numeric>

#include "engine/core/Log.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/SceneLighting.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/core/NativeArrayExtension.h"
#include "rendering/corvane/core/ShapeExtensions.h"
#include "rendering/corvane/core/VectorExtensions.h"
#include "rendering/tundri/Surface.h"
#include "rendering/tundri/Tundri3DAttachment.h"

namespace Kestrum::Tundri3D {
namespace {

namespace Core = ::Corvane::Core;
namespace Arrays = ::Corvane::NativeArrayExtension;
using enum rt::VertexAttribute;
constexpr rt::VertexFormat kFloat = rt::VertexFormat::Float32;

struct VertexData {
  rt::Vector4 position;  // w is the weight of the bend.
  rt::Vector4 texcoord;  // z and w are the folded normal.
};

struct StaticVertexData {
  rt::Vector4 position;  // w is the height in the strand.
  rt::Vector3 normal;
  rt::Vector4 color;  // w is the blue of the baked light, whose red and green are in `lightmap`.
  rt::Vector2 texcoord, lightmap;
};
// The structs are handed to the mesh as they lie in memory, so they must have no padding, and
// their members must stand in the order of the layouts given to MakeMesh. Two vectors of four
// floats make 32 bytes; 16 + 12 + 16 + 8 + 8 make 60.
static_assert(sizeof(VertexData) == 32 && sizeof(StaticVertexData) == 60);

rt::Vector4 With(rt::Vector3 v, float w) { return {v.x, v.y, v.z, w}; }

// An authored strand, with a normal and coordinates for every vertex even where it has none.
struct Strand : Surface {
  // The mesh must not be null. Both lists end up as long as `vertices`, since resize fills up a
  // missing or short one and cuts a long one, so one index serves all three. Missing normals point
  // up.
  explicit Strand(const rt::Ref<rt::Mesh>& mesh) : Surface(*mesh) {
    if (vertices.empty()) return;
    normals = mesh->GetNormals();
    uvs = mesh->GetUVs(0);
    normals.resize(vertices.size(), rt::Vector3::Up());
    uvs.resize(vertices.size());
  }
  std::vector<rt::Vector3> normals;
  std::vector<rt::Vector2> uvs;
};

// A strand without height does not bend.
std::vector<VertexData> WeighVertices(const Strand& strand, const rt::Bounds& box, float power) {
  // The extra hundredth keeps the share of the topmost vertex just under 1. In a box from 0 to 2
  // the height is 2.02, so a vertex at y = 1 has a share of 0.495 and, with a power of 2, a weight
  // of 0.245.
  const float height = box.GetSize().y * 1.01f;
  std::vector<VertexData> weighed;
  for (size_t i = 0; i < strand.vertices.size(); ++i) {
    const float share = height > 0 ? std::max((strand.vertices[i].y - box.Min().y) / height, 0.0f) : 0;
    const rt::Vector2 uv = strand.uvs[i], normal = ::Corvane::Vector3Extension::PackOctQuadEncode(strand.normals[i]);
    weighed.push_back({With(strand.vertices[i], std::pow(share, power)), {uv.x, uv.y, normal.x, normal.y}});
  }
  return weighed;
}

template <class Vertex>
rt::Ref<rt::Mesh> MakeMesh(const std::string& name, std::vector<rt::VertexElement> layout,
                           const std::vector<Vertex>& vertices, std::span<const int> indices) {
  auto mesh = rt::New<rt::Mesh>();
  mesh->SetName(name);
  mesh->SetVertexData(std::move(layout), std::span(vertices));
  mesh->SetTriangles(indices);
  mesh->MakeNonReadable();
  return mesh;
}

// Returns the light map coordinates of the nearest triangle that the point lies straight above or below.
std::optional<rt::Vector2> FindUV(const Surface& host, const std::vector<rt::Vector2>& uvs, rt::Vector3 point) {
  std::optional<rt::Vector2> found;
  float nearest = INFINITY;
  for (int i = 0; i < host.GetTriangleCount(); ++i) {
    const rt::Vector3 local = host.GetTriangle(i).ToLocalPlus(point);
    // Written as a negation so that a NaN coordinate fails the test and the triangle is skipped.
    // (0.25, 0.5) sums to 0.75 and lies inside, while (0.6, 0.6) sums to 1.2 and does not. Of
    // equally near triangles the first one stays.
    if (!(local.x >= 0 && local.y >= 0 && local.x + local.y <= 1 && std::abs(local.z) < nearest)) continue;
    nearest = std::abs(local.z);
    const int* corner = &host.indices[i * 3];
    found = ::Corvane::Math::Triangle::Lerp(uvs[corner[0]], uvs[corner[1]], uvs[corner[2]], local.XY());
  }
  return found;
}

}  // namespace

const rt::Ref<rt::Mesh>& Tundri3DAttachment::GetMesh(int index) const {
  rt::CheckRange(index, 1, m_Meshes.size());
  return m_Meshes[index];
}

void Tundri3DAttachment::DestroyMeshes() {
  for (const auto& mesh : std::exchange(m_Meshes, {})) rt::DestroyImmediate(mesh);
  DestroyStaticMesh();
}
void Tundri3DAttachment::DestroyStaticMesh() { rt::DestroyImmediate(std::exchange(m_StaticMesh, nullptr)); }

// Rebuilds the meshes in the order of m_RawMeshes, because m_MeshBounds and the elements' meshId
// share that numbering. The vertices are computed in parallel, each job writing only its own
// entry; the meshes are then made one by one in the loop. The static mesh is dropped as well, as
// it comes from the same strands.
void Tundri3DAttachment::SetupMeshes() {
  m_DirtyMesh = false;
  DestroyMeshes();
  const std::vector<Strand> strands(m_RawMeshes.begin(), m_RawMeshes.end());
  std::vector<std::vector<VertexData>> vertices(strands.size());
  auto ComputeVertexDataJob = [&](int i) { vertices[i] = WeighVertices(strands[i], m_MeshBounds[i], m_BendPower); };
  Core::RunParallel(ComputeVertexDataJob, int(strands.size()));
  for (size_t i = 0; i < strands.size(); ++i) {
    m_Meshes.push_back(MakeMesh(m_RawMeshes[i]->GetName(), {{Position, kFloat, 4}, {UV0, kFloat, 4}}, vertices[i],
                                strands[i].indices));
  }
  m_DirtyRendering = true;
}

// Groups the element numbers by mesh with a counting sort, so that the render pass finds those of
// a mesh in one run. Counts of 3, 0 and 2 become starts of 0, 3 and 3, and the two elements of the
// last mesh fill places 3 and 4 of m_MeshElementsIndexMap.
void Tundri3DAttachment::SetupRendering() {
  m_DirtyRendering = false;
  if (m_Meshes.empty() || m_ElementCount == 0) return;
  Arrays::Ensure(m_MeshElementsIndex, GetMeshCount(), rt::Allocator::Persistent);
  Arrays::Ensure(m_MeshElementsIndexMap, m_ElementCount, rt::Allocator::Persistent);
  Arrays::Clear(m_MeshElementsIndex);
  const rt::ScopedArray<int> next(GetMeshCount());
  auto ComputeMeshElementsCountJob = [&](int i) { rt::AtomicAdd(m_MeshElementsIndex[m_Elements[i].meshId], 1); };
  auto ComputeMeshElementsIndexJob = [&] {
    std::exclusive_scan(m_MeshElementsIndex.begin(), m_MeshElementsIndex.end(), next.begin(), 0);
    // The starts are kept here, while `next` is used up by the last job, which moves its entries
    // on with each element placed.
    Arrays::Copy(next, m_MeshElementsIndex);
  };
  auto PrepareMeshElementsJob = [&](int i) {
    // This relies on the atomic addition returning the value from before it, which gives each job
    // a place of its own. The order within one mesh depends on the threads.
    m_MeshElementsIndexMap[rt::AtomicAdd(next[m_Elements[i].meshId], 1)] = i;
  };
  const rt::JobHandle counted = Core::ScheduleParallel(ComputeMeshElementsCountJob, m_ElementCount);
  // The steps are chained because the starts need the final counts and the placing needs the
  // starts. The wait at the end is needed since the jobs use `next` and the lambdas, which live
  // only as long as this call.
  Core::ScheduleParallel(PrepareMeshElementsJob, m_ElementCount, rt::Schedule(ComputeMeshElementsIndexJob, counted))
      .Complete();
}

void Tundri3DAttachment::SetupStaticMesh() {
  if (m_ElementCount == 0) return;
  const std::vector<Strand> strands(m_RawMeshes.begin(), m_RawMeshes.end());
  // Running totals: the start of each element and, as the last entry, the full size. Two elements
  // with strands of 4 and 6 vertices give 0, 4 and 10. The ranges do not overlap, so the jobs can
  // write at the same time.
  std::vector<int> vertexStarts{0}, indexStarts{0};
  for (int i = 0; i < m_ElementCount; ++i) {
    const Strand& strand = strands[m_Elements[i].meshId];
    vertexStarts.push_back(vertexStarts.back() + int(strand.vertices.size()));
    indexStarts.push_back(indexStarts.back() + int(strand.indices.size()));
  }
  std::vector<StaticVertexData> vertices(vertexStarts.back());
  std::vector<int> indices(indexStarts.back());
  auto BuildStaticMeshDataJob = [&](int i) {
    const Element& element = m_Elements[i];
    const Strand& strand = strands[element.meshId];
    for (size_t j = 0; j < strand.vertices.size(); ++j) {
      // The position is already in the world, which is why the pass draws this mesh with the
      // identity matrix, but its w is the height before the element's transform. Colour and light
      // are the same for all vertices of an element.
      vertices[vertexStarts[i] + j] = {
          With(element.objectToWorld.MultiplyPoint3x4(strand.vertices[j]), strand.vertices[j].y), strand.normals[j],
          With(element.color, element.lightmap.z), strand.uvs[j], element.lightmap.XY()};
    }
    for (size_t k = 0; k < strand.indices.size(); ++k)
      indices[indexStarts[i] + k] = vertexStarts[i] + strand.indices[k];
  };
  Core::RunParallel(BuildStaticMeshDataJob, m_ElementCount);
  m_StaticMesh = MakeMesh(
      GetName(), {{Position, kFloat, 4}, {Normal, kFloat, 3}, {Color, kFloat, 4}, {UV0, kFloat, 2}, {UV1, kFloat, 2}},
      vertices, indices);
}

// An assigned m_Lightmap goes first, together with m_LightmapST; otherwise the renderer's entry in
// the scene lighting gives both. Null comes back when there is no texture or its pixels cannot be
// read, so the caller has to test for it.
rt::Ref<rt::Texture2D> Tundri3DAttachment::GetLightmap(rt::Vector4& scaleOffset) const {
  scaleOffset = m_LightmapST;
  rt::Ref<rt::Texture2D> texture = m_Lightmap;
  if (const auto renderer = GetComponent<rt::MeshRenderer>(); !texture && renderer && renderer->lightmapIndex >= 0) {
    const auto lighting = rt::SceneLighting::Of(GetSceneObject()->GetScene());
    if (renderer->lightmapIndex < std::ssize(lighting->lightmaps)) {
      scaleOffset = renderer->lightmapScaleOffset;
      texture = rt::Cast<rt::Texture2D>(lighting->lightmaps[renderer->lightmapIndex].lightmapColor);
    }
  }
  if (texture && texture->IsReadable()) return texture;
  rt::LogWarning(texture ? "lightmap is not readable." : "lightmap is null");
  return nullptr;
}

void Tundri3DAttachment::ApplyLightmap(int first, int count) {
  rt::Vector4 st;
  const rt::Ref<rt::Texture2D> lightmap = GetLightmap(st);
  const auto filter = GetComponent<rt::MeshFilter>();
  if (!lightmap || !filter || !filter->mesh || !filter->mesh->IsReadable()) return;
  const std::vector<rt::Vector2> uvs = filter->mesh->GetUVs(1);
  if (uvs.empty()) return;
  Surface host(*filter->mesh);
  // FindUV compares these vertices with the elements' positions, which are in the world.
  for (rt::Vector3& vertex : host.vertices) vertex = GetTransform()->TransformPoint(vertex);
  const std::vector<rt::Color> pixels = lightmap->GetColors();
  const rt::Vector2Int size{lightmap->GetWidth(), lightmap->GetHeight()};
  const rt::Vector2 decode = ::Corvane::GraphicsInfo::GetLightmapDecodeValues();

  auto ApplyLightmapJob = [&](int i) {
    Element& element = m_Elements[first + i];
    const std::optional<rt::Vector2> uv = FindUV(host, uvs, element.objectToWorld.GetPosition());
    // An element with no triangle above or below it keeps the light it had.
    if (!uv) return;
    const rt::Vector2 place{rt::Clamp01(uv->x * st.x + st.z), rt::Clamp01(uv->y * st.y + st.w)};
    const rt::Color texel = ::Corvane::UnsafeColorUtility::Sample(pixels.data(), place, size, true);
    // The channels are made linear first and then multiplied by a factor from the alpha: decode
    // values of 4 and 1 with an alpha of 0.5 would give 2. A negative alpha counts as 0, since its
    // power could be NaN.
    element.lightmap = rt::Vector3{rt::GammaToLinear(texel.r), rt::GammaToLinear(texel.g), rt::GammaToLinear(texel.b)} *
                       (decode.x * std::pow(std::max(texel.a, 0.0f), decode.y));
  };
  if (count < ::Corvane::ApplicationInfo::GetProcessorCount()) return rt::RunInline(ApplyLightmapJob, count);
  Core::RunParallel(ApplyLightmapJob, count);
}

}  // namespace Kestrum::Tundri3D
