/*
 * Models the reach of a spot light as a full cone and as a cone between two discs, and derives
 * bounds, ray hits and meshes from them. Both kinds of engine light go through Take, which reads
 * position and direction from a matrix and turns degrees into radians. A CappedCone gets its axis
 * from a Spot. Its ray test and its mesh both use a frame with the bottom disc at the origin and
 * the axis along z.
 */
#include "rendering/corvane/math/LightShapes.h"

#include <bit>

#include "engine/core/Exception.h"
#include "engine/render/Culling.h"
#include "engine/scene/Transform.h"

namespace Corvane::Math {

Spot::Spot(rt::Vector3 position, rt::Vector3 direction, float range, float angle)
    : m_Position{position.x, position.y, position.z, range}, m_Direction{.w = angle} {
  // SetDirection keeps w, so the angle stored by the initialiser survives.
  SetDirection(direction.Normalized());
}

Spot::Spot(const rt::VisibleLight& light) { Take(light); }

Spot::Spot(const rt::Light& light) {
  auto transform = light.GetTransform();
  Take({.range = light.range,
        .spotAngle = light.spotAngle,
        .localToWorld = rt::Matrix4x4::TRS(transform->GetPosition(), transform->GetRotation(), rt::Vector3::One())});
}

void Spot::Take(const rt::VisibleLight& light) {
  SetPosition(light.localToWorld.GetPosition());
  // Column 2 is the light's local z axis in world space; normalising takes out any scale in the
  // matrix.
  SetDirection(light.localToWorld.GetColumn(2).XYZ().Normalized());
  SetRange(light.range);
  SetAngle(light.spotAngle * rt::kDegToRad);
}

rt::Vector4 Spot::GetSphere() const {
  float range = GetRange(), rim = range * std::tan(GetAngle() / 2);
  // This centre is equally far from the tip and the rim: range 8 and rim 4 give 5, and the radius
  // is 5 too. Beyond 90 degrees it would pass the end disc, so it stops there and the rim alone
  // sets the radius.
  float along = range > 0 ? std::min((range * range + rim * rim) / (2 * range), range) : 0;
  return Sphere(GetPosition() + GetDirection() * along, std::hypot(rim, range - along));
}

// The bottom disc sits at the light and the top disc at the end of the range, where 60 degrees and
// range 10 give a radius of 5.77.
CappedCone::CappedCone(const rt::Light& light, float bottom_radius) {
  if (light.type != rt::LightType::Spot) return;
  Spot spot(light);
  *this = {spot.GetPosition(), bottom_radius, spot.GetPosition() + spot.GetDirection() * light.range,
           std::tan(light.spotAngle * rt::kDegToRad / 2) * light.range};
}

bool CappedCone::operator==(const CappedCone& other) const {
  // From about 0.0002 upwards neighbouring floats lie further apart than 1e-11, so such radii must
  // match exactly.
  return rt::NearlyEqual(bottom, other.bottom) && rt::NearlyEqual(top, other.top) &&
         std::abs(bottom_radius - other.bottom_radius) < 1e-11f && std::abs(top_radius - other.top_radius) < 1e-11f;
}

int CappedCone::GetHashCode() const {
  // Zero and minus zero compare equal but differ in their bits, so both count as 0.
  auto bits = [](float value) { return value == 0 ? 0 : std::bit_cast<int>(value); };
  auto disc = [&](rt::Vector3 p, float radius) {
    return bits(p.x) ^ (bits(p.y) << 2) ^ (bits(p.z) >> 2) ^ bits(radius);
  };
  return disc(bottom, bottom_radius) ^ disc(top, top_radius);
}

Box3D CappedCone::GetBox() const {
  // Each disc gets a cube of its radius, which holds it whichever way the axis points but is wider
  // than needed along the axis.
  rt::Vector3 low = rt::Vector3::One() * bottom_radius, high = rt::Vector3::One() * top_radius;
  return Box3D::Merge({bottom - low, bottom + low}, {top - high, top + high});
}

int CappedCone::RayTest(rt::Vector3 ro, rt::Vector3 rd, rt::Vector3 up, float* hits) const {
  constexpr float kTiny = 1e-6f;
  hits[0] = hits[1] = 0;
  float length = Distance(top, bottom);
  if (length < kTiny) return 0;
  // The ray in the cone's own frame, z along the axis.
  rt::Vector3 axis = (top - bottom) / length, side1 = Cross(up, axis), side2 = Cross(axis, side1);
  auto local = [&](rt::Vector3 v) { return rt::Vector3{Dot(v, side1), Dot(v, side2), Dot(v, axis)}; };
  rt::Vector3 o = local(ro - bottom), d = local(rd);

  int count = 0;
  // The quadratic also describes the mirrored cone past the tip. The limits on height drop those
  // roots, and s >= 0 drops the ones behind the origin, so a ray from inside counts one hit.
  auto mantle = [&](float s) {
    float height = o.z + d.z * s;
    if (s >= 0 && height >= 0 && height <= length) hits[count++] = s;
  };
  auto cap = [&](float height, float radius) {
    // The solid is convex, so two hits settle the matter. A ray parallel to the discs has no
    // single crossing with their planes.
    if (count == 2 || std::abs(d.z) <= kTiny) return;
    float s = (height - o.z) / d.z;
    if (s >= 0 && (o + d * s).XY().SqrMagnitude() <= radius * radius) hits[count++] = s;
  };
  // Solves x * x + y * y = r * r, with r changing by `growth` per unit of s, which counts in
  // lengths of rd. For a cylinder of radius 1, a unit ray aimed straight at the axis from 3 away
  // gives a = 1, b = -6, c = 8 and hits at 2 and 4.
  float slope = (top_radius - bottom_radius) / length, radius = bottom_radius + o.z * slope, growth = d.z * slope;
  float a = d.XY().SqrMagnitude() - growth * growth, b = 2 * (Dot(d.XY(), o.XY()) - growth * radius);
  float c = o.XY().SqrMagnitude() - radius * radius, discriminant = b * b - 4 * a * c;
  // Here the ray runs as steeply as the mantle, the square term vanishes and at most one root is
  // left.
  if (std::abs(a) < kTiny) {
    if (std::abs(b) > kTiny) mantle(-c / b);
  } else if (discriminant >= 0) {
    float first = (-b - std::sqrt(discriminant)) / (2 * a), second = (std::sqrt(discriminant) - b) / (2 * a);
    mantle(first);
    if (second != first) mantle(second);
  }
  cap(0, bottom_radius);
  cap(length, top_radius);
  // The roots come out falling when a is negative, and a cap can be nearer than the mantle, so the
  // order is settled only here.
  if (hits[0] > hits[1]) std::swap(hits[0], hits[1]);
  return count;
}

void CappedCone::CreateMesh(std::span<rt::Vector3> vertices, std::span<int> indices, int sides, bool intangent) const {
  if (sides < 1) throw rt::ArgumentOutOfRangeException("sides");
  // Each ring repeats its first vertex at the end, so no index has to wrap round; that makes 2 *
  // (sides + 1) vertices and two centres.
  if (int64_t need = int64_t(2) * sides + 4; std::ssize(vertices) < need)
    throw rt::ArgumentException(fmt::format("Vertex array length must be at least {0}.", need));
  if (int64_t need = int64_t(12) * sides; std::ssize(indices) < need)
    throw rt::ArgumentException(fmt::format("Index array length must be at least {0}.", need));
  float height = Distance(top, bottom);
  // Without an axis nothing is written, and both arrays keep what they held.
  if (height < 1e-6f) return;

  float scale = intangent ? 2 - std::cos(rt::kPi / sides) : 1;
  for (int j = 0; j <= sides; ++j) {
    float angle = 2 * rt::kPi * j / sides;
    rt::Vector3 out{scale * std::sin(angle), scale * std::cos(angle), 0};
    vertices[2 * j] = out * bottom_radius;
    vertices[2 * j + 1] = out * top_radius + rt::Vector3{0, 0, height};
  }
  const int bottomCenter = 2 * sides + 2, topCenter = bottomCenter + 1;
  vertices[bottomCenter] = {};
  vertices[topCenter] = {0, 0, height};
  auto put = [&](int at, std::initializer_list<int> corners) { std::ranges::copy(corners, indices.begin() + at); };
  // With 3 sides, indices 0 to 17 are the mantle, 18 to 26 the bottom and 27 to 35 the top.
  // Corners run so that right-handed normals point outward.
  for (int k = 0, p = 0; k < sides; ++k, p += 2) {
    put(6 * k, {p, p + 1, p + 3, p, p + 3, p + 2});
    put(6 * sides + 3 * k, {bottomCenter, p, p + 2});
    put(9 * sides + 3 * k, {topCenter, p + 3, p + 1});
  }
}

}  // namespace Corvane::Math
