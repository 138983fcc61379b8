/*
 * Moves the vertices of a mesh step by step from a source to a target and fills a progress texture
 * along with them, either under a brush that a ray places or everywhere at once. Initialize comes
 * first, then SetTarget or SetSourceAsTarget, as both forms of Increase and CompleteMesh throw
 * without a target. Positions are held enlarged by m_UniformScale: what comes in is multiplied by
 * it, and Apply divides it out again when it writes to the base mesh. A progress of -1 marks a
 * cached value that has to be measured anew.
 */
#include "play/programmed-mesh/ProgrammedTransitionMesh.h"

#include <numeric>

#include "engine/core/Log.h"
#include "engine/jobs/Jobs.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/math/Triangle.h"
#include "rendering/corvane/mesh/BaseMesh.h"

namespace Kestrum {

using rt::Vector2;
using rt::Vector3;
using Self = ProgrammedTransitionMesh;

namespace {

constexpr float kSmallestArea = 1e-4f;

// The clamp keeps pixels between 0 and 1, on which UploadProgress relies when it makes bytes of
// them.
void Paint(float& pixel, float amount) { pixel = rt::Clamp01(pixel + amount); }

// Less than one element's worth short of the end counts as the end.
float ToProgress(double sum, size_t count) { return sum > double(count) - 1 ? 1 : float(sum / double(count)); }

}  // namespace

// Returns when all calls are done. They may run at the same time, so a job must not write where
// another one reads or writes.
template <class Job>
void Self::ForEach(size_t count, Job job) const {
  if (!m_MultiThreads) return rt::RunInline(job, int(count));
  rt::ScheduleParallel(job, int(count), ::Corvane::Core::ComputeInnerloopBatchCount(int(count))).Complete();
}

// Joins each group on its own and then the groups' results. The start enters every group and the
// end once more, so it must not change the result when repeated: 0 for a sum, the upper bound for
// a minimum.
template <class Value, class Join>
double Self::Reduce(size_t count, double start, Value value, Join join) const {
  std::vector<double> groups(m_MultiThreads ? rt::GetJobWorkerCount() + 1 : 1);
  // Rounded up, so no element is left over: 10 elements in 4 groups make 3, 3, 3 and 1. Groups
  // past the end just return the start.
  const size_t size = (count + groups.size() - 1) / groups.size();
  ForEach(groups.size(), [&](int group) {
    double result = start;
    for (size_t i = group * size; i < std::min(count, (group + 1) * size); ++i) result = join(result, value(i));
    groups[group] = result;
  });
  return std::accumulate(groups.begin(), groups.end(), start, join);
}

// Never more than kSmallestArea, since the search starts there, so the scale made from it never
// shrinks the mesh.
float Self::FindSmallestArea() const {
  auto getArea = [&](size_t triangle) {
    const Vector3 a = m_SourceVertices[m_Indices[triangle * 3]];
    const float area =
        Cross(m_SourceVertices[m_Indices[triangle * 3 + 1]] - a, m_SourceVertices[m_Indices[triangle * 3 + 2]] - a)
            .Magnitude() /
        2;
    // No enlarging helps a triangle without an area, such as those at a ball's poles.
    return area > 1e-12f ? area : kSmallestArea;
  };
  return float(Reduce(m_Indices.size() / 3, kSmallestArea, getArea, [](double a, double b) { return std::min(a, b); }));
}

void Self::Initialize(const rt::Ref<rt::Mesh>& baseMesh, int32_t resolution) {
  if (resolution < 1) throw rt::ArgumentOutOfRangeException("resolution");
  if (int(baseMesh->GetUVs(0).size()) != baseMesh->GetVertexCount())
    throw rt::ArgumentException("The mesh has no texture coordinates.", "baseMesh");
  // Comes after the checks, so bad arguments leave the former state alone, and before the fields
  // are filled, since it resets them all.
  Dispose();
  m_ProgressMap = rt::New<rt::Texture2D>(resolution, resolution, rt::TextureFormat::R8);
  m_BaseMesh = baseMesh;
  m_Resolution = resolution;
  m_SourceVertices = baseMesh->GetVertices();
  m_Indices = baseMesh->GetTriangles();
  m_Texcoord0 = baseMesh->GetUVs(0);
  // Has to be known before the first ForEach or Reduce, which FindSmallestArea below already uses.
  m_MultiThreads = m_SourceVertices.size() >= 256 || m_Indices.size() >= 768 || resolution >= 256;
  // Measured on the vertices in their own size, before they are enlarged. A smallest area of 1e-6
  // gives a scale of 100, which multiplies areas by 10000.
  m_UniformScale = kSmallestArea / FindSmallestArea();
  ForEach(m_SourceVertices.size(), [this](int i) { m_SourceVertices[i] *= m_UniformScale; });
  m_CurrentVertices = m_SourceVertices;
  m_Points = FindPoints();
  // Needs m_Points, so it follows FindPoints.
  m_Smoothed = FindSmoothed();
  m_Progress.assign(size_t(resolution) * resolution, 0);
  UploadProgress();
}

// Gives each vertex the number of its point. Vertices that lie together, as along a texture seam,
// get the same one.
std::vector<int> Self::FindPoints() const {
  constexpr float kSamePlace = 1e-5f;  // of the mesh's size: more than rounding, and far less than an edge
  ::Corvane::Shape::BaseMesh welded(m_SourceVertices, m_Indices, rt::Allocator::TempJob);
  rt::NativeArray<int> points;
  welded.MergeVertex(kSamePlace * welded.GetBounds().GetSize().Magnitude(), points);
  const rt::ScopedArray<int> owned(points);
  welded.Dispose();
  return {owned.begin(), owned.end()};
}

std::vector<int> Self::FindSmoothed() const {
  constexpr float kSameNormal = 0.999f;
  std::vector<Vector3> normals = m_BaseMesh->GetNormals();
  normals.resize(m_Points.size());
  for (Vector3& normal : normals) normal = normal.Normalized();
  std::vector<std::vector<int>> firsts(m_Points.size());  // of each point, one for every normal there
  std::vector<int> smoothed(m_Points.size());
  for (int i = 0; i < int(smoothed.size()); ++i) {
    std::vector<int>& known = firsts[m_Points[i]];
    const auto same = std::ranges::find_if(known, [&](int k) { return Dot(normals[k], normals[i]) > kSameNormal; });
    smoothed[i] = same != known.end() ? *same : known.emplace_back(i);
  }
  return smoothed;
}

void Self::UploadProgress() {
  std::vector<uint8_t> bytes(m_Progress.size());
  // The half rounds to the nearest byte: 0.5 becomes 128, and 1 stays 255.
  ForEach(bytes.size(), [&](int i) { bytes[i] = uint8_t(m_Progress[i] * 255 + 0.5f); });
  m_ProgressMap->SetRawData(bytes);
}

// Takes vertices in the mesh's own size. Below 1, precent sets the target only part of the way
// from the current place, not from the source: from 0 towards 10, 0.25 gives 2.5. A wrong count is
// logged and the former target stays.
void Self::SetTarget(std::span<const Vector3> vertices, float precent) {
  if (vertices.size() != m_CurrentVertices.size())
    return rt::LogError("target.vertexCount do not match currentVertices.length.");
  m_TargetVertices.resize(vertices.size());
  ForEach(vertices.size(), [&](int i) {
    const Vector3 target = vertices[i] * m_UniformScale;
    m_TargetVertices[i] = precent >= 1 ? target : rt::Lerp(m_CurrentVertices[i], target, precent);
  });
  m_VertexProgress = -1;
}

void Self::SetSourceAsTarget() {
  m_TargetVertices = m_SourceVertices;
  m_VertexProgress = -1;
}

void Self::CheckTarget() const {
  if (m_TargetVertices.empty()) throw rt::InvalidOperationException("The transition mesh has no target.");
}

std::optional<Vector2> Self::FindBrushCenter(rt::Ray ray) const {
  // Only the origin needs the scale. The distances are then enlarged too, but they are just
  // compared with each other.
  ray.origin *= m_UniformScale;
  std::optional<Vector2> center;
  float nearest = INFINITY;
  for (size_t i = 0; i + 2 < m_Indices.size(); i += 3) {
    const int a = m_Indices[i], b = m_Indices[i + 1], c = m_Indices[i + 2];
    float enter = 0;
    Vector2 place;
    const ::Corvane::Math::Triangle triangle{m_CurrentVertices[a], m_CurrentVertices[b], m_CurrentVertices[c]};
    if (!triangle.Raycast(ray, enter, place, rt::CullMode::Front) || enter >= nearest) continue;
    nearest = enter;
    // The place holds the weights of b and c, and a gets the rest: (0.25, 0.25) weighs the corners
    // 0.5, 0.25 and 0.25.
    center = m_Texcoord0[a] * (1 - place.x - place.y) + m_Texcoord0[b] * place.x + m_Texcoord0[c] * place.y;
  }
  return center;
}

void Self::Increase(const rt::Ray& localRay, float uvRadius, float vertexStrength, float pixelStrength) {
  CheckTarget();
  const std::optional<Vector2> center = FindBrushCenter(localRay);
  if (!center) return;
  // Falls evenly from 1 at the centre to 0 at the radius, and below 0 outside: 0.05 away with a
  // radius of 0.2 gives 0.75.
  auto getShare = [&](Vector2 uv) { return uvRadius > 0 ? 1 - Distance(uv, *center) / uvRadius : 0; };
  // The vertices of a point go together, or the mesh would tear along the seams of its texture. They go as far as they
  // would on average: further, and a seam would become a trench.
  std::vector<float> shares(m_CurrentVertices.size()), counts(shares.size());
  // A plain loop, since several vertices add to the same slot. Twins with shares of 0.6 and 0 both
  // go by 0.3.
  for (size_t i = 0; i < shares.size(); ++i) {
    shares[m_Points[i]] += std::max(getShare(m_Texcoord0[i]), 0.0f);
    ++counts[m_Points[i]];
  }
  ForEach(m_CurrentVertices.size(), [&](int i) {
    if (const float share = shares[m_Points[i]] / counts[m_Points[i]]; share > 0)
      m_CurrentVertices[i] =
          MoveTowards(m_CurrentVertices[i], m_TargetVertices[i], m_UniformScale * vertexStrength * share);
  });
  const float size = float(m_Resolution);
  auto toPixel = [&](float c) { return rt::ToInt(rt::Clamp01(c) * size); };
  // The clamp keeps the square within the texture, and its right end is excluded. At a resolution
  // of 256, a centre of 0.5 and a radius of 0.25 give a left of 64 and a width of 128.
  const int left = toPixel(center->x - uvRadius), width = toPixel(center->x + uvRadius) - left;
  const int bottom = toPixel(center->y - uvRadius), height = toPixel(center->y + uvRadius) - bottom;
  ForEach(width > 0 && height > 0 ? width * height : 0, [&](int i) {
    // Counts through the square row by row, so each job has a pixel of its own.
    const int x = left + i % width, y = bottom + i / width;
    if (const float share = getShare({float(x) / size, float(y) / size}); share > 0)
      Paint(m_Progress[x + m_Resolution * y], pixelStrength * share);
  });
  m_VertexProgress = m_PixelProgress = -1;
}

void Self::Increase(float vertexStrength, float pixelStrength) {
  CheckTarget();
  ForEach(m_CurrentVertices.size(), [&](int i) {
    m_CurrentVertices[i] = MoveTowards(m_CurrentVertices[i], m_TargetVertices[i], m_UniformScale * vertexStrength);
  });
  ForEach(m_Progress.size(), [&](int i) { Paint(m_Progress[i], pixelStrength); });
  m_VertexProgress = m_PixelProgress = -1;
}

// Leaves the progress map as it is; only the vertices arrive.
void Self::CompleteMesh() {
  CheckTarget();
  m_CurrentVertices = m_TargetVertices;
  m_VertexProgress = 1;
}

// The texture itself follows with the next Apply.
void Self::ClearProgressMap() {
  std::ranges::fill(m_Progress, 0.0f);
  m_PixelProgress = 0;
}

// Progress counts from the present shape from now on, while the target stays.
void Self::OverrideSource() {
  m_SourceVertices = m_CurrentVertices;
  m_VertexProgress = -1;
}

float Self::GetVertexProgress() {
  if (m_VertexProgress >= 0) return m_VertexProgress;
  CheckTarget();
  // A target made from the mesh differs from its start by rounding.
  const auto isSame = [](Vector3 a, Vector3 b) { return Distance(a, b) <= 1e-6f * a.Magnitude(); };
  // The part of the way that is done: from 0 to 4, a vertex at 3 gives 0.75. One further from its
  // target than its source was counts as 0, so it cannot eat up what others have done.
  auto getRatio = [&](size_t i) {
    const Vector3 source = m_SourceVertices[i], current = m_CurrentVertices[i], target = m_TargetVertices[i];
    // A vertex whose target is its start is done when it is there.
    return isSame(target, source) ? float(isSame(target, current))
                                  : std::max(1 - Distance(current, target) / Distance(source, target), 0.0f);
  };
  return m_VertexProgress =
             ToProgress(Reduce(m_CurrentVertices.size(), 0, getRatio, std::plus()), m_CurrentVertices.size());
}

float Self::GetPixelProgress() {
  if (m_PixelProgress >= 0) return m_PixelProgress;
  const auto getPixel = [&](size_t i) { return m_Progress[i]; };
  return m_PixelProgress = ToProgress(Reduce(m_Progress.size(), 0, getPixel, std::plus()), m_Progress.size());
}

void Self::UpdateNormals() {
  m_BaseMesh->RecalculateNormals();
  // What was smooth stays so, or the light would show the seams of the texture.
  std::vector<Vector3> normals = m_BaseMesh->GetNormals(), sums(normals.size());
  // Adds up in a plain loop because the vertices of a group share one slot. The groups date from
  // Initialize, so edges that were sharp then stay sharp however the mesh is bent.
  for (size_t i = 0; i < normals.size(); ++i) sums[m_Smoothed[i]] += normals[i];
  ForEach(normals.size(), [&](int i) { normals[i] = sums[m_Smoothed[i]].Normalized(); });
  m_BaseMesh->SetNormals(normals);
}

// The positions must be in the mesh before its normals are computed from them, and the tangents
// come after the smoothed normals, on which they depend.
void Self::Apply() {
  UploadProgress();
  std::vector<Vector3> positions(m_CurrentVertices.size());
  ForEach(positions.size(), [&](int i) { positions[i] = m_CurrentVertices[i] / m_UniformScale; });
  m_BaseMesh->SetVertices(positions);
  UpdateNormals();
  m_BaseMesh->RecalculateTangents();
  m_BaseMesh->RecalculateBounds();
}

// Destroys the texture, which Initialize created, but not the base mesh, which came from outside.
// A second call finds no texture and does no harm.
void Self::Dispose() {
  if (m_ProgressMap) rt::Destroy(m_ProgressMap);
  *this = {};
}

}  // namespace Kestrum
