#include <random>

#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "engine/ui/events/EventSystem.h"
#include "world/simworld/camera/SimWorldInputModule.h"
#include "world/simworld/camera/SimWorldRaycaster.h"
#include "world/simworld/crafting/EntityCraftingProcessor.h"
#include "world/simworld/drag/EntityDropProcessor.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/settings/PhysicsSettings.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/tests/LivingWorld.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

// A child plays with two fingers in a room of toys and furniture. Whatever it does, after a quiet moment every toy can
// be touched, lies on something and is recorded once, and the next day the room is the same.
namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using rt::InputFeed;
using rt::Ref;
using rt::Vector3;

std::string Entity(const std::string& id, const std::string& parts, const std::string& sections,
                   const std::string& below = "", const std::string& fields = "") {
  return "object " + id + "\n" + parts + "  Kestrum.Nimbo.SimWorld.SWEntity\n    _entityId: " + id + "\n" + fields +
         "    entityConf:\n      persistenceConf: {mode: Normal}\n      _sections:\n" + sections + below;
}
std::string Slots(const std::string& slots) {
  return "        - !Kestrum.Nimbo.SimWorld.Slots.SlotGroupConf\n          slots:\n" + slots;
}
std::string Slot(const std::string& kind, const std::string& fields) {
  return "            - ioConf: !Kestrum.Nimbo.SimWorld.Slots." + kind + " {" + fields + "}\n";
}
// An object with a flat box. Slots refer to both by their names.
std::string Area(const std::string& name, float x, float width, const char* more = "") {
  return fmt::format(
      "  object {0}\n    Transform &{0}\n      localPosition: {1} 0.1 0\n    BoxCollider &{0}Box\n      size: {2} 0.2 "
      "{2}\n{3}",
      name, x, width, more);
}
const char* const kRegion = "      isTrigger: true\n";

const std::string kDragged = R"(        - !Kestrum.Nimbo.SimWorld.EntityTouchConf
          touchMode: MoveOnly
          moveConf: !Kestrum.Nimbo.SimWorld.EntityDragConf {keepMouseOffset: true}
)";
const std::string kFalls = "        - !Kestrum.Nimbo.SimWorld.LifeLikeRigidbodyConf\n";
const std::string kBox = "  BoxCollider\n    center: 0 0.5 0\n", kBody = "  RigidBody\n";
const std::string kBakes = R"(        - !Kestrum.Nimbo.SimWorld.Crafting.EntityCraftingConf
          workflows:
            - !Kestrum.Nimbo.SimWorld.Crafting.CompositeRecipeCraftWorkflowConf
              _name: bake
              _coreLogic: !Kestrum.Nimbo.SimWorld.Crafting.CompositeRecipeCraftLogic
                options:
                  outputSlotMappings: [{recipeSlotIndex: 0 entitySlotIndex: 1}]
                _recipeGroup: !Kestrum.Nimbo.SimWorld.Crafting.CompositeRecipeGroup
                  _recipes:
                    - _craftTime: 0.5
                      _inputEntires:
                        - !Kestrum.Nimbo.SimWorld.Crafting.EntityRecipeInput {required: true entityId: ball matchSetting: {variantPolicy: Ignore}}
                      _outputEntries:
                        - !Kestrum.Nimbo.SimWorld.Crafting.EntityRecipeOutput {outputEntityId: brick}
              _progress: !Kestrum.Nimbo.SimWorld.Crafting.CommonActionsCraftProgressConf {shareAllProgress: true}
              _resultPresentConf: !Kestrum.Nimbo.SimWorld.Crafting.CompositeCraftResultPresenterConf
                presentConfs: [!Kestrum.Nimbo.SimWorld.Crafting.GeneralEntityCraftResultPresenterConf {}]
)";

