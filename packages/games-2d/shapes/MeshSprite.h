#pragma once
#include <optional>

#include "engine/core/Enum.h"
#include "engine/render/MeshRenderer.h"

namespace Kestrum::Modules {

// Draws a texture on a grid, whose points scripts move, stretch and map anew. The object's MeshFilter and MeshRenderer
// are added where they are missing.
class MeshSprite : public rt::Component {
  RT_OBJECT(MeshSprite)
  enum class MeshSpriteType : int32_t {
    Mesh = 0,       // a grid is made from the numbers below
    Triangles = 1,  // the authored arrays are used as they are
  };
  RT_NESTED_ENUM(MeshSpriteType, Mesh, Triangles)

  rt::Ref<rt::Texture> texture;
  MeshSpriteType meshSpriteType = MeshSpriteType::Mesh;
  int row = 2;  // points along x
  int col = 2;  // points along y
  // In units. Below 0 at the start, the texture's size counts, at 100 pixels a unit.
  float width = -1, height = -1;
  rt::Vector2 anchor{0.5f, 0.5f};
  std::vector<rt::Vector3> vertices;
  std::vector<rt::Vector2> uvs;
  std::vector<int> triangles;

  // These return its own mesh, and its own copy of the renderer's material. A copy of the object has others: it bends
  // and is painted by itself.
  rt::Ref<rt::Mesh> GetMesh();
  rt::Ref<rt::Material> GetMaterial();

  // None changes nothing. The field `texture` stays as it is.
  void SetTexture(const rt::Ref<rt::Texture>& value);
  // Gives the mesh the three arrays.
  void UpdateMeshData();
  void SetMeshData(std::vector<rt::Vector3> vertices, std::vector<rt::Vector2> uvs, std::vector<int> triangles);
  // Makes a grid. What is left out stays as it was.
  void SetMeshData(int row, int col, std::optional<float> w = {}, std::optional<float> h = {},
                   std::optional<rt::Vector2> anchorPoint = {});

  // These replace one array, in the mesh too.
  void SetVertices(std::vector<rt::Vector3> value);
  void SetUVs(std::vector<rt::Vector2> value);
  void SetTriangles(std::vector<int> value);
  const std::vector<rt::Vector3>& GetVertices() const { return vertices; }
  const std::vector<rt::Vector2>& GetUVs() const { return uvs; }
  const std::vector<int>& GetTriangles() const { return triangles; }
  // These move the points of the grid.
  void SetSize(float w, float h);
  void SetAnchor(float x, float y);

 protected:
  void OnCreated() override;

 private:
  rt::Ref<rt::Mesh> m_mesh;
  rt::Ref<rt::Material> m_material;
};

}  // namespace Kestrum::Modules
