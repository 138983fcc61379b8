#pragma once
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/ui/HitArea.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/PhysicsRaycaster.h"
#include "engine/ui/events/StandaloneInputModule.h"
#include "engine/ui/tests/UIFixture.h"

// A screen of 1000 x 500 pixels with an overlay canvas, and behind it a camera that sees the origin in the middle at 50
// pixels to the unit. Fingers go in through the engine's input, a frame for each call.
class GestureScene : public rt::UIFixture {
 protected:
  GestureScene() {
    rt::Screen::Get().SetResolution(1000, 500);
    auto system = rt::New<rt::SceneObject>("events");
    system->AddComponent<rt::EventSystem>();
    system->AddComponent<rt::StandaloneInputModule>();
    canvas->GetSceneObject()->AddComponent<rt::GraphicRaycaster>();
    camera = AddCamera({0, 0, -10});
    camera->GetSceneObject()->AddComponent<rt::PhysicsRaycaster>();
    rt::Canvas::PlaceCanvases();
  }

  static rt::Ref<rt::Camera> AddCamera(rt::Vector3 position) {
    auto added = rt::New<rt::SceneObject>("camera")->AddComponent<rt::Camera>();
    added->GetTransform()->SetPosition(position);
    added->SetIsOrthographic(true);
    return added;
  }
  static rt::Ref<rt::SceneObject> AddBox(rt::Vector3 position = {}, rt::Vector3 size = {2, 2, 2}) {
    auto box = rt::New<rt::SceneObject>("box");
    box->GetTransform()->SetPosition(position);
    box->AddComponent<rt::BoxCollider>()->SetSize(size);
    return box;
  }
  rt::Ref<rt::SceneObject> AddElement(rt::Rect area, const char* name = "element") {
    return Add<rt::HitArea>(name, area)->GetSceneObject();
  }

  void Press(rt::Vector2 point, int finger = 0) { rt::InputFeed::TouchDown(finger, point), loop.Step(); }
  void Move(rt::Vector2 point, int finger = 0) { rt::InputFeed::TouchMove(finger, point), loop.Step(); }
  void Lift(int finger = 0) { rt::InputFeed::TouchUp(finger), loop.Step(); }
  void Tap(rt::Vector2 point, int finger = 0) { Press(point, finger), Lift(finger); }
  void Stroke(rt::Vector2 from, rt::Vector2 to) { Press(from), Move(to), Lift(); }
  static void PauseAndResume() { rt::Application::SetPaused(true), rt::Application::SetPaused(false); }

  void Hear(const std::string& word) { heard += (heard.empty() ? "" : " ") + word; }
  // Returns a callback of any form that notes the word.
  auto Note(const char* word) {
    return [this, word](const auto&...) { Hear(word); };
  }
  std::string Take() { return std::exchange(heard, {}); }
  std::vector<std::string> TakeLog() {
    auto lines = log.Lines();
    log.Clear();
    return lines;
  }
  // "x y z", to a hundredth.
  static std::string Where(const rt::Ref<rt::SceneObject>& object) {
    auto round = [](float value) { return std::round(value * 100) / 100 + 0.0f; };
    const rt::Vector3 p = object->GetTransform()->GetPosition();
    return fmt::format("{:g} {:g} {:g}", round(p.x), round(p.y), round(p.z));
  }

  rt::Ref<rt::Camera> camera;
  std::string heard;
};
