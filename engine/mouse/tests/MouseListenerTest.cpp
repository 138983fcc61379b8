/*
 * Feeds mouse input to a box that stands in front of a larger disc, steps the loop once per frame
 * and compares the calls heard. Both listeners append their object's name and the call to one
 * shared string, so the order across objects is checked too. Each frame builds on the button and
 * hover state that the one before left.
 */
#include "engine/mouse/MouseListener.h"

#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Collider2D.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/TestLoop.h"

namespace rt {
namespace {

std::string heard;

class Ear : public MouseListener {
  RT_LOCAL_OBJECT(Ear, MouseListener)
  bool endsWhenPressed = false;

 private:
  void Say(const char* what) { heard += GetName() + what + " "; }
  void OnMouseEnter() override { Say("Enter"); }
  void OnMouseOver() override { Say("Over"); }
  void OnMouseExit() override { Say("Exit"); }
  void OnMouseDrag() override { Say("Drag"); }
  void OnMouseUp() override { Say("Up"); }
  void OnMouseUpAsButton() override { Say("Click"); }
  void OnMouseDown() override {
    Say("Down");
    if (endsWhenPressed) GetSceneObject()->DestroyImmediate();
  }
};

TEST(MouseListener, HearsOfTheNearestColliderUnderTheMouse) {
  TestLoop loop;
  // Ten pixels to a unit, with the origin in the middle.
  Screen::Get() = {.width = 100, .height = 100};
  New<SceneObject>("eye")->AddComponent<Camera>()->SetIsOrthographic(true);
  auto box = New<SceneObject>("box"), disc = New<SceneObject>("disc");
  box->GetTransform()->SetPosition({0, 0, 5});
  box->AddComponent<BoxCollider>();
  box->AddComponent<Ear>();
  disc->GetTransform()->SetPosition({0, 0, 9});
  disc->AddComponent<CircleCollider2D>()->radius = 3;
  auto ear = disc->AddComponent<Ear>();
  // Input is fed before the step that is to see it. A positive button presses, a negative one
  // releases and zero only moves.
  auto frame = [&](Vector2 position, int button = 0) {
    InputFeed::MouseMove(position);
    if (button > 0) InputFeed::MouseDown(0);
    if (button < 0) InputFeed::MouseUp(0);
    loop.Step();
    return std::exchange(heard, "");
  };

  // This pixel is 2.5 units from the middle on both axes, about 3.54 away and so outside the
  // disc's radius of 3.
  EXPECT_EQ(frame({75, 75}), "");
  EXPECT_EQ(frame({50, 50}), "boxEnter boxOver ");
  EXPECT_EQ(frame({50, 50}, 1), "boxDown boxOver ");
  EXPECT_EQ(frame({70, 50}), "boxDrag boxExit discEnter discOver ");
  // The box was pressed but the mouse is over the disc, so there is an Up without a Click.
  EXPECT_EQ(frame({70, 50}, -1), "boxUp discOver ");
  EXPECT_EQ(frame({70, 50}, 1), "discDown discOver ");
  EXPECT_EQ(frame({70, 50}, -1), "discClick discUp discOver ");
  ear->endsWhenPressed = true;
  // The object is destroyed within its own call, so no Over follows in this frame and no Up in the
  // next.
  EXPECT_EQ(frame({70, 50}, 1), "discDown ");
  EXPECT_EQ(frame({70, 50}, -1), "");

  SceneManager::Reset();
  InputFeed::Reset();
  Screen::Get() = {};
}

}  // namespace
}  // namespace rt
