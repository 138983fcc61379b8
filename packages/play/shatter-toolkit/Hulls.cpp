/*
 * Cuts a triangle mesh in two along a plane and can close both halves with caps. The constructor
 * copies the mesh into one vertex list and one index list; Split then runs a Cut, which shares the
 * triangles out to two new hulls, gathers the edges of the seam and fills it. Afterwards Split
 * measures the halves, marks thin ones as not valid, and empties the source if the cut counts.
 * LegacyHull also numbers places, so that the seam can be chained by number.
 */
#include "play/shatter-toolkit/Hulls.h"

#include <atomic>
#include <unordered_map>

#include "play/shatter-toolkit/Triangulator.h"

namespace Kestrum::Nimbo::ShatterToolkit {

using rt::Vector3;

namespace {
constexpr float kSamePlace = 1e-5f;
// Split locks just its own hull, so hulls cut on different threads share this counter. Numbers
// begin at 1, because 0 means "none yet" in GetCutPoint.
std::atomic<int64_t> lastPoint;
}  // namespace

// One hull on its way into two.
class IHull::Cut {
 public:
  Cut(IHull& source, Vector3 point, Vector3 normal, IHull& above, IHull& below)
      : _source(source), _normal(normal), _above(above), _below(below) {
    for (IHull* half : {&above, &below}) {
      std::tie(half->hasNormals, half->hasTangents, half->hasUvs) =
          std::tie(source.hasNormals, source.hasTangents, source.hasUvs);
      half->vertices.reserve(source.vertices.size());
      half->indices.reserve(source.indices.size());
    }
    _corners.reserve(source.vertices.size());
    // Rounding must not put the two vertices of a seam on different sides: the outline would have a gap there.
    float reach = 0;
    for (const Vertex& vertex : source.vertices) reach = std::max(reach, vertex.position.SqrMagnitude());
    const float onPlane = kRounding * std::sqrt(reach) * normal.Magnitude();
    for (const Vertex& vertex : source.vertices) {
      float height = Dot(normal, vertex.position - point);
      if (std::abs(height) < onPlane) height = 0;
      // A height of 0 counts as above, so a corner below always has a height under 0. Between
      // relies on that when it divides.
      _corners.push_back({height, Add(height >= 0 ? above : below, vertex)});
    }
    for (size_t i = 0; i + 2 < source.indices.size(); i += 3)
      Assign(source.indices[i], source.indices[i + 1], source.indices[i + 2]);
  }

  void Fill(UvMapper& mapper) {
    std::vector<int32_t> outline = ChainEdges(), edges, triangles, triangleEdges;
    if (outline.empty()) return;
    std::vector<Vector3> points;
    // Point i is the start of edge i, so the outline's edge numbers serve as point numbers too. An
    // edge that ChainEdges leaves over is the last one, and this count keeps it out.
    for (size_t i = 0; i < outline.size() / 2; ++i) points.push_back(_edges[i].start.position);
    Triangulator(points, outline, _normal).Fill(edges, triangles, triangleEdges);
    UvMapper::Tangents tangentsA, tangentsB;
    UvMapper::Uvs uvsA, uvsB;
    mapper.Map(points, _normal, tangentsA, tangentsB, uvsA, uvsB);
    const int32_t a = int32_t(_above.vertices.size()), b = int32_t(_below.vertices.size());
    for (size_t i = 0; i < points.size(); ++i) {
      Add(_above, {points[i], -_normal, tangentsA.at(i), uvsA.at(i), _edges[i].start.point});
      Add(_below, {points[i], _normal, tangentsB.at(i), uvsB.at(i), _edges[i].start.point});
    }
    for (size_t i = 0; i < triangles.size(); i += 3) {
      // The upper half's cap faces against the normal, so its triangles run the other way round:
      // 0, 1, 2 becomes 0, 2, 1.
      AddTriangle(_above, a + triangles[i], a + triangles[i + 2], a + triangles[i + 1]);
      AddTriangle(_below, b + triangles[i], b + triangles[i + 1], b + triangles[i + 2]);
    }
  }

 private:
  struct Corner {
    float height;   // over the plane
    int32_t index;  // in its half
  };

  static int32_t Add(IHull& hull, const Vertex& vertex) {
    hull.vertices.push_back(vertex);
    return int32_t(hull.vertices.size() - 1);
  }
  static void AddTriangle(IHull& hull, int32_t a, int32_t b, int32_t c) {
    for (const int32_t index : {a, b, c}) hull.indices.push_back(index);
  }
  bool IsAbove(int32_t vertex) const { return _corners[vertex].height >= 0; }

