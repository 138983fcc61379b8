#include "world/simworld/camera/CameraMovers.h"
#include "world/simworld/drag/EntityTouch.h"
#include "world/simworld/slots/SlotKinds.h"
#include "world/simworld/slots/TriggerSlot.h"
#include "world/simworld/tests/NoteAction.h"
#include "world/simworld/tests/TouchedWorld.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;
using Mode = EntityTouchConf::TouchMode;
using Hold = EntityTouchConf::TapData::HoldMode;
using Notes = std::vector<std::string>;
using SimWorld::Test::NoteActionConf;
using SimWorld::Test::NoteActionPU;

Ref<NoteActionPU> diary;

// Writes down what the finger does.
class NoteMover : public EntityMoveControllerBase {
 public:
  RT_LOCAL_OBJECT(NoteMover, EntityMoveControllerBase)
  explicit NoteMover(const Ref<SWEntity>& entity) : EntityMoveControllerBase(entity) {}
  void Update(Quillfox::TimeSession) override { ++ticks; }
  int ticks = 0;

 protected:
  void Note(const char* note) { diary->notes.push_back(note); }
  void OnMouseDown(const Data&) override { Note("press"); }
  void OnMouseUp(const Data& data) override { Note(data ? "release" : "forget"); }
  void BeginDrag(const Data&) override { Note("begin"); }
  void OnDrag(const Data&) override { Note("drag"); }
  void EndDrag(const Data&) override { Note("end"); }
  void ResetDrag() override { Note("reset"); }
};

class NoteMoveConf : public EntityMoveConf {
 public:
  RT_LOCAL_OBJECT(NoteMoveConf, EntityMoveConf)
  Type GetMoveType() const override { return Type::DragAndDrop; }
  const rt::Type& GetControllerType() const override { return NoteMover::StaticType(); }
  Ref<EntityControllerBase> Create(Ref<SWEntity> entity) override { return New<NoteMover>(entity); }
};

struct Veto : rt::Object, virtual IEntityTouchProcessUnit {
  RT_LOCAL_OBJECT(Veto, IEntityTouchProcessUnit)
  explicit Veto(EntityTouchProcessor::TouchType refused) : refused(refused) {}
  bool RequestTouch(EntityTouchProcessor::TouchType touchMode, const Ref<SWEntity>&,
                    const Ref<rt::PointerEventData>&) override {
    return touchMode != refused;
  }
  const EntityTouchProcessor::TouchType refused;
};

struct TouchesOfTheWorld : testing::Test, Test::TouchedWorld {
  TouchesOfTheWorld() { diary = NoteActionPU::Install(); }
  ~TouchesOfTheWorld() override { diary = nullptr; }

  static EntityTouchConf::Actions Note(const std::string& note) {
    auto action = New<NoteActionConf>();
    action->note = note;
    return std::vector<Ref<IEntityActionConf>>{action};
  }
  static Ref<SWEntity> MakeToy(const char* name, rt::Vector3 position, Mode mode, Hold hold = Hold::None) {
    auto touch = New<EntityTouchConf>();
    touch->touchMode = mode;
    touch->moveConf = New<NoteMoveConf>();
    if (mode != Mode::MoveOnly) {
      touch->tapConf = New<EntityTouchConf::TapData>();
      touch->tapConf->onDown = Note(std::string(name) + " down");
      touch->tapConf->onTap = Note("tap");
      touch->tapConf->onUp = Note("up");
      touch->tapConf->onHoldStart = Note("hold");
      touch->tapConf->onHoldEnd = Note("let go");
      touch->tapConf->holdMode = hold;
    }
    auto toy = MakeAsleep(name, position);
    toy->entityConf->AddSection(touch);
    return toy;
  }
  static Notes Take() { return std::exchange(diary->notes, {}); }
};

