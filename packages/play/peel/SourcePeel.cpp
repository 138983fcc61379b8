/*
 * Keeps a surface as triangles that share no vertices, so a sphere can take some away without any
 * index to mend. Read fills the list from a mesh, Cull splits it into what stays and what it
 * returns, and Write turns triangles back into a mesh. A second list, m_TrianglesDivision, runs
 * parallel to m_Triangles and must keep its length and order, since it tells Cull which triangles
 * are quarters already.
 */
#include "play/peel/SourcePeel.h"

#include <numeric>

#include "engine/core/Exception.h"
#include "play/peel/internal/Geometry.h"
#include "rendering/corvane/core/Core.h"

namespace App::Main::TinyModule::Peel {

using rt::Vector3;
using rt::VertexAttribute;
using TriangleData = SourcePeel::TriangleData;
using Triangles = SourcePeel::Triangles;
using VertexData = SourcePeel::VertexData;

namespace {

// Each step multiplies the pieces by four, so 8 already makes 65536 out of one triangle.
constexpr int32_t kMaxDivision = 8;

Internal::Triangle GetShape(const TriangleData& triangle) {
  return {triangle[0].Position, triangle[1].Position, triangle[2].Position};
}

// Tells for each triangle whether the sphere holds all of it, or else whether it touches it.
std::vector<uint8_t> Intersect(const Triangles& triangles, Vector3 center, float radius, bool focusContain) {
  // Bytes and not vector<bool>, whose packed bits the parallel jobs could not write without a
  // race.
  std::vector<uint8_t> results(triangles.size());
  auto test = [&](int i) {
    const auto info = GetShape(triangles[i]).CrossSphere(center, radius);
    results[i] = focusContain ? info.IsAllContain() : info.IsCross();
  };
  ::Corvane::Core::ScheduleParallel(test, int(triangles.size())).Complete();
  return results;
}

VertexData Between(const VertexData& a, const VertexData& b) {
  return {(a.Position + b.Position) / 2, (a.Normal + b.Normal) / 2, (a.Texcoord0 + b.Texcoord0) / 2};
}

// Fills the places, whose number is a power of four.
void Divide(TriangleData triangle, std::span<TriangleData> places) {
  if (places.size() == 1) {
    // Averaging can leave normals shorter than 1. They get their length back here, once, when the
    // splitting has ended.
    for (VertexData& corner : triangle) corner.Normal = corner.Normal.Normalized();
    places[0] = triangle;
    return;
  }
  const auto& [a, b, c] = triangle;
  const VertexData ab = Between(a, b), bc = Between(b, c), ac = Between(a, c);
  // The corners go round in the same order as in the parent, so the quarters face the same way.
  // With 16 places, the first quarter fills 0 to 3, the second 4 to 7.
  const TriangleData quarters[] = {{a, ab, ac}, {b, bc, ab}, {c, ac, bc}, {ab, bc, ac}};
  for (size_t k = 0, size = places.size() / 4; k < 4; ++k) Divide(quarters[k], places.subspan(k * size, size));
}

}  // namespace

void SourcePeel::Read(const rt::Ref<rt::Mesh>& mesh) {
  const std::vector<Vector3> positions = mesh->GetVertices(), normals = mesh->GetNormals();
  const std::vector<rt::Vector2> uvs = mesh->GetUVs(0);
  if (normals.size() != positions.size() || uvs.size() != positions.size())
    throw rt::ArgumentException("A mesh to peel needs normals and texture coordinates.", "mesh");
  auto readPart = [&](int part) {
    const std::vector<int> indices = mesh->GetTriangles(part);
    Triangles triangles(indices.size() / 3);
    for (size_t i = 0; i < triangles.size() * 3; ++i)
      triangles[i / 3][i % 3] = {positions[indices[i]], normals[indices[i]], uvs[indices[i]]};
    return triangles;
  };
  m_Triangles = readPart(0);
  m_TrianglesDivision.assign(m_Triangles.size(), 0);
  m_OtherParts.clear();
  for (int part = 1; part < mesh->GetSubMeshCount(); ++part) m_OtherParts.push_back(readPart(part));
}

Triangles SourcePeel::Cull(Vector3 center, float radius, int32_t division) {
  if (division > kMaxDivision) throw rt::ArgumentOutOfRangeException("division");
  Triangles whole, uncut;
  std::vector<uint8_t> isTouched = Intersect(m_Triangles, center, radius, false);
  auto remove = [](auto& list, size_t index) {
    list[index] = list.back();
    list.pop_back();
  };
  // The last triangle fills the gap, so the same index has to be tested again before i moves on.
  // The three lists lose the same index together, or the marks would belong to other triangles.
  for (size_t i = 0; i < m_Triangles.size(); ++i)
    while (i < m_Triangles.size() && isTouched[i]) {
      (m_TrianglesDivision[i] > 0 ? whole : uncut).push_back(m_Triangles[i]);
      remove(m_Triangles, i);
      remove(m_TrianglesDivision, i);
      remove(isTouched, i);
    }

  // Four to the power of division: 3 gives 1 << 6, or 64 places for each triangle. A negative
  // division counts as 0.
  const size_t each = size_t(1) << 2 * std::max(division, 0);
  Triangles parts(uncut.size() * each), removed;
  ::Corvane::Core::ScheduleParallel([&](int i) { Divide(uncut[i], std::span(parts).subspan(i * each, each)); },
                                    int(uncut.size()))
      .Complete();
  const std::vector<uint8_t> isInside = Intersect(parts, center, radius, true);
  for (size_t i = 0; i < parts.size(); ++i) (isInside[i] ? removed : m_Triangles).push_back(parts[i]);
  // The quarters that stay were added at the end, so only that new tail gets the mark.
  m_TrianglesDivision.resize(m_Triangles.size(), division);
  removed.insert(removed.end(), whole.begin(), whole.end());
  return removed;
}

float SourcePeel::GetArea(const Triangles& triangles) {
  double area = 0;
  for (const TriangleData& triangle : triangles) area += GetShape(triangle).GetNormal().Magnitude() / 2;
  return float(area);
}

void SourcePeel::Write(Triangles triangles, const rt::Ref<rt::Mesh>& mesh, const std::vector<Triangles>& otherParts) {
  std::vector<int> ends{int(triangles.size()) * 3};
  for (const Triangles& part : otherParts) {
    triangles.insert(triangles.end(), part.begin(), part.end());
    ends.push_back(int(triangles.size()) * 3);
  }
  mesh->Clear();
  if (triangles.empty()) return;
  mesh->SetVertexData(
      {{VertexAttribute::Position}, {VertexAttribute::Normal}, {VertexAttribute::UV0, rt::VertexFormat::Float32, 2}},
      std::span<const TriangleData>(triangles));
  mesh->SetSubMeshCount(int(ends.size()));
  // Two skin triangles and a part of one give ends of 6 and 9, so the sub-meshes count 0 to 5 and
  // 6 to 8. When only the skin is empty, it keeps sub-mesh 0 without indices, and the parts keep
  // their numbers.
  for (int part = 0, first = 0; part < int(ends.size()); first = ends[part++]) {
    std::vector<int> indices(ends[part] - first);
    std::iota(indices.begin(), indices.end(), first);
    mesh->SetTriangles(indices, part);
  }
}

}  // namespace App::Main::TinyModule::Peel
