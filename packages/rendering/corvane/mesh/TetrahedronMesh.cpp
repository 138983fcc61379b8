/*
 * Fills a closed surface with tetrahedra and stores the result as content. The surface is centred,
 * stretched and slightly jittered, and inner grid points are added. An incremental Delaunay
 * triangulation then joins the points: each new one removes the tetrahedra whose circumspheres
 * hold it and is joined to the faces of the hole. Flat, outer and poor tetrahedra are filtered out
 * before the points are scaled back. Surface vertices keep their numbers throughout, and the
 * asset's index map relies on that.
 */
#include "rendering/corvane/mesh/TetrahedronMesh.h"

#include "engine/core/Describe.h"
#include "engine/math/Random.h"
#include "engine/scene/content/Authored.h"
#include "rendering/corvane/core/ArrayJobs.h"
#include "rendering/corvane/core/VectorExtensions.h"
#include "rendering/corvane/mesh/BaseMesh.h"
#include "rendering/corvane/mesh/GeometricMesh.h"

namespace Corvane::Shape {

RT_CLASS(TetrahedronMeshAsset, RT_BASES(rt::DataAsset),
         RT_FIELD(m_TetrahedronEdgeIndices).Hidden().With(rt::Serialized),
         RT_FIELD(m_IndexMap).Hidden().With(rt::Serialized),
         RT_FIELD(m_TetrahedronIndices).Hidden().With(rt::Serialized),
         RT_FIELD(m_TetrahedronVertices).Hidden().With(rt::Serialized),
         RT_FIELD(m_NumOriginVertices).Hidden().With(rt::Serialized));

namespace {

// Applies to the stretched points, whose box has no side shorter than about 1, so it stays near a
// ten-thousandth of a side or less.
constexpr float kJitter = 1e-4f;
constexpr auto kPersistent = rt::Allocator::Persistent;
using Corners = std::array<int, 4>;

// The tests of the insertion are made in double precision: jittered points of a grid are too nearly on one sphere.
struct Offset {
  double x, y, z;
  Offset(rt::Vector3 to, rt::Vector3 from)
      : x(double{to.x} - from.x), y(double{to.y} - from.y), z(double{to.z} - from.z) {}
  double Square() const { return x * x + y * y + z * z; }
};
// The determinant of the three offsets, which is six times a signed volume. Swapping two arguments
// flips its sign, so the order of corners matters in both tests below.
double Triple(Offset a, Offset b, Offset c) {
  return a.x * (b.y * c.z - b.z * c.y) + a.y * (b.z * c.x - b.x * c.z) + a.z * (b.x * c.y - b.y * c.x);
}

// Tetrahedra between points whose circumspheres hold no other point. The last four points enclose the others.
class Delaunay {
 public:
  // Starts from one tetrahedron of the four enclosing points and inserts the others in order. A
  // point that Locate cannot place is left out and ends up in no tetrahedron.
  explicit Delaunay(std::span<const rt::Vector3> points) : _points(points) {
    int count = std::ssize(points) - 4;
    _slots.push_back({{count, count + 1, count + 2, count + 3}});
    for (int point = 0; point < count; ++point) {
      if (int slot = Locate(point); slot >= 0) Rebuild(FindCavity(slot, point), point);
    }
  }

  std::vector<Corners> GetInnerTetrahedra() const {
    std::vector<Corners> inner;
    // Freed slots still hold their old corners and must be skipped. With 10 points, numbers 6 to 9
    // are the enclosing ones, so a tetrahedron with such a corner is dropped.
    for (const Slot& slot : _slots) {
      if (!slot.isFree && std::ranges::max(slot.corners) < std::ssize(_points) - 4) inner.push_back(slot.corners);
    }
    return inner;
  }

 private:
  struct Slot {
    Corners corners, neighbors{-1, -1, -1, -1};  // Neighbour k lies across face k.
    // Equals `_mark` when the current search has visited the slot. Raising `_mark` starts a new
    // search without clearing the slots.
    int mark = 0;
    bool isFree = false;
    int FaceCorner(int face, int k) const { return corners[Math::Tetrahedron::GetPlanePointIndex(face, k)]; }
  };