TEST_F(TouchesOfTheWorld, AFingerTapsHoldsOrDrags) {
  struct Case {
    const char* name;
    Mode mode;
    Hold hold;
    double seconds;  // until it moves, or until the release where it doesn't
    bool moves;
    Notes notes;
  };
  const Case cases[] = {
      {"tap", Mode::TapOnly, Hold::Enable, 0.1, false, {"toy down", "tap", "up"}},
      {"long press", Mode::TapOnly, Hold::None, 0.3, false, {"toy down", "up"}},
      {"hold", Mode::TapOnly, Hold::Enable, 0.3, false, {"toy down", "hold", "let go", "up"}},
      {"quick drag",
       Mode::TapAndMove,
       Hold::Enable,
       0.1,
       true,
       {"toy down", "press", "begin", "drag", "end", "up", "release"}},
      {"tap of a movable", Mode::TapAndMove, Hold::Enable, 0.1, false, {"toy down", "press", "tap", "up", "release"}},
      {"moved at once", Mode::MoveOnly, Hold::None, 0.1, true, {"press", "begin", "drag", "end", "release"}},
      {"held until it moves",
       Mode::TapAndMove,
       Hold::RedirectToMove,
       0.3,
       false,
       {"toy down", "press", "begin", "end", "up", "release"}},
      {"nothing to redirect to", Mode::TapOnly, Hold::RedirectToMove, 0.3, false, {"toy down", "up"}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    auto toy = Wake(MakeToy("toy", {}, c.mode, c.hold));
    Down(0, 0);
    loop.Pass(c.seconds);
    if (c.moves) Move(2, 0);
    Up();
    EXPECT_EQ(Take(), c.notes);
    const int ticks = toy->GetController<NoteMover>()->ticks;
    EXPECT_EQ(ticks > 0, std::ranges::count(c.notes, "begin") > 0);
    loop.Pass(0.1);
    EXPECT_EQ(toy->GetController<NoteMover>()->ticks, ticks);
    toy->Destroy(true);
    loop.Step();
  }
  EXPECT_TRUE(log.Contains("当前的HoldMode设置为RedirectToDrag"));
}

TEST_F(TouchesOfTheWorld, AGestureCanBeRefusedAndTakenBack) {
  auto toy = Wake(MakeToy("toy", {}, Mode::TapAndMove, Hold::Enable));
  auto processor = EntityTouchProcessor::GetInstance();
  const Ref<IEntityTouchProcessUnit> noDrag = New<Veto>(EntityTouchProcessor::TouchType::Drag);
  processor->AddProcessUnit(noDrag);
  Down(0, 0);
  Move(2, 0);
  Up();
  EXPECT_EQ(Take(), (Notes{"toy down", "press", "tap", "up", "release"}));
  processor->RemoveProcessUnit(noDrag);

  const std::function<void()> interruptions[] = {
      [&] { toy->GetTimeZone()->SetPauseState(true); },
      [&] { rt::Application::SetFocused(false); },
      [&] { toy->GetComponent<EntityTouch>()->SetEnabled(false); },
  };
  for (const auto& interrupt : interruptions) {
    Down(0, 0);
    Move(2, 0);
    Take();
    interrupt();
    EXPECT_EQ(Take(), (Notes{"reset", "up", "forget"}));
    Move(3, 0);
    Up();
    EXPECT_EQ(Take(), Notes());
    toy->GetTimeZone()->SetPauseState(false);
    rt::Application::SetFocused(true);
    toy->GetComponent<EntityTouch>()->SetEnabled(true);
    loop.Step();
  }

  // Neither is it a tap when the input is switched off.
  const auto events = rt::EventSystem::GetCurrent();
  Down(0, 0);
  Take();
  events->SetEnabled(false);
  EXPECT_EQ(Take(), (Notes{"up", "release"}));
  Up();
  events->SetEnabled(true);

  // One that ends under the finger takes the gesture with it, also when its own actions do that.
  diary->acts["toy down"] = [](const Ref<SWEntity>& entity) { entity->Destroy(true); };
  Down(0, 0);
  Move(2, 0);
  Up();
  EXPECT_FALSE(toy);
  toy = Wake(MakeToy("other", {}, Mode::MoveOnly));
  Take();
  Down(0, 0);
  toy->Destroy(true);
  Move(2, 0);
  Up();
  EXPECT_EQ(Take(), (Notes{"press", "begin"}));
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Notes());
  EXPECT_EQ(log.Lines(rt::LogType::Error), Notes());
}

struct FragileConf : rt::Object, virtual IAfterSectionDataDriven {
  RT_LOCAL_OBJECT(FragileConf, IAfterSectionDataDriven)
  void AfterDataDriven(const Ref<SWEntity>&) override {
    if (std::exchange(isBroken, false)) throw rt::InvalidOperationException("broken");
  }
  bool isBroken = true;
};

TEST_F(TouchesOfTheWorld, AToyThatAssemblesAtTheSecondTryIsTouchedOnce) {
  auto toy = MakeToy("toy", {}, Mode::MoveOnly);
  toy->entityConf->AddSection(New<FragileConf>());
  EXPECT_THROW(Wake(toy), rt::InvalidOperationException);
  Wake(toy);
  Down(0, 0);
  toy->GetTimeZone()->SetPauseState(true);
  Up();
  EXPECT_EQ(Take(), (Notes{"press", "begin", "reset", "forget"}));
}

