/*
 * Reflects a camera in a plane to set up a mirror camera, and tests boxes against what a camera
 * sees. The plane overload turns the plane into a frame and a point and passes them on. The
 * mirror's transform is set first, because its near plane is then worked out in its own view
 * space.
 */
#include "rendering/corvane/rendering/graphics/CameraExtension.h"

#include "rendering/corvane/core/ShapeExtensions.h"

namespace Corvane {

void CameraExtension::ConfigureMirrorCamera(const rt::Camera& camera, rt::Camera& mirror, const rt::Plane& plane) {
  ConfigureMirrorCamera(camera, mirror, Math::Coordinates::Constructor(plane.normal), plane.normal * -plane.distance);
}

void CameraExtension::ConfigureMirrorCamera(const rt::Camera& camera, rt::Camera& mirror,
                                            const Math::Coordinates& frame, rt::Vector3 position) {
  const rt::Matrix4x4 toLocal = frame.GetWorldToLocalMatrix(), toWorld = frame.GetLocalToWorldMatrix();
  auto reflect = [&](rt::Vector3 direction) {
    rt::Vector3 local = toLocal.MultiplyVector(direction);
    return toWorld.MultiplyVector({local.x, local.y, -local.z});
  };
  const rt::Transform& eye = *camera.GetTransform();
  const rt::Vector3 forward = reflect(eye.GetForward());
  if (mirror.GetIsOrthographic() && rt::Dot(forward, frame.z) <= 0) return;
  // A rotation cannot mirror, so the reflected up is negated. Right then becomes the reflection of
  // the camera's right, and the picture comes out upside down instead of swapped left to right.
  mirror.GetTransform()->SetPositionAndRotation(position + reflect(eye.GetPosition() - position),
                                                rt::Quaternion::LookRotation(forward, -reflect(eye.GetUp())));

  // The last one would hide a new field of view.
  mirror.ResetProjectionMatrix();
  const rt::Matrix4x4 view = mirror.GetWorldToCameraMatrix();
  const rt::Vector3 normal = view.MultiplyVector(frame.z).Normalized();
  const float distance = rt::Dot(normal, view.MultiplyPoint(position));
  // This is minus the distance along the normal: a camera 3 in front of the mirror gives distance
  // 3 and w = -3. The floor keeps the plane from passing through the eye.
  const float w = std::max(std::abs(distance), 1e-6f) * (distance > 0 ? -1 : 1);
  mirror.SetProjectionMatrix(mirror.CalculateObliqueMatrix({normal.x, normal.y, normal.z, w}));
}

Math::Volume CameraExtension::GetViewVolume(const rt::Camera& camera) {
  const rt::Transform& eye = *camera.GetTransform();
  return Matrix4x4Extension::Multiply(rt::Matrix4x4::TRS(eye.GetPosition(), eye.GetRotation(), rt::Vector3::One()),
                                      Math::Frustum(camera).GetVolume());
}

bool CameraExtension::IsVisible(const rt::Camera& camera, const rt::Bounds& bounds) {
  // A box outside near a corner may lie behind no single plane, and then it still counts as
  // visible.
  return BoundsExtension::IsOverlapVolume(bounds, GetViewVolume(camera));
}

}  // namespace Corvane