  bool IsBeyond(const Slot& slot, int face, int point) const {
    auto to = [&](int k) { return Offset(_points[slot.FaceCorner(face, k)], _points[point]); };
    return Triple(to(0), to(1), to(2)) < 0;
  }
  // Expands the determinant of the in-sphere test with the point as origin. A point exactly on the
  // sphere counts as outside.
  bool IsInSphere(const Slot& slot, int point) const {
    auto to = [&](int k) { return Offset(_points[slot.corners[k]], _points[point]); };
    Offset a = to(0), b = to(1), c = to(2), d = to(3);
    return a.Square() * Triple(b, c, d) - b.Square() * Triple(a, c, d) + c.Square() * Triple(a, b, d) -
               d.Square() * Triple(a, b, c) >
           0;
  }

  // Walks to the tetrahedron around the point; returns -1 when the walk leaves the mesh or goes in a circle.
  int Locate(int point) {
    ++_mark;
    // Starts at a slot from the last rebuild, which is in use, and steps across the first face
    // that has the point beyond it. Finding the current mark already set means a circle.
    for (int at = _newest; at >= 0 && std::exchange(_slots[at].mark, _mark) != _mark;) {
      int face = 0;
      while (face < 4 && !IsBeyond(_slots[at], face, point)) ++face;
      if (face == 4) return at;
      at = _slots[at].neighbors[face];
    }
    return -1;
  }

  // Marks and lists the tetrahedra whose spheres hold the point.
  std::vector<int> FindCavity(int first, int point) {
    std::vector<int> cavity{first};
    _slots[first].mark = ++_mark;
    for (size_t i = 0; i < cavity.size(); ++i) {
      for (int next : _slots[cavity[i]].neighbors) {
        if (next < 0 || _slots[next].mark == _mark || !IsInSphere(_slots[next], point)) continue;
        _slots[next].mark = _mark;
        cavity.push_back(next);
      }
    }
    return cavity;
  }

  int Add(const Slot& slot) {
    if (_free.empty()) {
      _slots.push_back(slot);
      return std::ssize(_slots) - 1;
    }
    int index = _free.back();
    _free.pop_back();
    _slots[index] = slot;
    return index;
  }

  // Joins each outer face of the cavity with the point.
  void Rebuild(const std::vector<int>& cavity, int point) {
    std::map<std::pair<int, int>, std::pair<int, int>> openFaces;  // By their edge opposite the point: slot and face.
    for (int index : cavity) {
      // This must be a copy, because Add can grow `_slots` and move its elements.
      Slot old = _slots[index];
      for (int face = 0; face < 4; ++face) {
        int outside = old.neighbors[face];
        if (outside >= 0 && _slots[outside].mark == _mark) continue;
        // Reversing the face keeps the orientation that the sign tests need, now that the new
        // point is the fourth corner. Face 0 is the one shared with the outside; faces 1 to 3
        // touch the point.
        Corners corners{old.FaceCorner(face, 2), old.FaceCorner(face, 1), old.FaceCorner(face, 0), point};
        _newest = Add({corners, {outside, -1, -1, -1}});
        if (outside >= 0) std::ranges::replace(_slots[outside].neighbors, index, _newest);
        for (int k = 0; k < 3; ++k) {
          // An edge of the hole's border belongs to two outer faces. The first visit stores its
          // slot and face, the second links both new tetrahedra. A hole of one tetrahedron gives 4
          // new ones, whose 12 visits pair up at 6 edges.
          auto [entry, isNew] = openFaces.try_emplace(std::minmax(corners[k], corners[(k + 1) % 3]), _newest, k + 1);
          if (isNew) continue;
          auto [other, otherFace] = entry->second;
          _slots[other].neighbors[otherFace] = _newest;
          _slots[_newest].neighbors[k + 1] = other;
        }
      }
    }
    // Freed only now, so that Add cannot overwrite a cavity slot while its corners, neighbours or
    // mark are still needed.
    for (int index : cavity) _slots[index].isFree = true;
    _free.insert(_free.end(), cavity.begin(), cavity.end());
  }

