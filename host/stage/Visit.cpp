/*
 * Plays the games as a child would: it feeds touches and keys into the input, runs frames, and
 * looks into the live scene to learn when to go on. Each trip out of the hall ends in the hall
 * again, so Run can leave out the games that the stage lacks. Time passes only through _runFrame,
 * which Pass calls for a given time and WaitFor until something is true. At chosen moments
 * _onScene gets a name, while the scene stands still between two frames. Return relies on what an
 * earlier Run has left in the saves.
 */
#include "host/stage/Visit.h"

#include <algorithm>
#include <map>

#include "engine/core/Exception.h"
#include "engine/device/InputFeed.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Text.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/SWEntity.h"

namespace host {

using Kestrum::Nimbo::SimWorld::SWEntity;

namespace {

// In seconds of real time, and for each wait anew, not for the whole visit.
constexpr double kPatience = 60;
const std::string kDoorWindow = "/UI_Root/Container/WindowLayer/UI_Win_Door";

rt::Vector2 See(rt::Vector3 place) { return rt::Camera::GetMain()->WorldToScreenPoint(place).XY(); }

// Gives the point to touch, in screen coordinates. A window's rectangle needs no camera. For
// things in the world the middle of the collider is preferred, as an object's own position may lie
// at its edge; without a collider that position has to do.
rt::Vector2 FindOnScreen(const rt::SceneObject& object) {
  const rt::Ref<rt::Transform>& transform = object.GetTransform();
  // Windows lie over everything, and their place is one on the screen.
  if (rt::RectTransform* rect = transform->AsRect())
    return rect->TransformPoint({rect->GetRect().Center().x, rect->GetRect().Center().y, 0}).XY();
  auto collider = object.GetComponent<rt::Collider>();
  rt::Vector3 middle = collider ? collider->GetBounds().center : transform->GetPosition();
  return See(middle);
}

// Null as long as no such toy is there, which the kitchen uses to wait for its toys.
rt::Ref<SWEntity> FindToy(const std::string& id) {
  for (const rt::Ref<SWEntity>& toy : rt::SceneManager::FindComponents<SWEntity>())
    if (toy->GetEntityId() == id) return toy;
  return nullptr;
}
// Aims 0.4 above the toy's origin. The toy must exist, so wait for it first.
rt::Vector2 SeeToy(const std::string& id) {
  return See(FindToy(id)->GetTransform()->GetPosition() + rt::Vector3(0, 0.4f, 0));
}

bool HasJuice() {
  using Text = Kestrum::Nimbo::SimWorld::EntityProps::ValueProperty<Kestrum::Nimbo::SimWorld::RecordText>;
  return std::ranges::any_of(rt::SceneManager::FindComponents<SWEntity>(), [](const rt::Ref<SWEntity>& toy) {
    // The id is compared first, so "Holds" is read from cups alone.
    return toy->GetEntityId() == "cup" &&
           rt::Cast<Text>(toy->properties->GetProperty("Holds"))->GetValue() == "orange-juice";
  });
}

}  // namespace

void Visit::Run() {
  _stage.LoadGame("hall");
  AwaitHall();
  PlayInHall();
  PlayInPond();
  if (_stage.HasGame("kitchen")) PlayInKitchen();
  if (_stage.HasGame("story")) WatchStory();
  if (_stage.HasGame("workshop")) PlayInWorkshop();
  if (_stage.HasGame("pairs")) PlayPairs();
  Leave();
}

// Checks that the saves of the last visit have lasted: the juice that PlayInKitchen made and the
// best result that PlayPairs reached. It must change together with those two.
void Visit::Return() {
  _stage.LoadGame("hall");
  AwaitHall();
  if (_stage.HasGame("kitchen")) {
    GoTo("kitchen");
    WaitFor("the juice of the last visit", &HasJuice);
    PressBackKey();
    AwaitHall();
  }
  if (_stage.HasGame("pairs")) {
    GoTo("pairs");
    WaitForObject("/Canvas/Best/Number");
    WaitFor("the best result of the last visit",
            [] { return rt::SceneObject::Find("/Canvas/Best/Number")->GetComponent<rt::Text>()->GetText() == "6"; });
    Pass(2);
    PressBackKey();
    AwaitHall();
  }
  Leave();
}

void Visit::PlayInHall() {
  _onScene("hall");
  Touch("/Friends/Bunny");
  Pass(0.3);
  _onScene("friend");
  Pass(2.5);
}

void Visit::PlayInPond() {
  Touch("/House/Door");
  WaitForObject(kDoorWindow + "/Go");
  Pass(0.5);
  _onScene("door");
  Touch(kDoorWindow + "/Go");
  WaitForObject(kDoorWindow + "/Progress");
  WaitFor("half of the installation", [] {
    // The bar may vanish between two frames when the installation ends. A missing bar therefore
    // counts as reached; otherwise the wait would run into its timeout. A width of 150 still
    // waits, 151 goes on.
    auto bar = rt::SceneObject::Find(kDoorWindow + "/Progress/Bar");
    return !bar || bar->GetTransform()->AsRect()->GetSize().x > 150;
  });
  _onScene("installation");
  WaitForObject("/Frog");
  WaitForObject("/UI_Root/Container/HUDLayer/UI_Hud/Home");
  Pass(1);
  _onScene("pond");
  Touch("/Leaves/Leaf");
  Pass(1.1);
  _onScene("frog");
  Pass(1);
  PressBackKey();
  AwaitHall();
  _onScene("home");
}

// An orange goes into the blender, and its juice into a cup.
void Visit::PlayInKitchen() {
  // Places in the kitchen's world, not on the screen; they have to match its scene.
  constexpr rt::Vector3 kJug{4.9f, 1.7f, 0.9f}, kSpout{3.5f, 0.7f, 0.9f}, kButton{4.9f, 0.5f, 0};
  GoTo("kitchen");
  // SeeToy dereferences what it finds, so both toys must be there before the drags.
  WaitFor("the toys", [] { return FindToy("cup") && FindToy("orange"); });
  Pass(4);
  // The cup stands under the spout before the button is pressed, to catch the juice.
  Drag(SeeToy("cup"), See(kSpout));
  Drag(SeeToy("orange"), See(kJug));
  Tap(See(kButton));
  Pass(3);
  _onScene("kitchen");
  PressBackKey();
  AwaitHall();
}

// It goes on when the child touches the star, and ends at home.
void Visit::WatchStory() {
  GoTo("story");
  WaitForObject("/Things/Star");
  // The star exists before it is shown. The wait above makes sure that this condition has an
  // object to ask.
  WaitFor("the star", [] { return rt::SceneObject::Find("/Things/Star")->GetActiveInHierarchy(); });
  Pass(1);
  _onScene("story");
  Touch("/Things/Star");
  AwaitHall();
}

void Visit::PlayInWorkshop() {
  GoTo("workshop");
  WaitForObject("/Sheet");
  Pass(0.5);
  auto drag = [&](rt::Vector2 from, rt::Vector2 to, bool lifts = true) {
    Drag(See({from.x, from.y, 0}), See({to.x, to.y, 0}), lifts);
  };
  // Six strokes, starting at y = 3.3, 2.85, 2.4, 1.95, 1.5 and 1.05, each ending 0.2 lower than it
  // began.
  for (float y = 3.3f; y > 1; y -= 0.45f) drag({-5.8f, y}, {-3.6f, y - 0.2f});  // colours the picture
  Tap(See({0.5f, 1.8f, 0}));                                                    // puts a hat on
  drag({-3.2f, -1.5f}, {-4.3f, -1.5f});                                         // winds candy floss
  drag({1.3f, -1.3f}, {2.2f, -1.3f});                                           // pulls the rope
  Pass(6);
  // The finger stays down, so that the scene is seen in the middle of the peeling. The TouchUp
  // below has to follow before the next touch begins.
  drag({4.4f, 1.95f}, {6, 1.95f}, false);  // peels the apple
  _onScene("workshop");
  rt::InputFeed::TouchUp(0);
  Pass(0.1);
  PressBackKey();
  AwaitHall();
}

// Finds all pairs, for it looks under the cards, and takes the present.
void Visit::PlayPairs() {
  GoTo("pairs");
  WaitForObject("/Card");
  Pass(2);
  // Sorted by picture, so equal cards become neighbours: animals A, B, A, B are tapped as A, A, B,
  // B. The order of the animals hangs on addresses and may differ from run to run, but pairs stay
  // together.
  std::multimap<const rt::Sprite*, rt::Vector2> cards;
  for (const auto& object : rt::SceneManager::GetActiveScene()->GetRootObjects()) {
    if (object->GetName() != "Card" || !object->GetActiveSelf()) continue;
    const auto picture = object->GetTransform()->Find("Picture")->GetComponent<rt::SpriteRenderer>();
    cards.emplace(picture->sprite.Get(), See(object->GetTransform()->GetPosition()));
  }
  int turned = 0;
  for (const auto& [animal, place] : cards) {
    Tap(place);
    Pass(0.5);
    // After the fourth card, which is two pairs.
    if (++turned == 4) _onScene("pairs");
  }
  WaitForObject("/Gift");
  WaitFor("the present", [] { return rt::SceneObject::Find("/Gift")->GetActiveSelf(); });
  Pass(0.5);
  _onScene("present");
  Touch("/Gift");
  WaitFor("the reward", [] { return rt::SceneManager::GetActiveScene()->GetName() == "EndReward"; });
  Pass(1);
  _onScene("reward");
  AwaitHall();
}

// Starts in the hall and returns as soon as "Go" is tapped. The game is not loaded by then, so
// callers wait for something of its own next.
void Visit::GoTo(const std::string& game) {
  Touch("/Door to " + game);
  WaitForObject(kDoorWindow + "/Go");
  Pass(0.5);
  Touch(kDoorWindow + "/Go");
}

// The pond has a UI_Hud as well, so it takes the bunny to tell that this is the hall.
void Visit::AwaitHall() {
  WaitForObject("/Friends/Bunny");
  WaitForObject("/UI_Root/Container/HUDLayer/UI_Hud");
  Pass(1);
}

void Visit::Leave() {
  _stage.ExitGame();
  // ExitGame only sends the wish; the exit takes further frames, which this wait runs.
  WaitFor("the end of the exit", [&] {
    return _stage.HasExited() && std::ranges::count(_stage.GetHost().GetMilestones(), "50.900.9999 ExitGame.Over!") > 0;
  });
}

// Moves once per frame, 21 times with both ends: from x = 0 to 100 it goes 0, 5, 10 and so on.
// With lifts false the caller must lift finger 0 itself.
void Visit::Drag(rt::Vector2 from, rt::Vector2 to, bool lifts) {
  constexpr int kSteps = 20;
  rt::InputFeed::TouchDown(0, from);
  for (int step = 0; step <= kSteps; ++step) {
    rt::InputFeed::TouchMove(0, rt::Lerp(from, to, float(step) / kSteps));
    _runFrame();
  }
  if (lifts) rt::InputFeed::TouchUp(0);
  Pass(0.3);
}

void Visit::PressBackKey() {
  rt::InputFeed::KeyDown(rt::KeyCode::Escape);
  Pass(0.1);
  rt::InputFeed::KeyUp(rt::KeyCode::Escape);
}

// Runs whole frames, so it may last longer by a part of the last one. Zero seconds run none.
void Visit::Pass(double seconds) {
  for (double end = rt::Time::GetRealTime() + seconds; rt::Time::GetRealTime() < end;) _runFrame();
}

void Visit::WaitFor(const std::string& what, const std::function<bool()>& condition) {
  // The condition is tested before the first frame and ahead of the clock. What is already true
  // costs no frame, and what comes true in a slow last frame still counts.
  for (double end = rt::Time::GetRealTime() + kPatience; !condition(); _runFrame()) {
    if (rt::Time::GetRealTime() > end) throw rt::TimeoutException("The visit waits in vain for " + what);
  }
}
void Visit::WaitForObject(const std::string& path) {
  WaitFor(path, [&] { return bool(rt::SceneObject::Find(path)); });
}

// The object must exist already; only its place at this moment is used, so a moving one may be
// missed.
void Visit::Touch(const std::string& path) { Tap(FindOnScreen(*rt::SceneObject::Find(path))); }
void Visit::Tap(rt::Vector2 place) {
  rt::InputFeed::TouchDown(0, place);
  // Frames run while the finger is down, and one more after it is lifted, so that the game sees
  // both the press and the release.
  Pass(0.05);
  rt::InputFeed::TouchUp(0);
  _runFrame();
}

}  // namespace host
