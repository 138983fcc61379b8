#pragma once
#include <map>
#include <mutex>

#include "engine/graphics/Mesh.h"
#include "play/shatter-toolkit/UvMapper.h"

namespace Kestrum::Nimbo::ShatterToolkit {

enum class HullType : int32_t { FastHull = 0, LegacyHull = 1 };
RT_ENUM(HullType, FastHull, LegacyHull)

// A copy of a closed mesh that a plane can cut in two, in the mesh's own space. All its sub-meshes become one.
class IHull {
 public:
  using Ptr = std::shared_ptr<IHull>;
  // A hull that is thinner than this length is not cut; for one that is smaller than 1 all over, the length shrinks
  // with it. A half that has less than this share of the thickness is dropped.
  static constexpr float smallestValidLength = 0.01f, smallestValidRatio = 0.05f;

  virtual ~IHull() = default;
  // A hull that has been split, or dropped, is empty.
  bool IsEmpty() const { return !isValid || vertices.size() < 3 || indices.size() < 3; }
  // Returns a new mesh, or none for a hull that has been split or dropped.
  rt::Ref<rt::Mesh> GetMesh() const;
  // A hull that is too thin stays as it is, and both halves are empty.
  // The first half is the one that the normal points to, and has what lies on the plane. Filling needs a mapper.
  void Split(rt::Vector3 localPointOnPlane, rt::Vector3 localPlaneNormal, bool fillCut,
             const rt::Ref<UvMapper>& uvMapper, Ptr& resultA, Ptr& resultB);
  float LengthAlongAxis(rt::Vector3 axis) const;

 protected:
  struct Vertex {
    rt::Vector3 position, normal;
    rt::Vector4 tangent;
    rt::Vector2 uv;
    int64_t point = 0;  // vertices at one place have the same, where the kind of hull knows that
  };
  struct CutEdge {
    Vertex start, end;
  };

  IHull() = default;
  explicit IHull(const rt::Ref<rt::Mesh>& mesh);
  virtual Ptr MakeEmpty() const = 0;
  // Returns the point of the vertex that a cut makes between these two.
  virtual int64_t GetCutPoint(const Vertex& a, const Vertex& b) = 0;
  // Returns 0 for vertices that are one, and else a number that grows with their distance.
  virtual float GetGap(const Vertex& a, const Vertex& b) const = 0;

  std::vector<Vertex> vertices;

 private:
  class Cut;
  std::mutex key;
  bool isValid = true, hasNormals = false, hasTangents = false, hasUvs = false;
  std::vector<int32_t> indices;
};

// Finds the outline of a cut by which ends of its edges lie nearest.
class FastHull : public IHull {
 public:
  FastHull() = default;
  explicit FastHull(const rt::Ref<rt::Mesh>& mesh) : IHull(mesh) {}

 protected:
  Ptr MakeEmpty() const override { return std::make_shared<FastHull>(); }
  int64_t GetCutPoint(const Vertex&, const Vertex&) override { return 0; }
  float GetGap(const Vertex& a, const Vertex& b) const override { return (a.position - b.position).SqrMagnitude(); }
};

// Welds vertices at one place into a point, and finds the outline of a cut by the points that its edges share.
class LegacyHull : public IHull {
 public:
  LegacyHull() = default;
  explicit LegacyHull(const rt::Ref<rt::Mesh>& mesh);

 protected:
  Ptr MakeEmpty() const override { return std::make_shared<LegacyHull>(); }
  int64_t GetCutPoint(const Vertex& a, const Vertex& b) override;
  float GetGap(const Vertex& a, const Vertex& b) const override {
    return a.point == b.point ? 0 : 1 + (a.position - b.position).SqrMagnitude();
  }

 private:
  std::map<std::pair<int64_t, int64_t>, int64_t> edgeHits;  // by the points at the ends of the edge
};

}  // namespace Kestrum::Nimbo::ShatterToolkit
