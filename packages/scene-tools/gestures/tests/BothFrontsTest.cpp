#include "engine/ui/ScreenPoint.h"
#include "scene-tools/gesture-core/tests/GestureScene.h"
#include "scene-tools/gestures/GesturesExtension.h"
#include "scene-tools/mono-events/Gestures_Extensions.h"

// Every gesture from the outside, once with callbacks and once with lists of listeners.
namespace {

namespace slots = ::Kestrum::Nimbo::Gestures;
namespace lists = ::Tovu::E3D::Events;
using ::GestureCore::LimitShaft, ::GestureCore::Picture;
using Way = ::GestureCore::Slide::Direction;

#define FORWARD(Name, Function) \
  static auto Name(const auto&... arguments) { return Function(arguments...); }

struct Slots {
  FORWARD(Drag2D, slots::GesturesExtension::OnDrag2D)
  FORWARD(Drag3D, slots::GesturesExtension::OnDrag3D)
  FORWARD(Slide, slots::GesturesExtension::OnSlide)
  FORWARD(Turn, slots::GesturesExtension::OnTurn)
  FORWARD(Arc, slots::GesturesExtension::OnArc)
  FORWARD(Spin, slots::GesturesExtension::OnRotate360)
  FORWARD(VDown, slots::GesturesExtension::OnVDown)
  FORWARD(VClick, slots::GesturesExtension::OnVClick)
  FORWARD(VDrag, slots::GesturesExtension::OnVDrag)
  using Eight = slots::EightDirectionEvent;
  static void OnProgress(const rt::Ref<slots::ArcEvent>& arc, rt::Action<float> action) {
    arc->OnProgressUpdate(action);
  }
};

struct Lists {
  FORWARD(Drag2D, lists::Gestures_Extensions::AddDrag2D)
  FORWARD(Drag3D, lists::Gestures_Extensions::AddDrag3D)
  FORWARD(Slide, lists::Gestures_Extensions::AddSlideEvent)
  FORWARD(Turn, lists::Gestures_Extensions::AddTurnEvent)
  FORWARD(Arc, lists::Gestures_Extensions::AddArcEvent)
  FORWARD(Spin, lists::Gestures_Extensions::AddRotate360Event)
  FORWARD(VDown, lists::Gestures_Extensions::AddVDownEvent)
  FORWARD(VClick, lists::Gestures_Extensions::AddVClickEvent)
  FORWARD(VDrag, lists::Gestures_Extensions::AddVDragEvent)
  using Eight = lists::Gestures::EightDirectionEvent;
  static void OnProgress(const rt::Ref<lists::Gestures::ArcEvent>& arc, rt::Action<float> action) {
    arc->GetOnProgressUpdateEvent()->Add(action);
  }
};

// A scenario is a member template of the scene, so that it reaches the scene's members by their plain names.
#define BOTH_FRONTS(Name)                        \
  struct Name : BothFronts {                     \
    template <class Front>                       \
    void Play();                                 \
  };                                             \
  TEST_F(Name, WithCallbacks) { Play<Slots>(); } \
  TEST_F(Name, WithLists) { Play<Lists>(); }     \
  template <class Front>                         \
  void Name::Play()

struct BothFronts : GestureScene {
  static constexpr rt::Vector2 kMiddle{500, 250};
  static rt::Vector2 Around(float degrees, float radius = 40) {
    return kMiddle + rt::Vector2{std::cos(degrees * rt::kDegToRad), std::sin(degrees * rt::kDegToRad)} * radius;
  }
  static float AngleOf(const rt::Ref<rt::SceneObject>& object, float rt::Vector3::*axis) {
    return std::remainder(object->GetTransform()->GetEulerAngles().*axis, 360.0f);
  }
  rt::Ref<rt::RectTransform> AddRect(rt::Rect area) { return &rt::RectTransform::Of(*AddElement(area)); }
  // A callback of presses and clicks through a texture, in the form that the front takes.
  template <class Front>
  auto NoteTouch(const char* word) {
    if constexpr (std::is_same_v<Front, Slots>)
      return rt::Action<>(Note(word));
    else
      return Note(word);
  }
};

BOTH_FRONTS(AFingerDragsABoxUpToTheScreensLimit) {
  auto box = AddBox();
  auto drag = Front::Drag3D(box, camera, Note("down"), Note("drag"), Note("end"));
  // 137 of 1366 design pixels are 100 here.
  drag->SetLimitShaft(LimitShaft::Y)->SetPositionLimit(137, 137)->OnOffset(Note("offset"))->OnBeginDrag(Note("begin"));
  Press({520, 260});
  EXPECT_EQ(Where(box), "0 0 0");
  Move({620, 400});
  EXPECT_EQ(Where(box), "2 0 0");
  Press({600, 250}, 1), Move({300, 250}, 1), Lift(1);
  EXPECT_EQ(Where(box), "2 0 0");
  Move({999, 400});
  EXPECT_EQ(Where(box), "8 0 0");
  Move({0, 0}), Lift();
  EXPECT_EQ(Where(box), "-8 0 0");
  EXPECT_EQ(Take(), "offset down begin drag drag drag end");

  Tap({100, 250}, 1);
  EXPECT_EQ(Take(), "offset down end");
  drag->OnClick(Note("click"));
  Tap({100, 250});
  EXPECT_EQ(Take(), "offset down click");
  Press({100, 250}), box->SetActive(false), Lift();
  EXPECT_EQ(Take(), "offset down end") << "nobody clicks what is hidden";
}

struct ClickListener : rt::Object {
  RT_LOCAL_OBJECT(ClickListener, rt::Object)
  void OnClick(const rt::Ref<slots::DragEvent3D>&) {}
};

TEST_F(BothFronts, ATapEndsADragAgainOnceNobodyListensToClicks) {
  auto drag = Lists::Drag3D(AddBox(), camera, nullptr, nullptr, Note("end"));
  auto source = rt::New<rt::CancelSource>();
  drag->GetOnClickEvent()->Add(Note("click"), source->GetToken());
  Tap(kMiddle), source->Cancel(), Tap(kMiddle);
  EXPECT_EQ(Take(), "click end");

  rt::DestroyImmediate(drag->GetSceneObject());
  auto listener = rt::New<ClickListener>();
  Slots::Drag3D(AddBox(), camera, nullptr, nullptr, Note("end"))
      ->OnClick({rt::WeakRef(listener), &ClickListener::OnClick});
  listener = nullptr;
  Tap(kMiddle);
  EXPECT_EQ(Take(), "end");
}

BOTH_FRONTS(AxesAreLockedByName) {
  camera->SetIsOrthographic(false);
  auto box = AddBox();
  // The floor slopes so that a step on the screen changes all three coordinates.
  const std::pair<LimitShaft, const char*> cases[] = {
      {LimitShaft::Null, "xyz"}, {LimitShaft::Plane, "xyz"}, {LimitShaft::X, "yz"}, {LimitShaft::Y, "xz"},
      {LimitShaft::Z, "xy"},     {LimitShaft::XY, "z"},      {LimitShaft::XZ, "y"}, {LimitShaft::YZ, "x"}};
  for (auto [locked, free] : cases) {
    box->GetTransform()->SetPosition({});
    Front::Drag3D(box, camera)->SetAxisLimit(locked, {0, 1, -1});
    Stroke(kMiddle, {600, 300});
    const rt::Vector3 p = box->GetTransform()->GetPosition();
    EXPECT_EQ(std::string(p.x > 1 ? "x" : "") + (p.y > 1 ? "y" : "") + (p.z > 1 ? "z" : ""), free);
  }
}

BOTH_FRONTS(AToyKeepsItsLockedAxesAlsoAtTheScreensEdge) {
  camera->SetIsOrthographic(false);
  camera->GetTransform()->SetPositionAndRotation({0, 10, -10}, rt::Quaternion::Euler(45, 0, 0));
  // Over the floor, on a plane that faces the camera or lies on the floor, and straight up.
  const std::pair<LimitShaft, rt::Vector3> cases[] = {
      {LimitShaft::Y, rt::Vector3::Up()}, {LimitShaft::Y, {}}, {LimitShaft::XZ, {}}};
  for (auto [locked, normal] : cases) {
    auto toy = AddBox();
    Front::Drag3D(toy, camera)->SetPositionLimit(0, 0, 308)->SetAxisLimit(locked, normal);
    Press(kMiddle), Move({520, 490});
    const rt::Vector3 position = toy->GetTransform()->GetPosition();
    EXPECT_EQ(locked == LimitShaft::Y ? position.y : position.z, 0);
    EXPECT_NEAR(camera->WorldToScreenPoint(position).y, 300, 1);
    Move(kMiddle), Lift();
    EXPECT_EQ(Where(toy), "0 0 0");
    rt::DestroyImmediate(toy);
  }
}

BOTH_FRONTS(AnInterruptedDragEndsOnce) {
  auto box = AddBox();
  auto drag = Front::Drag3D(box, camera, nullptr, nullptr, Note("end"));
  drag->OnClick(Note("click"));
  // The event system ends all presses when it is switched off.
  auto system = rt::EventSystem::GetCurrent();
  Press(kMiddle), system->SetEnabled(false), Lift();
  loop.Pass(0.1);
  EXPECT_EQ(Take(), "end");
  system->SetEnabled(true);

  Press(kMiddle), Move({550, 250}), box->SetActive(false), Move({700, 250}), Lift(), loop.Step();
  box->SetActive(true);
  EXPECT_EQ(Take(), "end");
  EXPECT_EQ(Where(box), "1 0 0");

  Press({550, 250}), Move({600, 250}), PauseAndResume(), Move({700, 250}), Lift(), loop.Step();
  EXPECT_EQ(Take(), "end");
  EXPECT_EQ(Where(box), "2 0 0");

  Press({600, 250}), Move({650, 250}), rt::Destroy(box), Move({700, 250}), Move({750, 250}), Lift(), loop.Step();
  EXPECT_EQ(Take(), "");
}

BOTH_FRONTS(OffsetsPlanesAndReach) {
  auto box = AddBox();
  auto drag = Front::Drag3D(box, camera, nullptr, Note("drag"));
  drag->OnOffset([](const auto& self) { self->SetOffset({0, 100})->Set3DOffset({0, 0, 3}); });
  Press({510, 250});
  EXPECT_EQ(Where(box), "0.2 2 3");
  drag->SetRayMaxDistance(5), Move({600, 250});
  drag->SetRayMaxDistance(50)->SetPlane({{0, 0, 1}, 20}), Move({610, 250});
  drag->SetPlane({{1, 0, 0}, 0}), Move({620, 250});
  drag->SetPlane({{0, 0, 1}, 0})->SetUpdatePositionState(false), Move({630, 250});
  EXPECT_EQ(Where(box), "0.2 2 3");
  EXPECT_EQ(Take(), "drag drag drag drag");
  drag->CircleLimit({0.2f, 2, 0}, 1);
  EXPECT_EQ(Where(box), "0.2 2 1");
}

BOTH_FRONTS(ADragWithoutACameraSaysSoOnceAndStays) {
  camera->GetSceneObject()->SetTag("MainCamera");
  auto box = AddBox();
  Front::Drag3D(box, nullptr, nullptr, Note("drag"));
  Stroke(kMiddle, {600, 300});
  EXPECT_EQ(Take() + " " + Where(box), "drag 0 0 0");
  EXPECT_TRUE(log.Contains("相机为空！"));
  EXPECT_EQ(TakeLog().size(), 1u);
}

BOTH_FRONTS(AnAreaIsMeasuredOnceForEachScreen) {
  auto box = AddBox(), area = AddBox({0, 0, 20}, {2.01f, 4.01f, 1});
  area->GetTransform()->SetLocalScale({2, 2, 1});
  area->GetTransform()->Rotate({0, 0, 90});
  auto drag = Front::Drag3D(box, camera)->SetAreaLimit(area->GetTransform());
  drag->SetAreaLimit(camera->GetSceneObject());
  EXPECT_EQ(TakeLog(), std::vector<std::string>{"物体未挂“BoxCollider”组件！！！"});
  Press(kMiddle), Move({990, 490});
  EXPECT_EQ(Where(box), "4 2 0");
  area->GetTransform()->SetPosition({1, 1, 20}), Move({991, 490});
  EXPECT_EQ(Where(box), "4 2 0");
  rt::Screen::Get().width = 1100, Move({992, 490});
  EXPECT_EQ(Where(box), "5 3 0");
  area->GetTransform()->SetPosition({2, 1, 20}), drag->SetAreaRefresh(true)->SetBannerLimitAreaScale(),
      Move({993, 490});
  EXPECT_EQ(Where(box), "6 2.5 0");
  rt::DestroyImmediate(area), Move({994, 490});
  EXPECT_EQ(Where(box), "6 2.5 0");
  drag->SetAreaRefresh(false)->SetAreaLimit(AddBox({0, 0, 20}, {4.01f, 2.01f, 1})), Move({995, 490});
  EXPECT_EQ(Where(box), "2 1 0");
}

BOTH_FRONTS(ElementsAreDraggedOnTheirCanvas) {
  auto card = AddElement({100, 100, 50, 50});
  auto drag = Front::Drag2D(card, canvas);
  const std::pair<LimitShaft, const char*> cases[] = {
      {LimitShaft::X, "100 130 0"}, {LimitShaft::Y, "120 100 0"}, {LimitShaft::XY, "120 130 0"}};
  for (auto [locked, place] : cases) {
    card->GetTransform()->SetPosition({100, 100, 0});
    drag->SetLimitShaft(locked);
    Stroke({110, 110}, {130, 140});
    EXPECT_EQ(Where(card), place);
  }
  rt::Screen::Get().SetResolution(1024, 768);
  drag->SetPositionLimit(40, 0, 0, 0, ::GestureCore::ScreenAdapterType::Adapter4x3)->SetBannerLimitAreaScale();
  loop.Step(), Stroke({130, 140}, {5, 760});
  EXPECT_EQ(Where(card), "40 614.4 0");

  rt::Screen::Get().SetResolution(1000, 500);
  canvas->SetMode(rt::CanvasMode::Camera), canvas->SetWorldCamera(camera), loop.Step();
  auto other = AddElement({500, 250, 50, 50});
  Front::Drag2D(other, canvas)->SetPositionLimit(0, 137);
  Stroke({510, 260}, {990, 310});
  EXPECT_EQ(Where(other), "8 1 90");

  // By the canvas on which the element lies, and seen in perspective.
  camera->SetIsOrthographic(false), loop.Step();
  auto third = AddElement({500, 250, 50, 50});
  const auto unit = camera->WorldToScreenPoint({1, 0, 90}).x - 500;
  Front::Drag2D(third, nullptr)->SetAreaLimit(AddBox({0, 0, 99}, {200, 200, 1}));
  Stroke({510, 260}, {510 + 4 * unit, 260});
  EXPECT_EQ(Where(third), "4 0 90");
}

BOTH_FRONTS(AnElementStaysInItsCanvasAndUnderItsFingerHoweverThatIsTurned) {
  camera->SetIsOrthographic(false);
  canvas->SetWorldCamera(camera);
  // It hangs before the camera, and then stays where it is when that turns on.
  for (auto [mode, yaw] : {std::pair(rt::CanvasMode::Camera, 60.0f), {rt::CanvasMode::World, 75.0f}}) {
    canvas->SetMode(mode);
    camera->GetTransform()->SetEulerAngles({0, yaw, 0});
    rt::Canvas::PlaceCanvases();
    const auto card = AddElement({400, 200, 200, 100});
    const auto see = [&] { return rt::WorldToScreenPoint(camera, card->GetTransform()->GetPosition()); };
    const rt::Vector2 before = see();
    Front::Drag2D(card, canvas)->SetPositionLimit(0, 546);
    const rt::Vector2 start = before + rt::Vector2{20, 10};
    Press(start), Move(start + rt::Vector2{30, 40}), Lift();
    EXPECT_LT(rt::Distance(see(), before + rt::Vector2{30, 40}), 1) << rt::EnumName(mode);
    Press(start + rt::Vector2{30, 40}), Move({900, start.y}), Lift();
    EXPECT_NEAR(see().x, 600, 2);
    EXPECT_NEAR(card->GetTransform()->GetLocalPosition().z, 0, 0.01f);
    rt::DestroyImmediate(card);
  }
}

BOTH_FRONTS(ASwipeCompletesOncePastItsThreshold) {
  auto slide = Front::Slide(AddElement({0, 0, 1000, 500}), Way::Null, nullptr, nullptr, Note("done"));
  // The thresholds are 50 pixels across and 100 up or down.
  const std::tuple<Way, std::vector<rt::Vector2>, const char*> cases[] = {
      {Way::Null, {{50, 0}}, ""},
      {Way::Null, {{51, 0}, {200, 0}}, "done"},
      {Way::Null, {{0, 100}}, ""},
      {Way::从上到下, {{0, -101}}, "done"},
      {Way::从右到左, {{-60, 60}}, "done"},
      {Way::从下到上, {{0, 95}, {20, 105}}, ""},
      {Way::从下到上, {{0, 95}, {20, 105}, {20, 106}}, "done"},
      {Way::Null, {{60, 90}, {55, 90}}, ""},
      {Way::从左到右, {{0, 150}, {200, 150}}, ""}};
  for (auto& [wanted, steps, result] : cases) {
    slide->SetDirection(wanted);
    Press(kMiddle);
    for (rt::Vector2 step : steps) Move(kMiddle + step);
    Lift();
    EXPECT_EQ(Take(), result) << steps.back().x << " " << steps.back().y;
  }
  Press({200, 400}), Press({600, 50}, 1);
  for (float x : {230, 260, 290}) rt::InputFeed::TouchMove(1, {x + 300, 50}), Move({x, 400});
  Lift(), Lift(1);
  EXPECT_EQ(Take(), "done") << "beside a finger that does not lie still";
  slide->OnDown(Note("down")), slide->OnDrag(Note("drag"));
  slide->OnUpdate([&](Way way, const auto&) { Hear(rt::EnumName(way)); });
  Press(kMiddle), Press(kMiddle, 1), Move({900, 250}, 1);
  EXPECT_EQ(Take(), "down drag 从左到右");
}

BOTH_FRONTS(StrokesHaveEightDirections) {
  auto pad = rt::New<rt::SceneObject>("pad")->AddComponent<typename Front::Eight>();
  pad->OnUpdate([&](::GestureCore::EightDirectionType direction) { Hear(rt::EnumName(direction)); });
  const std::pair<rt::Vector2, const char*> cases[] = {{{100, 0}, "右上"},    {{100, -99}, "右下"}, {{-100, 0}, "左上"},
                                                       {{-120, -50}, "左下"}, {{0, 100}, "上右"},   {{-1, 100}, "上左"},
                                                       {{0, -100}, "下右"},   {{-1, -100}, "下左"}, {{70, 70}, ""},
                                                       {{33, 0}, ""},         {{34, 0}, "右上"}};
  for (auto [stroke, direction] : cases) {
    Stroke(kMiddle, kMiddle + stroke);
    EXPECT_EQ(Take(), direction) << stroke.x << " " << stroke.y;
  }
  for (bool isContinue : {false, true}) {
    pad->SetContinue(isContinue);
    Press(kMiddle), Move({600, 250}), Move({600, 280}), Move({600, 290}), Lift();
    rt::InputFeed::MouseMove({0, 0}), loop.Step();
    EXPECT_EQ(Take(), isContinue ? "右上 上右" : "右上");
  }
}

BOTH_FRONTS(ADialTurnsInItsSenseAndGlides) {
  auto dial = AddBox();
  std::vector<float> steps;
  auto turn = Front::Turn(
      dial, camera, Note("down"), [&](float angle) { steps.push_back(angle); }, Note("end"));
  // Against the sense, with it, across the line on the right, through the centre, and with it again.
  Press(Around(20)), Move(Around(50)), Move(Around(10)), Move(Around(-10)), Move(kMiddle), Move(Around(-30));
  Tap(Around(90), 1), Move(Around(-40)), Lift(), loop.Pass(0.2);
  EXPECT_EQ(Take(), "down end");
  EXPECT_EQ(steps.size(), 2u);
  EXPECT_NEAR(AngleOf(dial, &rt::Vector3::z), -50, 0.01);

  dial->GetTransform()->SetEulerAngles({});
  turn->SetTurnDirection(::GestureCore::Turn::TurnDirectionType::逆时针)->SetContinue()->DirectionRectify();
  turn->SetShaft(::GestureCore::Turn::TurnShaftType::y轴);
  Press(Around(20)), Move(Around(50)), Move(Around(60)), steps.clear(), Lift(), loop.Pass(1);
  ASSERT_EQ(steps.size(), 29u);
  EXPECT_NEAR(steps.back(), 0.47, 0.01);
  EXPECT_NEAR(AngleOf(dial, &rt::Vector3::y), -40 - 90 * (1 - std::pow(0.9, 29)), 0.05);

  Press(Around(20)), Move(Around(50)), Move(Around(52)), Take(), steps.clear(), PauseAndResume(), loop.Pass(0.2);
  EXPECT_EQ(Take(), "end");
  EXPECT_EQ(steps.size(), 0u);

  Lift();
  for (double rest : {0.05, 0.15}) {
    Press(Around(20)), Move(Around(50)), Move(Around(60)), loop.Pass(rest), steps.clear(), Lift(), loop.Pass(0.1);
    EXPECT_EQ(steps.empty(), rest > 0.1) << rest;
  }
  dial->GetTransform()->SetEulerAngles({});
  turn->SetCamera(nullptr)->SetShaft(::GestureCore::Turn::TurnShaftType::z轴)->DirectionRectify();
  Press(Around(20)), Move(Around(50)), loop.Pass(0.2), Lift();
  EXPECT_NEAR(AngleOf(dial, &rt::Vector3::z), -30, 0.01) << "seen through the camera that shows it";
}

BOTH_FRONTS(AKnobStaysOnItsArc) {
  // Anchored in the middle of the canvas.
  auto at = [&](float degrees) {
    auto rect = AddRect({0, 0, 20, 20});
    rect->SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
    rect->SetPivot({0.5f, 0.5f});
    rect->SetAnchoredPosition(Around(degrees, 100) - kMiddle);
    return rect;
  };
  const auto start = at(300), middle = at(0), end = at(60), knob = at(0);
  auto arc = Front::Arc(knob, start, middle, end, nullptr, Note("down"), nullptr, Note("end"));
  auto isAt = [&](float degrees) { return rt::Distance(knob->GetPosition().XY(), Around(degrees, 100)) < 0.05f; };
  Front::OnProgress(arc, [&](float progress) { Hear(fmt::format("{:.2f}", progress)); });
  arc->SetProgress(0.25f);
  EXPECT_TRUE(isAt(330));
  Press(Around(330, 100)), Move(Around(30, 180));
  EXPECT_TRUE(isAt(30));
  Move(Around(100, 100));
  EXPECT_TRUE(isAt(60));
  arc->SetDirection(::GestureCore::Arc::Direction::顺时针);
  Move(Around(130, 100)), Move(Around(70, 100)), Lift();
  EXPECT_TRUE(isAt(30));
  arc->UpdatePosition(170);
  EXPECT_TRUE(isAt(300));
  EXPECT_EQ(Take(), "down 0.75 1.00 0.75 end 0.00");

  arc->SetDirection(::GestureCore::Arc::Direction::无)->SetProgress(0.5f);
  Press(Around(0, 100)), Press(Around(4, 100), 1), Move(Around(20, 100)), Move(Around(50, 100), 1);
  Move(Around(30, 100)), Lift(), Lift(1);
  EXPECT_TRUE(isAt(30)) << "a second finger moves nothing";
  arc->SetProgress(0), Take();

  arc->Init(middle, end, at(180), nullptr)->UpdatePosition(50);
  EXPECT_TRUE(isAt(180));
  arc->Init(start, start, end, nullptr)->SetProgress(0.5f)->UpdatePosition(10);
  EXPECT_EQ(TakeLog().size(), 1u);
  EXPECT_TRUE(isAt(180));
  const rt::Vector2 center = arc->GetCenterPoint({8, 2}, {3, 7}, {0, -2});
  EXPECT_LT(rt::Distance(center, {3, 2}), 1e-4f);
}

BOTH_FRONTS(AModelSpinsAndSlowsDown) {
  using Direction = ::GestureCore::Spin::RotateDirection;
  auto model = AddBox();
  std::vector<rt::Vector3> steps;
  auto spin = Front::Spin(model, 6.0f, Direction::左右, [&](rt::Vector3 step) { steps.push_back(step); });
  // 8 pixels are a motion of 0.4.
  Press(kMiddle), Move({508, 300});
  EXPECT_NEAR(AngleOf(model, &rt::Vector3::y), -2.4, 0.01);
  steps.clear(), Lift(), loop.Pass(1);
  EXPECT_EQ(steps.size(), 39u);
  EXPECT_NEAR(AngleOf(model, &rt::Vector3::y), -12, 0.01);
  EXPECT_NEAR(AngleOf(model, &rt::Vector3::x), 0, 0.01);

  // About the world's axis, however the model stands; a finger that has come to rest leaves no glide.
  model->GetTransform()->SetEulerAngles({0, 90, 0});
  spin->SetRotateDirection(Direction::上下)->SetSpeed(10);
  Press(kMiddle), Move({600, 270}), loop.Step(), steps.clear(), Lift(), loop.Pass(0.2);
  EXPECT_EQ(steps.size(), 1u);
  EXPECT_NEAR(model->GetTransform()->GetUp().z, std::sin(10 * rt::kDegToRad), 1e-4);

  model->GetTransform()->SetEulerAngles({});
  spin->SetRotateDirection(Direction::左右)->SetSpeed(6);
  Press({50, 50}), Press(kMiddle, 1), Move({508, 250}, 1), Tap({500, 240}, 2), Move({516, 250}, 1);
  EXPECT_NEAR(AngleOf(model, &rt::Vector3::y), -4.8, 0.01) << "beside a finger that rests, and one that taps";
}

// The hidden camera's picture of 20 x 10 units fills the upper right quarter of the screen: 25 pixels to the unit.
BOTH_FRONTS(FingersReachThroughATexture) {
  auto hidden = AddCamera({100, 0, -10});
  auto picture = AddRect({500, 250, 500, 250});
  auto box = AddBox({100, 0, 0});
  AddBox({100, 0, -5});
  Front::VDown(box, Picture(nullptr, picture, hidden), NoteTouch<Front>("press"));
  Front::VClick(box, Picture(nullptr, picture, hidden), NoteTouch<Front>("click"));
  Press({700, 375}), Move({750, 375}), Lift();
  EXPECT_EQ(Take(), "");
  Press({750, 375}), Tap({750, 375}, 1), Move({900, 375}), Move({760, 375}), Lift();
  Stroke({750, 375}, {900, 375});
  EXPECT_EQ(Take(), "press click press");
  box->GetTransform()->SetPosition({88, 0, 0});
  Tap({450, 375});
  EXPECT_EQ(Take(), "") << "beside the picture";
  box->GetTransform()->SetPosition({100, 0, 0});
  picture->GetSceneObject()->SetActive(false), Tap({750, 375}), picture->GetSceneObject()->SetActive(true);
  EXPECT_EQ(Take(), "") << "where the picture is hidden";
  picture->SetLocalScale({}), Tap({20, 20}), picture->SetLocalScale(rt::Vector3::One());
  EXPECT_EQ(Take(), "") << "where the picture has shrunk to nothing";
  rt::DestroyImmediate(box);

  box = AddBox({100, 0, 0});
  auto drag = Front::VDrag(box, Picture(nullptr, picture, hidden), Note("down"), Note("drag"), Note("end"));
  Press({760, 375}), loop.Step(), Move({810, 400});
  EXPECT_EQ(Where(box), "102 1 0");
  drag->SetAxisLimit(LimitShaft::Y)->SetAreaLimit(AddBox({100, 0, 20}, {6.01f, 6, 1})), Move({990, 490});
  EXPECT_EQ(Where(box), "103 1 0");
  // A picture without a size moves nothing.
  picture->SetSizeDelta({}), Move({800, 400}), PauseAndResume(), Lift();
  EXPECT_EQ(Where(box), "103 1 0");
  EXPECT_EQ(Take(), "down drag drag drag end");

  // Where the picture lies on its side, so does what is seen in it.
  rt::DestroyImmediate(box), box = AddBox({100, 0, 0});
  picture->SetSizeDelta({500, 250}), picture->SetEulerAngles({0, 0, 90});
  const auto corners = picture->GetWorldCorners();
  const rt::Vector2 middle = ((corners[0] + corners[2]) / 2).XY();
  Front::VDrag(box, Picture(nullptr, picture, hidden), nullptr, nullptr, nullptr);
  Press(middle), Move(middle + rt::Vector2{0, 50}), Lift();
  EXPECT_EQ(Where(box), "102 0 0");

  // On a model whose corners are swapped, the picture is mirrored.
  box = AddBox({100, 0, 0});
  const auto corner0 = AddBox({0, 0, 0})->GetTransform(), corner1 = AddBox({-10, -5, 0})->GetTransform();
  Front::VDrag(box, Picture(camera, corner0, corner1, hidden), nullptr, nullptr, Note("end"))->SetOffset({0, 25});
  Press({250, 125}), Move({300, 125}), rt::InputFeed::TouchCancel(0), loop.Step();
  EXPECT_EQ(Take() + " " + Where(box), "end 98 -1 0");
}

// An object is hidden under a finger that lifts meanwhile, or a second finger comes and goes. Afterwards the next touch
// is heard, and nothing follows a finger that has touched something else.
BOTH_FRONTS(WhatMissesAReleaseBeginsAnew) {
  auto hideAndLift = [&](const rt::Ref<rt::SceneObject>& object) {
    object->SetActive(false), Lift(), object->SetActive(true), loop.Pass(0.2);
  };
  auto hidden = AddCamera({100, 0, -10});
  auto picture = AddRect({0, 0, 1000, 500});
  auto balloon = AddBox({100, 0, 0});
  Front::VDown(balloon, Picture(nullptr, picture, hidden), NoteTouch<Front>("pop"));
  Front::VClick(balloon, Picture(nullptr, picture, hidden), NoteTouch<Front>("click"));
  Press(kMiddle), hideAndLift(balloon), Tap(kMiddle);
  EXPECT_EQ(Take(), "pop pop click");
  rt::DestroyImmediate(balloon);

  auto figure = AddBox({100, 0, 0});
  Front::VDrag(figure, Picture(nullptr, picture, hidden), Note("down"), nullptr, Note("end"));
  Press(kMiddle), figure->SetActive(false), Lift(), Press({900, 400}), figure->SetActive(true), Move({800, 400}),
      Lift();
  EXPECT_EQ(Take() + " " + Where(figure), "down end 100 0 0");
  rt::DestroyImmediate(figure), rt::DestroyImmediate(picture->GetSceneObject());

  auto page = AddElement({0, 0, 500, 500});
  Front::Slide(page, Way::Null, nullptr, nullptr, Note("turned"));
  Press({800, 250}, 0), Tap({250, 250}, 1), Lift(0);
  Stroke({250, 250}, {400, 250});
  EXPECT_EQ(Take(), "turned");
  for (bool hides : {false, true}) {
    Press({250, 250}, 0), page->SetActive(!hides), Lift(0), Press({800, 250}, 0), page->SetActive(true);
    Press({250, 250}, 1), Move({400, 250}, 1), Lift(1), Lift(0);
    EXPECT_EQ(Take(), "turned") << "while the first finger rests elsewhere";
  }
  rt::DestroyImmediate(page);

  auto pad = rt::New<rt::SceneObject>("pad");
  auto strokes = pad->AddComponent<typename Front::Eight>();
  strokes->SetContinue();
  strokes->OnUpdate([&](auto) { Hear("stroke"), pad->SetActive(false); });
  Press({100, 100}), Move({200, 100}), hideAndLift(pad), Tap({900, 400});
  EXPECT_EQ(Take(), "stroke");

  auto dial = AddBox();
  Front::Turn(dial, camera, Note("down"), nullptr, Note("end"))->SetContinue();
  Press({900, 450}, 1), Press(Around(50)), Move(Around(20)), hideAndLift(dial), Lift(1);
  EXPECT_EQ(Take(), "down end");
  EXPECT_NEAR(AngleOf(dial, &rt::Vector3::z), -30, 0.01) << "no glide";
  Tap(Around(20), 1);
  EXPECT_EQ(Take(), "down end");
  rt::DestroyImmediate(dial);

  auto model = AddBox();
  Front::Spin(model, 6.0f, ::GestureCore::Spin::RotateDirection::左右);
  Press(kMiddle), Move({508, 250}), hideAndLift(model), Stroke({50, 450}, {250, 450});
  EXPECT_NEAR(AngleOf(model, &rt::Vector3::y), -2.4, 0.01) << "nor does it glide on";
}

// All gestures stand on one object, and their n-th report destroys it on the spot.
BOTH_FRONTS(AnyReportMayDestroyTheObject) {
  auto picture = AddRect({0, 0, 1000, 500});
  const auto p1 = AddRect({100, 0, 0, 0}), p2 = AddRect({0, 100, 0, 0}), p3 = AddRect({-100, 0, 0, 0});
  int reports = 0;
  for (int fatal = 1; reports >= fatal - 1; ++fatal) {
    reports = 0;
    auto object = AddElement({400, 200, 200, 100});
    object->AddComponent<rt::BoxCollider>()->SetSize({1000, 1000, 1});
    auto report = [&](const auto&...) {
      EXPECT_LT(reports, fatal);
      if (++reports == fatal) rt::DestroyImmediate(object);
    };
    Front::VDrag(object, Picture(nullptr, picture, camera), report, report, report)
        ->SetUpdatePositionState(false)
        ->OnOffset(report);
    Front::Drag2D(object, canvas, report, report, report)->OnOffset(report)->OnBeginDrag(report);
    Front::Slide(object, Way::Null, report, report, report)->OnUpdate(report);
    Front::Turn(object, nullptr, report, report, report);
    Front::OnProgress(Front::Arc(object, p1, p2, p3, nullptr, report, report, report), report);
    Front::Spin(object, 6.0f, ::GestureCore::Spin::RotateDirection::Null, report);
    Stroke(kMiddle, {600, 200});
    rt::DestroyImmediate(object);
  }
  EXPECT_GE(reports, 20);
}

}  // namespace
