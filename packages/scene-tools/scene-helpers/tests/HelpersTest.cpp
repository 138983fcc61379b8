#include "engine/core/text/Text.h"
#include "engine/device/InputFeed.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/MainLoop.h"
#include "scene-tools/scene-helpers/AnimationEventListener.h"
#include "scene-tools/scene-helpers/AppUtil.h"
#include "scene-tools/scene-helpers/Drawing.h"
#include "scene-tools/scene-helpers/Pools.h"
#include "scene-tools/scene-helpers/SmallComponents.h"
#include "scene-tools/scene-helpers/TweenExtensions.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace App::Main {
namespace {

using App::Common::AppUtil;
using rt::New;
using rt::Vector3;

class HelpersTest : public testing::Test {
 protected:
  ~HelpersTest() override { rt::SceneManager::Reset(); }
  template <class T>
  static void Author(const rt::Ref<T>& component, const char* field, float value) {
    T::StaticType().FindField(field)->Set(component.Get(), value);
  }
  rt::TestLoop loop;
  rt::LogCapture log;
  const rt::Ref<rt::SceneObject> object = New<rt::SceneObject>("thing");
  const rt::Ref<rt::Transform> place = object->GetTransform();
};

struct Hub : MonoSingleton<Hub> {
  RT_LOCAL_OBJECT(Hub, rt::Behaviour)
};

TEST_F(HelpersTest, PoolsHandOutWhatCameBack) {
  int recycled = 0;
  Pool<rt::CancelSource> pool({}, [&](const auto&) { ++recycled; });
  const auto first = pool.Get(), second = pool.Get();
  pool.Recycle(first);
  EXPECT_THROW(pool.Recycle(first), rt::Exception);
  EXPECT_TRUE(pool.GetActiveCount() == 1 && recycled == 1 && pool.Get() == first && pool.GetCount() == 2);
  ListPool<int>::Recycle(std::vector<int>(50));
  const std::vector<int> list = ListPool<int>::Get();
  EXPECT_TRUE(list.empty() && list.capacity() >= 50);
  EXPECT_EQ(Hub::GetInstance()->GetSceneObject()->GetName(), "[" + std::string(Hub::StaticType().GetFullName()) + "]");
}

TEST_F(HelpersTest, AddressesAreJoinedAndTheLoopIsPutBack) {
  EXPECT_EQ(AppUtil::UrlCombine("http://h/", {"/a/", "b", "//c", ""}), "http://h/a/b//c/");
  EXPECT_THROW(AppUtil::UrlCombine("", {"a"}), rt::ArgumentNullException);
  int steps = 0;
  AppUtil::ResumePlayerLoop();
  AppUtil::BackupPlayerLoop();
  rt::MainLoop::AddLast(rt::MainLoop::kUpdate, {"Game", [&] { ++steps; }});
  loop.Step();
  AppUtil::ResumePlayerLoop();
  loop.Step();
  EXPECT_EQ(steps, 1);
}

TEST_F(HelpersTest, ThingsFloatHideAndGoInTheirTime) {
  place->SetPosition({1, 2, 3});
  const auto floating = object->AddComponent<Floating>();
  floating->delay = 2;
  Author(floating, "_yMoveDis", 0.5f);
  Author(floating, "_yMoveRadian", 1.5708f);
  loop.Pass(1.9);
  EXPECT_EQ(place->GetPosition(), Vector3(1, 2, 3));
  loop.Pass(1.1);
  EXPECT_NEAR(place->GetPosition().y, 2.5, 0.002);
  const auto copy = rt::Copy(floating);
  copy->Stop(true);
  EXPECT_NEAR(copy->GetTransform()->GetPosition().y, 2, 1e-4);
  rt::DestroyImmediate(copy->GetSceneObject());
  floating->Stop(true);
  const auto child = New<rt::SceneObject>();
  child->GetTransform()->SetParent(place, false);
  child->AddComponent<Floating>()->IsLocalPosition = true;
  loop.Pass(0.1);
  EXPECT_EQ(child->GetTransform()->GetLocalPosition(), Vector3());

  object->AddComponent<AutoHide>();
  loop.Pass(0.8);
  object->SetActive(false);
  object->SetActive(true);
  loop.Pass(0.8);
  EXPECT_TRUE(object->GetActiveSelf());
  EXPECT_NEAR(rt::Distance(place->GetPosition(), {1, 2, 3}), 0, 1e-4);
  object->AddComponent<AutoDestroy>();
  loop.Pass(0.3);
  EXPECT_TRUE(object && !object->GetActiveSelf());
  loop.Pass(0.8);
  EXPECT_FALSE(object);
}

TEST_F(HelpersTest, WhatFloatsInABoatSailsAndRocksWithIt) {
  const auto floating = New<rt::SceneObject>()->AddComponent<Floating>();
  const auto duck = floating->GetTransform();
  duck->SetParent(place, false);
  duck->SetLocalPosition({2, 0, 0});
  Author(floating, "_yMoveDis", 0.5f);
  Author(floating, "_yMoveRadian", 6);
  for (float time = 0; time < 60; time += 0.02f) {
    place->SetPosition({time, 0, 0});
    place->SetEulerAngles({0, 0, 30 * std::cos(6 * time)});
    loop.Step(0.02);
  }
  floating->Stop(true);
  EXPECT_NEAR(rt::Distance(duck->GetLocalPosition(), {2, 0, 0}), 0, 1e-3);
}

TEST_F(HelpersTest, AHeadTurnsTowardsItsTargetWithinItsLimits) {
  place->SetEulerAngles({0, 90, 0});
  const auto look = object->AddComponent<LookToTarget>();
  look->pivot = place;
  look->target = New<rt::SceneObject>()->GetTransform();
  auto turnTo = [&](Vector3 point, double seconds) {
    look->target->SetPosition(point);
    loop.Pass(seconds);
    return rt::Angle(place->GetForward(), Vector3::Right());
  };
  EXPECT_NEAR(turnTo({1, 0, 1}, 1.0 / 60), 18, 0.1);
  turnTo({2, 1, -1}, 1);
  EXPECT_LT(rt::Angle(place->GetForward(), Vector3(2, 1, -1)), 0.1);
  const auto copy = rt::Copy(look);
  copy->lookTo = false;
  loop.Pass(1);
  EXPECT_LT(rt::Angle(copy->pivot->GetForward(), Vector3::Right()), 0.1);
  EXPECT_NEAR(turnTo({-5, 0, 0.01f}, 1), 60, 0.1);
  EXPECT_NEAR(turnTo({0.01f, 5, 0}, 1), 60, 0.1);
  EXPECT_FALSE(std::isnan(turnTo({}, 1)));
  look->lookTo = false;
  EXPECT_NEAR(turnTo({0, 0, 9}, 1), 0, 0.1);

  const auto body = New<rt::SceneObject>()->GetTransform();
  place->SetParent(body);
  body->SetEulerAngles({0, 180, 0});
  EXPECT_NEAR(turnTo({}, 1), 180, 0.1) << "at rest it turns with its body";
  look->lookTo = true;
  for (const float side : {1, -1}) {
    body->SetLocalScale({1, 1, side});
    turnTo({-5, 0, 1}, 1);
    EXPECT_LT(rt::Angle(place->TransformVector(Vector3::Forward()), Vector3(-5, 0, 1)), 0.1) << side;
  }
}

TEST_F(HelpersTest, AFaceLooksAheadUntilAFingerShowsIt) {
  rt::InputFeed::Reset();
  const auto look = object->AddComponent<LookToTarget>();
  look->mouseCamera = New<rt::SceneObject>()->AddComponent<rt::Camera>();
  look->mouseCamera->GetTransform()->SetPosition({0, 0, 10});
  look->mouseCamera->GetTransform()->SetEulerAngles({0, 180, 0});
  loop.Pass(1);
  EXPECT_LT(rt::Angle(place->GetForward(), Vector3::Forward()), 0.1);
  rt::InputFeed::TouchDown(0, {1, 1});
  loop.Pass(1);
  EXPECT_GT(rt::Angle(place->GetForward(), Vector3::Forward()), 10);
  rt::InputFeed::Reset();
}

TEST_F(HelpersTest, AClipsEventsRunTheirActionsAndGoWithTheListener) {
  const auto clip = New<rt::AnimationClip>();
  clip->SetName("wave");
  clip->length = 1;
  const auto animator = object->AddComponent<rt::Animator>();
  animator->controller = New<rt::AnimatorController>();
  animator->controller->states = {{.path = "wave", .clip = clip}};
  const auto listener = object->AddComponent<AnimationEventListener>();
  std::string heard;
  listener->ClipNames = {"wave"};
  listener->Times = 2;
  for (int32_t index : {listener->AddAction("wave", [&] { heard += "plain "; }), 99,
                        listener->AddStringAction("wave", "text", [&](const std::string& text) { heard += text; }), 1})
    clip->AddEvent({.time = 0.5f, .functionName = "DoAction", .intParameter = index});
  const auto copy = New<rt::SceneObject>("copy");
  copy->AddComponent<rt::Animator>()->controller = animator->controller;
  copy->AddComponent<AnimationEventListener>()->ClipNames = {"wave"};
  listener->Play("node=Foot&=x&path= ");
  EXPECT_TRUE(log.Contains("无效的Addressable路径"));
  loop.Pass(0.7);
  EXPECT_EQ(heard, "plain text");
  EXPECT_TRUE(!listener && !clip->events.empty()) << "a copy still listens";
  rt::DestroyImmediate(copy);
  EXPECT_TRUE(clip->events.empty());
}

TEST_F(HelpersTest, AListenerTakesItsOwnEventsFromAClipThatOthersShare) {
  const auto clip = New<rt::AnimationClip>();
  clip->SetName("hop");
  const auto controller = New<rt::AnimatorController>();
  controller->states = {{.path = "hop", .clip = clip}};
  auto come = [&] {
    const auto figure = New<rt::SceneObject>("figure");
    figure->AddComponent<rt::Animator>()->controller = controller;
    const auto listener = figure->AddComponent<AnimationEventListener>();
    listener->ClipNames = {"hop"};
    clip->AddEvent({.time = 0.5f, .functionName = "DoAction", .intParameter = listener->AddAction("hop", [] {})});
    return figure;
  };
  rt::Ref<rt::SceneObject> frog = come();
  for (int i = 0; i < 3; ++i) {
    const auto next = come();
    rt::DestroyImmediate(std::exchange(frog, next));
    EXPECT_EQ(clip->events.size(), 1u);
  }
  rt::DestroyImmediate(frog);
  EXPECT_TRUE(clip->events.empty());
}

struct Gatekeeper : rt::Object {
  RT_LOCAL_OBJECT(Gatekeeper)
  bool Admits(rt::Vector2 point, const rt::Ref<rt::Camera>&) { return point.x > 0; }
};

TEST_F(HelpersTest, ARaycastFilterWhoseOwnerIsGoneLetsEverythingThrough) {
  const auto filter = object->AddComponent<CanvasRaycastFilter>();
  auto keeper = New<Gatekeeper>();
  filter->OnIsRaycastLocationValid = {rt::WeakRef(keeper), &Gatekeeper::Admits};
  EXPECT_TRUE(filter->IsRaycastLocationValid({1, 0}, nullptr) && !filter->IsRaycastLocationValid({-1, 0}, nullptr));
  keeper = nullptr;
  EXPECT_TRUE(filter->IsRaycastLocationValid({-1, 0}, nullptr));
}

TEST_F(HelpersTest, ShadersGetAPerspectiveFromInFrontOfTheCamera) {
  place->SetEulerAngles({0, 90, 0});
  object->AddComponent<rt::Camera>()->SetEnabled(false);
  object->AddComponent<Kestrum::CustomUIProjection>()->SetFieldOfView(90);
  rt::Tweens::Move(place, {7, 0, 0}, 0.001f);
  loop.Step();
  const auto matrix = rt::ShaderGlobals::GetValues().Get<rt::Matrix4x4>(rt::PropertyId("_CustomUIMatrixVP"));
  // Ten units beyond the eye, which is 92 ahead, and half as far up.
  const rt::Vector4 seen = matrix * rt::Vector4(109, 5, 0, 1);
  EXPECT_NEAR(seen.w, 10, 0.001);
  EXPECT_NEAR(seen.x, 0, 0.001);
  EXPECT_NEAR(seen.y / seen.w, 0.5, 0.001);
}

rt::Task<> Await(rt::Ref<rt::Tween> tween, bool cancelOnKilled) {
  co_await TweenExtensions::GetAwaiter(tween, cancelOnKilled);
}

TEST_F(HelpersTest, ATweenIsAwaitedAndEndsWithItsToken) {
  auto grow = [&] { return rt::Tweens::Scale(place, place->GetLocalScale() * 2, 1); };
  loop.Run(Await(grow(), true));
  EXPECT_EQ(place->GetLocalScale().x, 2);
  EXPECT_TRUE(Await(nullptr, true).IsCompleted());
  for (bool cancelOnKilled : {false, true}) {
    const auto source = New<rt::CancelSource>();
    const rt::Task<> wait = Await(TweenExtensions::SetToken(grow(), source->GetToken()), cancelOnKilled);
    source->Cancel();
    EXPECT_TRUE(wait.IsCompleted() && rt::IsError<rt::OperationCanceledException>(wait.GetError()) == cancelOnKilled);
  }
  loop.Pass(2);
  EXPECT_EQ(place->GetLocalScale().x, 2);
}

}  // namespace
}  // namespace App::Main
