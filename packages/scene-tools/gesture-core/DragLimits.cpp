/*
 * Turns a wanted screen point into an allowed one and that into a place in the world. ScreenLimit
 * keeps its bounds as pixel margins from the edges, whether they come from a design, a box or
 * nothing but a banner, so Clamp treats them alike. MoveOnPlane then finds the world position
 * under such a point without touching locked axes, and PlaceAt refuses a result that is not
 * finite.
 */
#include "scene-tools/gesture-core/DragLimits.h"

#include "engine/core/Log.h"
#include "engine/device/Screen.h"
#include "engine/ui/ScreenPoint.h"

namespace GestureCore {
namespace {

// Where the margins overlap, the upper bound is asked first.
float KeepBetween(float value, int64_t low, int64_t high) {
  // With low 80 and high 60, a value of 70 becomes 60, but 50 becomes 80. std::clamp would be
  // undefined for such bounds.
  return value > float(high) ? float(high) : std::max(value, float(low));
}

}  // namespace

rt::Vector3 LockAxes(LimitShaft locked, rt::Vector3 present, rt::Vector3 wanted) {
  using enum LimitShaft;
  if (locked == X || locked == XY || locked == XZ) wanted.x = present.x;
  if (locked == Y || locked == XY || locked == YZ) wanted.y = present.y;
  if (locked == Z || locked == XZ || locked == YZ) wanted.z = present.z;
  return wanted;
}

rt::Plane MakeDragPlane(rt::Vector3 point, rt::Vector3 normal, const rt::Ref<rt::Camera>& camera) {
  if (rt::NearlyEqual(normal, {}) && camera) normal = camera->GetTransform()->GetForward();
  return rt::Plane::Through(normal, point);
}

rt::Vector3 MoveOnPlane(rt::Vector3 present, rt::Vector3 normal, LimitShaft locked, rt::Vector3 screenPoint,
                        const rt::Camera& camera) {
  // Locked axes leave a plane of their own, or a line: then the plane through it that the camera sees best.
  const rt::Vector3 fixed = rt::Vector3::One() - LockAxes(locked, {}, rt::Vector3::One());
  // `fixed` is 1 on each locked axis and 0 elsewhere. With X and Y locked it is (1, 1, 0), so the
  // normal is the camera's forward without its z, and the plane contains the free z line.
  if (fixed != rt::Vector3()) normal = camera.GetTransform()->GetForward() * fixed;
  const rt::Ray ray = camera.ScreenPointToRay({screenPoint.x, screenPoint.y, 0});
  float distance;
  // One that is seen almost edge-on would carry the object far away.
  const bool isMet = normal.Magnitude() > 0.1f && rt::Plane::Through(normal, present).Raycast(ray, distance);
  // Without a usable plane, the depth in screenPoint.z decides the place. Locking again puts the
  // present coordinates back exactly, also after that fallback.
  return LockAxes(locked, present, isMet ? ray.GetPoint(distance) : camera.ScreenToWorldPoint(screenPoint));
}

void PlaceAt(rt::Transform& object, rt::Vector3 position) {
  // One infinite or NaN coordinate makes the sum so too, and opposite infinities add up to NaN, so
  // one test covers all three.
  if (std::isfinite(position.x + position.y + position.z)) object.SetPosition(position);
}

std::array<rt::Vector3, 8> GetBoxPoints(const rt::Ref<rt::BoxCollider>& box) {
  std::array<rt::Vector3, 8> points = {
      {{-1, -1, 1}, {1, -1, 1}, {1, -1, -1}, {-1, -1, -1}, {-1, 1, 1}, {1, 1, 1}, {1, 1, -1}, {-1, 1, -1}}};
  const rt::Transform& place = *box->GetTransform();
  // The centre is already in world space, so only the half size needs scale and rotation. A size
  // of 2 at scale 3 gives a half of 3 along that axis.
  const rt::Vector3 center = box->GetBounds().center, half = box->GetSize() * place.GetLossyScale() * 0.5f;
  for (rt::Vector3& point : points) point = center + place.GetRotation() * (point * half);
  return points;
}

void ScreenLimit::SetMargins(int left, int right, int up, int down, ScreenAdapterType design) {
  const int64_t width = rt::Screen::Get().width, height = rt::Screen::Get().height;
  const int designWidth = design == ScreenAdapterType::Adapter16x9 ? 1366 : 1024, designHeight = 768;
  // The 64-bit width keeps the product from overflowing, and the division drops the fraction: 100
  // of 1366 on a screen 1920 wide gives 140. The margins fit the screen of this moment, since
  // Clamp does not scale them again.
  _left = left * width / designWidth;
  _right = right * width / designWidth;
  _up = up * height / designHeight;
  _down = down * height / designHeight;
  _type = LimitType::Screen;
}

void ScreenLimit::SetArea(const rt::Ref<rt::BoxCollider>& box) {
  _area = box;
  // No real screen has this size, so the next Clamp measures the new box.
  _measuredScreen = {};
  _type = LimitType::Area;
}

void ScreenLimit::SetArea(const ObjectOrTransform& owner) {
  const auto box = owner.object ? owner.object->GetComponent<rt::BoxCollider>() : nullptr;
  if (!box) return rt::LogError("物体未挂“BoxCollider”组件！！！");
  SetArea(box);
}

void ScreenLimit::SetBanner(float scale) {
  _bannerScale = scale;
  // Switches the limit on if nothing else has; the margins are then still 0, so besides the banner
  // only the screen's edges count.
  if (_type == LimitType::Null) _type = LimitType::Screen;
}

rt::Vector3 ScreenLimit::Clamp(rt::Vector3 point, const rt::Ref<rt::Camera>& areaCamera) {
  const rt::Vector2Int screen{rt::Screen::Get().width, rt::Screen::Get().height};
  if (_type == LimitType::Area && _area && (alwaysRefresh || screen != _measuredScreen))
    MeasureArea(screen, areaCamera);
  point.x = KeepBetween(point.x, _left, screen.x - _right);
  point.y = KeepBetween(point.y, _down, screen.y - _up);
  if (_bannerScale) {
    const float height = float(screen.y), band = float(screen.x) / height > 1.5f ? height * 0.25f : height / 5;
    // The banner comes last and so wins over the lower margin. At 1920 x 1080 and scale 1 the band
    // is 270 and y ends at 810; at 1024 x 768 it is a fifth, 153.6.
    point.y = std::min(point.y, height - *_bannerScale * band);
  }
  return point;
}

void ScreenLimit::MeasureArea(rt::Vector2Int screen, const rt::Ref<rt::Camera>& camera) {
  rt::Vector2 low{100000, 100000}, high;
  for (rt::Vector3 corner : GetBoxPoints(_area)) {
    const rt::Vector2 point = rt::WorldToScreenPoint(camera, corner);
    low = {std::min(low.x, point.x), std::min(low.y, point.y)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y)};
  }
  _left = rt::ToInt(low.x);
  _down = rt::ToInt(low.y);
  // Stored as a distance from the right edge, like a design margin: a box that ends at 1500 on a
  // screen 1920 wide gives 420, and Clamp gets 1500 back.
  _right = int64_t(screen.x) - rt::ToInt(high.x);
  _up = int64_t(screen.y) - rt::ToInt(high.y);
  // Until the size changes, Clamp keeps these margins, even if the box or the camera moves, unless
  // alwaysRefresh is set.
  _measuredScreen = screen;
}

}  // namespace GestureCore