struct Furniture {
  const char* name;
  Vector3 place;
  std::string sections, below;
};
constexpr uint32_t kFirstFurniture = 71, kOven = 75;
const Furniture kRoom[] = {
    {"Basket", {-6, 0, 5}, Slots(Slot("BasicSlotIOConf", "transform: &Nest maxChildCount: 1")), Area("Nest", 0, 2)},
    {"Shelf", {0, 0, 7}, Slots(Slot("StackingSlotIOConf", "transform: &Pile maxChildCount: 3")), Area("Pile", 0, 2)},
    {"Bowl", {6, 0, 5},
     Slots(Slot("BoundsAreaIOConf", "transform: &Inner boundsCollider: &InnerBox maxChildCount: 3")),
     Area("Inner", 0, 3, kRegion)},
    {"Mat", {-6, 0, -5}, Slots(Slot("OnTriggerEnterIOConf", "triggerCollider: &RegionBox")),
     Area("Region", 0, 3, kRegion)},
    {"Oven", {6, 0, -5},
     Slots(Slot("BasicSlotIOConf", "transform: &In maxChildCount: 1 _dettachCondition: "
                                   "!Kestrum.Nimbo.SimWorld.EntityConditions.CheckEntityState {targetState: Settle}") +
           Slot("BasicSlotIOConf", "transform: &Out maxChildCount: 1")) + kBakes,
     Area("In", -1, 1.8f) + Area("Out", 1, 1.8f)},
};

struct ToyKind {
  const char* id;
  std::string parts, sections, below = "";
};
const ToyKind kToys[] = {
    {"ball", "  SphereCollider\n    center: 0 0.5 0\n" + kBody, kDragged + kFalls},
    {"brick", kBox + kBody, kDragged + kFalls},
    {"cup", kBox, kDragged},
    {"bag", kBox,
     kDragged + Slots(Slot("BasicSlotIOConf", "transform: &Sack maxChildCount: 1 useChildColliderToAttach: true")),
     "  object Sack\n    Transform &Sack\n      localPosition: 0 1 0\n"},
};

class Child : public LivingWorld {
 public:
  using Picture = std::map<uint32_t, std::string>;

  explicit Child(int seed) : _random(seed) {
    for (const ToyKind& toy : kToys) templates->Add(toy.id, Entity(toy.id, toy.parts, toy.sections, toy.below));
    Begin();
    EnterRoom();
    for (const ToyKind& toy : kToys) SpawnToy(toy.id);
  }
  ~Child() override {
    InputFeed::Reset();
    rt::Application::Reset();
    rt::Screen::Get() = rt::Screen();
  }
  void OnSetup() override {
    SimWorldMan::RegisterProcessor<EntityDropProcessorV1>();
    SimWorldMan::RegisterProcessor<Crafting::EntityCraftingProcessor>();
  }

  void PlayOn() {
    const int what = Below(40), finger = Below(2);
    const std::vector<Ref<SWEntity>> toys = GetToys();
    const Ref<SWEntity> toy = toys.empty() ? nullptr : toys[Below(toys.size())];
    if (!toy || what == 0) return SpawnToy(kToys[Below(std::size(kToys))].id);
    if (what == 1) return StopTheClock();
    if (what == 2) return TakeACall();
    if (what == 3) return HideFor(Find(kFirstFurniture + Below(std::size(kRoom))), Below(5) * 0.1);
    if (what == 4 && !_isDown[0] && !_isDown[1]) return toy->Destroy(true);
    if (what == 5) return Bake();
    if (what == 6) return ToggleUse(toy);
    if (what == 7) return ToggleDoor();
    if (!_isDown[finger]) return Touch(finger, true, toy->GetTransform()->GetPosition());
    if (what < 18) return Touch(finger, false, _at[finger]);
    const Vector3 target = what < 30 ? kRoom[Below(std::size(kRoom))].place + Vector3(Below(3) - 1.f, 0, 0)
                                     : Vector3(Below(160) / 10.f - 8, 0, Below(160) / 10.f - 8);
    const Vector3 from = _at[finger];
    for (int i = 1; i <= 12; ++i) {
      InputFeed::TouchMove(finger, PixelOf(_at[finger] = rt::Lerp(from, target, i / 12.f)));
      loop.Step();
    }
  }

