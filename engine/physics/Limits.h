#pragma once
#include <cmath>

#include "engine/scene/Component.h"

// What the simulations can calculate with. Beyond it they spoil their neighbours' results or end the program, so a body
// or collider with such numbers is left out for as long as it has them.
namespace rt::PhysicsLimits {

constexpr float kSize = 1e5f;  // of a collider, and its distance from its body
constexpr float kPlace = 1e7f;
constexpr float kRate = 1e7f;  // velocities, gravity
constexpr float kMass = 1e12f;
constexpr float kSmallestMass = 1e-4f;  // a lighter body counts as this heavy

// False for what is no number.
inline bool IsWithin(float value, float limit) { return std::abs(value) <= limit; }
inline bool IsWithin(Vector2 v, float limit) { return IsWithin(v.x, limit) && IsWithin(v.y, limit); }
inline bool IsWithin(Vector3 v, float limit) { return IsWithin(v.XY(), limit) && IsWithin(v.z, limit); }

// Logs an error that names the object and its scene.
void ReportLeftOut(const Component& component, const char* what);

}  // namespace rt::PhysicsLimits