  // Finds the corner that is alone on its side and turns the triangle until it comes first, which
  // keeps the winding: if b is alone, a, b, c becomes b, c, a.
  void Assign(int32_t a, int32_t b, int32_t c) {
    if (IsAbove(a) != IsAbove(b)) return IsAbove(b) == IsAbove(c) ? SplitTriangle(a, b, c) : SplitTriangle(b, c, a);
    if (IsAbove(a) != IsAbove(c)) return SplitTriangle(c, a, b);
    AddTriangle(IsAbove(a) ? _above : _below, _corners[a].index, _corners[b].index, _corners[c].index);
  }

  Vertex Between(int32_t top, int32_t other) {
    // Always from above, so that both triangles of an edge get the very same position.
    const int32_t high = IsAbove(top) ? top : other, low = IsAbove(top) ? other : top;
    const Vertex &a = _source.vertices[high], &b = _source.vertices[low];
    // The divisor is above 0, since only the high end can have a height of 0. Heights 3 and -1
    // give 3 / 4, so the cut lies 0.75 of the way from a to b.
    const float share = _corners[high].height / (_corners[high].height - _corners[low].height);
    const Vector3 tangent = rt::Lerp(a.tangent.XYZ(), b.tangent.XYZ(), share).Normalized();
    // With a share of 0 the cut goes through vertex a itself. Its own point is kept, so that the
    // edges of all triangles meeting there still join.
    return {rt::Lerp(a.position, b.position, share),
            rt::Lerp(a.normal, b.normal, share).Normalized(),
            {tangent.x, tangent.y, tangent.z, _source.vertices[other].tangent.w},
            rt::Lerp(a.uv, b.uv, share),
            share == 0 ? a.point : _source.GetCutPoint(a, b)};
  }

  // The top is the corner that is alone on its side.
  void SplitTriangle(int32_t top, int32_t cw, int32_t ccw) {
    IHull &topHull = IsAbove(top) ? _above : _below, &bottomHull = IsAbove(top) ? _below : _above;
    const Vertex first = Between(top, cw), second = Between(top, ccw);
    const int32_t cwA = Add(topHull, first), ccwA = Add(topHull, second), cwB = Add(bottomHull, first),
                  ccwB = Add(bottomHull, second);
    AddTriangle(topHull, _corners[top].index, cwA, ccwA);
    AddTriangle(bottomHull, _corners[cw].index, _corners[ccw].index, ccwB);
    AddTriangle(bottomHull, _corners[cw].index, ccwB, cwB);
    // Edges run as they do in the upper half's triangle, so the end of one meets the start of the
    // next. A triangle that touches the plane with just its top yields two equal vertices and no
    // edge.
    if (_source.GetGap(first, second) >= kSamePlace * kSamePlace)
      _edges.push_back(IsAbove(top) ? CutEdge{first, second} : CutEdge{second, first});
  }

  // Puts the edges into the order of their loops, and returns those as pairs of the edges' numbers.
  std::vector<int32_t> ChainEdges() {
    std::vector<int32_t> outline;
    // The edges from start to current are chained already. The one that starts nearest to
    // current's end comes next, unless the loop's own start is as near; then the loop closes, and
    // edges 0 to 2 give 0, 1, 1, 2, 2, 0.
    for (int32_t current = 0, start = 0; size_t(current) < _edges.size(); ++current) {
      int32_t nearest = start;
      // A loop cannot close on its first edge, hence the infinite gap.
      float least = current > start ? _source.GetGap(_edges[current].end, _edges[start].start) : INFINITY;
      for (int32_t other = current + 1; size_t(other) < _edges.size() && least > 0; ++other)
        if (const float gap = _source.GetGap(_edges[current].end, _edges[other].start); gap < least)
          std::tie(nearest, least) = std::pair(other, gap);
      if (nearest != start) {
        std::swap(_edges[current + 1], _edges[nearest]);
      } else if (current > start) {
        for (int32_t i = start; i <= current; ++i) outline.insert(outline.end(), {i, i < current ? i + 1 : start});
        start = current + 1;
      }
    }
    return outline;
  }