TEST_F(TouchesOfTheWorld, OnlyTheFirstByRankGetsThePress) {
  auto low = MakeToy("low", {0, 4, 0}, Mode::TapOnly), high = MakeToy("high", {}, Mode::TapOnly);
  low->entityConf->raycastPriority = EntityRaycastPriority::Low;
  high->entityConf->raycastPriority = EntityRaycastPriority::High;
  Wake(low), Wake(high);
  Down(0, 0);
  Up();
  EXPECT_EQ(Take(), (Notes{"high down", "tap", "up"}));
  // Two fingers, two toys.
  high->GetTransform()->SetPosition({3, 0, 0});
  Down(0, 0);
  Down(3, 0, 1);
  Up(1);
  Up(0);
  EXPECT_EQ(Take(), (Notes{"low down", "high down", "tap", "up", "tap", "up"}));
}

TEST_F(TouchesOfTheWorld, APartNeedNotLieBelowItsEntity) {
  auto house = Wake(MakeToy("house", {-3, 0, 0}, Mode::TapOnly));
  Wake(MakeToy("garden", {3, -1, 0}, Mode::TapOnly));
  auto bell = New<rt::SceneObject>("bell");
  bell->SetActive(false);
  bell->GetTransform()->SetPosition({3, 1, 0});
  bell->AddComponent<rt::BoxCollider>();
  bell->AddComponent<SWEntityRef>()->refEntity = house;
  bell->SetActive(true);
  Down(3, 0);
  Up();
  EXPECT_EQ(Take(), (Notes{"house down", "tap", "up"}));
}

TEST_F(TouchesOfTheWorld, ASectionNeedsWhatItsModeNames) {
  for (auto [mode, text] : {std::pair(Mode::TapOnly, "设定为TapOnly但tapConf的配置为空"),
                            std::pair(Mode::MoveOnly, "设定为Movable但moveConf的配置为空")}) {
    auto touch = New<EntityTouchConf>();
    touch->touchMode = mode;
    auto toy = MakeAsleep("toy");
    toy->entityConf->AddSection(touch);
    try {
      Wake(toy);
      ADD_FAILURE() << text;
    } catch (const rt::NullReferenceException& error) {
      EXPECT_NE(error.GetMessage().find(text), std::string::npos) << error.GetMessage();
    }
    toy->GetSceneObject()->DestroyImmediate();
  }
}

// ---- Empty ground

struct NoteFallback : rt::Object, virtual IFallbackInputHandler {
  RT_LOCAL_OBJECT(NoteFallback, IFallbackInputHandler)
  void OnPointerDown(const Data& data) override { Note("down", data); }
  void OnPointerUp(const Data& data) override { Note("up", data); }
  void BeginDrag(const Data& data) override { Note("begin", data); }
  void OnDrag(const Data& data) override { Note("drag", data); }
  void EndDrag(const Data& data) override { Note("end", data); }
  static void Note(const char* what, const Data& data) {
    diary->notes.push_back(what + std::to_string(data->pointerId));
  }
};

TEST_F(TouchesOfTheWorld, WhatNobodyTakesGoesToTheFallbackHandlers) {
  const Ref<IFallbackInputHandler> fallback = New<NoteFallback>();
  input->RegisterFallbackIputHandler(fallback);
  EXPECT_THROW(input->RegisterFallbackIputHandler(fallback), rt::Exception);
  EXPECT_THROW(input->RegisterFallbackIputHandler(nullptr), rt::ArgumentNullException);
  Wake(MakeToy("toy", {3, 0, 3}, Mode::TapOnly));

  Down(0, 0, 1);
  Move(0.1f, 0, 1);
  Up(1);
  EXPECT_EQ(Take(), (Notes{"down1", "up1"}));

  // A second finger neither takes part nor ends it.
  Down(0, 0, 1);
  Move(2, 0, 1);
  Down(-3, 0, 2);
  Move(-3, 2, 2);
  Up(2);
  Move(2, 1, 1);
  Up(1);
  EXPECT_EQ(Take(), (Notes{"down1", "begin1", "drag1", "drag1", "up1", "end1"}));

  Down(3, 3);
  Move(0, 0);
  Up();
  EXPECT_EQ(Take(), (Notes{"toy down", "tap", "up"}));

  // The drag ends with the user's attention. The next finger is followed, though the release was never seen.
  Down(0, 0, 1);
  Move(2, 0, 1);
  Take();
  rt::Application::SetFocused(false);
  loop.Step();
  EXPECT_EQ(Take(), Notes{"end1"});
  rt::InputFeed::Reset();
  rt::Application::SetFocused(true);
  loop.Step();
  Down(0, 0, 2);
  Up(2);
  EXPECT_EQ(Take(), (Notes{"down2", "up2"}));

  input->RemoveFallbackIputHandler(fallback);
  Down(0, 0);
  Up();
  EXPECT_EQ(Take(), Notes());
}

