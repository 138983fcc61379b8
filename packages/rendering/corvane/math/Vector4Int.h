#pragma once
#include <cstdint>

#include "engine/math/Vector.h"

// Four whole numbers, signed and unsigned. All arithmetic wraps around, and shift counts are taken modulo 32.
namespace Corvane::Math {

// The operators of both vectors. V::Lanes() gives the four numbers of type T, and V is made of four unsigned ones.
template <class V, class T>
struct IntegerLanes {
  bool operator==(const IntegerLanes&) const = default;
  friend V operator+(V a, V b) {
    return Each(a, b, [](uint32_t p, uint32_t q) { return p + q; });
  }
  friend V operator-(V a, V b) {
    return Each(a, b, [](uint32_t p, uint32_t q) { return p - q; });
  }
  friend V operator|(V a, V b) {
    return Each(a, b, [](uint32_t p, uint32_t q) { return p | q; });
  }
  friend V operator^(V a, V b) {
    return Each(a, b, [](uint32_t p, uint32_t q) { return p ^ q; });
  }
  friend V operator*(V a, T factor) {
    return Each(a, factor, [](uint32_t p, uint32_t q) { return p * q; });
  }
  friend V operator<<(V a, int count) {
    return Each(a, T(count & 31), [](uint32_t p, uint32_t q) { return p << q; });
  }
  // Keeps the sign of signed numbers.
  friend V operator>>(V a, int count) {
    return Each(a, T(count & 31), [](T p, T q) { return uint32_t(p >> q); });
  }
  explicit operator rt::Vector4() const {
    auto lanes = static_cast<const V*>(this)->Lanes();
    return {float(lanes[0]), float(lanes[1]), float(lanes[2]), float(lanes[3])};
  }

 private:
  template <class F>
  static V Each(V a, V b, F f) {
    auto p = a.Lanes(), q = b.Lanes();
    return V(f(p[0], q[0]), f(p[1], q[1]), f(p[2], q[2]), f(p[3], q[3]));
  }
};

struct Vector4Int : IntegerLanes<Vector4Int, int32_t> {
  int32_t x = 0, y = 0, z = 0, w = 0;

  Vector4Int() = default;
  Vector4Int(int32_t all) : x(all), y(all), z(all), w(all) {}
  Vector4Int(int32_t x, int32_t y, int32_t z, int32_t w) : x(x), y(y), z(z), w(w) {}
  Vector4Int(uint32_t x, uint32_t y, uint32_t z, uint32_t w) : x(x), y(y), z(z), w(w) {}
  // Truncates towards zero.
  explicit Vector4Int(rt::Vector4 v) : x(rt::ToInt(v.x)), y(rt::ToInt(v.y)), z(rt::ToInt(v.z)), w(rt::ToInt(v.w)) {}
  bool operator==(const Vector4Int&) const = default;
  std::array<int32_t, 4> Lanes() const { return {x, y, z, w}; }
};

struct Vector4UInt : IntegerLanes<Vector4UInt, uint32_t> {
  uint32_t X = 0, Y = 0, Z = 0, W = 0;

  Vector4UInt() = default;
  Vector4UInt(uint32_t all) : X(all), Y(all), Z(all), W(all) {}
  Vector4UInt(int32_t x, int32_t y, int32_t z, int32_t w) : X(x), Y(y), Z(z), W(w) {}
  Vector4UInt(uint32_t x, uint32_t y, uint32_t z, uint32_t w) : X(x), Y(y), Z(z), W(w) {}
  // Truncates towards zero and takes the result modulo 2^32; what is not finite gives 0.
  explicit Vector4UInt(rt::Vector4 v) : X(Wrap(v.x)), Y(Wrap(v.y)), Z(Wrap(v.z)), W(Wrap(v.w)) {}
  bool operator==(const Vector4UInt&) const = default;
  std::array<uint32_t, 4> Lanes() const { return {X, Y, Z, W}; }

 private:
  // Floats from 2^63 on are all multiples of 2^32.
  static uint32_t Wrap(float value) { return std::abs(value) < 0x1p63f ? uint32_t(int64_t(value)) : 0; }
};

static_assert(sizeof(Vector4Int) == 16 && sizeof(Vector4UInt) == 16);

}  // namespace Corvane::Math