  IHull& _source;
  const Vector3 _normal;
  IHull &_above, &_below;
  std::vector<Corner> _corners;
  std::vector<CutEdge> _edges;
};

IHull::IHull(const rt::Ref<rt::Mesh>& mesh) : vertices(mesh->GetVertexCount()) {
  auto take = [&](const auto& values, auto field) {
    for (size_t i = 0; i < values.size(); ++i) vertices[i].*field = values[i];
    return !values.empty();
  };
  take(mesh->GetVertices(), &Vertex::position);
  hasNormals = take(mesh->GetNormals(), &Vertex::normal);
  hasTangents = take(mesh->GetTangents(), &Vertex::tangent);
  hasUvs = take(mesh->GetUVs(0), &Vertex::uv);
  // An incomplete last triangle is cut off: 7 indices give 7 / 3 * 3 = 6. Adding baseVertex makes
  // the indices count from the start of the whole vertex list.
  for (const rt::SubMesh& part : mesh->GetSubMeshes())
    for (int i = 0; part.topology == rt::Topology::Triangles && i < part.indexCount / 3 * 3; ++i)
      indices.push_back(int32_t(mesh->GetAllIndices()[part.firstIndex + i]) + part.baseVertex);
}

rt::Ref<rt::Mesh> IHull::GetMesh() const {
  if (!isValid) return nullptr;
  auto gather = [&]<class V>(V Vertex::*field) {
    std::vector<V> values;
    values.reserve(vertices.size());
    for (const Vertex& vertex : vertices) values.push_back(vertex.*field);
    return values;
  };
  const auto mesh = rt::New<rt::Mesh>();
  mesh->SetVertices(gather(&Vertex::position));
  if (hasNormals) mesh->SetNormals(gather(&Vertex::normal));
  if (hasTangents) mesh->SetTangents(gather(&Vertex::tangent));
  if (hasUvs) mesh->SetUVs(0, gather(&Vertex::uv));
  mesh->SetTriangles(indices);
  return mesh;
}

float IHull::LengthAlongAxis(Vector3 axis) const {
  // Without this an empty half would measure minus infinity, and Split adds the two lengths.
  if (vertices.empty()) return 0;
  float low = INFINITY, high = -INFINITY;
  for (const Vertex& vertex : vertices) {
    low = std::min(low, Dot(axis, vertex.position));
    high = std::max(high, Dot(axis, vertex.position));
  }
  return high - low;
}

void IHull::Split(Vector3 localPointOnPlane, Vector3 localPlaneNormal, bool fillCut, const rt::Ref<UvMapper>& uvMapper,
                  Ptr& resultA, Ptr& resultB) {
  if (fillCut && !uvMapper) throw rt::ArgumentNullException("uvMapper");
  Ptr above = MakeEmpty(), below = MakeEmpty();
  {
    // Splits of one hull wait for each other. One that follows a successful cut finds no vertices,
    // measures 0 and returns two empty halves.
    const std::scoped_lock lock(key);
    const Vector3 normal = rt::NearlyEqual(localPlaneNormal, Vector3()) ? Vector3::Up() : localPlaneNormal;
    Cut cut(*this, localPointOnPlane, normal, *above, *below);
    if (fillCut) cut.Fill(*uvMapper);
    const float lengthA = above->LengthAlongAxis(normal), lengthB = below->LengthAlongAxis(normal),
                both = lengthA + lengthB;
    const float size = std::max({LengthAlongAxis({1, 0, 0}), LengthAlongAxis({0, 1, 0}), LengthAlongAxis({0, 0, 1})});
    // A hull of size 0.5 needs 0.01 * 0.5 = 0.005, and from size 1 on the limit stays 0.01.
    // Testing for more than 0 also prevents a division by 0 below.
    const bool isThick = both > 0 && both >= smallestValidLength * std::min(size, 1.0f);
    // Lengths 0.97 and 0.03 drop the second half. If the plane misses the hull, one half has
    // everything and takes the source's place.
    above->isValid = isThick && lengthA / both >= smallestValidRatio;
    below->isValid = isThick && lengthB / both >= smallestValidRatio;
    if (isThick) {
      isValid = false;
      vertices = {};
      indices = {};
    }
  }
  resultA = std::move(above);
  resultB = std::move(below);
}

LegacyHull::LegacyHull(const rt::Ref<rt::Mesh>& mesh) : IHull(mesh) {
  // Points are filed by how far they lie along a direction in which no regular mesh has rows of them.
  constexpr Vector3 kSlant{0.5363f, 0.6914f, 0.4841f};
  // Holds the first vertex of each place. The pointers stay valid because the vertex list does not
  // grow below.
  std::unordered_multimap<int64_t, const Vertex*> points(vertices.size());
  auto find = [&](Vector3 position, int64_t slice) -> const Vertex* {
    // Rounding can part two close positions, so the neighbours are searched too: 1.49 and 1.51 go
    // to slices 1 and 2.
    for (const int64_t near : {slice, slice - 1, slice + 1})
      for (auto [found, end] = points.equal_range(near); found != end; ++found)
        if (rt::NearlyEqual(found->second->position, position)) return found->second;
    return nullptr;
  };
  for (Vertex& vertex : vertices) {
    const int64_t slice = std::llrint(Dot(vertex.position, kSlant) / (2 * kSamePlace));
    if (const Vertex* same = find(vertex.position, slice)) {
      vertex.point = same->point;
      vertex.position = same->position;
    } else {
      vertex.point = ++lastPoint;
      points.emplace(slice, &vertex);
    }
  }
}

int64_t LegacyHull::GetCutPoint(const Vertex& a, const Vertex& b) {
  // A new entry starts at 0, which marks an edge not cut yet. The key is ordered, and Between
  // passes the upper end first, so both triangles at an edge find the same entry.
  int64_t& point = edgeHits[{a.point, b.point}];
  return point ? point : point = ++lastPoint;
}

}  // namespace Kestrum::Nimbo::ShatterToolkit
