#pragma once
#include <cmath>
#include <cstdint>

#include "engine/core/Type.h"

// Plain value types of space. A default value is all zero, also a colour's and a rotation's. `==` compares exactly;
// NearlyEqual forgives what rounding does to positions. Single precision throughout.
namespace rt {

constexpr float kPi = 3.14159265358979f;
constexpr float kDegToRad = kPi / 180;
constexpr float kRadToDeg = 180 / kPi;

// |a - b| < max(1e-6 * the larger magnitude, 8 * the smallest float)
bool Approximately(float a, float b);
// Truncates; infinite, not-a-number and out of range give the smallest int.
int ToInt(float value);
int ToInt(double value);
// To the nearest, halves to the even one.
int RoundToInt(float value);
inline float Clamp01(float value) { return value < 0 ? 0 : value > 1 ? 1 : value; }
inline float Lerp(float a, float b, float t) { return a + (b - a) * Clamp01(t); }
inline float LerpUnclamped(float a, float b, float t) { return a + (b - a) * t; }
// Into 0 <= result < length, also for negative values.
float Repeat(float value, float length);

struct Vector2 {
  RT_RECORD(Vector2)
  float x = 0, y = 0;
  bool operator==(const Vector2&) const = default;

  Vector2 operator+(Vector2 b) const { return {x + b.x, y + b.y}; }
  Vector2 operator-(Vector2 b) const { return {x - b.x, y - b.y}; }
  Vector2 operator*(Vector2 b) const { return {x * b.x, y * b.y}; }
  Vector2 operator*(float f) const { return {x * f, y * f}; }
  Vector2 operator/(float f) const { return {x / f, y / f}; }
  Vector2 operator-() const { return {-x, -y}; }
  Vector2& operator+=(Vector2 b) { return *this = *this + b; }
  Vector2& operator-=(Vector2 b) { return *this = *this - b; }
  Vector2& operator*=(float f) { return *this = *this * f; }
  float SqrMagnitude() const { return x * x + y * y; }
  float Magnitude() const { return std::sqrt(SqrMagnitude()); }
  Vector2 Normalized() const;  // zero for a length of 1e-5 or less
  static Vector2 One() { return {1, 1}; }
};

struct Vector3 {
  RT_RECORD(Vector3)
  float x = 0, y = 0, z = 0;
  bool operator==(const Vector3&) const = default;

  Vector3 operator+(Vector3 b) const { return {x + b.x, y + b.y, z + b.z}; }
  Vector3 operator-(Vector3 b) const { return {x - b.x, y - b.y, z - b.z}; }
  Vector3 operator*(Vector3 b) const { return {x * b.x, y * b.y, z * b.z}; }
  Vector3 operator*(float f) const { return {x * f, y * f, z * f}; }
  Vector3 operator/(float f) const { return {x / f, y / f, z / f}; }
  Vector3 operator-() const { return {-x, -y, -z}; }
  Vector3& operator+=(Vector3 b) { return *this = *this + b; }
  Vector3& operator-=(Vector3 b) { return *this = *this - b; }
  Vector3& operator*=(float f) { return *this = *this * f; }
  float SqrMagnitude() const { return x * x + y * y + z * z; }
  float Magnitude() const { return std::sqrt(SqrMagnitude()); }
  Vector3 Normalized() const;
  Vector2 XY() const { return {x, y}; }
  static Vector3 One() { return {1, 1, 1}; }
  static Vector3 Up() { return {0, 1, 0}; }
  static Vector3 Right() { return {1, 0, 0}; }
  static Vector3 Forward() { return {0, 0, 1}; }
};

struct Vector4 {
  RT_RECORD(Vector4)
  float x = 0, y = 0, z = 0, w = 0;
  bool operator==(const Vector4&) const = default;

  Vector4 operator+(Vector4 b) const { return {x + b.x, y + b.y, z + b.z, w + b.w}; }
  Vector4 operator-(Vector4 b) const { return {x - b.x, y - b.y, z - b.z, w - b.w}; }
  Vector4 operator*(float f) const { return {x * f, y * f, z * f, w * f}; }
  float SqrMagnitude() const { return x * x + y * y + z * z + w * w; }
  Vector3 XYZ() const { return {x, y, z}; }
};

struct Vector2Int {
  RT_RECORD(Vector2Int)
  int x = 0, y = 0;
  bool operator==(const Vector2Int&) const = default;
  Vector2Int operator+(Vector2Int b) const { return {x + b.x, y + b.y}; }
  Vector2Int operator-(Vector2Int b) const { return {x - b.x, y - b.y}; }
};

struct Vector3Int {
  RT_RECORD(Vector3Int)
  int x = 0, y = 0, z = 0;
  bool operator==(const Vector3Int&) const = default;
  Vector3Int operator+(Vector3Int b) const { return {x + b.x, y + b.y, z + b.z}; }
  Vector3Int operator-(Vector3Int b) const { return {x - b.x, y - b.y, z - b.z}; }
};

inline float Dot(Vector2 a, Vector2 b) { return a.x * b.x + a.y * b.y; }
inline float Dot(Vector3 a, Vector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline float Dot(Vector4 a, Vector4 b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
inline Vector3 Cross(Vector3 a, Vector3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float Distance(Vector2 a, Vector2 b) { return (a - b).Magnitude(); }
inline float Distance(Vector3 a, Vector3 b) { return (a - b).Magnitude(); }
// The unsigned angle between two directions, in degrees; 0 where one has no length.
float Angle(Vector2 from, Vector2 to);
float Angle(Vector3 from, Vector3 to);
// Positions that differ by less than rounding makes them: a squared distance below 1e-10.
template <class V>
bool NearlyEqual(V a, V b) {
  return (a - b).SqrMagnitude() < 1e-10f;
}
template <class V>
V Lerp(V a, V b, float t) {
  return a + (b - a) * Clamp01(t);
}
template <class V>
V LerpUnclamped(V a, V b, float t) {
  return a + (b - a) * t;
}
// Turns by that part of the angle between them, from 0 to 1, while the length changes evenly.
Vector3 Slerp(Vector3 a, Vector3 b, float t);
// At most `step` nearer to the target, never past it.
Vector3 MoveTowards(Vector3 current, Vector3 target, float step);

}  // namespace rt
