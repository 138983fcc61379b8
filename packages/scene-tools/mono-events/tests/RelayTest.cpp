/*
 * Runs the relays inside a working scene: listeners are attached through the extension classes,
 * the loop or the input feed makes the engine call the relays, and the words noted on the way are
 * compared in order. Besides the plain relaying, the tests fix when a relay is added at all, what
 * becomes of a running invoke when its relay or object goes, and which messages follow a use after
 * destruction. Take empties what was heard, so each comparison covers only what came since the
 * last one.
 */
#include "engine/animation/Director.h"
#include "engine/physics/Collision2D.h"
#include "engine/render/ParticleSystem.h"
#include "scene-tools/gesture-core/tests/GestureScene.h"
#include "scene-tools/mono-events/Gestures_Extensions.h"
#include "scene-tools/mono-events/Mono_Extensions.h"
#include "scene-tools/mono-events/UI_Extensions.h"
#include "scene-tools/mono-events/relays/ContactRelays.h"
#include "scene-tools/mono-events/relays/EngineRelays.h"
#include "scene-tools/mono-events/relays/PointerRelays.h"

namespace Tovu::E3D::Events {
namespace {

using Engine = Mono_Extensions;
using Ui = UI_Extensions;

// Offers each test one element of 100 by 100 and a token to cancel listeners with. Calls that come
// a varying number of times, such as physics steps, are compared through TakeDistinct.
struct RelayTest : GestureScene {
  // Returns what was heard, each word once, in the order of its first coming.
  std::string TakeDistinct() {
    std::istringstream words(Take());
    std::set<std::string> known;
    for (std::string word; words >> word;) {
      // Hearing the word again lets the second Take build the result in its usual form: "step step
      // frame step" becomes "step frame".
      if (known.insert(word).second) Hear(word);
    }
    return Take();
  }

