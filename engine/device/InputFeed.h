#pragma once
#include <string>

#include "engine/device/Input.h"

namespace rt {

// Where input comes from: the host's window, or a test's script.
//
//   InputFeed::TouchDown(0, {100, 50});  InputFeed::TouchUp(0);
//
// Everything waits for the next frame. Nothing gets lost there: a finger shows one phase a frame and a button or key
// one change, and what comes too early is left for the frame after with all that follows it.
class InputFeed {
 public:
  static void TouchDown(int finger, Vector2 position);
  // Puts a finger on a touch pad. It never acts as the mouse, and goes on with the same calls as any other.
  static void IndirectTouchDown(int finger, Vector2 position);
  static void TouchMove(int finger, Vector2 position);
  static void TouchUp(int finger);
  static void TouchCancel(int finger);
  static void MouseMove(Vector2 position);
  static void MouseDown(int button);
  static void MouseUp(int button);
  static void Scroll(Vector2 delta);
  static void KeyDown(KeyCode key);
  static void KeyUp(KeyCode key);
  static void SetAxis(std::string name, float value);

  // On at the start: finger 0 and the mouse with its left button are one and the same. Off: each goes its own way.
  static void SetMouseMakesTouches(bool on);
  static void SetTouchSupported(bool on);
  static void SetMousePresent(bool on);

  // Starts a frame. The main loop calls it.
  static void Advance();
  // Forgets what is pressed and what is waiting, and sets all switches as they were at the start.
  static void Reset();
};

}  // namespace rt
