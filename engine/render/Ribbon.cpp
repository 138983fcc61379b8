#include "engine/render/Ribbon.h"

#include <bit>

#include "engine/render/Camera.h"

namespace rt {

const Ref<Material>& Ribbon::GetDefaultMaterial() {
  static Ref<Material> common;
  if (!common) common = New<Material>(Shader::Find("Sprites/Default"));
  return common;
}

Bounds Ribbon::GetBounds(std::span<const Vector3> points, const Look& look) {
  Bounds bounds{points.empty() ? Vector3() : points[0], {}};
  for (Vector3 point : points) bounds.Encapsulate(point);
  bounds.extents += Vector3::One() * (std::max(std::abs(look.startWidth), std::abs(look.endWidth)) / 2);
  return bounds;
}

void Ribbon::TurnTo(const Ref<Camera>& camera) {
  _forward = camera->GetTransform()->GetForward();
  std::erase_if(_views, [](const View& view) { return !view.camera.Lock(); });
  auto view = std::ranges::find_if(_views, [&](const View& view) { return view.camera.Lock() == camera; });
  _mesh = (view != _views.end() ? *view : _views.emplace_back(View{camera, New<Mesh>()})).mesh;
}

void Ribbon::Draw(std::span<const Vector3> points, const Look& look, const Ref<Material>& material,
                  std::vector<RendererDraw>& draws) {
  const int last = int(points.size()) - 1;
  if (last < 1 || !material) return;
  if (!_mesh) _mesh = New<Mesh>();
  // The mesh only grows; the vertices that it has to spare repeat the last pair.
  const int pairs = std::max(int(std::bit_ceil(points.size())), _mesh->GetVertexCount() / 2);
  _positions.clear();
  _uvs.clear();
  _colors.clear();
  for (int pair = 0; pair < pairs; ++pair) {
    const int i = std::min(pair, last);
    const float along = float(i) / last;
    const Vector3 way = points[std::min(i + 1, last)] - points[std::max(i - 1, 0)];
    const Vector3 across = Cross(way, _forward).Normalized() * Lerp(look.startWidth, look.endWidth, along);
    for (float side : {0.f, 1.f}) {
      _positions.push_back(points[i] + across * (side - 0.5f));
      _uvs.push_back({along, side});
      _colors.push_back(Lerp(look.startColor, look.endColor, along).To32());
    }
  }
  const bool hasGrown = _mesh->GetVertexCount() != 2 * pairs;
  _mesh->SetVertices(_positions);
  _mesh->SetUVs(0, _uvs);
  _mesh->SetColors(_colors);
  if (hasGrown) {
    std::vector<int> triangles;
    for (int pair = 0; pair + 1 < pairs; ++pair)
      for (int corner : {0, 1, 3, 0, 3, 2}) triangles.push_back(2 * pair + corner);
    _mesh->SetTriangles(triangles);
  }
  draws.push_back({_mesh, 0, material, Matrix4x4::Identity(), nullptr});
}

}  // namespace rt
