#pragma once
#include "engine/render/Camera.h"
#include "rendering/corvane/core/Volumes.h"
#include "rendering/corvane/math/Frames.h"

namespace Corvane::CameraExtension {

// Places the mirror camera where the camera's image in the plane stands, and moves its near plane into that plane. An
// orthographic one is left as it is while the camera looks away from the mirror.
void ConfigureMirrorCamera(const rt::Camera& camera, rt::Camera& mirror, const rt::Plane& plane);
// The same for the plane through `position` across the frame's z axis.
void ConfigureMirrorCamera(const rt::Camera& camera, rt::Camera& mirror, const Math::Coordinates& frame,
                           rt::Vector3 position);

// Returns the planes of what the camera sees, in the world. As in its picture, the scale of its object does not count.
Math::Volume GetViewVolume(const rt::Camera& camera);
// Returns false when the box lies wholly behind one of the planes of the camera's view.
bool IsVisible(const rt::Camera& camera, const rt::Bounds& bounds);

}  // namespace Corvane::CameraExtension
