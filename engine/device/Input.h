#pragma once
#include <string_view>
#include <vector>

#include "engine/device/KeyCode.h"
#include "engine/math/Vector.h"

namespace rt {

enum class TouchPhase { Began, Moved, Stationary, Ended, Canceled };
RT_ENUM(TouchPhase, Began, Moved, Stationary, Ended, Canceled)

struct Touch {
  int fingerId = 0;
  TouchPhase phase = TouchPhase::Began;
  Vector2 position;         // pixels from the bottom left
  bool isIndirect = false;  // on a touch pad, not on the screen
};

// What fingers, mouse and keys do in this frame. It changes only at the start of a frame; InputFeed fills it.
class Input {
 public:
  // In the order of finger ids. An ended touch is listed for one frame.
  static const std::vector<Touch>& GetTouches();
  static int GetTouchCount() { return int(GetTouches().size()); }
  static const Touch& GetTouch(int index);  // ArgumentOutOfRangeException
  // When off, fingers that come while another one is down are not seen.
  static bool IsMultiTouchEnabled();
  static void SetMultiTouchEnabled(bool on);
  static bool IsTouchSupported();

  static bool IsMousePresent();
  static Vector2 GetMousePosition();  // pixels from the bottom left
  static Vector2 GetScrollDelta();
  // While the cursor is locked the mouse points at nothing and nothing is dragged; the axes still tell its motion.
  static bool IsCursorLocked();
  static void SetCursorLocked(bool locked);
  // 0 left, 1 right, 2 middle.
  static bool GetMouseButton(int button);
  static bool GetMouseButtonDown(int button);
  static bool GetMouseButtonUp(int button);

  static bool GetKey(KeyCode key);
  static bool GetKeyDown(KeyCode key);
  static bool GetKeyUp(KeyCode key);

  // "Mouse X" and "Mouse Y" are the pointer's motion in this frame, 0.05 a pixel; others are as fed, 0 when unknown.
  static float GetAxis(std::string_view name);
};

}  // namespace rt
