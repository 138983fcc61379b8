/*
 * Keeps a list of the cameras that have entered, and converts points between world, view, viewport
 * and screen space. View and projection matrices are built on each request from the transform and
 * the lens fields, unless an override is stored, which then wins. Every point conversion goes
 * through those two getters or the pixel rectangle, so overrides and a change of target take
 * effect at once. Viewport coordinates run from 0 to 1 across the camera's rectangle, and the z of
 * a point is its distance ahead of the camera, not a depth buffer value.
 */
#include "engine/render/Camera.h"

#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/graphics/RenderTexture.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/AuthoredProperty.h"
#include "engine/scene/content/Copy.h"

namespace rt {

// What a scene holds asks for the main camera as it is created, wherever that stands.
RT_CLASS(Camera, RT_BASES(Component), RT_MARK(ExecutionOrder, "-31000"), RT_AUTHORED(fieldOfView, FieldOfView),
         RT_AUTHORED(orthographic, IsOrthographic), RT_AUTHORED(orthographicSize, OrthographicSize),
         RT_FIELD(_near).As("nearClipPlane").Hidden().With(Serialized),
         RT_FIELD(_far).As("farClipPlane").Hidden().With(Serialized), RT_AUTHORED(rect, Rect),
         RT_AUTHORED(targetTexture, TargetTexture), RT_AUTHORED(depth, Depth), RT_AUTHORED(cullingMask, CullingMask),
         RT_FIELD(_clear).As("clearFlags").Hidden().With(Serialized),
         RT_FIELD(_background).As("backgroundColor").Hidden().With(Serialized), RT_FIELD(kind).With(NotSerialized),
         RT_FIELD(opaqueSort), RT_FIELD(depthTextureMode), RT_FIELD(targetDisplay), RT_FIELD(forceIntoTexture),
         RT_PROPERTY(NearClipPlane).As("nearClipPlane"), RT_PROPERTY(FarClipPlane).As("farClipPlane"),
         RT_PROPERTY(Aspect).As("aspect"), RT_PROPERTY(PixelRect).As("pixelRect"),
         RT_PROPERTY(ClearFlags).As("clearFlags"), RT_PROPERTY(BackgroundColor).As("backgroundColor"));

namespace {

// Holds plain pointers in order of entering, so an entry is good only between Enter and Leave.
std::vector<Camera*> cameras;

// Zero gives 0 and not 1, so a plane with no tilt along an axis picks the middle of that axis in
// CalculateObliqueMatrix.
float Sign(float value) { return value > 0 ? 1 : value < 0 ? -1 : 0; }

}  // namespace

void Camera::Enter() { cameras.push_back(this); }
void Camera::Leave() { std::erase(cameras, this); }

// With several tagged cameras the one that entered first wins, whatever its depth; null if there
// is none.
Ref<Camera> Camera::GetMain() {
  for (Camera* camera : cameras) {
    if (camera->GetSceneObject()->GetTag() == "MainCamera") return camera;
  }
  return nullptr;
}

std::vector<Ref<Camera>> Camera::GetAll() {
  std::vector<Ref<Camera>> all;
  for (Camera* camera : cameras) {
    // Inserting after equal depths keeps such cameras in order of entering: depths 1, 0, 1 come
    // out as 0, 1, 1 with the two ones unswapped.
    auto place = std::upper_bound(all.begin(), all.end(), camera->_depth,
                                  [](float depth, const Ref<Camera>& each) { return depth < each->_depth; });
    all.insert(place, camera);
  }
  return all;
}

Matrix4x4 Camera::GetWorldToCameraMatrix() const {
  if (_view) return *_view;
  // The scale of the object does not count.
  Matrix4x4 view =
      Matrix4x4::TRS(GetTransform()->GetPosition(), GetTransform()->GetRotation(), Vector3::One()).Inverse();
  // View space looks along negative z, so a point 5 units ahead gets z = -5. The point conversions
  // negate z again to give a positive distance.
  view.SetRow(2, view.GetRow(2) * -1);
  return view;
}

Matrix4x4 Camera::GetProjectionMatrix() const {
  if (_projection) return *_projection;
  if (!_orthographic) return Matrix4x4::Perspective(_fieldOfView, GetAspect(), _near, _far);
  // The orthographic size is half the height: size 5 at aspect 2 spans -10 to 10 across and -5 to
  // 5 upwards.
  float width = _orthographicSize * GetAspect();
  return Matrix4x4::Ortho(-width, width, -_orthographicSize, _orthographicSize, _near, _far);
}
// Drops both projection overrides together; a view override stays.
void Camera::ResetProjectionMatrix() {
  _projection.reset();
  _nonJittered.reset();
}

Vector3 Camera::WorldToViewportPoint(Vector3 point, Eye) const {
  Vector4 view = GetWorldToCameraMatrix() * Vector4{point.x, point.y, point.z, 1};
  Vector4 clip = GetProjectionMatrix() * view;
  // In the plane of the camera itself there is no place on the screen.
  if (clip.w == 0) return {0, 0, -view.z};
  return {(clip.x / clip.w + 1) / 2, (clip.y / clip.w + 1) / 2, -view.z};
}

Vector3 Camera::ViewportToWorldPoint(Vector3 point, Eye) const {
  // The place at that depth which is seen there: two equations of the projection, solved for x and y of view space.
  Matrix4x4 p = GetProjectionMatrix();
  // Undoes the last step of WorldToViewportPoint: 0 to 1 becomes -1 to 1, and the distance becomes
  // a negative view z.
  float x = point.x * 2 - 1, y = point.y * 2 - 1, z = -point.z;
  // From clip.x = x * clip.w and clip.y = y * clip.w, the unknowns go left as a, b, c, d and the
  // known z terms go right as e and f. With p(0,0) = p(1,1) = 1, p(3,2) = -1 and the other terms
  // of these rows zero, the point (1, 0.5, 10) gives e = 10 and f = 0, hence view x = 10, y = 0.
  float a = p.At(0, 0) - x * p.At(3, 0), b = p.At(0, 1) - x * p.At(3, 1);
  float c = p.At(1, 0) - y * p.At(3, 0), d = p.At(1, 1) - y * p.At(3, 1);
  float e = x * (p.At(3, 2) * z + p.At(3, 3)) - p.At(0, 2) * z - p.At(0, 3);
  float f = y * (p.At(3, 2) * z + p.At(3, 3)) - p.At(1, 2) * z - p.At(1, 3);
  float determinant = a * d - b * c;
  if (determinant == 0) return GetTransform()->GetPosition();
  Vector3 view{(e * d - b * f) / determinant, (a * f - e * c) / determinant, z};
  // An override may not match the transform, so it has to be inverted itself. Without one,
  // flipping z back and applying rotation and position is the same inverse, again leaving out
  // scale.
  if (_view) return _view->Inverse().MultiplyPoint(view);
  view.z = -view.z;
  return GetTransform()->GetPosition() + GetTransform()->GetRotation() * view;
}

Vector3 Camera::ViewportToScreenPoint(Vector3 point) const {
  Rect rect = GetPixelRect();
  return {rect.x + point.x * rect.width, rect.y + point.y * rect.height, point.z};
}
Vector3 Camera::ScreenToViewportPoint(Vector3 point) const {
  Rect rect = GetPixelRect();
  // An empty rectangle would divide by zero, so its corner is returned with the depth kept.
  if (rect.width == 0 || rect.height == 0) return {0, 0, point.z};
  return {(point.x - rect.x) / rect.width, (point.y - rect.y) / rect.height, point.z};
}
Vector3 Camera::WorldToScreenPoint(Vector3 point, Eye eye) const {
  return ViewportToScreenPoint(WorldToViewportPoint(point, eye));
}
Vector3 Camera::ScreenToWorldPoint(Vector3 point, Eye eye) const {
  return ViewportToWorldPoint(ScreenToViewportPoint(point), eye);
}

// Two points at different depths under the same viewport place give the direction, which serves
// perspective and orthographic alike. The z passed in is ignored. The step is at least 1, so a
// tiny near distance still leaves two distinct points: 0.3 pairs with 1.3.
Ray Camera::ViewportPointToRay(Vector3 point, Eye eye) const {
  Vector3 start = ViewportToWorldPoint({point.x, point.y, _near}, eye);
  return Ray::Towards(start, ViewportToWorldPoint({point.x, point.y, _near + std::max(_near, 1.0f)}, eye) - start);
}
Ray Camera::ScreenPointToRay(Vector3 point, Eye eye) const {
  return ViewportPointToRay(ScreenToViewportPoint(point), eye);
}

// The plane is in view space, as the corner it is measured against comes from the inverse
// projection.
Matrix4x4 Camera::CalculateObliqueMatrix(Vector4 plane) const {
  Matrix4x4 projection = GetProjectionMatrix();
  // The corner of the view that lies farthest behind the plane stays on the far plane.
  Vector4 corner = projection.Inverse() * Vector4{Sign(plane.x), Sign(plane.y), 1, 1};
  float distance = Dot(plane, corner);
  if (distance == 0) return projection;
  // Depth becomes 2 * Dot(plane, p) / distance - w. On the plane that is -w, the near limit; at
  // the corner, where w is 1, it is 2 - 1 = 1, the far limit. Rows 0, 1 and 3 are untouched, so
  // the picture does not shift.
  projection.SetRow(2, plane * (2 / distance) - projection.GetRow(3));
  return projection;
}

Matrix4x4 Camera::ToDeviceProjection(Matrix4x4 projection, bool toTexture) {
  const GraphicsCapabilities& device = GraphicsCapabilities::Get();
  if (toTexture && device.uvStartsAtTop) projection.SetRow(1, projection.GetRow(1) * -1);
  // From -1 near and 1 far to 1 near and 0 far.
  if (device.usesReversedDepth) projection.SetRow(2, (projection.GetRow(3) - projection.GetRow(2)) * 0.5f);
  return projection;
}

Vector2 Camera::GetTargetSize() const {
  if (_targetTexture) {
    return {float(_targetTexture->GetDescriptor().width), float(_targetTexture->GetDescriptor().height)};
  }
  return {float(Screen::Get().width), float(Screen::Get().height)};
}
// A positive override wins. Otherwise the shape follows the rounded pixel rectangle, and a
// rectangle without height counts as square.
float Camera::GetAspect() const {
  if (_aspect > 0) return _aspect;
  Rect rect = GetPixelRect();
  return rect.height > 0 ? rect.width / rect.height : 1;
}
Rect Camera::GetPixelRect() const {
  const Vector2 size = GetTargetSize();
  auto toPixel = [](float edge) { return float(RoundToInt(edge)); };
  // Where the rectangles of two cameras meet, no pixel is left out.
  const float left = toPixel(_rect.x * size.x), bottom = toPixel(_rect.y * size.y);
  // Edges are rounded, not sizes: on a target 101 wide, two halves share the edge 50.5, which
  // rounds alike for both, so their widths still add up to 101.
  return {left, bottom, toPixel(_rect.Max().x * size.x) - left, toPixel(_rect.Max().y * size.y) - bottom};
}
void Camera::SetPixelRect(Rect rect) {
  Vector2 size = GetTargetSize();
  // Stored as fractions of the present target, so the rectangle scales along if the target changes
  // size later.
  _rect = {rect.x / size.x, rect.y / size.y, rect.width / size.x, rect.height / size.y};
}
void Camera::SetTargetTexture(const Ref<RenderTexture>& texture) { _targetTexture = texture; }

void Camera::CopyFrom(const Camera& other) {
  CopyAuthoredFields(other, *this);
  // These members are not in the authored list of the class, so each needs its own line here, as
  // would a new override.
  kind = other.kind;
  _aspect = other._aspect;
  _view = other._view;
  _projection = other._projection;
  _nonJittered = other._nonJittered;
  // Only position and rotation are taken over; the scale of this object stays, and the view matrix
  // ignores it anyway.
  GetTransform()->SetPositionAndRotation(other.GetTransform()->GetPosition(), other.GetTransform()->GetRotation());
}

}  // namespace rt
