#include "engine/core/DescribeCalls.h"
#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasScaler.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/StandaloneInputModule.h"
#include "games-2d/events/AccessExtensions.h"
#include "games-2d/events/TransformExtension.h"
#include "games-2d/events/UIEventTrigger.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Framework {
namespace {

using Events::PassEventType;
using Events::UIEventTrigger;
using ExtensionMethods::AccessExtensions;
using ExtensionMethods::SceneObjectExtension;
using ExtensionMethods::TransformExtension;

struct EventsTest : testing::Test {
  ~EventsTest() override {
    rt::SceneManager::Reset();
    rt::InputFeed::Reset();
    rt::Application::Reset();
    rt::Screen::Get() = {};
  }
  static rt::Ref<rt::SceneObject> Make(const char* name, const rt::Ref<rt::SceneObject>& parent = nullptr) {
    auto object = rt::New<rt::SceneObject>(name);
    if (parent) object->GetTransform()->SetParent(parent->GetTransform(), false);
    return object;
  }
  rt::TestLoop loop;
  rt::LogCapture log;
  std::string diary;
};

TEST_F(EventsTest, RelaysCallWhoListens) {
  const auto object = Make("object");
  const rt::Action<> a = [this] { diary += "a"; }, b = [this] { diary += "b"; };
  SceneObjectExtension::HandleUpdateEvent(object, a);
  SceneObjectExtension::HandleUpdateEvent(object, b);
  SceneObjectExtension::HandleUpdateEvent(object, a);
  loop.Step();
  EXPECT_EQ(std::exchange(diary, {}), "aba");
  SceneObjectExtension::UnHandleUpdateEvent(object, a);
  loop.Step();
  EXPECT_EQ(std::exchange(diary, {}), "ba");

  // One that fails and one that takes itself away stop no other.
  rt::Action<> once;
  once = [&] {
    diary += "1";
    SceneObjectExtension::UnHandleLateUpdateEvent(object, once);
    throw rt::Exception("broken");
  };
  SceneObjectExtension::HandleLateUpdateEvent(object, once);
  SceneObjectExtension::HandleLateUpdateEvent(object, b);
  SceneObjectExtension::UnHandleUpdateEvent(object, a);
  SceneObjectExtension::UnHandleUpdateEvent(object, b);
  loop.Step();
  loop.Step();
  EXPECT_EQ(std::exchange(diary, {}), "1bb");
  EXPECT_TRUE(log.Contains("broken"));
  once = nullptr;

  SceneObjectExtension::HandleApplicationPauseEvent(object, [&](const rt::Box& paused) { diary += paused.ToString(); });
  SceneObjectExtension::HandleOnEnableEvent(object, a);
  SceneObjectExtension::HandleOnDisableEvent(object, b);
  SceneObjectExtension::HandleOnDestroyEvent(object, [&] { diary += "!"; });
  rt::Application::SetPaused(true);
  EXPECT_EQ(std::exchange(diary, {}), "True");
  object->SetActive(false);
  object->SetActive(true);
  object->DestroyImmediate();
  EXPECT_EQ(diary, "bab!");
  SceneObjectExtension::UnHandleStartEvent(Make("other"), a);
}

struct TriggerTest : EventsTest {
  TriggerTest() {
    rt::Screen::Get().width = rt::Screen::Get().height = 100;
    rt::InputFeed::Reset();
    canvas = Make("canvas");
    canvas->AddComponent<rt::Canvas>();
    canvas->AddComponent<rt::GraphicRaycaster>();
    auto system = Make("events");
    system->AddComponent<rt::StandaloneInputModule>();
    system->AddComponent<rt::EventSystem>();
  }
  rt::Ref<rt::SceneObject> Show(const char* name, const rt::Ref<rt::SceneObject>& parent = nullptr) {
    auto object = Make(name, parent ? parent : canvas);
    object->AddComponent<rt::UIImage>();
    return object;
  }
  rt::Ref<UIEventTrigger> Trigger(const char* name, PassEventType type, const rt::Ref<rt::SceneObject>& parent = {}) {
    auto trigger = UIEventTrigger::Get(Show(name, parent));
    trigger->SetPassType(type);
    trigger->onClick.Add(
        [this](const rt::Ref<rt::SceneObject>& go, const rt::Ref<rt::PointerEventData>&) { diary += go->GetName(); });
    return trigger;
  }
  std::string Click() {
    rt::InputFeed::TouchDown(0, {50, 50});
    loop.Step();
    rt::InputFeed::TouchUp(0);
    loop.Step();
    return std::exchange(diary, {});
  }
  rt::Ref<rt::SceneObject> canvas;
};

TEST_F(TriggerTest, AnEventGoesOnAsTheTypeSays) {
  const auto c = Trigger("c", PassEventType::None), b = Trigger("b", PassEventType::None),
             a = Trigger("a", PassEventType::None);
  struct Case {
    PassEventType a, b, c;
    const char* calls;
  };
  using enum PassEventType;
  for (const Case& each : {Case{None, None, None, "a"},
                           {Point, None, None, "ab"},
                           {Point, Point, None, "ac"},  // two of them never pass to each other
                           {PointOneByOne, PointOneByOne, PointOneByOne, "abc"},
                           {PointOneByOne, None, None, "ab"},
                           {Hierarchy, None, None, "a"},
                           {PointOneByOne, Point, None, "aba"}}) {  // these two do
    a->SetPassType(each.a);
    b->SetPassType(each.b);
    c->SetPassType(each.c);
    EXPECT_EQ(Click(), each.calls);
  }
  EXPECT_TRUE(log.Contains("点击可能发生死锁， 忽略事件发送: 穿透事件 Pointb"));
  const auto child = Trigger("d", Hierarchy, a->GetSceneObject());
  a->SetPassType(None);
  EXPECT_EQ(Click(), "da");
  EXPECT_EQ(UIEventTrigger::Get(child->GetSceneObject()), child);
  child->GetSceneObject()->DestroyImmediate();
  EXPECT_FALSE(UIEventTrigger::Get(child->GetSceneObject()));
  rt::InputFeed::TouchDown(0, {50, 50});
  loop.Step();
  EXPECT_TRUE(a->touchLock);
}

TEST_F(TriggerTest, EachFingersTapGoesOnWhereThatFingerIs) {
  for (const auto& [name, x] : {std::pair("l", -50.f), {"r", 50.f}})
    rt::RectTransform::Of(*Trigger(name, PassEventType::None)->GetSceneObject()).SetAnchoredPosition({x, 0});
  const auto cover = Trigger("c", PassEventType::Point);
  rt::InputFeed::TouchDown(0, {20, 50});
  rt::InputFeed::TouchDown(1, {80, 50});
  loop.Step();
  EXPECT_FALSE(UIEventTrigger::Get(rt::Copy(cover->GetSceneObject()))->touchLock) << "nobody presses the copy";
  rt::InputFeed::TouchUp(1);
  loop.Step();
  EXPECT_EQ(diary, "cr");
}

TEST_F(EventsTest, ShortWaysThroughAScene) {
  const auto a = Make("A"), b = Make("B", a), c = Make("C", b), d = Make("D", a);
  const rt::Ref<rt::Transform> root = a->GetTransform();
  EXPECT_EQ(TransformExtension::GetPath(c->GetTransform()), "A/B/C");
  EXPECT_EQ(TransformExtension::IndexInParent(d->GetTransform()), 1);
  EXPECT_EQ(TransformExtension::IndexInParent(root), -1);
  TransformExtension::SetXZ(root, 1, 3);
  TransformExtension::SetLocalY(root, 2);
  EXPECT_EQ(root->GetPosition(), (rt::Vector3{1, 2, 3}));
  TransformExtension::SetLocalAngleZ(root, 90);
  EXPECT_NEAR(root->GetLocalEulerAngles().z, 90, 0.001f);
  d->SetActive(false);
  EXPECT_EQ(TransformExtension::GetActiveChildCount(root), 1);
  EXPECT_EQ(TransformExtension::GetComponentsInFirstHierarchyChildren<rt::Transform>(root, false).size(), 1u);
  EXPECT_FALSE(TransformExtension::GetComponentInChildrenWithName<rt::Transform>(root, "D"));
  EXPECT_TRUE(TransformExtension::GetComponentInChildrenWithNameIncludeAll<rt::Transform>(root, "D"));

  const auto e = Make("E"), f = Make("B", e);
  EXPECT_TRUE(TransformExtension::EqualsInHierarchy(c->GetTransform(), d->GetTransform()));
  EXPECT_FALSE(TransformExtension::EqualsInHierarchy(root, e->GetTransform()));
  Make("C", f);
  Make("D", e);
  EXPECT_TRUE(TransformExtension::EqualsInHierarchy(root, e->GetTransform()));
  TransformExtension::SetChildrenLayer(root, {}, 5);
  EXPECT_EQ(a->GetLayer() + c->GetLayer() * 10, 50);
  TransformExtension::DestroyChildren(root);
  loop.Step();
  EXPECT_EQ(root->GetChildCount(), 0);

  const auto camera = Make("eye")->AddComponent<rt::Camera>();
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(5);
  camera->SetAspect(1);
  for (auto [x, isSeen] : {std::pair(0.f, true), {-6.f, true}, {-6.1f, false}, {6.f, true}, {6.1f, false}}) {
    TransformExtension::SetXY(root, x, 0);
    EXPECT_EQ(TransformExtension::IsInCamera(root, 2, 2, {0.5f, 0.5f}, camera), isSeen) << x;
  }
}

TEST_F(EventsTest, RectanglesAndSprites) {
  using Rects = ExtensionMethods::RectTransformExtension;
  using Sprites = ExtensionMethods::SpriteExtension;
  rt::Screen::Get().width = 200;
  rt::Screen::Get().height = 100;
  const auto canvas = Make("canvas"), object = Make("element", canvas), other = Make("other", canvas);
  canvas->AddComponent<rt::Canvas>();
  const rt::Ref<rt::RectTransform> rect(&rt::RectTransform::Of(*object)), copy(&rt::RectTransform::Of(*other));
  rect->SetAnchors({0, 0}, {1, 1});
  rect->SetPivot({0, 0});
  Rects::SetLeft(rect, 20);
  Rects::SetRight(rect, 10);
  Rects::SetTop(rect, 5);
  Rects::SetBottom(rect, 15);
  EXPECT_EQ(rect->GetOffsetMax(), (rt::Vector2{-10, -5}));
  rt::Canvas::ForceUpdateCanvases();
  EXPECT_EQ(Rects::GetScreenRect(rect), (rt::Rect{20, 15, 170, 80}));
  copy->SetPivot({0, 1});
  Rects::CopyFrom(copy, rect);
  EXPECT_EQ(Rects::GetScreenRect(copy), Rects::GetScreenRect(rect));
  // On a screen of twice the size for which the canvas was made.
  const auto scaler = canvas->AddComponent<rt::CanvasScaler>();
  scaler->SetScaleMode(rt::ScaleMode::ScaleWithScreenSize);
  scaler->SetReferenceResolution({100, 50});
  rt::Canvas::ForceUpdateCanvases();
  EXPECT_EQ(Rects::GetScreenRect(rect), (rt::Rect{40, 30, 140, 60}));
  Rects::SetWidth(rect, 7);
  Rects::SetAnchoredY(rect, 9);
  EXPECT_EQ(rect->GetSizeDelta().x + rect->GetAnchoredPosition().y, 16);

  const auto texture = rt::New<rt::Texture2D>(4, 4);
  const auto first = rt::New<rt::Sprite>(texture, rt::Rect(), rt::Vector2());
  const auto second = rt::New<rt::Sprite>(texture, rt::Rect(), rt::Vector2{1, 1});
  EXPECT_THROW(Sprites::InjectBoneWeights(first, second), rt::InvalidOperationException);
  second->GetMesh()->boneWeights = {{{1}, {1}}, {{2}, {1}}, {{3}, {1}}};
  Sprites::InjectBoneVertexProperty(first, second, 12);
  ASSERT_EQ(first->GetMesh()->boneWeights.size(), 4u);
  EXPECT_EQ(first->GetMesh()->boneWeights[3].bones[0], 1);
  Sprites::InjectBoneVertexProperty(first, second, 1);
  EXPECT_NE(first->GetMesh()->GetVertices(), second->GetMesh()->GetVertices());
  Sprites::InjectBoneVertexProperty(first, second, 99);
  EXPECT_EQ(first->GetMesh()->GetVertices(), second->GetMesh()->GetVertices());
}

}  // namespace
}  // namespace Kestrum::Framework