TEST_F(TouchesOfTheWorld, WhoStandsOnAMatIsTouchedBeforeIt) {
  // Its region reaches up around the toy.
  auto region = New<rt::SceneObject>("region")->AddComponent<rt::BoxCollider>();
  region->SetIsTrigger(true);
  region->SetSize({6, 3, 6});
  auto conf = New<Slots::OnTriggerEnterIOConf>();
  conf->triggerCollider = region;
  auto group = New<Slots::SlotGroupConf>();
  group->slots = {New<Slots::SlotConf>()};
  group->slots->front()->ioConf = conf;
  auto mat = MakeToy("mat", {0, -1, 0}, Mode::TapOnly);
  region->GetTransform()->SetParent(mat->GetTransform());
  mat->entityConf->AddSection(group);
  Wake(mat);
  Wake(MakeToy("toy", {}, Mode::TapOnly));
  loop.Step();
  for (const auto& [x, name] : {std::pair(0.f, "toy down"), {2.f, "mat down"}}) {
    Down(x, 0);
    EXPECT_EQ(Take(), Notes{name});
    Up();
    Take();
  }
}

struct CameraMoverTest : TouchesOfTheWorld {
  using Mover = FloorBasedCameraMover;
  Ref<Mover> AddMover(Mover::TweenMethod tween, Mover::FollowMode follow) {
    auto object = camera->GetSceneObject();
    object->SetActive(false);
    auto mover = object->AddComponent<Mover>();
    mover->inputModule = input;
    mover->floor = New<rt::SceneObject>("floor")->GetTransform();
    mover->tweenMethod = tween;
    mover->followMode = follow;
    object->SetActive(true);
    return mover;
  }
  rt::Vector3 Place() const { return camera->GetTransform()->GetPosition(); }
};

TEST_F(CameraMoverTest, TheFloorStaysUnderTheFinger) {
  auto mover = AddMover(Mover::TweenMethod::Lerp, Mover::FollowMode::Immediate);
  Wake(MakeToy("toy", {3, 0, 3}, Mode::MoveOnly));
  Down(3, 3);
  Move(0, 0);
  Up();
  EXPECT_EQ(Place(), rt::Vector3(0, 10, 0)) << "a finger on a toy";

  Down(0, 0);
  Move(2, -1);
  EXPECT_LT(Distance(Place(), {-2, 10, 1}), 1e-4f);
  EXPECT_TRUE(mover->CheckIsMoving(0));
  EXPECT_FALSE(mover->CheckIsMoving(1));
  Up();
  loop.Pass(0.5);
  EXPECT_LT(Distance(Place(), {-2, 10, 1}), 1e-4f);
  EXPECT_FALSE(mover->GetIsMoving());

  // A game cuts to another place.
  mover->followMode = Mover::FollowMode::Lerp;
  camera->GetTransform()->SetPosition({8, 10, 0});
  loop.Pass(0.5);
  EXPECT_EQ(Place(), rt::Vector3(8, 10, 0));
  camera->GetTransform()->SetPosition({-2, 10, 1});

  mover->DestroyImmediate();
  Down(0, 0);
  Move(2, 0);
  Up();
  EXPECT_LT(Distance(Place(), {-2, 10, 1}), 1e-4f);
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Notes());
}

TEST_F(CameraMoverTest, OneThatIsSwitchedOffLeavesTheCameraWhereItIs) {
  auto mover = AddMover(Mover::TweenMethod::Lerp, Mover::FollowMode::Lerp);
  Down(0, 0);
  Move(2, 0);
  const rt::Vector3 place = Place();
  mover->SetEnabled(false);
  Move(4, 0);
  mover->SetEnabled(true);
  loop.Pass(1);
  EXPECT_EQ(Place(), place);
  Move(3, 0);
  Move(2, 0);
  Up();
  loop.Pass(1);
  EXPECT_NEAR(Place().x, place.x + 1, 1e-2f) << "it goes on from where the finger is by then";
}