  void Rest() {
    for (int finger : {0, 1})
      if (_isDown[finger]) Touch(finger, false, _at[finger]);
    loop.Pass(2);
    // Balls roll for a while.
    auto isMoving = [](const Ref<SWEntity>& toy) { return StateOf(toy) == "Drop" || StateOf(toy) == "Fall"; };
    for (int i = 0; i < 20 && std::ranges::any_of(GetToys(), isMoving); ++i) loop.Pass(1);
  }

  // What is wrong after a rest.
  Lines Judge() {
    Lines wrong = log.Lines(rt::LogType::Error);
    for (const std::string& line : log.Lines(rt::LogType::Exception)) wrong.push_back(line);
    const int touched = PhysicsSettings::GetCurrent()->GetInteractableLayerMask();
    for (const Ref<SWEntity>& toy : GetToys()) {
      auto note = [&](const char* what) { wrong.push_back(Describe(toy) + what); };
      const Vector3 at = toy->GetTransform()->GetPosition();
      const bool isInUse = IsInUse(toy);
      if ((touched >> toy->GetSceneObject()->GetLayer() & 1) != isInUse)
        note(isInUse ? " can't be touched" : " can be touched");
      if (std::abs(at.x) > 11 || std::abs(at.z) > 11 || at.y < -0.5f) note(" has left the room");
      if ((StateOf(toy) == "Parented") != bool(toy->GetTransform()->GetParent())) note(" has a state of another place");
      if (CountRecords(toy->GetInstanceId()) != 1) note(" is not recorded once");
      if (isInUse && !toy->GetTransform()->GetParent() && !HasGround(toy)) note(" hangs in the air");
    }
    if (Crafting::EntityCraftingExtensions::IsCrafting(Find(kOven))) wrong.push_back("the oven does not end");
    return wrong;
  }

  Picture Look() {
    Picture picture;
    for (const Ref<SWEntity>& toy : GetToys()) picture[toy->GetInstanceId()] = Describe(toy);
    return picture;
  }
  void SleepOverNight() {
    Restart();
    EnterRoom();
  }