  const rt::Ref<rt::SceneObject> object = AddElement({0, 0, 100, 100});
  const rt::Ref<rt::CancelSource> source = rt::New<rt::CancelSource>();
  const rt::CancelToken token = source->GetToken();
};

TEST_F(RelayTest, ALifeIsRelayedInOrder) {
  Engine::OnGUI(object, Note("gui"));
  Engine::OnLateUpdate(object, Note("late"));
  Engine::OnUpdate(object, Note("frame"), token, true);
  // This listener runs between the other two in the first frame. The cancellation counts at once,
  // so "frame" is heard that one time and the listener after it not at all.
  Engine::OnUpdate(
      object, [&] { source->Cancel(); }, token);
  Engine::OnUpdate(object, Note("never"), token, false);
  Engine::OnFixedUpdate(object, Note("step"));
  Engine::OnEnableDisable(object, Note("enable"), Note("disable"));
  Engine::OnApplicationPause(object, [&](bool paused) { Hear(paused ? "pause" : "resume"); });
  Engine::OnStartDestroy(object, Note("start"), Note("destroy"));
  loop.Step(0.03);
  EXPECT_EQ(TakeDistinct(), "start step frame late gui");
  // The later call with false has not switched the sampler off again.
  EXPECT_TRUE(object->GetComponent<Mono::Mono_OnUpdate>()->GetEnableSampler());

  Engine::CancelFixedUpdate(object), Engine::CancelOnGUI(object);
  // The relay started in the step before, so this listener comes too late, and switching the
  // object off and on does not start it again.
  Engine::AddStartEvent(object, Note("never"));
  const rt::Action<> removed = Note("never");
  Engine::AddEnableEvent(object, removed), Engine::RemoveEnableEvent(object, removed);
  loop.Step(0.03), PauseAndResume(), object->SetActive(false), object->SetActive(true);
  auto relay = object->GetComponent<Mono::Mono_StartDestroy>();
  // While the destroy listeners run, the start list can still be had; after the destruction the
  // same getter gives nothing and logs the refusal.
  Engine::AddDestroyEvent(object, [&] { EXPECT_TRUE(relay->GetStartEvent()); });
  rt::DestroyImmediate(object);
  EXPECT_EQ(Take(), "late pause resume disable enable disable destroy");
  EXPECT_FALSE(relay->GetStartEvent());
  EXPECT_EQ(TakeLog(),
            std::vector<std::string>{"[Mono_StartDestroy] SceneObject 已被销毁，无法获取 OnStartEvent 事件"});
}

// Null listeners, cancelled tokens, removals and a null object must all leave the object without a
// new component.
TEST_F(RelayTest, NoRelayIsAddedInVain) {
  const size_t components = object->GetAllComponents().size();
  const rt::CancelToken cancelled = rt::CancelToken::Cancelled();
  Engine::OnUpdate(object, nullptr, token, true);
  Engine::OnUpdate(object, Note("never"), cancelled);
  Engine::OnTriggerAll(object, nullptr, nullptr, nullptr);
  Engine::RemoveTrigger2DExitEvent(object, Note("never"));
  Engine::CancelCollisionAll(object);
  Engine::OnUpdate(nullptr, Note("never"));
  Ui::OnScrollUI(nullptr, Note("never"));
  EXPECT_EQ(object->GetAllComponents().size(), components);
  // The UI side differs from the engine side here: it adds the relay even though the token is
  // already cancelled.
  Ui::OnSubmitUI(object, Note("never"), cancelled);
  EXPECT_TRUE(object->GetComponent<UI::UI_SubmitHandler>());
}

// The first listener ends its own relay in three ways: by cancelling, by destroying the component,
// and by destroying the object. In each case "old" is still heard, because the running invoke goes
// on with the list it began with. "new" goes to a fresh relay or list and is heard in the second
// step, unless the box itself is gone.
TEST_F(RelayTest, ARunningInvokeOutlivesItsRelay) {
  const std::function<void(const rt::Ref<rt::SceneObject>&)> endings[] = {
      Engine::CancelUpdate,
      [](const auto& o) { rt::DestroyImmediate(o->template GetComponent<Mono::Mono_OnUpdate>()); },
      [](const auto& o) { rt::DestroyImmediate(o); }};
  for (const auto& end : endings) {
    auto box = AddBox();
    Engine::OnUpdate(box, [&] { end(box), Engine::OnUpdate(box, Note("new")); });
    Engine::OnUpdate(box, Note("old"));
    loop.Step(), loop.Step();
    EXPECT_EQ(Take(), box ? "old new" : "old");
    rt::DestroyImmediate(box);
  }
}

TEST_F(RelayTest, ListenersThatHoldTheirRelayGoWithAnObjectThatWasNeverActive) {
  auto box = AddBox();
  box->SetActive(false);
  const rt::WeakRef relay = box->AddComponent<Mono::Mono_DragHandler>();
  // The listener holds the relay, the relay its list, and the list the listener. Only if
  // destruction breaks this ring can the weak reference die, even though the object was never
  // active.
  Engine::AddDragEvent(box, [held = relay.Lock()](const auto&) {});
  rt::DestroyImmediate(box);
  EXPECT_FALSE(relay.IsAlive());
}

TEST_F(RelayTest, CamerasParticlesAndTimelinesAreHeard) {
  auto sparks = rt::New<rt::SceneObject>("sparks")->AddComponent<rt::ParticleSystem>();
  const auto eye = camera->GetSceneObject(), seen = sparks->GetSceneObject();
  sparks->Stop();
  sparks->collides = true;
  // A single particle without spread, at speed 10, covers 4 units in the 0.4 seconds below, enough
  // to reach the box at distance 3.
  sparks->burst = 1;
  sparks->rate = sparks->spread = 0;
  sparks->speed = 10;
  sparks->Play();
  AddBox({0, 0, 3});
  Engine::OnPreRender(eye, Note("render"));
  Engine::OnPreCull(eye, Note("cull"));
  Engine::OnWillRenderObject(seen, Note("will"));
  Engine::OnRendererVisible(seen, [&](bool visible) {
    // The relay must already hold the new value when its listeners are called.
    EXPECT_EQ(seen->GetComponent<Mono::Mono_OnRendererVisible>()->GetIsVisible(), visible);
    Hear(visible ? "visible" : "invisible");
  });
  Engine::OnParticleCollision(seen, [&](const auto& other) { Hear(other->GetName()); });
  DrawFrame(), loop.Pass(0.4);
  // With an empty culling mask the camera no longer sees the particles, which brings the report of
  // invisibility.
  camera->SetCullingMask(0), loop.Step(), loop.Step();
  EXPECT_EQ(TakeDistinct(), "cull visible will render box invisible");

  Engine::OnPlayableNotifier(
      object, [&](const auto&, const auto&, const rt::Box& context) { Hear(context.Get<std::string>()); });
  // The notification is null here; the context must arrive all the same.
  object->AddComponent<rt::Director>()->Notify(nullptr, rt::Box(std::string("context")));
  EXPECT_EQ(Take(), "context");
}

// A body falls onto or into a floor and is taken away again; the three relays of each kind of contact hear it.
TEST_F(RelayTest, ContactsOfEveryKindReachTheirOwnRelays) {
  // Runs the four combinations of two or three dimensions with collision or trigger.
  for (bool is2D : {false, true}) {
    for (bool isTrigger : {false, true}) {
      auto floor = rt::New<rt::SceneObject>("floor"), body = rt::New<rt::SceneObject>("body");
      body->GetTransform()->SetPosition({0, 1.1f, 0});
      if (is2D) {
        floor->AddComponent<rt::BoxCollider2D>()->isTrigger = isTrigger;
        body->AddComponent<rt::BoxCollider2D>(), body->AddComponent<rt::RigidBody2D>();
      } else {
        floor->AddComponent<rt::BoxCollider>()->SetIsTrigger(isTrigger);
        body->AddComponent<rt::BoxCollider>(), body->AddComponent<rt::RigidBody>();
      }
      // Attaches the three relays of one kind of contact. In each round the body carries all four
      // kinds, twelve relays in all, but only the kind that fits the colliders may speak. A call
      // that goes to another kind is heard as "wrong" and spoils the comparison.
      auto listen = [&](bool isExpected, auto all, auto ends, auto stay) {
        auto note = [&](const char* word) { return Note(isExpected ? word : "wrong"); };
        all(body, note("enter"), note("stay"), note("exit"), token);
        ends(body, note("begin"), note("end"), token);
        stay(body, note("last"), token);
      };
      listen(!is2D && !isTrigger, Engine::OnCollision, Engine::OnCollisionEnterExit, Engine::OnCollisionStay);
      listen(is2D && !isTrigger, Engine::OnCollision2D, Engine::OnCollisionEnterExit2D, Engine::OnCollisionStay2D);
      listen(!is2D && isTrigger, Engine::OnTriggerAll, Engine::OnTriggerEnterExit, Engine::OnTriggerStay);
      listen(is2D && isTrigger, Engine::OnTrigger2D, Engine::OnTriggerEnterExit2D, Engine::OnTriggerStay2D);
      // The body first falls and rests for a while, which gives the beginning and the lasting
      // contact. Moving it far away then ends the contact, and the short pass after that lets the
      // exit be reported.
      loop.Pass(0.3), body->GetTransform()->SetPosition({9, 9, 0}), loop.Pass(0.1);
      // At each moment the relay for all three speaks before the narrower one, in the order in
      // which they were attached. A failure prints the two flags, for example 10 for a collision
      // in two dimensions.
      EXPECT_EQ(TakeDistinct(), "enter begin stay last exit end") << is2D << isTrigger;
      rt::DestroyImmediate(floor), rt::DestroyImmediate(body);
    }
  }
}

TEST_F(RelayTest, PointersAndKeysAreRelayed) {
  rt::InputFeed::SetMousePresent(false);
  Ui::OnPointerUI(object, Note("enter"), Note("exit"), Note("down"), Note("up"));
  Ui::OnPointerClickUI(object, Note("click"));
  Ui::OnInitializePotentialDragUI(object, Note("potential"));
  Ui::OnDragUI(object, Note("begin"), Note("drag"), Note("end"));
  Engine::OnDragHandlers(object, Note("Begin"), Note("Drag"), Note("End"));
  Ui::OnDropUI(object, Note("drop"));
  // The stroke begins and ends on the same element, so that element is dragged, clicked and
  // dropped upon. The two drag relays take turns at every moment, the UI one first because it was
  // added first.
  Stroke({10, 10}, {50, 50});
  EXPECT_EQ(Take(), "enter down potential begin Begin drag Drag up click drop end End exit");

  // Without this the pointer relay would also speak when the mouse comes back for the scrolling.
  Ui::CancelPointerUI(object);
  Ui::OnSelectUI(object, Note("select"), Note("deselect"), Note("selected"));
  Ui::OnMoveUI(object, [&](const auto& move) { Hear(rt::EnumName(move->moveDir)); });
  Ui::OnSubmitUI(object, Note("submit"));
  Ui::OnCancelUI(object, Note("cancel"));
  Ui::OnScrollUI(object, Note("scroll"));
  // Selecting calls the listener directly; the update, the scroll and the keys follow in the step
  // below, and selecting nothing gives the deselect.
  rt::EventSystem::GetCurrent()->SetSelectedObject(object);
  rt::InputFeed::SetMousePresent(true), rt::InputFeed::Scroll({0, 1});
  for (auto key : {rt::KeyCode::UpArrow, rt::KeyCode::Return, rt::KeyCode::Escape}) rt::InputFeed::KeyDown(key);
  loop.Step(), rt::EventSystem::GetCurrent()->SetSelectedObject(nullptr);
  EXPECT_EQ(Take(), "select selected scroll Up submit cancel deselect");
}

TEST_F(RelayTest, OneDragRelayDropsItsListsAndTheOtherEmptiesThem) {
  // Cancelling here takes the list away from the relay, so "old" is still heard from the running
  // invoke and "new" goes into another list.
  Ui::AddDragUIEvent(object, [&](const auto&) { Ui::CancelDragUI(object), Ui::AddDragUIEvent(object, Note("new")); });
  Ui::AddDragUIEvent(object, Note("old"));
  // Cancelling here empties the same list, which stops the running invoke. The listener added
  // right afterwards is refused, since that invoke has not yet ended.
  Engine::AddDragEvent(
      object, [&](const auto&) { Engine::CancelDragHandlers(object), Engine::AddDragEvent(object, Note("never")); });
  Engine::AddDragEvent(object, Note("never"));
  const auto dropping = object->GetComponent<UI::UI_DragHandler>();
  const auto emptying = object->GetComponent<Mono::Mono_DragHandler>();
  const auto dropped = dropping->GetOnDragEvent(), emptied = emptying->GetDragEvent();
  Press({10, 10}), Move({50, 50});
  // Both lists were taken before the cancelling. The dropped one no longer belongs to its relay,
  // so its listener stays silent; the emptied one still does, so "kept" is heard.
  dropped->Add(Note("never")), emptied->Add(Note("kept")), Move({60, 60});
  EXPECT_EQ(Take(), "old new kept");
  rt::DestroyImmediate(object);
  EXPECT_FALSE(emptying->GetBeginDragEvent());
  EXPECT_EQ(TakeLog(), std::vector<std::string>{"Mono_DragHandler 已销毁，无法获取 OnBeginDragEvent 事件"});
}

TEST_F(RelayTest, AnyFilterLetsThePointerThrough) {
  rt::InputFeed::SetMousePresent(false);
  auto cover = AddElement({0, 0, 100, 100});
  Ui::OnPointerDownUI(object, Note("behind")), Ui::OnPointerDownUI(cover, Note("cover"));
  Ui::OnCanvasRaycastFilterUI(
      cover, [](rt::Vector2 point, const auto&) { return point.x < 50; }, token);
  Ui::OnCanvasRaycastFilterUI(
      cover, [](rt::Vector2 point, const auto&) { return point.y < 50; }, token);
  // The first tap passes both filters and hits the cover. The second fails on x and the third on
  // y, and one refusal is enough to send the tap to the element behind. After the cancellation no
  // filter is left to answer, so even (90, 90) hits the cover.
  Tap({10, 10}), Tap({90, 10}), Tap({10, 90}), source->Cancel(), Tap({90, 90});
  EXPECT_EQ(Take(), "cover behind behind cover");
}

TEST_F(RelayTest, GesturesGatherListenersUntilTheirTokensAreCancelled) {
  using Attach = Gestures_Extensions;
  const Gestures::DragEvent2D::Action once = Note("once");
  auto drag = Attach::AddDrag2D(object, nullptr, once, {}, {}, token);
  // The same delegate again, now without a token: it is not added twice and stays under the first
  // token, so it is heard once and ends with the cancellation.
  Attach::AddDrag2D(object->GetTransform(), nullptr, once);
  drag->OnDown([](const auto&) { throw rt::Exception("spoilt"); })->OnDown(Note("last"));
  // The listener is refused for its cancelled token, but the call still returns the gesture that
  // is there and gives it the canvas.
  EXPECT_EQ(Attach::AddDrag2D(object, canvas, Note("never"), {}, {}, rt::CancelToken::Cancelled()), drag);
  EXPECT_EQ(drag->GetCanvas(), canvas);
  // The first tap gives "once last", the second only "last", and the third nothing. The throwing
  // listener does not keep "last" from being heard; it leaves one log entry for each of the first
  // two taps.
  Tap({10, 10}), source->Cancel(), Tap({10, 10}), drag->ClearEvents(), Tap({10, 10});
  EXPECT_EQ(Take(), "once last last");
  EXPECT_EQ(TakeLog().size(), 2u);

  auto slide = Attach::AddSlideEvent(object, {});
  rt::DestroyImmediate(object);
  // On a destroyed object nothing is attached and null comes back, whereas a gesture taken earlier
  // can still be called and logs its refusal.
  EXPECT_TRUE(Attach::AddRotate360Event(object).IsNull());
  slide->OnComplete(Note("never"));
  EXPECT_EQ(TakeLog(), std::vector<std::string>{"[SlideEvent] SceneObject 已被销毁，无法获取 OnCompleteAction 事件"});
}

TEST_F(RelayTest, ATriggerListenerPassesEventsOn) {
  Ui::OnPointerClickUI(object, Note("behind"));
  auto listener = Gestures_Extensions::AddEventTrigger(AddElement({0, 0, 100, 100}));
  listener->GetOnPointerClickEvent()->Add([&](const auto& pointer) {
    Hear("front");
    // The front element covers the other one and receives the tap alone. PassEvent hands it on to
    // the click handler behind, so "behind" follows "front".
    listener->PassEvent(pointer, &rt::IPointerClickHandler::OnPointerClick);
  });
  Tap({10, 10});
  EXPECT_EQ(Take(), "front behind");
}

}  // namespace
}  // namespace Tovu::E3D::Events