TEST_F(CameraMoverTest, AFingerAtTheHorizonLeavesTheCameraWhereItIs) {
  auto mover = AddMover(Mover::TweenMethod::Inertia, Mover::FollowMode::Immediate);
  camera->SetIsOrthographic(false);
  camera->GetTransform()->SetRotation(rt::Quaternion::Euler(20, 0, 0));
  Down(0, -4);
  for (float z = -4; z < 5; z += 0.1f) {
    const rt::Vector3 before = Place();
    Move(0, z);
    EXPECT_LT(Distance(Place(), before), 15) << z;
  }
  EXPECT_LT(Distance(Place(), {0, 10, 0}), 100);
  Up();
  loop.Pass(3);
  EXPECT_LT(Distance(Place(), {0, 10, 0}), 100);
  Down(0, 4.9f);
  Move(0, -4);
  EXPECT_LT(Distance(Place(), {0, 10, 0}), 100) << "it begins where the finger comes to the floor";
}

TEST_F(CameraMoverTest, ItFollowsSmoothlyAndGlidesOn) {
  auto mover = AddMover(Mover::TweenMethod::Lerp, Mover::FollowMode::Lerp);
  Down(0, 0);
  Move(2, 0);
  EXPECT_NEAR(Place().x, -0.6f, 1e-3f);
  Up();
  EXPECT_TRUE(mover->GetIsMoving());
  loop.Pass(1);
  EXPECT_NEAR(Place().x, -2, 1e-2f);
  EXPECT_FALSE(mover->GetIsMoving());
  mover->DestroyImmediate();

  mover = AddMover(Mover::TweenMethod::Inertia, Mover::FollowMode::Lerp);
  const float start = Place().x;
  // A mouse can still be on its way when its button goes up.
  rt::InputFeed::SetMouseMakesTouches(false);
  auto point = [&](float x) { rt::InputFeed::MouseMove(PixelOf(x, 0)); };
  point(0);
  rt::InputFeed::MouseDown(0);
  loop.Step();
  point(1);
  loop.Step();
  point(2);
  rt::InputFeed::MouseUp(0);
  loop.Step();
  const float released = Place().x;
  EXPECT_TRUE(mover->GetIsMoving());
  loop.Pass(3);
  EXPECT_FALSE(mover->GetIsMoving());
  EXPECT_LT(Place().x, released);
  EXPECT_LT(released, start);
}

TEST_F(CameraMoverTest, ItGlidesAsFarOnASlowPhone) {
  auto mover = AddMover(Mover::TweenMethod::Inertia, Mover::FollowMode::Lerp);
  float ways[2];
  for (int frames : {1, 2}) {
    const float start = Place().x;
    auto feed = [&](void (*what)(int, rt::Vector2), float x) {
      what(0, PixelOf(x, 0));
      loop.Step(frames / 60.0);
    };
    feed(&rt::InputFeed::TouchDown, 0);
    for (int i = frames; i <= 12; i += frames) feed(&rt::InputFeed::TouchMove, float(i) / 6);
    rt::InputFeed::TouchUp(0);
    for (int i = 0; i < 120; i += frames) loop.Step(frames / 60.0);
    ways[frames - 1] = start - Place().x;
  }
  EXPECT_GT(ways[0], 2.5f);
  EXPECT_NEAR(ways[1], ways[0], 0.3f);
}

TEST_F(CameraMoverTest, AFingerHoldsWhatGlidesUnderIt) {
  for (Mover::FollowMode follow : {Mover::FollowMode::Lerp, Mover::FollowMode::Immediate}) {
    auto mover = AddMover(Mover::TweenMethod::Inertia, follow);
    Down(0, 0);
    for (float x = 0.5f; x < 2; x += 0.5f) Move(x, 0);
    Up();
    loop.Step();
    Down(0, 0);
    const float held = Place().x;
    loop.Pass(0.5);
    EXPECT_EQ(Place().x, held);
    Move(-1, 0);
    Up();
    mover->DestroyImmediate();
  }
}

// A finger goes up where it was last, also when it was fast.
TEST_F(CameraMoverTest, ItGlidesOnFromAFlickAlone) {
  for (Mover::FollowMode follow : {Mover::FollowMode::Lerp, Mover::FollowMode::Immediate}) {
    auto mover = AddMover(Mover::TweenMethod::Inertia, follow);
    for (bool isFlick : {true, false}) {
      Down(0, 0);
      for (float x = 0.5f; x < 2; x += 0.5f) Move(x, 0);
      if (!isFlick) loop.Pass(1);
      Up();
      const float released = Place().x;
      loop.Pass(3);
      if (isFlick)
        EXPECT_LT(Place().x, released - 1);
      else
        EXPECT_NEAR(Place().x, released, 1e-3f);
      EXPECT_FALSE(mover->GetIsMoving());
    }
    mover->DestroyImmediate();
  }
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
