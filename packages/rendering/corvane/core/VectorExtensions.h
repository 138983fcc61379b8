#pragma once
#include "engine/math/Quaternion.h"
#include "rendering/corvane/core/NumberExtensions.h"

// More operations on the engine's vectors and rotations. Any thread may call them.
namespace Corvane {

namespace Vector2Extension {
inline rt::Vector2 Multiply(rt::Vector2 a, rt::Vector2 b) { return a * b; }
inline rt::Vector2 Multiply(rt::Vector2 a, float bx, float by) { return {a.x * bx, a.y * by}; }
inline rt::Vector2 Divide(rt::Vector2 a, float bx, float by) { return {a.x / bx, a.y / by}; }
inline rt::Vector2 Divide(rt::Vector2 a, rt::Vector2 b) { return Divide(a, b.x, b.y); }
inline rt::Vector2 Floor(rt::Vector2 v) { return {std::floor(v.x), std::floor(v.y)}; }
inline rt::Vector2 Ceil(rt::Vector2 v) { return {std::ceil(v.x), std::ceil(v.y)}; }
inline rt::Vector2 Round(rt::Vector2 v) { return {std::nearbyint(v.x), std::nearbyint(v.y)}; }
inline rt::Vector2Int FloorToInt(rt::Vector2 v) { return {rt::ToInt(std::floor(v.x)), rt::ToInt(std::floor(v.y))}; }
inline rt::Vector2Int CeilToInt(rt::Vector2 v) { return FloorToInt(Ceil(v)); }
inline rt::Vector2Int GetIndex(rt::Vector2 position, float cellSize) { return FloorToInt(position / cellSize); }
// Turns counter-clockwise.
rt::Vector2 Rotate(rt::Vector2 v, float radians);
rt::Vector2 SLerp(rt::Vector2 current, rt::Vector2 target, float t);
// Turns by at most that angle, while the length changes by the same share of its way.
rt::Vector2 SMoveTowards(rt::Vector2 current, rt::Vector2 target, float maxDegrees);
// Spreads the low 16 bits to the even places.
uint32_t ExpandBits16(uint32_t v);
// Interleaves the coordinates of a point between 0 and `range`; y gets the even bits.
uint32_t GetMorton(rt::Vector2 value, float range);
rt::Vector3 UnpackOctQuadEncode(rt::Vector2 e);
}  // namespace Vector2Extension

namespace Vector3Extension {
// Folds a direction into the square from -1 to 1.
rt::Vector2 PackOctQuadEncode(rt::Vector3 direction);
// Spreads the low 10 bits to every third place.
uint32_t ExpandBits(uint32_t v);
// Interleaves the coordinates of a point in the unit cube. One outside it, on either side, counts as the largest.
uint32_t ToMorton(rt::Vector3 v);
inline float MaxValue(rt::Vector3 v) { return std::max({v.x, v.y, v.z}); }
inline rt::Vector3 Abs(rt::Vector3 v) { return {std::abs(v.x), std::abs(v.y), std::abs(v.z)}; }
inline rt::Vector3 Multiply(rt::Vector3 a, rt::Vector3 b) { return a * b; }
inline rt::Vector3Int FloorToInt(rt::Vector3 v) {
  return {rt::ToInt(std::floor(v.x)), rt::ToInt(std::floor(v.y)), rt::ToInt(std::floor(v.z))};
}
inline rt::Vector3Int GetIndex(rt::Vector3 position, float cellSize) { return FloorToInt(position / cellSize); }
inline rt::Vector3Int Greater(rt::Vector3 a, rt::Vector3 b) { return {a.x > b.x, a.y > b.y, a.z > b.z}; }
inline rt::Vector3Int Lesser(rt::Vector3 a, rt::Vector3 b) { return Greater(b, a); }
// Returns zero when the weights add up to next to nothing.
rt::Vector3 Average(std::span<const rt::Vector3> positions, std::span<const float> weights, int count);
// Each component is atomic on its own.
void AtomicMin(rt::Vector3* pointer, rt::Vector3 value);
void AtomicMax(rt::Vector3* pointer, rt::Vector3 value);
rt::Vector3 SMoveTowards(rt::Vector3 current, rt::Vector3 target, float maxDegrees);
}  // namespace Vector3Extension

namespace Vector3IntExtension {
// Returns one of the 27 cells around `index`, x changing fastest; number 13 is the cell itself.
inline rt::Vector3Int Surround(rt::Vector3Int index, int i) {
  auto step = [](int from, int digits) { return static_cast<int>(int64_t{from} + digits % 3 - 1); };
  return {step(index.x, i), step(index.y, i / 3), step(index.z, i / 9)};
}
inline bool Any(rt::Vector3Int v) { return v.x || v.y || v.z; }
inline bool All(rt::Vector3Int v) { return v.x && v.y && v.z; }
}  // namespace Vector3IntExtension

namespace QuaternionExtension {
// Returns the rotation from b to a.
inline rt::Quaternion Subtract(rt::Quaternion a, rt::Quaternion b) { return a * rt::Quaternion{-b.x, -b.y, -b.z, b.w}; }
// Both turn p times as far as q.
rt::Quaternion Pow(rt::Quaternion q, float p);
inline rt::Quaternion Power(rt::Quaternion q, float p) { return Pow(q, p); }
// The angles are in radians.
rt::Vector3 ToEuler(rt::Quaternion q);
rt::Quaternion Average(std::span<const rt::Quaternion> quaternions, std::span<const float> weights, int count);
}  // namespace QuaternionExtension

}  // namespace Corvane