 private:
  int Below(size_t count) { return int(_random() % count); }
  static rt::Vector2 PixelOf(Vector3 at) { return {200 + at.x * 20, 200 + at.z * 20}; }
  static std::string StateOf(const Ref<SWEntity>& toy) { return OrEmpty(toy->GetEntityData()->GetCurrentState()); }
  static bool IsFurniture(const Ref<SWEntity>& entity) {
    return entity->GetInstanceId() - kFirstFurniture < std::size(kRoom);
  }
  // Nobody can touch what lies in a disabled bag.
  static bool IsInUse(const Ref<SWEntity>& toy) {
    const Ref<rt::Transform> above = toy->GetTransform()->GetParent();
    const Ref<SWEntity> holder = above ? above->GetComponentInParent<SWEntity>(true) : nullptr;
    return StateOf(toy) != EntityStates::Disabled && (!holder || IsFurniture(holder) || IsInUse(holder));
  }
  static std::string Describe(const Ref<SWEntity>& toy) {
    const Vector3 at = toy->GetTransform()->GetPosition() + Vector3(0.01f, 0.01f, 0.01f);
    const EntityParentRefInfo& parent = toy->GetEntityData()->parentInfo;
    return fmt::format("{} {} in {}/{} at {:.1f} {:.1f} {:.1f}", toy->GetEntityId(), StateOf(toy), parent.parentId,
                       parent.parentData.SlotIndex, at.x, at.y, at.z);
  }
  static std::vector<Ref<SWEntity>> GetToys() {
    std::vector<Ref<SWEntity>> toys;
    for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy())
      if (entity && !entity->GetDestroyed() && !IsFurniture(entity)) toys.push_back(entity);
    return toys;
  }
  static int CountRecords(uint32_t id) {
    const auto stored = SimWorldMan::GetStageRegistry()->GetStage("room")->GetSerializer();
    int count = !stored->GetEntityData(id, StageEntityKind::Common).IsNull() +
                !stored->GetEntityData(id, StageEntityKind::Preset).IsNull();
    for (const Ref<SWEntity>& entity : SimWorldMan::GetEntityRegistry()->GetEntities()->Copy()) {
      const auto children = entity->GetEntityData()->GetChildren();
      count += children && children->ContainsKey(id);
    }
    return count;
  }
  // One that is wedged between two others has nothing below its middle, and may be sunk into them.
  static bool HasGround(const Ref<SWEntity>& toy) {
    const rt::Bounds bounds = toy->GetComponent<rt::Collider>()->GetBounds();
    const float x = bounds.extents.x * 0.7f, z = bounds.extents.z * 0.7f;
    const std::vector<Vector3> places{{},         {x, 0, 0}, {-x, 0, 0}, {0, 0, z},  {0, 0, -z},
                                      {x, 0, z}, {x, 0, -z}, {-x, 0, z}, {-x, 0, -z}};
    return std::ranges::any_of(places, [&](Vector3 aside) {
      const Vector3 from = bounds.center + aside + Vector3(0, bounds.extents.y, 0);
      return std::ranges::any_of(rt::Physics::RaycastAll({from, {0, -1, 0}}, 3, ~0u), [&](const rt::RayHit& hit) {
        return hit.transform != toy->GetTransform() && hit.distance < 2 * bounds.extents.y + 0.3f;
      });
    });
  }

  void EnterRoom() {
    rt::Screen::Get().width = rt::Screen::Get().height = 400;
    const auto eye = rt::New<rt::SceneObject>("eye");
    eye->SetTag("MainCamera");
    eye->GetTransform()->SetPositionAndRotation({0, 15, 0}, rt::Quaternion::Euler(90, 0, 0));
    const auto camera = eye->AddComponent<rt::Camera>();
    camera->SetIsOrthographic(true);
    camera->SetOrthographicSize(10);
    eye->AddComponent<SimWorldRaycaster>();
    const auto events = rt::New<rt::SceneObject>("events");
    events->AddComponent<rt::EventSystem>();
    events->AddComponent<SimWorldInputModule>();
    auto build = [](Vector3 center, Vector3 size) {
      const auto box = rt::New<rt::SceneObject>("wall")->AddComponent<rt::BoxCollider>();
      box->SetCenter(center);
      box->SetSize(size);
    };
    build({0, -1, 0}, {26, 2, 26});
    for (float side : {-12.f, 12.f}) {
      build({side, 5, 0}, {2, 10, 26});
      build({0, 5, side}, {26, 10, 2});
    }
    PlaceStage("room");
    uint32_t id = kFirstFurniture;
    auto place = [&](const char* name, const std::string& parts, Vector3 at, const std::string& sections,
                     const std::string& below) {
      Place(Entity(name, fmt::format("  Transform\n    localPosition: {} 0 {}\n", at.x, at.z) + parts, sections, below,
                   fmt::format("    _instanceId: {}\n    _sceneEntityBits: 1\n", id++)));
    };
    for (const Furniture& thing : kRoom) place(thing.name, "", thing.place, thing.sections, thing.below);
    // The room has toys of its own too.
    for (float x = -3; const ToyKind& toy : kToys)
      place(toy.id, toy.parts, {x += 1.5f, 0, -8}, toy.sections, toy.below);
    loop.Pass(0.5);
  }
  void SpawnToy(const char* id) {
    if (GetToys().size() > 14) return;
    const Ref<SWEntity> toy = Spawn(id, {Below(60) / 10.f - 3, 0, Below(60) / 10.f - 3});
    if (toy->GetComponent<rt::RigidBody>()) EntityStateExtensions::GotoState(toy, EntityStates::Drop);
  }
  void Touch(int finger, bool isDown, Vector3 at) {
    isDown ? InputFeed::TouchDown(finger, PixelOf(at)) : InputFeed::TouchUp(finger);
    _isDown[finger] = isDown;
    _at[finger] = at;
    loop.Step();
  }
  void StopTheClock() {
    const auto clocks = SimWorldMan::GetTimeZones();
    clocks->TrySetPause(TimeZoneNames::Game, true);
    loop.Pass(Below(3) * 0.1);
    clocks->TrySetPause(TimeZoneNames::Game, false);
  }
  void TakeACall() {
    rt::Application::SetPaused(true);
    loop.Step();
    rt::Application::SetPaused(false);
  }
  void HideFor(const Ref<SWEntity>& thing, double seconds) {
    thing->GetSceneObject()->SetActive(false);
    loop.Pass(seconds);
    thing->GetSceneObject()->SetActive(true);
  }
  static void ToggleUse(const Ref<SWEntity>& toy) {
    const bool falls = !!toy->GetComponent<rt::RigidBody>();
    if (StateOf(toy) == EntityStates::Disabled)
      EntityStateExtensions::GotoState(toy, falls ? EntityStates::Drop : EntityStates::Settle);
    else if (StateOf(toy) == EntityStates::Settle)
      EntityStateExtensions::GotoState(toy, EntityStates::Disabled);
  }
  // Behind its door the oven keeps what is in it.
  void ToggleDoor() {
    const bool isOpen = StateOf(Find(kOven)) == EntityStates::Settle;
    EntityStateExtensions::GotoState(Find(kOven), isOpen ? EntityStates::Disabled : EntityStates::Settle);
  }
  // Chance alone hardly ever puts a ball into the oven.
  void Bake() {
    for (const Ref<SWEntity>& toy : GetToys()) {
      if (toy->GetEntityId() != "ball" || StateOf(toy) != "Settle") continue;
      EntityRelationship::DirectlySetParent(toy, Find(kOven), 0, ResetTransformPolicy::All, true);
      break;
    }
    Crafting::EntityCraftingProcessor::GetInstance()->TryCraft(Find(kOven), "bake");
  }

  std::mt19937 _random;
  bool _isDown[2] = {};
  Vector3 _at[2];  // where the fingers are
};

