#pragma once
#include "engine/core/Box.h"
#include "engine/math/Vector.h"

// Small vectors for games' own data. They become the engine's where one is expected. Whole numbers wrap around, and
// dividing them by zero gives zero.
namespace Hotfix::Core {

struct Vec2 {
  RT_RECORD(Vec2)
  float x = 0, y = 0;
  Vec2() = default;
  Vec2(float x, float y) : x(x), y(y) {}
  Vec2(rt::Vector2 v) : x(v.x), y(v.y) {}
  operator rt::Vector2() const { return {x, y}; }
  explicit operator rt::Vector2Int() const { return {rt::ToInt(x), rt::ToInt(y)}; }
  std::string ToString() const;
  std::string ToText(std::string_view) const { return ToString(); }
};

struct Vec2i {
  RT_RECORD(Vec2i)
  int32_t x = 0, y = 0;
  Vec2i() = default;
  Vec2i(int32_t x, int32_t y) : x(x), y(y) {}
  explicit Vec2i(rt::Vector2 v) : x(rt::ToInt(v.x)), y(rt::ToInt(v.y)) {}
  explicit Vec2i(Vec2 v) : x(rt::ToInt(v.x)), y(rt::ToInt(v.y)) {}
  operator rt::Vector2() const { return {float(x), float(y)}; }
  operator rt::Vector2Int() const { return {x, y}; }
  std::string ToString() const;
  std::string ToText(std::string_view) const { return ToString(); }
};

struct Vec3 {
  RT_RECORD(Vec3)
  float x = 0, y = 0, z = 0;
  Vec3() = default;
  Vec3(float x, float y, float z) : x(x), y(y), z(z) {}
  Vec3(rt::Vector3 v) : x(v.x), y(v.y), z(v.z) {}
  operator rt::Vector3() const { return {x, y, z}; }
  explicit operator rt::Vector3Int() const { return {rt::ToInt(x), rt::ToInt(y), rt::ToInt(z)}; }
  std::string ToString() const;
  std::string ToText(std::string_view) const { return ToString(); }
};

struct Vec3i {
  RT_RECORD(Vec3i)
  int32_t x = 0, y = 0, z = 0;
  Vec3i() = default;
  Vec3i(int32_t x, int32_t y, int32_t z) : x(x), y(y), z(z) {}
  explicit Vec3i(rt::Vector3 v) : x(rt::ToInt(v.x)), y(rt::ToInt(v.y)), z(rt::ToInt(v.z)) {}
  explicit Vec3i(Vec3 v) : Vec3i(rt::Vector3(v)) {}
  operator rt::Vector3() const { return {float(x), float(y), float(z)}; }
  operator rt::Vector3Int() const { return {x, y, z}; }
  std::string ToString() const;
  std::string ToText(std::string_view) const { return ToString(); }
};

template <class V>
concept SmallVector =
    std::same_as<V, Vec2> || std::same_as<V, Vec2i> || std::same_as<V, Vec3> || std::same_as<V, Vec3i>;
template <SmallVector V>
using ComponentOf = decltype(V::x);

namespace detail {
inline float Add(float a, float b) { return a + b; }
inline float Subtract(float a, float b) { return a - b; }
inline float Multiply(float a, float b) { return a * b; }
inline float Divide(float a, float b) { return a / b; }
inline int32_t Add(int32_t a, int32_t b) { return int32_t(uint32_t(a) + uint32_t(b)); }
inline int32_t Subtract(int32_t a, int32_t b) { return int32_t(uint32_t(a) - uint32_t(b)); }
inline int32_t Multiply(int32_t a, int32_t b) { return int32_t(uint32_t(a) * uint32_t(b)); }
inline int32_t Divide(int32_t a, int32_t b) { return b == 0 ? 0 : b == -1 ? Subtract(0, a) : a / b; }

template <SmallVector V>
V Combine(V a, V b, ComponentOf<V> (*combine)(ComponentOf<V>, ComponentOf<V>)) {
  a.x = combine(a.x, b.x);
  a.y = combine(a.y, b.y);
  if constexpr (requires { a.z; }) a.z = combine(a.z, b.z);
  return a;
}
template <SmallVector V>
V Fill(ComponentOf<V> value) {
  if constexpr (requires(V v) { v.z; })
    return {value, value, value};
  else
    return {value, value};
}
}  // namespace detail

template <SmallVector V>
V operator+(V a, V b) {
  return detail::Combine(a, b, detail::Add);
}
template <SmallVector V>
V operator-(V a, V b) {
  return detail::Combine(a, b, detail::Subtract);
}
template <SmallVector V>
V operator-(V v) {
  return v * ComponentOf<V>(-1);
}
template <SmallVector V>
V operator*(V a, V b) {
  return detail::Combine(a, b, detail::Multiply);
}
template <SmallVector V>
V operator*(V v, std::type_identity_t<ComponentOf<V>> factor) {
  return v * detail::Fill<V>(factor);
}
template <SmallVector V>
V operator*(std::type_identity_t<ComponentOf<V>> factor, V v) {
  return v * factor;
}
template <SmallVector V>
V operator/(V a, V b) {
  return detail::Combine(a, b, detail::Divide);
}
template <SmallVector V>
V operator/(V v, std::type_identity_t<ComponentOf<V>> divisor) {
  return v / detail::Fill<V>(divisor);
}
template <SmallVector V>
bool operator==(V a, V b) {
  if constexpr (requires { a.z; })
    return a.x == b.x && a.y == b.y && a.z == b.z;
  else
    return a.x == b.x && a.y == b.y;
}

// Whether the box holds a vector of the same type and value.
template <SmallVector V>
bool Equals(V v, const rt::Box& other) {
  const V* same = other.TryGet<V>();
  return same && *same == v;
}
// Returns a hash of x and y; further components do not count.
template <SmallVector V>
size_t GetHashCode(V v) {
  std::hash<ComponentOf<V>> hash;
  return hash(v.x) * 31 + hash(v.y);
}

}  // namespace Hotfix::Core
