#pragma once
#include "engine/graphics/Mesh.h"

namespace Kestrum::GamePlay {

struct StandardVertexAttributes {
  rt::Vector3 pos, normal;
  rt::Color32 tangent;
  rt::Vector2 uv0;

  void Set(rt::Vector3 p, rt::Vector3 n, rt::Color32 t, rt::Vector2 uv) { *this = {p, n, t, uv}; }
  float GetPosX() const { return pos.x; }
  void SetPosX(float value) { pos.x = value; }
  float GetPosY() const { return pos.y; }
  void SetPosY(float value) { pos.y = value; }
  float GetPosZ() const { return pos.z; }
  void SetPosZ(float value) { pos.z = value; }
};
static_assert(sizeof(StandardVertexAttributes) == 36);

struct VertexLayout {
  static const std::vector<rt::VertexElement> Standard;
};

// A flat grid over the unit square around the origin, facing up, with its diagonals as on a chessboard.
class PlaneMesh {
 public:
  PlaneMesh() = default;
  // Makes room for so many cells along each side. An ArgumentOutOfRangeException outside 1 to 255.
  explicit PlaneMesh(int32_t size);
  PlaneMesh(int32_t width, int32_t height, std::vector<StandardVertexAttributes> v, std::vector<uint16_t> i)
      : _vertices(std::move(v)), _indices(std::move(i)), _width(width), _height(height) {}

  // These two count vertices.
  int32_t GetWidth() const { return _width; }
  int32_t GetHeight() const { return _height; }
  std::vector<StandardVertexAttributes>& GetVertices() { return _vertices; }
  std::vector<uint16_t>& GetIndices() { return _indices; }

  void CreateVertex();
  void CreateIndex();
  void Apply(const rt::Ref<rt::Mesh>& mesh) const;

 private:
  std::vector<StandardVertexAttributes> _vertices;
  std::vector<uint16_t> _indices;
  int32_t _width = 0, _height = 0;
};

// Such a grid with its mesh.
//
//   StandardPlane plane;  plane.SetWidth(32);  plane.Create();  filter->mesh = plane.GetCurMesh();
class StandardPlane {
 public:
  // The vertices along a side. Fewer than two are ignored.
  int32_t GetWidth() const { return _width; }
  void SetWidth(int32_t value) { _width = value > 1 ? value : _width; }
  PlaneMesh& GetIdentity() { return _planeMesh; }
  const rt::Ref<rt::Mesh>& GetCurMesh() const { return _mesh; }
  bool IsCreate() const { return _isCreate; }

  void Create();
  // Above a width of 255 it logs an error, changes nothing and returns false.
  bool CreateData();
  // Makes a new mesh of the data. Data that make no mesh throw, and leave the old one.
  void ApplyAfterCreate();
  void CreateByData(int32_t width, int32_t height, std::vector<StandardVertexAttributes> vertices,
                    std::vector<uint16_t> triangles);
  // The mesh and the data stay.
  void Dispose() { _isCreate = false; }

 private:
  int32_t _width = 0;
  PlaneMesh _planeMesh;
  bool _isCreate = false;
  rt::Ref<rt::Mesh> _mesh;
};

}  // namespace Kestrum::GamePlay
