/*
 * Holds triangle meshes in native arrays and welds, cuts, raycasts and triangulates them. Welding
 * looks up near vertices in a hash grid, compacts the vertex list and renumbers the triangles.
 * Cutting yields indices for two halves plus a recipe of cut points, which can then be applied to
 * any per-vertex data in the same vertex order. Triangulation filters and orders 2D points along a
 * Morton curve, inserts them one by one into a Delaunay mesh, and strips the helper triangle at
 * the end. The arrays belong to the caller, who has to call Dispose.
 */
#include "rendering/corvane/mesh/BaseMesh.h"

#include "engine/core/Log.h"
#include "engine/graphics/Mesh.h"
#include "rendering/corvane/core/ArrayJobs.h"
#include "rendering/corvane/core/VectorExtensions.h"
#include "rendering/corvane/math/SpatialHashGrid.h"
#include "rendering/corvane/mesh/internal/Cavity.h"
#include "rendering/corvane/mesh/internal/Dents.h"
#include "rendering/corvane/mesh/internal/Predicates.h"

namespace Corvane::Shape {
namespace {

// An absolute length in the units of the input, so shapes of about this size count as flat.
constexpr float kTolerance = 0.001f;

template <class T>
std::span<const T> First(std::span<const T> values, int count) {
  // The check must come first, as taking more elements than a span has is undefined.
  rt::CheckRange(0, count, values.size());
  return values.first(count);
}

// One half of a mesh that is being cut.
struct Side {
  std::vector<int> indices;
  // Also the number that the next vertex of this half will get.
  int vertexCount = 0;
  void Add(std::initializer_list<int> more) { indices.insert(indices.end(), more); }
};

struct CodedPoint {
  rt::Vector2 point;
  uint32_t morton = 0;
  // Either flag drops the point from the result. Only isInLine also keeps it from being an end of
  // a later pair.
  bool isInLine = false, isDouble = false;
};

// Sorts the points along their Morton curve, and drops those on the line between a pair from its two ends.
std::vector<rt::Vector2> FilterVertices(std::vector<CodedPoint> points) {
  std::ranges::sort(points, {}, &CodedPoint::morton);
  // The pairs go from the outermost inwards, and both ends move by at least one, so the loop ends
  // even when nothing is dropped.
  for (int start = 0, end = std::ssize(points) - 1; start < end;) {
    Math::Segment2D line{points[start].point, points[end].point};
    for (int i = start + 1; i < end; ++i) {
      if (!line.InLine(points[i].point, kTolerance)) continue;
      float along = line.GetNormalizedProjectedLength(points[i].point);
      // With equal codes the two ends lie close together, and a point at either end is a near copy
      // of it rather than a point between them. A later pair may change which flag is set, but one
      // always stays set, so a dropped point never returns.
      points[i].isDouble = points[start].morton == points[end].morton && (along > 0.999f || along < 0.001f);
      points[i].isInLine = !points[i].isDouble;
    }
    while (++start < end && points[start].isInLine) continue;
    while (--end > start && points[end].isInLine) continue;
  }
  std::vector<rt::Vector2> valid;
  for (const CodedPoint& each : points) {
    if (!each.isInLine && !each.isDouble) valid.push_back(each.point);
  }
  return valid;
}

// Triangles whose circumcircles hold no other point.
struct Delaunay {
  std::vector<rt::Vector3> points;
  // The circle t belongs to the three indices from 3 * t on, so both lists must grow and shrink
  // together.
  std::vector<Circumcircle> circles;
  std::vector<int> indices;

