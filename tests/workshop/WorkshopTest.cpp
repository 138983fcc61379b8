/*
 * Plays the workshop scene with a simulated finger and checks pictures and objects for what the
 * play should change. Drag turns world places into touches and steps the loop, so that the scene
 * sees the finger move frame by frame. Pictures taken before and after are compared in small
 * squares, while rope and water are measured directly. The order matters, since later checks build
 * on where earlier drags left things.
 */
#include "engine/device/InputFeed.h"
#include "engine/render/Camera.h"
#include "play/rope/VerletRope.h"
#include "play/water/WaterController.h"
#include "tests/platform/RunningApp.h"

namespace test {
namespace {

using rt::SceneManager;
using rt::Vector2;

// Places are those of the workshop's world, in which the screen is 16 by 9.
class WorkshopTest : public RunningApp {
 protected:
  WorkshopTest() : RunningApp(Build::Logging, {"hall", "workshop"}) {
    // 960 by 540 pixels make 60 pixels to one unit of the world.
    rt::Screen::Get().SetResolution(960, 540);
    // Leaves out the 55 pixels at the left edge: 55 + 905 = 960.
    rt::Screen::Get().safeArea = rt::Rect{55, 0, 905, 540};
  }
  // Moves the finger through 21 places, both ends included, with one frame for each. Equal ends
  // make a press held in place. Without lifts the finger stays down, and the caller must send
  // TouchUp.
  void Drag(Vector2 from, Vector2 to, bool lifts = true) {
    auto toScreen = [](Vector2 place) { return rt::Camera::GetMain()->WorldToScreenPoint({place.x, place.y, 0}).XY(); };
    rt::InputFeed::TouchDown(0, toScreen(from));
    for (int step = 0; step <= 20; ++step) {
      rt::InputFeed::TouchMove(0, toScreen(rt::Lerp(from, to, float(step) / 20)));
      loop.Step();
    }
    if (lifts) rt::InputFeed::TouchUp(0);
    loop.Step();
  }
  // A square 0.3 wide about the place, in fractions of the screen. The world's middle is 0, so x
  // gets 8 - 0.15 = 7.85 and y gets 4.5 - 0.15 = 4.35.
  static rt::Rect Around(Vector2 place) { return {(place.x + 7.85f) / 16, (place.y + 4.35f) / 9, 0.3f / 16, 0.3f / 9}; }
};

TEST_F(WorkshopTest, EveryTableAnswersTheFinger) {
  Enter();
  EXPECT_TRUE(rt::SceneObject::Find("Door to workshop"));
  Launch("workshop");
  loop.Pass(0.5);
  const rt::Image before = Draw("workshop");

  Drag({-5.2f, 1.8f}, {-3.4f, 1.8f});
  Drag({0.5f, 1.8f}, {0.5f, 1.8f});
  Drag({-3.2f, -1.5f}, {-4.3f, -1.5f});
  Drag({1.3f, -1.3f}, {2.2f, -1.3f});
  loop.Pass(9);
  // The finger stays down so that the second picture shows this drag unfinished.
  Drag({4.4f, 1.95f}, {6, 1.95f}, false);
  const rt::Image after = Draw("workshop-played");
  rt::InputFeed::TouchUp(0);

  const std::pair<const char*, Vector2> changed[] = {{"colour", {-4.3f, 1.8f}},
                                                     {"crown", {0.9f, 2.7f}},
                                                     {"peel", {5.2f, 1.95f}},
                                                     {"floss", {-4.6f, -1.4f}},
                                                     {"water", {5.8f, -3.45f}}};
  for (const auto& [what, place] : changed) EXPECT_GT(Difference(before, after, Around(place)), 0.5f) << what;
  // A spot that no drag touches must stay exactly the same, which shows that the differences above
  // come from the play.
  EXPECT_EQ(Difference(before, after, Around({-4.3f, 3.2f})), 0);
  const auto rope = SceneManager::FindComponent<Kestrum::Nimbo::Rope::VerletRope>();
  EXPECT_NEAR(rope->GetPosition(1).x, 2.2f, 0.1f);
  // Looks at 50 points along the rope; each must keep more than 0.45 from the place (0.3, -2).
  for (float along = 0; along < 1; along += 0.02f) EXPECT_GT(Distance(rope->GetPosition(along), {0.3f, -2, 0}), 0.45f);
  auto countDropsInCup = [](float x) {
    return std::ranges::count_if(SceneManager::FindComponent<Kestrum::Nimbo::Water2D::WaterController>()->waterList,
                                 [&](const auto& drop) {
                                   return Distance(drop->GetTransform()->GetPosition().XY(), {x, -3}) < 1.1f;
                                 });
  };
  EXPECT_EQ(countDropsInCup(5.3f), 36);

  loop.Step();
  Drag({5.3f, -3}, {2.5f, -3});
  loop.Pass(2);
  // Up to four of the 36 drops may be lost. The cup is looked for 1.2 left of its old place, so
  // the two circles of radius 1.1 overlap.
  EXPECT_GE(countDropsInCup(4.1f), 32) << "the cup takes its water along";
  Drag({-6.4f, 3.8f}, {-6.4f, 3.8f});  // the way home, beside the notch
  // What was drawn last is held until the next picture.
  EXPECT_TRUE(loop.RunUntil([&] { return !rope; }));
  DrawOneFrame();
  WaitFor("hall");
}

}  // namespace
}  // namespace test
