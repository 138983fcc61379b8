#include "engine/render/Ribbon.h"

#include <bit>

#include "engine/render/Camera.h"

namespace rt {

// The cosine of half the turn from which on a bend has a flat corner. Cut along their middle, softer ones reach as much
// farther out, unless a part beside them is short: the tiny steps of a slow hand have no corners.
static constexpr float kSharp = 0.7f;

const Ref<Material>& Ribbon::GetDefaultMaterial() {
  static Ref<Material> common;
  if (!common) common = New<Material>(Shader::Find("Sprites/Default"));
  return common;
}

Bounds Ribbon::GetBounds(std::span<const Vector3> points, const Look& look) {
  Bounds bounds{points.empty() ? Vector3() : points[0], {}};
  for (Vector3 point : points) bounds.Encapsulate(point);
  bounds.extents += Vector3::One() * (std::max(std::abs(look.startWidth), std::abs(look.endWidth)) / (2 * kSharp));
  return bounds;
}

static WeakRef<Camera> drawnCamera;

void Ribbon::TurnTo(const Ref<Camera>& camera) { drawnCamera = camera; }

Ref<Mesh> Ribbon::GetMesh(const Ref<Camera>& camera) {
  std::erase_if(_views, [](const View& view) { return !view.camera.Lock(); });
  auto view = std::ranges::find_if(_views, [&](const View& view) { return view.camera.Lock() == camera; });
  return (view != _views.end() ? *view : _views.emplace_back(View{camera, New<Mesh>()})).mesh;
}

void Ribbon::Draw(std::span<const Vector3> points, const Look& look, const Ref<Material>& material,
                  std::vector<RendererDraw>& draws) {
  const int last = int(points.size()) - 1;
  if (last < 1 || !material) return;
  const Ref<Camera> camera = drawnCamera.Lock();
  const Ref<Mesh> mesh = GetMesh(camera);
  // The camera of a mirror looks where its matrix says, not where its object does.
  const Matrix4x4 toWorld =
      camera ? camera->GetCameraToWorldMatrix() : Matrix4x4::TRS({}, Quaternion::Identity(), {1, 1, -1});
  const Vector3 eye = toWorld.GetPosition(), forward = toWorld.MultiplyVector(-Vector3::Forward());
  const bool isFlat = !camera || camera->GetIsOrthographic();
  _positions.clear();
  _uvs.clear();
  _colors.clear();
  auto getWidth = [&](int point) { return Lerp(look.startWidth, look.endWidth, float(point) / last); };
  auto addPair = [&](int point, Vector3 across) {
    const float along = float(point) / last;
    across = across * getWidth(point);
    for (float side : {0.f, 1.f}) {
      _positions.push_back(points[point] + across * (side - 0.5f));
      _uvs.push_back({along, side});
      _colors.push_back(Lerp(look.startColor, look.endColor, along).To32());
    }
  };
  Vector3 before;  // across the part that arrives at a point
  float lengthBefore = 0;
  for (int i = 0; i <= last; ++i) {
    const Vector3 part = i < last ? points[i + 1] - points[i] : Vector3();
    const float length = part.Magnitude(), shorter = std::min(std::exchange(lengthBefore, length), length);
    const Vector3 sight = isFlat ? forward : (points[i] - eye).Normalized();
    Vector3 after = Cross(part, sight).Normalized();
    if (after == Vector3()) after = before;
    if (before == Vector3()) before = after;
    // Both parts keep their full width up to the point.
    const Vector3 middle = (before + after).Normalized();
    const float reach = Dot(middle, before);
    if (reach > kSharp) {
      addPair(i, shorter > std::abs(getWidth(i)) / 2 ? middle / reach : middle);
    } else {
      addPair(i, before);
      addPair(i, after);
    }
    before = after;
  }
  // The mesh only grows; the vertices that it has to spare repeat the last pair.
  const int pairs = std::max(int(std::bit_ceil(_positions.size() / 2)), mesh->GetVertexCount() / 2);
  while (int(_positions.size()) < 2 * pairs) addPair(last, before);
  const bool hasGrown = mesh->GetVertexCount() != 2 * pairs;
  mesh->SetVertices(_positions);
  mesh->SetUVs(0, _uvs);
  mesh->SetColors(_colors);
  if (hasGrown) {
    std::vector<int> triangles;
    for (int pair = 0; pair + 1 < pairs; ++pair)
      for (int corner : {0, 3, 1, 0, 2, 3}) triangles.push_back(2 * pair + corner);
    mesh->SetTriangles(triangles);
  }
  draws.push_back({mesh, 0, material, Matrix4x4::Identity(), nullptr});
}

}  // namespace rt
