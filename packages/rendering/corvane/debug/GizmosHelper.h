#pragma once
#include "engine/math/Color.h"
#include "rendering/corvane/math/Frames.h"
#include "rendering/corvane/math/Triangle.h"

// Outlines as debug lines, in the current gizmo colour.
namespace Corvane::GizmosHelper {

// Draws a frustum: the near rectangle red, the sides green, the far one blue, which stays the current colour.
// `fovSize` is the half height of an orthographic one, else the full vertical angle in degrees.
void Draw(rt::Vector3 position, rt::Vector3 direction, rt::Vector3 up, bool ortho, float fovSize,
          float nearClipDistance, float farClipDistance, float aspect);
void Draw(const Math::Triangle2D& triangle);
void Draw(const rt::Bounds& box, const rt::Matrix4x4& transform);
void Draw(rt::Vector3 center, const Math::Coordinates& coordinates, const Math::Ellipse& ellipse, int samples);
// Draws three circles in a colour that stays the current one.
void DrawSphere(rt::Vector3 center, float radius, rt::Color color);

}  // namespace Corvane::GizmosHelper
