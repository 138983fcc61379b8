#pragma once
#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/render/Camera.h"
#include "engine/ui/events/EventSystem.h"
#include "world/simworld/camera/SimWorldInputModule.h"
#include "world/simworld/camera/SimWorldRaycaster.h"
#include "world/simworld/tests/EntityWorld.h"

namespace Kestrum::Nimbo::SimWorld::Test {

// A world that is looked at from above, and that fingers can touch. The screen shows 10 x 10 units of the ground, 20
// pixels for each, with the origin in its middle; up on the screen is +z.
struct TouchedWorld : EntityWorld {
  TouchedWorld() {
    rt::InputFeed::Reset();
    rt::Screen::Get().width = rt::Screen::Get().height = 200;
    auto eye = rt::New<rt::SceneObject>("eye");
    eye->SetTag("MainCamera");
    eye->GetTransform()->SetPositionAndRotation({0, 10, 0}, rt::Quaternion::Euler(90, 0, 0));
    camera = eye->AddComponent<rt::Camera>();
    camera->SetIsOrthographic(true);
    eye->AddComponent<SimWorldRaycaster>();
    auto events = rt::New<rt::SceneObject>("events");
    events->AddComponent<rt::EventSystem>();
    input = events->AddComponent<SimWorldInputModule>();
  }
  ~TouchedWorld() {
    rt::InputFeed::Reset();
    rt::Application::Reset();
    rt::Screen::Get() = rt::Screen();
  }

  static rt::Vector2 PixelOf(float x, float z) { return {100 + x * 20, 100 + z * 20}; }
  // Each takes a frame.
  void Down(float x, float z, int finger = 0) { Do(&rt::InputFeed::TouchDown, x, z, finger); }
  void Move(float x, float z, int finger = 0) { Do(&rt::InputFeed::TouchMove, x, z, finger); }
  void Up(int finger = 0) {
    rt::InputFeed::TouchUp(finger);
    loop.Step();
  }

  rt::Ref<rt::Camera> camera;
  rt::Ref<SimWorldInputModule> input;

 private:
  void Do(void (*feed)(int, rt::Vector2), float x, float z, int finger) {
    feed(finger, PixelOf(x, z));
    loop.Step();
  }
};

}  // namespace Kestrum::Nimbo::SimWorld::Test