namespace events_test {
enum class Size { Small, Large };
RT_ENUM(Size, Small, Large)
class Animal : public rt::Object {
  RT_OBJECT(Animal)
  int legs = 4;
  Size size = Size::Small;
  static inline int count = 7;
  std::string Speak(int times = 1) { return std::string(size_t(times), '!'); }
  std::string Eat(const std::string& food) { return food; }
  std::string Eat(int pieces) { return std::to_string(pieces); }
};
class Dog : public Animal {
  RT_OBJECT(Dog)
  Dog() = default;
  explicit Dog(std::string name) : name(std::move(name)) {}
  const std::string& GetName() const { return name; }
  void SetName(const std::string& value) { name = value; }
  std::string Bark() { return "wuff"; }

 private:
  std::string name;
};

RT_CLASS(Animal, RT_FIELD(legs), RT_FIELD(size), RT_STATIC_FIELD(count), RT_CALL(Speak), RT_METHOD(Speak),
         RT_OVERLOAD(Eat, std::string (Self::*)(const std::string&)), RT_OVERLOAD(Eat, std::string (Self::*)(int)));
RT_CLASS(Dog, RT_BASES(Animal), RT_FIELD(name).Hidden(), RT_PROPERTY(Name), RT_METHOD(Bark),
         RT_CONSTRUCTOR(std::string));

}  // namespace events_test

