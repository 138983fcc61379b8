#pragma once
#include <array>

#include "engine/physics/Collider.h"
#include "scene-tools/gesture-core/Pointers.h"
#include "scene-tools/screen-adapter/ScreenAdapters.h"

// What keeps a dragged object in its bounds: locked axes, a plane, and margins on the screen.
namespace GestureCore {

using ::Kestrum::Nimbo::ScreenAdapter::ScreenAdapterType;

// The axes that stay as they are. Null and Plane lock none.
enum class LimitShaft { Null, X, Y, Z, XY, XZ, YZ, Plane };
RT_ENUM(LimitShaft, Null, X, Y, Z, XY, XZ, YZ, Plane)
enum class LimitType { Null, Screen, Area };
RT_ENUM(LimitType, Null, Screen, Area)

// Returns `wanted` with the locked coordinates of `present`.
rt::Vector3 LockAxes(LimitShaft locked, rt::Vector3 present, rt::Vector3 wanted);
// Returns the plane through the point with that normal; for a zero normal, the one that faces the camera.
rt::Plane MakeDragPlane(rt::Vector3 point, rt::Vector3 normal, const rt::Ref<rt::Camera>& camera);
// Returns where an object goes when a limit moves it to that point of the screen: along its unlocked axes, or a plane
// of that normal when none is locked.
rt::Vector3 MoveOnPlane(rt::Vector3 present, rt::Vector3 normal, LimitShaft locked, rt::Vector3 screenPoint,
                        const rt::Camera& camera);
// Moves the object, unless the position is infinite or not a number.
void PlaceAt(rt::Transform& object, rt::Vector3 position);
// Returns the box's corners in the world: the four lower ones, then those above them.
std::array<rt::Vector3, 8> GetBoxPoints(const rt::Ref<rt::BoxCollider>& box);

// The part of the screen in which an object's pivot has to stay.
class ScreenLimit {
 public:
  // Measures the area at every move, not only when the screen has changed its size.
  bool alwaysRefresh = false;

  bool IsOn() const { return _type != LimitType::Null; }
  // Takes the margins in pixels of a design that is 768 high, and 1366 wide for 16:9 or else 1024.
  void SetMargins(int left, int right, int up, int down, ScreenAdapterType design);
  // Limits to the rectangle that the box covers on the screen.
  void SetArea(const rt::Ref<rt::BoxCollider>& box);
  // Does the same with the object's box collider. Without one it logs an error and changes nothing.
  void SetArea(const ObjectOrTransform& owner);
  // Also keeps out of a band at the top: a quarter of a wide screen or a fifth of another, times the scale.
  void SetBanner(float scale);

  // Returns the nearest screen point that is allowed, at the same depth. The camera projects the area's box; without
  // one the box is taken to lie in screen pixels, as on an overlay canvas.
  rt::Vector3 Clamp(rt::Vector3 screenPoint, const rt::Ref<rt::Camera>& areaCamera);

 private:
  void MeasureArea(rt::Vector2Int screen, const rt::Ref<rt::Camera>& camera);

  LimitType _type = LimitType::Null;
  int64_t _left = 0, _right = 0, _up = 0, _down = 0;  // pixels from each edge
  rt::Ref<rt::BoxCollider> _area;
  rt::Vector2Int _measuredScreen;
  std::optional<float> _bannerScale;
};

}  // namespace GestureCore