// CHILD_PLAYS is the first of 100 other plays.
TEST(ChildPlayTest, EveryToyCanBeTouchedAndIsThereTheNextDay) {
  const char* wanted = getenv("CHILD_PLAYS");
  const int first = wanted ? std::atoi(wanted) : 1, count = wanted ? 100 : 2;
  for (int seed = first; seed < first + count; ++seed) {
    Child child(seed);
    for (int day = 0; day < 3; ++day) {
      for (int hour = 0; hour < 4; ++hour) {
        SCOPED_TRACE(fmt::format("seed {}, day {}, hour {}", seed, day, hour));
        for (int i = 0; i < 12; ++i) child.PlayOn();
        child.Rest();
        ASSERT_EQ(child.Judge(), Lines());
      }
      SCOPED_TRACE(fmt::format("seed {}, day {}", seed, day));
      const Child::Picture before = child.Look();
      child.SleepOverNight();
      ASSERT_EQ(child.Look(), before);
    }
  }
}

TEST(ChildPlayTest, APresentHoldsOneToyUntilThatIsTakenOut) {
  LivingWorld world;
  world.templates->Add("present", Entity("present", "", "", "  object Inside\n    Kestrum.Nimbo.SimWorld.SWEntity\n"
                                                            "      _entityId: ball\n      entityConf:\n"
                                                            "        persistenceConf: {mode: Normal}\n"));
  world.templates->Add("ball", Entity("ball", "", ""));
  auto enterRoom = [&] {
    world.PlaceStage("room");
    world.loop.Pass(0.1);
  };
  auto count = [] { return SimWorldMan::GetEntityRegistry()->GetEntities()->size(); };
  world.Begin();
  enterRoom();
  const uint32_t present = world.Spawn("present")->GetInstanceId();
  world.loop.Pass(0.1);
  for (int day = 0; day < 2; ++day) {
    EXPECT_EQ(count(), 2u);
    world.Restart();
    enterRoom();
  }
  const Ref<SWEntity> ball = world.Find(present)->GetComponentsInChildren<SWEntity>(true).at(1);
  const uint32_t id = ball->GetInstanceId();
  EXPECT_TRUE(EntityRelationship::RemoveFromParent(ball, true));
  for (int day = 0; day < 2; ++day) {
    world.Restart();
    enterRoom();
    EXPECT_TRUE(world.Find(id));
    EXPECT_EQ(count(), 2u) << "the present is empty now";
  }
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