namespace Kestrum::Framework {
namespace {

TEST_F(EventsTest, MembersAreReachedByName) {
  const rt::Ref<events_test::Dog> made = AccessExtensions::InvokeConstructor<rt::Ref<events_test::Dog>>(
      events_test::Dog::StaticType(), {rt::TypeOf<std::string>()}, {"Rex"});
  const rt::Box dog = made;
  EXPECT_EQ(AccessExtensions::GetFieldValue<std::string>(dog, "name"), "Rex");
  AccessExtensions::SetPropertyValue(dog, "Name", "Tom");
  EXPECT_EQ(AccessExtensions::GetPropertyValue<std::string>(dog, "Name"), "Tom");
  EXPECT_EQ(AccessExtensions::GetFieldValue<int>(dog, "count"), 7);
  EXPECT_EQ(AccessExtensions::GetFieldValue<int>(dog, "wings"), 0);
  AccessExtensions::SetFieldValue(dog, "wings", 2);
  EXPECT_THROW(AccessExtensions::GetFieldValue<std::string>(dog, "legs"), rt::InvalidCastException);

  // Invoke knows the class's own methods, GetMethod those of its bases too.
  EXPECT_EQ(AccessExtensions::Invoke<std::string>(dog, "Bark", {}), "wuff");
  EXPECT_TRUE(AccessExtensions::Invoke(dog, "Speak", {2}).IsEmpty());
  EXPECT_EQ(AccessExtensions::GetMethod(dog, "Speak")->Invoke(dog, {2}).ToString(), "!!");
  EXPECT_FALSE(AccessExtensions::GetMethod(dog, "Fly"));
  // A script's numbers fit, and another object does no harm.
  AccessExtensions::SetFieldValue(dog, "legs", 3.0);
  AccessExtensions::SetFieldValue(dog, "size", int64_t{1});
  EXPECT_EQ(made->legs, 3);
  EXPECT_EQ(made->size, events_test::Size::Large);
  EXPECT_EQ(AccessExtensions::GetMethod(dog, "Speak")->Invoke(dog, {int64_t{1}}).ToString(), "!");
  EXPECT_THROW(AccessExtensions::GetMethod(dog, "Speak")->Invoke(Make("cat"), {1}), rt::InvalidCastException);
  EXPECT_THROW(AccessExtensions::GetMethod(dog, "Speak")->Invoke(5, {1}), rt::InvalidCastException);
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
  EXPECT_FALSE(AccessExtensions::GetMethod(dog, "Eat"));
  EXPECT_EQ(log.Lines().size(), 2u);
  EXPECT_THROW(AccessExtensions::InvokeConstructor(events_test::Dog::StaticType(), {rt::TypeOf<int>()}, {1}),
               rt::MissingMemberException);
}

}  // namespace
}  // namespace Kestrum::Framework