  std::span<const rt::Vector3> _points;
  std::vector<Slot> _slots;
  std::vector<int> _free;
  int _mark = 0, _newest = 0;
};

void AddInnerSamples(std::vector<rt::Vector3>& points, const GeometricMesh& surface, const rt::Bounds& box,
                     int resolution) {
  float step = Vector3Extension::MaxValue(box.GetSize()) / resolution;
  rt::Vector3Int num = Vector3Extension::GetIndex(box.GetSize(), step) + rt::Vector3Int{1, 1, 1};
  std::vector<std::optional<rt::Vector3>> samples(num.x * num.y * num.z);
  // The base seed is drawn once, before the parallel run, and each sample adds its own number, so
  // the order of the threads does not affect the points.
  auto sample = [&, seed = rt::Random::Range(0, 1000)](int k) {
    // With `num` (5, 3, 3), sample 25 is cell (2, 2, 1), as 2 * 9 + 2 * 3 + 1 = 25.
    rt::Vector3 cell{float(k / (num.y * num.z)), float(k / num.z % num.y), float(k % num.z)};
    rt::Vector3 point = box.Min() + cell * step + rt::SeededRandom::FromIndex(k + seed).NextVector3() * kJitter;
    if (surface.Contain(point, step / 2)) samples[k] = point;
  };
  Core::RunParallel(sample, std::ssize(samples));
  for (const auto& point : samples) {
    if (point) points.push_back(*point);
  }
}

// Two tetrahedra with a common face have 12 pairs, 3 of them repeated, and give 9 edges. They stay
// in the order of first appearance.
std::vector<int> ListDistinctEdges(const std::vector<int>& indices) {
  std::vector<int> edges;
  std::set<std::pair<int, int>> seen;
  for (size_t first = 0; first < indices.size(); first += 4) {
    for (auto [a, b] : {std::pair{0, 1}, {0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}}) {
      auto [low, high] = std::minmax(indices[first + a], indices[first + b]);
      if (seen.emplace(low, high).second) edges.insert(edges.end(), {low, high});
    }
  }
  return edges;
}

}  // namespace

TetrahedronMesh::TetrahedronMesh(rt::NativeArray<rt::Vector3> originVertices, rt::NativeArray<int> originIndices,
                                 int resolution, float minimumQuaility) {
  // The resolution is a divisor, and the number of grid points is an int: 1300 steps along each
  // side of a cube would already overflow it.
  if (resolution < 1 || resolution > 1000) throw rt::ArgumentOutOfRangeException("resolution");
  rt::Bounds origin = Vector3ArrayExtension::GetBounds(originVertices);
  // A size of (4, 0.5, 1) is stretched by (1, 2, 1) to (4, 1, 1). A side of zero gives an infinite
  // factor, and the check for finite values below catches the result.
  rt::Vector3 size = origin.GetSize(), shrink{std::min(size.x, 1.f), std::min(size.y, 1.f), std::min(size.z, 1.f)};
  rt::Vector3 stretch{1 / shrink.x, 1 / shrink.y, 1 / shrink.z};
  // The work is done around zero, where floats are fine enough for the jitter.
  rt::ScopedArray<rt::Vector3> scaled(originVertices.GetLength());
  std::ranges::transform(originVertices, scaled.begin(), [&](rt::Vector3 v) { return (v - origin.center) * stretch; });
  if (!std::ranges::all_of(scaled, [](rt::Vector3 v) { return std::isfinite(v.SqrMagnitude()); }))
    throw rt::ArgumentException("The surface is flat or not finite.", "originVertices");
  GeometricMesh surface(scaled, originIndices);

  rt::ScopedArray jittered(rt::NativeArray<rt::Vector3>(scaled, rt::Allocator::TempJob));
  Vector3ArrayExtension::Jitter(jittered, rt::Random::Range(0, 1000), kJitter);
  rt::Bounds box = Vector3ArrayExtension::GetBounds(jittered);
  std::vector<rt::Vector3> points(jittered.begin(), jittered.end());
  AddInnerSamples(points, surface, box, resolution);
  // The four points go last, where Delaunay expects them. Their faces lie 5 / sqrt(5), about 2.2,
  // box diagonals from zero, while the box reaches about half a diagonal.
  float far = 5 * box.GetSize().Magnitude();
  points.insert(points.end(), {{-far, 0, -far}, {far, 0, -far}, {0, far, far}, {0, -far, far}});
  std::vector<Corners> found = Delaunay(points).GetInnerTetrahedra();

  points.resize(points.size() - 4);
  // The same points with the jitter taken off the surface vertices; inner points keep theirs.
  std::vector<rt::Vector3> exact = points;
  std::ranges::copy(scaled, exact.begin());
  std::vector<float> quality(found.size());  // 0 for what is flat or outside
  auto measure = [&](int i) {
    auto shapeIn = [&corners = found[i]](const std::vector<rt::Vector3>& at) {
      return Math::Tetrahedron{at[corners[0]], at[corners[1]], at[corners[2]], at[corners[3]]};
    };
    // Without the jitter, slivers show that they are flat. With it, the rays from a centre do not slip through the
    // edges of a symmetrical surface.
    const float own = shapeIn(exact).GetQuality();
    if (own >= 1e-4f && surface.Contain(shapeIn(points).GetCenter(), 0)) quality[i] = own;
  };
  Core::RunParallel(measure, std::ssize(found));
  // What no tetrahedron holds would fall off a soft body.
  std::vector<float> best(points.size());
  for (size_t i = 0; i < found.size(); ++i) {
    for (int corner : found[i]) best[corner] = std::max(best[corner], quality[i]);
  }
  std::vector<int> kept;
  for (size_t i = 0; i < found.size(); ++i) {
    // Comparing floats for equality works here because `best` holds copies of these same values.
    // With a minimum of 0.3, a surface vertex whose tetrahedra reach 0.1 and 0.2 keeps the one of
    // 0.2.
    auto needs = [&](int corner) { return corner < originVertices.GetLength() && best[corner] == quality[i]; };
    if (quality[i] > 0 && (quality[i] >= minimumQuaility || std::ranges::any_of(found[i], needs)))
      kept.insert(kept.end(), found[i].begin(), found[i].end());
  }

  for (rt::Vector3& point : points) point = point * shrink + origin.center;
  // Puts back the exact input, since scaling there and back rounds. Points without a tetrahedron
  // stay in the array too, so that the indices remain valid.
  std::ranges::copy(originVertices, points.begin());
  vertices = {points, kPersistent};
  indices = {kept, kPersistent};
  edgeIndices = {ListDistinctEdges(kept), kPersistent};
}

TetrahedronMesh TetrahedronMesh::Clone() const {
  TetrahedronMesh copy;
  copy.vertices = {vertices, kPersistent};
  copy.indices = {indices, kPersistent};
  copy.edgeIndices = {edgeIndices, kPersistent};
  return copy;
}

void TetrahedronMesh::Dispose() { NativeArrayExtension::Release(vertices, indices, edgeIndices); }

Math::Tetrahedron TetrahedronMesh::GetTetrahedron(int index) const {
  auto corner = [&](int k) { return vertices[indices[4 * index + k]]; };
  return {corner(0), corner(1), corner(2), corner(3)};
}

rt::Ref<TetrahedronMeshAsset> TetrahedronMeshAsset::Create(const rt::Mesh& mesh, int resolution, float minimumQuality) {
  // Its destructor frees the arrays also when the constructor of the solid throws.
  struct Temporaries {
    BaseMesh surface;
    rt::NativeArray<int> map;
    TetrahedronMesh solid;
    ~Temporaries() {
      surface.Dispose();
      map.Dispose();
      solid.Dispose();
    }
  } made{BaseMesh(mesh, rt::Allocator::TempJob)};
  // In a large mesh, rounding sets the two sides of a seam farther apart.
  const float size = Vector3Extension::MaxValue(made.surface.GetBounds().GetSize());
  // A size of 50 gives a threshold of 0.00005; sizes up to 1 give 0.000001.
  made.surface.MergeVertex(1e-6f * std::max(size, 1.0f), made.map);
  made.solid = {made.surface.GetVertices(), made.surface.GetIndices(), resolution, minimumQuality};

  auto asset = rt::DataAsset::Create<TetrahedronMeshAsset>();
  asset->m_TetrahedronEdgeIndices.assign(made.solid.edgeIndices.begin(), made.solid.edgeIndices.end());
  asset->m_TetrahedronIndices.assign(made.solid.indices.begin(), made.solid.indices.end());
  asset->m_TetrahedronVertices.assign(made.solid.vertices.begin(), made.solid.vertices.end());
  // The map leads to welded surface vertices. It also fits the tetrahedral mesh, because that mesh
  // begins with those vertices in the same order.
  asset->m_IndexMap.assign(made.map.begin(), made.map.end());
  asset->m_NumOriginVertices = made.surface.GetVertices().GetLength();
  return asset;
}

TetrahedronMesh TetrahedronMeshAsset::GetTetrahedronMesh(rt::Allocator allocator) const {
  TetrahedronMesh mesh;
  mesh.vertices = {m_TetrahedronVertices, allocator};
  mesh.indices = {m_TetrahedronIndices, allocator};
  mesh.edgeIndices = {m_TetrahedronEdgeIndices, allocator};
  return mesh;
}

}  // namespace Corvane::Shape
