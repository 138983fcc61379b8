#pragma once
#include "engine/math/Color.h"
#include "engine/math/Matrix.h"
#include "rendering/corvane/core/CollectionExtensions.h"
#include "rendering/corvane/core/Volumes.h"

// More operations on the engine's matrices, boxes, planes, rectangles and colours. Any thread may call them.
namespace Corvane {

namespace Matrix4x4Extension {
inline bool IsOtrhographic(const rt::Matrix4x4& projection) { return projection.At(3, 2) == 0; }
void ResolveOrthoProperties(const rt::Matrix4x4& projection, float& left, float& right, float& bottom, float& top,
                            float& near, float& far);
// The field of view is vertical, in degrees.
void ResolvePerspectivePropertices(const rt::Matrix4x4& projection, float& near, float& far, float& fov, float& aspect);
// Inverts a matrix that only turns and moves.
rt::Matrix4x4 FastInverse(const rt::Matrix4x4& m);
rt::Plane MultiplyPlane(const rt::Matrix4x4& m, const rt::Plane& plane);
// Returns the box around the eight moved corners, each divided by its w.
rt::Bounds Multiply(const rt::Matrix4x4& m, const rt::Bounds& box);
// The planes are not normalised afterwards.
Math::Volume Multiply(const rt::Matrix4x4& m, const Math::Volume& volume);
}  // namespace Matrix4x4Extension

namespace BoundsExtension {
// Writes eight corners: round the face of the least z, starting from the minimum along x, then round the opposite one.
void SetupCorners(const rt::Bounds& box, rt::Vector3* corners);
void SetupCorners(const rt::Bounds& box, rt::Vector4* corners);
template <class V>
void GetCorners(const rt::Bounds& box, rt::Allocator allocator, rt::NativeArray<V>& corners) {
  corners = {8, allocator};
  SetupCorners(box, corners.data());
}
// Makes an array of the six inward planes. Its elements must have the size of a plane.
template <class T>
void GetPlanes(const rt::Bounds& box, rt::Allocator allocator, rt::NativeArray<T>& planes) {
  if (sizeof(T) != sizeof(rt::Plane)) throw rt::ArgumentException("A plane has 16 bytes.", "planes");
  rt::Vector4 corners[8];
  SetupCorners(box, corners);
  rt::Plane found[6];
  Math::Geometry::Unsafe::SetupPlane(corners, found);
  planes = {6, allocator};
  std::memcpy(static_cast<void*>(planes.data()), found, sizeof(found));
}
// The centre is only moved, not turned or scaled: Matrix4x4Extension::Multiply does all three.
rt::Bounds Transform(const rt::Bounds& box, const rt::Matrix4x4& matrix);
rt::Bounds Transform(const rt::Bounds& box, rt::Vector4 c0, rt::Vector4 c1, rt::Vector4 c2, rt::Vector4 c3);
// Returns 1 for a box wholly on the plane's positive side, -1 for one wholly on the other, else 0.
int PlaneTest(const rt::Bounds& box, const rt::Plane& plane);
// Tells whether some of the box is on the positive side.
bool PlaneOutside(const rt::Bounds& box, const rt::Plane& plane);
bool IsOverlapSphere(const rt::Bounds& box, rt::Vector4 sphere);
bool IsOverlapVolume(const rt::Bounds& box, const Math::Volume& volume);
rt::Vector3 GetClosestSurfacePoint(const rt::Bounds& box, rt::Vector3 point);
}  // namespace BoundsExtension

namespace PlaneExtension {
template <class T>
T As(const rt::Plane& plane) {
  return UnsafeExtension::Cast<T>(plane);
}
inline rt::Vector3 GetMirrorPoint(const rt::Plane& plane, rt::Vector3 point) {
  return point - plane.normal * (2 * plane.DistanceTo(point));
}
inline rt::Plane GetOffsetPlane(const rt::Plane& plane, float offset) {
  return {plane.normal, plane.distance + offset};
}
inline rt::Vector3 GetProjection(const rt::Plane& plane, rt::Vector3 vector) {
  return vector - plane.normal * Dot(plane.normal, vector);
}
}  // namespace PlaneExtension

enum class RectCompareResult { Contain, Becontained, Intersect, Separation };

namespace RectCompareResultExtensions {
inline bool IsContian(RectCompareResult result) { return result == RectCompareResult::Contain; }
inline bool IsBecontained(RectCompareResult result) { return result == RectCompareResult::Becontained; }
inline bool IsIntersect(RectCompareResult result) { return result == RectCompareResult::Intersect; }
inline bool IsSeparation(RectCompareResult result) { return result == RectCompareResult::Separation; }
}  // namespace RectCompareResultExtensions

namespace RectExtension {
// Rectangles that share an edge, or touch, intersect.
RectCompareResult Compare(const rt::Rect& r0, const rt::Rect& r1);
rt::Rect Normalized(const rt::Rect& r, float width, float height);
// The corners of these three lie in a unit square whose y runs the other way.
void GetCorners(const rt::Rect& r, std::span<rt::Vector2> corners, int index);
void GetMinMax(const rt::Rect& r, rt::Vector2& min, rt::Vector2& max);
inline void SetMinMax(rt::Rect& r, rt::Vector2 min, rt::Vector2 max) {
  r = {min.x, 1 - max.y, max.x - min.x, max.y - min.y};
}
// Here y is the top edge, and a rectangle reaches down from it.
rt::Rect Merge(const rt::Rect& a, const rt::Rect& b);
inline bool IsValid(const rt::Rect& r) { return r.width > 0 && r.height > 0; }
}  // namespace RectExtension

namespace UnsafeColorUtility {
// Looks up a picture that is stored row by row.
rt::Color Sample(const rt::Color* colors, rt::Vector2 uv, rt::Vector2Int size, bool linear);
}  // namespace UnsafeColorUtility

namespace ColorExtension {
template <class T>
T As(const rt::Color& color) {
  return UnsafeExtension::Cast<T>(color);
}
rt::Color Sample(const rt::NativeArray<rt::Color>& colors, rt::Vector2 uv, rt::Vector2Int size, bool linear);
}  // namespace ColorExtension

}  // namespace Corvane
