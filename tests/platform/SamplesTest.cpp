// What a child finds in the sample games after it has played with them.
#include "engine/device/InputFeed.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/ui/RectTransform.h"
#include "services/zqv/aud/Aud.h"
#include "tests/platform/RunningApp.h"

namespace test {
namespace {

class SamplesTest : public RunningApp {
 protected:
  SamplesTest() : RunningApp(Build::Logging, {"hall", "stars", "pond"}, "fr") {
    rt::Screen::Get().SetResolution(1280, 720);
    Enter();
  }
  static rt::Vector2 See(rt::Vector3 place) { return rt::Camera::GetMain()->WorldToScreenPoint(place).XY(); }
  void Drag(rt::Vector2 from, rt::Vector2 to) {
    DrawOneFrame();
    rt::InputFeed::TouchDown(0, from);
    for (int step = 0; step <= 10; ++step) {
      rt::InputFeed::TouchMove(0, rt::Lerp(from, to, float(step) / 10));
      loop.Step();
    }
    rt::InputFeed::TouchUp(0);
    loop.Pass(0.5);
  }
};

TEST_F(SamplesTest, AStarInTheCornerIsNotBelowTheButtonThatLeadsHome) {
  Launch("stars");
  loop.Pass(0.5);
  const auto seeStar = [] { return See(rt::SceneObject::Find("/Star")->GetTransform()->GetPosition()); };
  Drag(seeStar(), {45, 675});
  Drag(seeStar(), {640, 360});
  ASSERT_TRUE(rt::SceneObject::Find("/Star")) << "the touch led home";
  EXPECT_NEAR(seeStar().x, 640, 60);
}

TEST_F(SamplesTest, WhatTheFrogSaysCanBeReadOnEveryLeaf) {
  Launch("pond");
  loop.Pass(1);
  const auto tap = [&](const rt::Ref<rt::Transform>& what) {
    const rt::Vector2 place = See(what->GetComponent<rt::Collider>()->GetBounds().center);
    Drag(place, place);
  };
  for (const auto& leaf : rt::SceneObject::Find("/Leaves")->GetTransform()->GetChildren()) {
    tap(leaf);
    loop.Pass(0.6);
    tap(rt::SceneObject::Find("/Frog")->GetTransform());
    const rt::RectTransform& bubble = *rt::SceneObject::Find("/Bubble")->GetTransform()->AsRect();
    EXPECT_LE(See(bubble.TransformPoint({bubble.GetRect().Max().x, 0, 0})).x, 1280);
    loop.Pass(3);
  }
}

TEST_F(SamplesTest, AWordIsSpokenInAGameWithoutATableOfWords) {
  log.Clear();
  const auto clip = rt::New<rt::AudioClip>(rt::Sound{1, 8000, std::vector<float>(8000)});
  ZQV::Aud::GetChannel("hall.voice")->Play("$voice/hello.ogg", clip);
  for (auto type : {rt::LogType::Error, rt::LogType::Exception}) EXPECT_EQ(log.Lines(type), Lines());
}

}  // namespace
}  // namespace test
