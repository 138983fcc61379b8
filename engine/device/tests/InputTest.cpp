#include "engine/core/Exception.h"
#include "engine/device/Displays.h"
#include "engine/device/InputFeed.h"

namespace rt {
namespace {

struct InputTest : testing::Test {
  InputTest() { InputFeed::Reset(); }
  ~InputTest() { InputFeed::Reset(); }
  // "0 Began 10,20; 1 Moved 3,4" after the next frame has begun
  static std::string NextTouches() {
    InputFeed::Advance();
    std::string text;
    for (const Touch& touch : Input::GetTouches())
      text += fmt::format("{}{} {} {},{}", text.empty() ? "" : "; ", touch.fingerId, EnumName(touch.phase),
                          touch.position.x, touch.position.y);
    return text;
  }
};

TEST_F(InputTest, ATapWithinOneFrameShowsEveryStep) {
  InputFeed::TouchDown(0, {10, 20});
  InputFeed::TouchMove(0, {11, 20});
  InputFeed::TouchMove(0, {15, 25});
  InputFeed::TouchUp(0);
  InputFeed::TouchDown(0, {1, 1});
  EXPECT_EQ(NextTouches(), "0 Began 10,20");
  EXPECT_EQ(NextTouches(), "0 Moved 15,25");
  EXPECT_EQ(NextTouches(), "0 Ended 15,25");
  EXPECT_EQ(NextTouches(), "0 Began 1,1");
  EXPECT_EQ(NextTouches(), "0 Stationary 1,1");
  InputFeed::TouchCancel(0);
  EXPECT_EQ(NextTouches(), "0 Canceled 1,1");
  EXPECT_EQ(NextTouches(), "");
}

TEST_F(InputTest, FingersAreListedByNumber) {
  InputFeed::TouchDown(2, {2, 2});
  InputFeed::TouchDown(0, {0, 0});
  InputFeed::TouchDown(1, {1, 1});
  EXPECT_EQ(NextTouches(), "0 Began 0,0; 1 Began 1,1; 2 Began 2,2");
  EXPECT_THROW(Input::GetTouch(3), ArgumentOutOfRangeException);
}

TEST_F(InputTest, WithoutMultiTouchLaterFingersAreNotSeen) {
  Input::SetMultiTouchEnabled(false);
  InputFeed::TouchDown(0, {0, 0});
  InputFeed::TouchDown(1, {1, 1});
  EXPECT_EQ(NextTouches(), "0 Began 0,0");
  InputFeed::TouchMove(1, {2, 2});
  InputFeed::TouchUp(1);
  EXPECT_EQ(NextTouches(), "0 Stationary 0,0");
}

TEST_F(InputTest, MouseAndFirstFingerAreOne) {
  InputFeed::MouseMove({5, 5});
  InputFeed::MouseDown(0);
  EXPECT_EQ(NextTouches(), "0 Began 5,5");
  EXPECT_TRUE(Input::GetMouseButtonDown(0));
  InputFeed::MouseMove({25, 5});
  EXPECT_EQ(NextTouches(), "0 Moved 25,5");
  EXPECT_EQ(Input::GetAxis("Mouse X"), 1);
  EXPECT_TRUE(Input::GetMouseButton(0) && !Input::GetMouseButtonDown(0));
  InputFeed::MouseUp(0);
  EXPECT_EQ(NextTouches(), "0 Ended 25,5");
  EXPECT_TRUE(Input::GetMouseButtonUp(0));

  InputFeed::TouchDown(0, {7, 8});
  InputFeed::Advance();
  EXPECT_EQ(Input::GetMousePosition(), (Vector2{7, 8}));
  EXPECT_TRUE(Input::GetMouseButtonDown(0));
}

TEST_F(InputTest, TheAxesFollowAFingerButNotItsLanding) {
  auto nextAxes = [] {
    InputFeed::Advance();
    return Vector2{Input::GetAxis("Mouse X"), Input::GetAxis("Mouse Y")};
  };
  InputFeed::TouchDown(0, {500, 300});
  EXPECT_EQ(nextAxes(), Vector2());
  InputFeed::TouchMove(0, {480, 340});
  EXPECT_EQ(nextAxes(), (Vector2{-1, 2}));
  EXPECT_EQ(nextAxes(), Vector2());
}

TEST_F(InputTest, TheMouseAloneMakesNoTouches) {
  InputFeed::SetMouseMakesTouches(false);
  InputFeed::MouseMove({5, 5});
  InputFeed::MouseDown(0);
  InputFeed::MouseMove({9, 9});
  InputFeed::MouseUp(0);
  EXPECT_EQ(NextTouches(), "");
  EXPECT_TRUE(Input::GetMouseButtonDown(0));
  EXPECT_EQ(Input::GetMousePosition(), (Vector2{5, 5})) << "where the press was";
  EXPECT_EQ(NextTouches(), "");
  EXPECT_TRUE(Input::GetMouseButtonUp(0));
  EXPECT_EQ(Input::GetMousePosition(), (Vector2{9, 9}));
  EXPECT_THROW(Input::GetMouseButton(3), ArgumentOutOfRangeException);
}

TEST_F(InputTest, APositionIsToldWithinItsDisplay) {
  Displays& displays = Displays::Get();
  EXPECT_EQ(displays.RelativeMouseAt({900, 50}), Vector3());
  displays.areas = {{0, 0, 800, 600}, {800, 20, 400, 300}};
  EXPECT_EQ(displays.RelativeMouseAt({900, 50}), (Vector3{100, 30, 1}));
  EXPECT_EQ(displays.RelativeMouseAt({900, 10}), Vector3());
}

TEST_F(InputTest, KeysAreDownForOneFrame) {
  InputFeed::KeyDown(KeyCode::Escape);
  InputFeed::KeyUp(KeyCode::Escape);
  InputFeed::Advance();
  EXPECT_TRUE(Input::GetKeyDown(KeyCode::Escape) && Input::GetKey(KeyCode::Escape));
  InputFeed::Advance();
  EXPECT_TRUE(Input::GetKeyUp(KeyCode::Escape) && !Input::GetKey(KeyCode::Escape));
  InputFeed::Advance();
  EXPECT_FALSE(Input::GetKeyUp(KeyCode::Escape) || Input::GetKeyDown(KeyCode::Escape));
}

}  // namespace
}  // namespace rt
