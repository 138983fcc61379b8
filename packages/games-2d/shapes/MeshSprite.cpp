#include "games-2d/shapes/MeshSprite.h"

#include "engine/core/Describe.h"
#include "engine/scene/SceneObject.h"
#include "games-2d/shapes/GridShape.h"

namespace Kestrum::Modules {

RT_CLASS(MeshSprite, RT_BASES(rt::Component), RT_FIELD(texture), RT_FIELD(meshSpriteType), RT_FIELD(row), RT_FIELD(col),
         RT_FIELD(width), RT_FIELD(height), RT_FIELD(anchor), RT_FIELD(vertices), RT_FIELD(uvs), RT_FIELD(triangles));

rt::Ref<rt::Mesh> MeshSprite::GetMesh() {
  if (m_mesh) return m_mesh;
  m_mesh = rt::New<rt::Mesh>();
  m_mesh->SetName("MeshSprite");
  GetSceneObject()->GetOrAddComponent<rt::MeshFilter>()->mesh = m_mesh;
  return m_mesh;
}

rt::Ref<rt::Material> MeshSprite::GetMaterial() {
  if (m_material) return m_material;
  const auto renderer = GetSceneObject()->GetOrAddComponent<rt::MeshRenderer>();
  if (!renderer->GetSharedMaterial())
    renderer->SetSharedMaterial(rt::New<rt::Material>(rt::Shader::Find("Sprites/Default")));
  return m_material = renderer->GetMaterial();
}

void MeshSprite::SetTexture(const rt::Ref<rt::Texture>& value) {
  if (!value) return;
  GetMaterial()->SetMainTexture(value);
  // When a script adds this, the grid has no size: there was no texture to give it. A mesh of the script's own stays.
  const bool isPoint = !vertices.empty() && std::ranges::count(vertices, rt::Vector3()) == std::ssize(vertices);
  if (isPoint) SetSize(value->GetWidth() / 100.f, value->GetHeight() / 100.f);
}

void MeshSprite::UpdateMeshData() {
  const rt::Ref<rt::Mesh> mesh = GetMesh();
  mesh->Clear();
  mesh->SetVertices(vertices);
  mesh->SetUVs(0, std::span<const rt::Vector2>(uvs));
  mesh->SetTriangles(triangles);
}

void MeshSprite::SetMeshData(std::vector<rt::Vector3> newVertices, std::vector<rt::Vector2> newUVs,
                             std::vector<int> newTriangles) {
  vertices = std::move(newVertices);
  uvs = std::move(newUVs);
  triangles = std::move(newTriangles);
  UpdateMeshData();
}

void MeshSprite::SetMeshData(int newRow, int newCol, std::optional<float> w, std::optional<float> h,
                             std::optional<rt::Vector2> anchorPoint) {
  GridShape grid(newRow, newCol, {w.value_or(width), h.value_or(height)}, anchorPoint.value_or(anchor));
  row = newRow;
  col = newCol;
  anchor = anchorPoint.value_or(anchor);
  width = w.value_or(width);
  height = h.value_or(height);
  SetMeshData(std::move(grid.vertices), std::move(grid.uvs), std::move(grid.triangles));
}

void MeshSprite::SetVertices(std::vector<rt::Vector3> value) {
  GetMesh()->SetVertices(value);
  vertices = std::move(value);
}

void MeshSprite::SetUVs(std::vector<rt::Vector2> value) {
  GetMesh()->SetUVs(0, std::span<const rt::Vector2>(value));
  uvs = std::move(value);
}

void MeshSprite::SetTriangles(std::vector<int> value) {
  GetMesh()->SetTriangles(value);
  triangles = std::move(value);
}

void MeshSprite::SetSize(float w, float h) {
  SetVertices(GridShape::GetPoints(row, col, {w, h}, anchor));
  width = w;
  height = h;
}

void MeshSprite::SetAnchor(float x, float y) {
  anchor = {x, y};
  SetSize(width, height);
}

void MeshSprite::OnCreated() {
  const rt::Ref<rt::Material> material = GetMaterial();
  if (texture) material->SetMainTexture(texture);
  if (meshSpriteType == MeshSpriteType::Triangles) return UpdateMeshData();
  const auto size = [](float authored, int pixels) { return authored < 0 ? pixels / 100.f : authored; };
  const rt::Ref<rt::Texture> shown = material->GetMainTexture();  // maybe given while the object was hidden
  SetMeshData(row, col, size(width, shown ? shown->GetWidth() : 0), size(height, shown ? shown->GetHeight() : 0));
}

}  // namespace Kestrum::Modules
