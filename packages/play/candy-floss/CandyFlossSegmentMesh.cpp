/*
 * Keeps a fill from 0 to 1 for each slice of a layer and turns it into visibility per vertex. Load
 * takes the geometry out of the mesh, AddSegment changes only numbers, and Apply writes the mesh
 * again from both. Load has to come first, as slice sizes and indices follow from the range and
 * count it stores.
 */
#include "play/candy-floss/CandyFlossSegmentMesh.h"

#include <numeric>

#include "engine/core/Exception.h"
#include "engine/math/Random.h"
#include "rendering/corvane/core/Core.h"

namespace App::Main::TinyModule::CandyFloss {

using rt::Vector3;
using rt::VertexAttribute;
using rt::VertexFormat;

void CandyFlossSegmentMesh::Load(const rt::Ref<rt::Mesh>& mesh, int32_t segments) {
  if (segments < 1) throw rt::ArgumentOutOfRangeException("segments");
  const std::vector<Vector3> positions = mesh->GetVertices(), normals = mesh->GetNormals();
  const rt::Bounds bounds = mesh->GetBounds();
  m_VertexDatas.resize(positions.size());
  m_Indices = mesh->GetTriangles();
  m_Segments.assign(segments, 0);
  // Without the small addition the topmost vertex would sit exactly on the end of the last slice,
  // and its v below would wrap to 0.
  m_VerticesRange = {bounds.Min().y, bounds.Max().y + 1e-6f};
  m_Radius = {bounds.GetSize().x, bounds.GetSize().z};
  const float noise = rt::Random::Range(-1.0f, 1.0f);
  auto initialize = [&](int i) {
    const Vector3 position = positions[i];
    // The angle becomes -1 to 1, and its absolute value runs up and back down, so the texture
    // meets itself without a seam. The noise is drawn once per Load and turns the whole layer.
    const float around = rt::Repeat(std::atan2(position.x, position.z) / rt::kPi + noise + 1, 2) - 1;
    m_VertexDatas[i] = {position,
                        0,
                        normals.empty() ? Vector3::Up() : normals[i],
                        {rt::Repeat((position.y - m_VerticesRange.x) / GetSegmentSize(), 1), std::abs(around)}};
  };
  ::Corvane::Core::ScheduleParallel(initialize, int(positions.size())).Complete();
  Apply(mesh);
}

void CandyFlossSegmentMesh::Apply(const rt::Ref<rt::Mesh>& mesh, bool markNoLongerReadable) {
  if (m_Segments.empty()) return;
  auto show = [&](int i) {
    VertexData& data = m_VertexDatas[i];
    const float fill = m_Segments[GetSegmentIndex(data.Vertex.y)];
    // A fill of 0.25 shows the quarter from -z to -x. Without the test for 0, a vertex exactly at
    // -z would show in an empty slice.
    if (fill > 0 && std::atan2(data.Vertex.x, data.Vertex.z) + rt::kPi < 2 * rt::kPi * fill + 1e-6f) data.Alpha = 1;
  };
  ::Corvane::Core::ScheduleParallel(show, int(m_VertexDatas.size())).Complete();
  mesh->Clear();
  mesh->SetVertexData({{VertexAttribute::Position, VertexFormat::Float32, 4},
                       {VertexAttribute::Normal},
                       {VertexAttribute::UV0, VertexFormat::Float32, 2}},
                      std::span<const VertexData>(m_VertexDatas));
  mesh->SetTriangles(m_Indices);
  if (markNoLongerReadable) mesh->MakeNonReadable();
}

float CandyFlossSegmentMesh::GetPercent() const {
  return m_Segments.empty() ? 0
                            : std::accumulate(m_Segments.begin(), m_Segments.end(), 0.0f) / float(m_Segments.size());
}

int32_t CandyFlossSegmentMesh::GetSegmentIndex(float y) const {
  return std::max(std::min(rt::ToInt(std::floor((y - m_VerticesRange.x) / GetSegmentSize())), GetSegmentsCount() - 1),
                  0);
}

float CandyFlossSegmentMesh::AddSegment(int32_t index, float value) {
  // The cast makes a negative index huge, so one comparison covers both ends. Adding 0.5 to a fill
  // of 0.8 stores 1 and returns 0.3.
  if (size_t(index) >= m_Segments.size()) throw rt::ArgumentOutOfRangeException("index");
  const float fill = m_Segments[index] + value;
  return fill - (m_Segments[index] = std::min(fill, 1.0f));
}

}  // namespace App::Main::TinyModule::CandyFloss
