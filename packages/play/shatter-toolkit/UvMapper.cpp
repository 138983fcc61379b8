/*
 * Lays two axes into the plane of a cut and turns each point's place along them into tangents and
 * texture coordinates. Map finds the places and their bounds, then hands them to the Fit of the
 * derived class, which rewrites them in place. Both halves get the same coordinates; only the sign
 * of their tangents differs.
 */
#include "play/shatter-toolkit/UvMapper.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::ShatterToolkit {

using rt::Vector2;
using rt::Vector3;

void UvMapper::Map(std::span<const Vector3> points, Vector3 planeNormal, Tangents& tangentsA, Tangents& tangentsB,
                   Uvs& uvsA, Uvs& uvsB) {
  Vector3 u = Cross(planeNormal, Vector3::Up());
  // A normal along Up makes the first product zero, so Forward stands in.
  u = (rt::NearlyEqual(u, Vector3()) ? Cross(planeNormal, Vector3::Forward()) : u).Normalized();
  const Vector3 v = Cross(u, planeNormal).Normalized();
  tangentsA.assign(points.size(), {u.x, u.y, u.z, 1});
  tangentsB.assign(points.size(), {u.x, u.y, u.z, -1});
  uvsA.clear();
  Vector2 min{INFINITY, INFINITY}, max = -min;
  for (const Vector3 point : points) {
    const Vector2 place = uvsA.emplace_back(Vector2{Dot(point, u), Dot(point, v)});
    min = {std::min(min.x, place.x), std::min(min.y, place.y)};
    max = {std::max(max.x, place.x), std::max(max.y, place.y)};
  }
  const rt::Matrix4x4& toWorld = GetTransform()->GetLocalToWorldMatrix();
  Fit(uvsA, min, max, {toWorld.MultiplyVector(u).Magnitude(), toWorld.MultiplyVector(v).Magnitude()});
  uvsB = uvsA;
}

void TargetUvMapper::Fit(Uvs& uvs, Vector2 min, Vector2 max, Vector2 unit) const {
  Vector2 middle = (min + max) / 2, half = (max - min) / 2;
  // With half (2, 1) and a unit of (1, 1) both halves become 2, so y fills only the middle half of
  // the texture.
  if (square) {
    const float reach = std::max(half.x * unit.x, half.y * unit.y);
    half = {reach / unit.x, reach / unit.y};
  }
  if (centerMeshOrigo) {
    half += {std::abs(middle.x), std::abs(middle.y)};
    middle = {};
  }
  // A cut without width gets 0.5 instead of a division by zero.
  auto across = [](float c, float reach) { return reach > 0 ? 0.5f + c / (2 * reach) : 0.5f; };
  for (Vector2& uv : uvs)
    uv = offset + Vector2{across(uv.x - middle.x, half.x), across(uv.y - middle.y, half.y)} * tiling;
}

void WorldUvMapper::Fit(Uvs& uvs, Vector2 min, Vector2, Vector2) const {
  for (Vector2& uv : uvs) uv = (uv - min) * scale;
}

RT_CLASS(UvMapper, RT_BASES(rt::Behaviour));
RT_CLASS(TargetUvMapper, RT_BASES(UvMapper), RT_FIELD(tiling), RT_FIELD(offset), RT_FIELD(square),
         RT_FIELD(centerMeshOrigo));
RT_CLASS(WorldUvMapper, RT_BASES(UvMapper), RT_FIELD(scale));

}  // namespace Kestrum::Nimbo::ShatterToolkit