  void AddTriangle(int a, int b, int c) {
    indices.insert(indices.end(), {a, b, c});
    circles.emplace_back(Math::Triangle2D{points[a].XY(), points[b].XY(), points[c].XY()});
  }
  // Returns the position of the first index of the triangle with that directed edge, and its third corner.
  std::optional<std::pair<int, int>> FindTriangle(int from, int to) const {
    for (int i = 0; i < std::ssize(indices); ++i) {
      // For i = 5 the triangle starts at 3, its next corner is at 3 and its third at 4.
      int first = i - i % 3;
      if (indices[i] == from && indices[first + (i + 1) % 3] == to)
        return std::pair(first, indices[first + (i + 2) % 3]);
    }
    return std::nullopt;
  }
  // The tolerance may spare a triangle that a new one would overlap, or whose corner would lie deep in a new circle:
  // that one goes too.
  void WidenCavity(rt::Vector2 point, std::vector<int>& bad) const {
    // The border is taken once for each pass, so the loop runs again whenever the pass before
    // added a triangle, and stops when the count holds still.
    for (size_t known = 0; std::exchange(known, bad.size()) != bad.size();) {
      for (auto [a, b] : FindCavityBorder(indices, bad)) {
        // All triangles wind the same way, so the neighbour across an edge has it reversed. There
        // is none along the outer boundary.
        auto outside = FindTriangle(b, a);
        if (!outside || std::ranges::count(bad, outside->first)) continue;
        Math::Triangle2D added{points[a].XY(), points[b].XY(), point};
        // A turn of zero or less means that the new triangle would be flat or inverted, so the
        // neighbour must go for the cavity to open further.
        if (ClockwiseTurn(added.A, added.B, point) <= 0 ||
            Circumcircle(added).GetDepth(points[outside->second].XY()) > kTolerance)
          bad.push_back(outside->first);
      }
    }
    // Insert removes from the back and relies on ascending positions.
    std::ranges::sort(bad);
  }
  void Insert(rt::Vector2 point) {
    std::vector<int> bad;
    for (int t = 0; t < std::ssize(circles); ++t) {
      if (circles[t].GetDepth(point) > kTolerance) bad.push_back(3 * t);
    }
    WidenCavity(point, bad);
    // The border is read before the removal, which moves triangles to other positions.
    auto border = FindCavityBorder(indices, bad);
    // Each removed triangle is overwritten by the last one. Going from the highest down, the last
    // one is never itself still to be removed. With triangles at 0, 3, 6 and 9 and the bad ones at
    // 3 and 9, 9 is popped first, then 6 moves to 3. Corners are moved from the third to the first
    // to keep their order.
    for (auto first = bad.rbegin(); first != bad.rend(); ++first) {
      for (int k = 2; k >= 0; --k) {
        indices[*first + k] = indices.back();
        indices.pop_back();
      }
      circles[*first / 3] = circles.back();
      circles.pop_back();
    }
    points.push_back({point.x, point.y, 0});
    // The border edges keep their direction, so the new triangles wind like the old ones.
    for (auto [a, b] : border) AddTriangle(a, b, std::ssize(points) - 1);
  }
};

}  // namespace

BaseMesh::BaseMesh(std::span<const rt::Vector3> vertices, std::span<const int> indices, rt::Allocator allocator)
    : m_Vertices(vertices, allocator), m_Indices(indices, allocator), m_Allocator(allocator) {}
BaseMesh::BaseMesh(std::span<const rt::Vector3> vertices, int vertexCount, std::span<const int> indices, int indexCount,
                   rt::Allocator allocator)
    : BaseMesh(First(vertices, vertexCount), First(indices, indexCount), allocator) {}

// Joins the triangles of all submeshes into one list, so the division into parts is lost.
static std::vector<int> AllTriangles(const rt::Mesh& mesh) {
  std::vector<int> all;
  for (int part = 0; part < mesh.GetSubMeshCount(); ++part)
    std::ranges::copy(mesh.GetTriangles(part), std::back_inserter(all));
  return all;
}
BaseMesh::BaseMesh(const rt::Mesh& mesh, rt::Allocator allocator)
    : BaseMesh(mesh.GetVertices(), AllTriangles(mesh), allocator) {}

void BaseMesh::Dispose() { NativeArrayExtension::Release(m_Vertices, m_Indices); }

const rt::Bounds& BaseMesh::GetBounds() {
  // Computed on the first call and kept. Trianglulation sets it beforehand, so it is not computed
  // for those meshes.
  if (!m_Bounds) m_Bounds = Vector3ArrayExtension::GetBounds(m_Vertices);
  return *m_Bounds;
}

// The index counts triangles, not positions in the index list.
Math::Triangle BaseMesh::GetTriangle(int index) const {
  auto corner = [&](int k) { return m_Vertices[GetTriangleVertexIndex(index, k)]; };
  return {corner(0), corner(1), corner(2)};
}

void BaseMesh::FindFirstNeighbours(float threshold, rt::NativeArray<int> indexmap) {
  // A cell is a tenth of the largest extent, so the 27 cells around a vertex hold all others up to
  // that distance. The lower limit avoids a cell size of zero when all vertices coincide.
  float cellSize = std::max(0.1f * Vector3Extension::MaxValue(GetBounds().GetSize()), 1e-6f);
  rt::ScopedArray cells(Vector3ArrayExtension::GetIndices(m_Vertices, cellSize, rt::Allocator::TempJob));
  Math::SpatialHashGrid grid(cells.GetLength(), rt::Allocator::TempJob);
  grid.Setup(cells);
  // Finds the lowest vertex within the threshold, or i itself if there is none lower. It writes
  // only entry i, so the calls can run in parallel. The distance test also discards vertices that
  // merely share a hash.
  auto mark = [&](int i) {
    int first = i;
    for (int cell = 0; cell < 27; ++cell) {
      auto others = grid.Find(Vector3IntExtension::Surround(cells[i], cell));
      for (int j; others.Next(j);) {
        if (j < first && (m_Vertices[i] - m_Vertices[j]).SqrMagnitude() <= threshold * threshold) first = j;
      }
    }
    indexmap[i] = first;
  };
  Core::RunParallel(mark, cells.GetLength());
  grid.Dispose();
}

void BaseMesh::MergeVertex(float threshold, rt::NativeArray<int>& indexmap) {
  // All indices are checked before anything changes, so a bad one leaves the mesh as it was.
  for (int index : m_Indices) rt::CheckRange(index, 1, m_Vertices.GetLength());
  rt::ScopedArray<int> map(m_Vertices.GetLength());
  FindFirstNeighbours(threshold, map);
  // A lower vertex has its new number already, so chains of welds end at the vertex that is kept.
  int kept = 0;
  // The map turns from neighbours into new numbers as the loop goes. {0, 0, 1, 3} becomes {0, 0,
  // 0, 1}: vertex 2 is near 1 only, yet ends at 0. As kept never exceeds i, no vertex is
  // overwritten before it is read.
  for (int i = 0; i < map.GetLength(); ++i) {
    if (map[i] == i) m_Vertices[kept] = m_Vertices[i];
    map[i] = map[i] == i ? kept++ : map[map[i]];
  }
  // The shorter array is filled from the old one before that is disposed.
  std::exchange(m_Vertices, rt::NativeArray<rt::Vector3>(First<rt::Vector3>(m_Vertices, kept), m_Allocator)).Dispose();
  // The number of indices stays the same; a triangle whose corners were welded remains with
  // repeated ones.
  Core::RunParallel([&](int k) { m_Indices[k] = map[m_Indices[k]]; }, m_Indices.GetLength());
  // Keep takes the map out of its scope, so the caller must dispose it.
  indexmap = map.Keep();
}

void BaseMesh::MergeVertex(float threshold) {
  rt::NativeArray<int> indexmap;
  MergeVertex(threshold, indexmap);
  indexmap.Dispose();
}

BaseMesh::SplitResult BaseMesh::Split(rt::Vector3 point, rt::Vector3 normal, rt::Allocator allocator) const {
  int count = m_Vertices.GetLength();
  rt::ScopedArray aboves(rt::NativeArray<bool>(count, allocator));
  Side top, bottom;
  std::vector<int> numbers(count), cutCorners;
  std::vector<rt::Vector2> factors;
  for (int i = 0; i < count; ++i) {
    // A vertex exactly on the plane counts as above.
    aboves[i] = Dot(m_Vertices[i] - point, normal) >= 0;
    numbers[i] = (aboves[i] ? top : bottom).vertexCount++;
  }
  // The share of the way from one corner to the other at which the plane is met: heights of 1 and
  // -3 give -1 / -4 = 0.25. It is used only for corners on opposite sides, so the divisor is not
  // zero.
  auto cutAt = [&](int from, int to) {
    return rt::Clamp01(Dot(point - m_Vertices[from], normal) / Dot(m_Vertices[to] - m_Vertices[from], normal));
  };
  for (int first = 0; first + 2 < m_Indices.GetLength(); first += 3) {
    // Turning the corners until h and l share a side leaves g as the lone one. Of three corners
    // two always share a side, so this ends, and turning keeps the winding.
    int g = m_Indices[first], h = m_Indices[first + 1], l = m_Indices[first + 2];
    while (aboves[h] != aboves[l]) std::tie(g, h, l) = std::tuple(h, l, g);
    Side &lone = aboves[g] ? top : bottom, &other = aboves[g] ? bottom : top;
    if (aboves[g] == aboves[h]) {
      lone.Add({numbers[g], numbers[h], numbers[l]});
      continue;
    }
    factors.push_back({cutAt(g, h), cutAt(g, l)});
    cutCorners.insert(cutCorners.end(), {g, h, l});
    // The lone corner keeps a triangle, the other side a quad made of two. In both halves the cut
    // on g-h takes the next free number and the cut on g-l the one after.
    lone.Add({numbers[g], lone.vertexCount, lone.vertexCount + 1});
    other.Add({numbers[h], numbers[l], other.vertexCount + 1, numbers[h], other.vertexCount + 1, other.vertexCount});
    // Both halves gain the two points, which neighbouring triangles do not share.
    // SplitResult::Split writes them in this same order, so the numbers match.
    top.vertexCount += 2;
    bottom.vertexCount += 2;
  }
  return {{top.indices, allocator}, {bottom.indices, allocator}, count,
          top.vertexCount,          bottom.vertexCount,          aboves.Keep(),
          {factors, allocator},     {cutCorners, allocator},     static_cast<int>(factors.size())};
}

void BaseMesh::SplitResult::Split(std::span<const rt::Vector3> raw, rt::NativeArray<rt::Vector3>& top,
                                  rt::NativeArray<rt::Vector3>& bottom, rt::Allocator allocator) const {
  // The outputs are emptied first, so they stay empty when the length does not fit.
  top = bottom = {};
  if (std::ssize(raw) != numVertices) return rt::LogError("BaseMesh::SplitResult::Split-> Fail.");
  top = {numTopVertices, allocator};
  bottom = {numBottomVertices, allocator};
  int inTop = 0, inBottom = 0;
  // This repeats the numbering of BaseMesh::Split: original vertices in their order, then two cut
  // points for each cut triangle.
  for (int i = 0; i < numVertices; ++i) (aboves[i] ? top[inTop++] : bottom[inBottom++]) = raw[i];
  for (int j = 0; j < numInterpolations; ++j) {
    auto corner = [&](int k) { return raw[interpolationIndices[3 * j + k]]; };
    top[inTop++] = bottom[inBottom++] = Lerp(corner(0), corner(1), interpolationFactors[j].x);
    top[inTop++] = bottom[inBottom++] = Lerp(corner(0), corner(2), interpolationFactors[j].y);
  }
}

void BaseMesh::SplitResult::Dispose() {
  NativeArrayExtension::Release(topIndices, bottomIndices, aboves, interpolationFactors, interpolationIndices);
}

bool BaseMesh::Raycast(const rt::Ray& ray, float& distance, int& index, rt::Vector2& localPosition) const {
  distance = 0;
  localPosition = {};
  // Stops at the first hit in list order, which need not be the nearest. The index is the position
  // of the triangle's first corner, a multiple of 3, or -1 on a miss.
  for (index = 0; index + 2 < m_Indices.GetLength(); index += 3) {
    if (GetTriangle(index / 3).Raycast(ray, distance, localPosition, rt::CullMode::Front)) return true;
  }
  index = -1;
  return false;
}

void BaseMesh::CopyTo(rt::Mesh& mesh) const {
  // The old triangles may name vertices that the new list does not have.
  mesh.SetSubMeshCount(1);
  mesh.SetTriangles({});
  mesh.SetVertices(m_Vertices);
  mesh.SetTriangles(m_Indices);
  mesh.RecalculateBounds();
}

BaseMesh BaseMesh::Trianglulation(rt::NativeArray<rt::Vector2> vertices, int vertexCount, rt::Allocator allocator,
                                  int subLevel) {
  if (vertexCount <= 2) return {};
  rt::Vector4 box = Vector2ArrayExtension::ComputeBounds({vertices, 0, vertexCount});
  rt::Vector2 min{box.x, box.y}, max{box.z, box.w}, center = (min + max) / 2;
  // The padding keeps the points strictly inside the box, which the helper triangle relies on.
  rt::Vector2 extents = (max - min + rt::Vector2::One() * kTolerance) / 2;
  float reach = std::max(extents.x, extents.y);

  subLevel = std::max(subLevel, 0);
  // The square is taken in 64 bits, as it could overflow an int.
  std::vector<CodedPoint> coded(vertexCount + int64_t{subLevel} * subLevel);
  auto gridPoint = [&](int k) {
    // With subLevel 3 the shares are 0.25, 0.5 and 0.75, which puts points at -0.43, 0 and 0.43 of
    // the extents. At subLevel 0 this is never called, so nothing is divided by zero.
    rt::Vector2 share = rt::Vector2{float(k % subLevel + 1), float(k / subLevel + 1)} / float(subLevel + 1);
    return center + extents * 0.86f * (share * 2 - rt::Vector2::One());
  };
  auto encode = [&](int k) {
    rt::Vector2 point = k < vertexCount ? vertices[k] : gridPoint(k - vertexCount);
    // Both axes are scaled by the longer side, so the curve runs through a square.
    coded[k] = {point, Vector2Extension::GetMorton(point - min, 2 * reach)};
  };
  Core::RunParallel(encode, std::ssize(coded));
  std::vector<rt::Vector2> valid = FilterVertices(std::move(coded));
  int count = std::ssize(valid);
  // The padding is part of the extents, so this refuses boxes no wider than kTolerance.
  if (extents.x <= kTolerance || extents.y <= kTolerance || count <= 2) return {};

  Delaunay delaunay;
  // At the height of the box's top, y = 1, the sides of this triangle are at x = -1 and 1, so the
  // square just fits. The corners run clockwise, which sets the winding of the whole mesh.
  for (rt::Vector2 corner : {rt::Vector2{-3, -3}, {0, 3}, {3, -3}})
    delaunay.points.push_back({center.x + corner.x * reach, center.y + corner.y * reach, 0});
  delaunay.AddTriangle(0, 1, 2);
  // The two halves of the Morton curve take turns.
  for (int j = 0; j < count; ++j) delaunay.Insert(valid[j % 2 ? (count + 1) / 2 + j / 2 : j / 2]);

  // Without the helpers, triangles along the hull may be missing.
  std::vector<rt::Vector2> points;
  for (rt::Vector3 point : delaunay.points) points.push_back(point.XY());
  std::vector<int> kept;
  for (auto t = delaunay.indices.begin(); t != delaunay.indices.end(); t += 3) {
    // The helpers are points 0 to 2. Triangles that touch one are dropped, and the rest are
    // numbered without them for FillDents.
    if (std::min({t[0], t[1], t[2]}) >= 3) kept.insert(kept.end(), {t[0] - 3, t[1] - 3, t[2] - 3});
  }
  FillDents(std::span(points).subspan(3), kept, kTolerance);
  // The mesh keeps the helpers as its first three vertices, unused, so the indices shift back. The
  // vertices are in order of insertion and without the filtered ones, so they do not match the
  // caller's numbering.
  for (int& index : kept) index += 3;
  BaseMesh mesh(delaunay.points, kept, allocator);
  // Bounds computed from the vertices would include the distant helpers.
  mesh.m_Bounds = rt::Bounds{{center.x, center.y, 0}, {extents.x, extents.y, 0}};
  return mesh;
}

}  // namespace Corvane::Shape
