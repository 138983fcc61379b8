/*
 * Tests the life of entities in a scene: stepping, moving, ending, components, searches and
 * signals. The Entities fixture puts a fresh Hall into the world, and With gives an entity a Probe
 * that bears its id. Probes write what happens to them into the shared `calls`, and Take hands
 * this record over and empties it, so a test has to take away old calls before it compares new
 * ones. A probe can also run an action inside one of its hooks, which is how the tests interfere
 * with a running step or end.
 */
#include "sub-apps/frwk/events/SceneObjectExtensions.h"
#include "sub-apps/frwk/tests/Things.h"
#include "sub-apps/frwk/world/SEntityRef.h"

namespace frwk_tests {

class Entities : public Runtime {
 protected:
  Ref<Hall> hall = New<Hall>();
  Entities() {
    SWorld::SwitchScene("game", hall);
    Take();
    log.Clear();
  }
  ~Entities() override {
    // Ends the scene before the record is emptied, so that no calls pass into the next test.
    SWorld::SwitchScene();
    Take();
  }
  // An entity with a probe of the same name.
  Ref<SEntity> With(Ref<SEntity> entity) {
    entity->AddComp<Probe>(entity->id);
    return entity;
  }
  Ref<Probe> ProbeOf(const Ref<SEntity>& entity) { return entity->GetComp<Probe>(); }
  Lines Frame() {
    // Empties the record first, so the result covers exactly one step.
    Take();
    loop.Step();
    return Take();
  }
};

// Nothing is stepped until the root is enabled. Its children then follow without being enabled
// themselves, each with its own subtree before the next sibling.
TEST_F(Entities, AreSteppedFromTheRootDown) {
  Ref<SEntity> root = With(hall->AddEntity("root"));
  Ref<SEntity> a = With(root->AddChild("a"));
  With(a->AddChild("a1"));
  With(root->AddChild("b"));
  EXPECT_EQ(Frame(), Lines{});
  root->EnableUpdate();
  EXPECT_EQ(Frame(), (Lines{"root tick", "a tick", "a1 tick", "b tick"}));
  root->GetParentArea()->GetTime()->SetTimeScale(0);
  // A time scale of 0 does not stop the steps: all four probes still tick.
  EXPECT_EQ(Frame().size(), 4u);
}

// The arguments are read straight from the list that the call is about to change. The entity has
// to be held before it is taken out, or the call would go on with a neighbour or with nothing.
TEST_F(Entities, MayBeNamedByTheirPlaceInTheListThatTheyLeave) {
  Ref<SArea> yard = hall->AddArea("yard"), shed = hall->AddArea("shed");
  const std::vector all = {yard->AddEntity("a"), yard->AddEntity("b"), yard->AddEntity("c")};
  shed->AddEntity(yard->GetEntities()[0]);
  EXPECT_EQ(shed->GetEntities(), std::vector{all[0]});
  EXPECT_EQ(yard->GetEntities(), (std::vector{all[1], all[2]}));

  const std::vector fruit = {all[1]->AddChild("apple"), all[1]->AddChild("pear"), all[1]->AddChild("plum")};
  all[2]->AddChild(all[1]->GetChildren()[0]);
  EXPECT_EQ(all[2]->GetChildren(), std::vector{fruit[0]});
  // With the apple gone the list is pear, plum. Index 1 is the plum, and it must stay the new
  // parent although removing the pear moves it to index 0.
  fruit[1]->SetParent(all[1]->GetChildren()[1]);
  EXPECT_EQ(fruit[1]->GetParentEntity(), fruit[2]);
}

// The pear leaves and returns before the next step, and has to be listed just once after it. The
// apple changes its parent with no step in between, so the end of the tree must already spare it.
TEST_F(Entities, BelongToTheirNewParentAtOnce) {
  Ref<SEntity> tree = hall->AddEntity("tree")->EnableUpdate(), basket = hall->AddEntity("basket");
  Ref<SEntity> apple = tree->AddChild("apple"), pear = tree->AddChild("pear");
  pear->SetParent(basket);
  pear->SetParent(tree);
  loop.Step();
  EXPECT_EQ(tree->GetChildren(), (std::vector{apple, pear}));
  basket->AddChild(apple);
  tree->Dispose();
  EXPECT_TRUE(pear->GetDestroyed());
  EXPECT_FALSE(apple->GetDestroyed());
}

// An entity under its own descendant would close a circle. The three attempts, two with a
// descendant as the parent and one with the entity itself, are each logged and change nothing.
TEST_F(Entities, RefuseTheirAncestorsAsChildren) {
  Ref<SEntity> tree = hall->AddEntity("tree"), branch = tree->AddChild("branch"), leaf = branch->AddChild("leaf");
  leaf->AddChild(tree);
  // Ends the test on failure, as the later checks presume a tree without a circle.
  ASSERT_TRUE(tree->GetParentEntity().IsNull());
  branch->SetParent(leaf);
  branch->SetParent(branch);
  EXPECT_EQ(Errors().size(), 3u);
  EXPECT_EQ(tree->GetChildren(), std::vector{branch});
  EXPECT_EQ(leaf->GetParentScene(), hall);
}

// The lamp stands on the table, between a cup and a vase; the table between a bed and a chair.
TEST_F(Entities, EndOnceAndInOrderWhateverAHookDoes) {
  // Runs 11 acts in 3 hooks, with and without an earlier end of the table, which makes 66 rounds.
  // The acts look their entities up in `all` when they are called, so they reach those of the
  // present round.
  std::map<std::string, Ref<SEntity>> all;
  const std::pair<const char*, rt::Action<>> acts[] = {
      {"end itself", [&] { ProbeOf(all["lamp"])->Dispose(); }},
      {"end its entity", [&] { all["lamp"]->Dispose(); }},
      {"destroy its object", [&] { rt::DestroyImmediate(all["lamp"]->GetSceneObject()); }},
      {"end its parent", [&] { all["table"]->Dispose(); }},
      {"end a sibling", [&] { all["cup"]->Dispose(); }},
      {"end an earlier root", [&] { all["bed"]->Dispose(); }},
      {"end its area", [&] { all["chair"]->GetParentArea()->Dispose(); }},
      {"end the scene", [&] { hall->Dispose(); }},
      {"move a sibling", [&] { all["chair"]->AddChild(all["cup"]); }},
      {"add a child", [&] { all["chair"]->AddChild("cushion"); }},
      {"throw", [] { throw rt::InvalidOperationException("no"); }},
  };
  for (const char* hook : {"tick", "prepare", "dispose"}) {
    for (const auto& [name, act] : acts) {
      for (bool endsAlone : {false, true}) {
        SCOPED_TRACE(std::string(name) + " in " + hook + (endsAlone ? ", ended alone" : ""));
        // `hall` is assigned within the call, so the act that ends the scene finds the new one.
        SWorld::SwitchScene("game", hall = New<Hall>());
        for (const char* id : {"bed", "table", "chair"}) all[id] = With(hall->AddEntity(id, "room"))->EnableUpdate();
        for (const char* id : {"cup", "lamp", "vase"}) all[id] = With(all["table"]->AddChild(id));
        // Lives in another area, so it shows whether an end in the room disturbs or skips its
        // neighbours.
        all["stool"] = With(hall->AddEntity("stool", "porch"));
        all["lamp"]->SetSceneObject(New<rt::SceneObject>("lamp"));
        Ref<Probe> probe = ProbeOf(all["lamp"]);
        probe->actsIn = hook;
        probe->act = act;
        Take();
        loop.Step();
        // Ends the table and what stands on it before the scene prepares. What is gone already
        // must not be prepared a second time below.
        if (endsAlone) all["table"]->Dispose();
        SWorld::PrepareSwitchScene();
        // By now each entity has been prepared, whether by the act, by the early end or by the
        // scene.
        for (const auto& [id, entity] : all) EXPECT_EQ(std::ranges::count(calls, id + " prepare"), 1) << id;
        SWorld::SwitchScene();
        for (const auto& [id, entity] : all) {
          // Counted again after the end, since disposing must not repeat the preparation.
          EXPECT_EQ(std::ranges::count(calls, id + " prepare"), 1) << id;
          EXPECT_EQ(std::ranges::count(calls, id + " dispose"), 1) << id;
        }
        EXPECT_EQ(std::ranges::count(calls, "Hall dispose"), 1);
      }
    }
  }
}

// Children end before their parent and the last child first, each through both phases before the
// next begins. Within an entity the component added last goes first, but all of them are prepared
// before any is disposed.
TEST_F(Entities, EndFromTheLastLeafUp) {
  Ref<SEntity> root = With(hall->AddEntity("root"));
  root->AddComp<Probe>("second");
  With(With(root->AddChild("a"))->AddChild("a1"));
  With(root->AddChild("b"));
  Take();
  root->Dispose();
  EXPECT_EQ(Take(), (Lines{"b prepare", "b dispose", "a1 prepare", "a1 dispose", "a prepare", "a dispose",
                           "second prepare", "root prepare", "second dispose", "root dispose"}));
  EXPECT_EQ(hall->GetArea("default")->GetEntityCount(), 0);
  EXPECT_TRUE(root->GetDestroyed());
}

// The SObjectDieTogether was added after b's probe, so it is disposed first and ends the guest and
// a between the two calls of b. The root then meets a child that has already ended and must not
// end it twice.
TEST_F(Entities, MayEndOthersWhileTheyEnd) {
  Ref<SEntity> root = With(hall->AddEntity("root"));
  Ref<SEntity> a = With(root->AddChild("a"));
  Ref<SEntity> b = With(root->AddChild("b"));
  Ref<SEntity> guest = With(hall->AddEntity("guest"));
  b->AddComp<SObjectDieTogether>()->AddObject(guest);
  b->GetComp<SObjectDieTogether>()->AddObject(a);
  Take();
  root->Dispose();
  EXPECT_EQ(Take(), (Lines{"b prepare", "guest prepare", "guest dispose", "a prepare", "a dispose", "b dispose",
                           "root prepare", "root dispose"}));
}

// A component added during a step awakes at once and is still stepped in the same frame. One that
// ends itself during a step must not make the walk skip the component after it, so "new" ticks in
// that frame too.
TEST_F(Entities, ComponentsMayComeAndGoInAStep) {
  Ref<SEntity> root = With(hall->AddEntity("root"))->EnableUpdate();
  Ref<Probe> probe = ProbeOf(root);
  probe->actsIn = "tick";
  probe->act = [&] { root->AddComp<Probe>("new"); };
  EXPECT_EQ(Frame(), (Lines{"root tick", "new awaken", "new tick"}));
  probe->act = [&] { ProbeOf(root)->Dispose(); };
  EXPECT_EQ(Frame(), (Lines{"root tick", "root prepare", "root dispose", "new tick"}));
  EXPECT_EQ(Frame(), (Lines{"new tick"}));
  EXPECT_EQ(root->GetComps<Probe>().size(), 1u);
}

// The error is logged once, and the step still goes on to the child.
TEST_F(Entities, AFailingComponentStopsNobodyElse) {
  Ref<SEntity> root = With(hall->AddEntity("root"))->EnableUpdate();
  With(root->AddChild("a"));
  ProbeOf(root)->actsIn = "tick";
  ProbeOf(root)->act = [] { throw rt::Exception("tick"); };
  EXPECT_EQ(Frame(), (Lines{"root tick", "a tick"}));
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
}

// An enabled entity has a loop of its own, and a parent steps its children as well. Wherever it
// moves, just one of the two may step it. Under b, which is not enabled yet, the entity a keeps
// its own loop; once b is enabled, it ticks through b alone.
TEST_F(Entities, AreSteppedOnceWhereverTheyMove) {
  Ref<SEntity> a = With(hall->AddEntity("a"))->EnableUpdate();
  Ref<SEntity> b = With(hall->AddEntity("b", "garden"));
  b->AddChild(a);
  EXPECT_EQ(a->GetParentArea()->GetName(), "garden");
  EXPECT_EQ(Frame(), (Lines{"a tick"}));  // still by its own loop
  b->EnableUpdate();
  EXPECT_EQ(Frame(), (Lines{"b tick", "a tick"}));
  a->SetArea(hall->GetArea("default"));
  EXPECT_TRUE(a->GetParentEntity().IsNull());
  // Lets one frame pass after the move and counts only in the next: one tick for a and one for b.
  Frame();
  EXPECT_EQ(Frame().size(), 2u);
  // Setting the area that it is in already must neither list it twice nor start a second loop.
  a->SetArea(hall->GetArea("default"));  // where it is
  EXPECT_EQ(hall->GetArea("default")->GetEntityCount(), 1);
  Frame();
  EXPECT_EQ(Frame().size(), 2u);
}

// Cancelling takes the entity out of its area's list and stops the ticks, but it still knows its
// area. Taking the cancellation back brings the ticks back, and the end of the scene then ends the
// entity as usual.
TEST_F(Entities, WithCancelledUpdatesStillEndWithTheirArea) {
  Ref<SEntity> root = With(hall->AddEntity("root"))->EnableUpdate();
  Ref<SArea> area = root->GetParentArea();
  root->SetCancelUpdate(true);
  EXPECT_EQ(area->GetEntityCount(), 0);
  EXPECT_EQ(root->GetParentArea(), area);
  EXPECT_EQ(Frame(), Lines{});
  root->SetCancelUpdate(false);
  EXPECT_EQ(Frame(), (Lines{"root tick"}));
  SWorld::SwitchScene();
  EXPECT_TRUE(root->GetDestroyed());
}

// The end of a scene object ends its entity, unless the reference was broken before. The other way
// round, an entity that ends leaves its scene object alive.
TEST_F(Entities, AreBoundToSceneObjects) {
  auto object = New<rt::SceneObject>("lamp");
  Ref<SEntity> lamp = hall->AddEntity("lamp"), other = hall->AddEntity("other");
  lamp->SetSceneObject(object);
  EXPECT_EQ(Ferrowick::SceneObjectExtensions::EntityRef(object), lamp);
  ::SceneObjectExtensions::HandleOnDestroyEvent(object, [] { calls.push_back("gone"); });
  Take();
  rt::DestroyImmediate(object);
  EXPECT_TRUE(lamp->GetDestroyed());
  EXPECT_EQ(Take(), Lines{"gone"});

  object = New<rt::SceneObject>("lamp");
  other->SetSceneObject(object);
  // Unties the two without ending the entity, so the object can be destroyed alone.
  SEntityRef::BreakRef(object, false);
  rt::DestroyImmediate(object);
  EXPECT_FALSE(other->GetDestroyed());

  object = New<rt::SceneObject>("lamp");
  other->SetSceneObject(object);
  // Whoever had the object before takes nothing from who has it now.
  Ref<SEntity> next = hall->AddEntity("next"), last = hall->AddEntity("last");
  next->SetSceneObject(object);
  last->SetSceneObject(object);
  ::SceneObjectExtensions::HandleUpdateEvent(object, [] { calls.push_back("update"); });
  // Both former holders let go while `last` has the object. Neither may clear its reference or
  // remove the update handler that was set meanwhile.
  next->SetSceneObject(nullptr);
  other->Dispose();
  EXPECT_EQ(Ferrowick::SceneObjectExtensions::EntityRef(object), last);
  Take();
  loop.Step();
  EXPECT_EQ(Take(), (Lines{"update"}));
  last->Dispose();
  EXPECT_TRUE(object);
  EXPECT_TRUE(Ferrowick::SceneObjectExtensions::EntityRef(object).IsNull());
}

// An entity or area made by Empty has no scene, and whatever would need one throws. An entity that
// was disposed behaves the same. Adding an entity to itself is refused in the log before the
// missing scene matters.
TEST_F(Entities, WithoutAPlaceCarryNothing) {
  Ref<SEntity> orphan = SEntity::Empty("orphan");
  EXPECT_THROW(orphan->AddChild("a"), rt::NotSupportedException);
  EXPECT_THROW(orphan->AddComp<Probe>("a"), rt::NotSupportedException);
  EXPECT_THROW(SArea::Empty("x")->AddEntity("a"), rt::NotSupportedException);
  orphan->AddChild(orphan);
  EXPECT_EQ(Errors(), (Lines{"不能将自己添加为Child！"}));
  // Made without Empty, an entity goes into the default area of the current scene.
  Ref<SEntity> placed = New<SEntity>("placed");
  EXPECT_EQ(placed->GetParentScene(), hall);
  EXPECT_EQ(hall->GetArea("default")->GetEntity("placed"), placed);
  // What is loaded for a lamp may come when it has ended.
  Ref<SEntity> lamp = placed->AddChild("lamp");
  lamp->Dispose();
  EXPECT_THROW(lamp->AddChild("a"), rt::NotSupportedException);
  EXPECT_THROW(lamp->AddComp<Probe>("a"), rt::NotSupportedException);
}

// Components

TEST_F(Entities, MakeTheirComponents) {
  Ref<SEntity> root = hall->AddEntity("root");
  Ref<Probe> probe = root->AddComp<Probe>("one");
  EXPECT_EQ(probe->GetEntity(), root);
  // A second call changes nothing: the record below has a single awakening, with the first name.
  probe->Assemble("again");
  EXPECT_EQ(Take(), (Lines{"one awaken"}));
  // Only an entity may construct components, so the direct way throws.
  EXPECT_THROW(New<Probe>(), rt::InvalidOperationException);
  EXPECT_THROW(probe->SetParent(root), rt::NotSupportedException);
  // Types that cannot be added give null and an error in the log, not an exception.
  EXPECT_TRUE(root->AddComp(SComp::StaticType()).IsNull());
  EXPECT_TRUE(root->AddComp(Hall::StaticType()).IsNull());
  EXPECT_EQ(Errors(), (Lines{"无法实例化：Ferrowick.SComp", "当前类型frwk_tests.Hall不是SComp的子类，不受支持！"}));
}

class Boxed : public SComp {
  RT_LOCAL_OBJECT(Boxed, SComp)
  std::vector<rt::Box> got;
  void Awaken(std::vector<rt::Box> args) override {
    // Stored before the throw, so the arguments can be read even from a component that failed to
    // awake.
    got = args;
    if (got.empty()) throw rt::Exception("nothing given");
  }
};

// The arguments arrive boxed and in order. A component whose Awaken throws is logged but stays
// with the entity, so two are found at the end.
TEST_F(Entities, GiveComponentsTheirArguments) {
  Ref<SEntity> root = hall->AddEntity("root");
  EXPECT_EQ(root->AddComp<Boxed>(3, "x")->got, (std::vector<rt::Box>{3, "x"}));
  Ref<Boxed> failing = root->AddComp<Boxed>();
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
  EXPECT_EQ(root->GetComps<Boxed>().size(), 2u);
}

// The search downwards goes level by level, which puts b before a1, while stepping goes branch by
// branch. The search upwards begins with the entity itself and climbs to the root.
TEST_F(Entities, FindComponentsByClassAndName) {
  Ref<SEntity> root = With(hall->AddEntity("root"));
  Ref<SEntity> a = With(root->AddChild("a"));
  Ref<SEntity> a1 = With(a->AddChild("a1"));
  Ref<SEntity> b = With(root->AddChild("b"));
  auto names = [](const std::vector<Ref<SCompBase>>& comps) {
    Lines result;
    for (auto& comp : comps) result.push_back(comp->name);
    return result;
  };
  EXPECT_EQ(names(root->GetCompsInChildren(Probe::StaticType())), (Lines{"root", "a", "b", "a1"}));
  EXPECT_EQ(names(a1->GetCompsInParent(SCompBase::StaticType())), (Lines{"a1", "a", "root"}));
  EXPECT_EQ(root->GetCompInChildren<Probe>("a1"), ProbeOf(a1));
  EXPECT_EQ(ProbeOf(a1)->GetCompInParent<Probe>("root"), ProbeOf(root));
  // A blank name counts as none given, so any probe fits.
  EXPECT_EQ(root->GetComp<Probe>(" "), ProbeOf(root));
  EXPECT_TRUE(root->GetComp<Probe>("a").IsNull());
  EXPECT_TRUE(root->GetComps<Boxed>().empty());
}

// Signals

class DoorOpened : public Signal {
  RT_LOCAL_OBJECT(DoorOpened, Signal)
  int door = 0;
};
class Listener : public SObjectInternal {
  RT_LOCAL_OBJECT(Listener, SObjectInternal)
  void OnDoor(const Ref<DoorOpened>& signal) { calls.push_back("door " + std::to_string(signal->door)); }
  void OnAny() { calls.push_back("any"); }
};

// A handler may take the signal or nothing. Signals go by the class named in Activate: the handler
// for Signal stays silent for a DoorOpened activation, though DoorOpened derives from it, which is
// why "any" comes just once.
TEST_F(Entities, HearSignalsOfTheirScene) {
  Ref<SignalMan> signals = hall->AddEntity("root")->GetSceneSignal();
  auto listener = New<Listener>(), other = New<Listener>();
  signals->Detect<DoorOpened>(listener, {listener, &Listener::OnDoor});
  signals->Detect<DoorOpened>(other, {other, &Listener::OnAny});
  signals->Detect<Signal>(other, {other, &Listener::OnAny});
  auto door = New<DoorOpened>();
  door->door = 3;
  signals->Activate<DoorOpened>(door);
  EXPECT_EQ(Take(), (Lines{"door 3", "any"}));

  // A newly built delegate removes the handler, as it is equal to the first in object and method.
  signals->Remove<DoorOpened>(rt::Action<>(other, &Listener::OnAny));
  listener->Dispose();
  // The listener has been disposed but is still called, since handlers of ended owners stay until
  // the next sweep.
  signals->Activate<DoorOpened>(door);
  EXPECT_EQ(Take(), (Lines{"door 3"}));
  loop.Pass(5.1);  // swept out
  signals->Activate<DoorOpened>(door);
  EXPECT_EQ(Take(), Lines{});
  // The other owner's handler for Signal has outlived both the removal for DoorOpened and the
  // sweep.
  signals->Activate<Signal>(door);
  EXPECT_EQ(Take(), (Lines{"any"}));
  signals->Remove<Signal>(Ref<rt::Object>(other));
  signals->Activate<Signal>(door);
  EXPECT_EQ(Take(), Lines{});

  // Removes itself while its signal is being delivered. The handler after it must still get its
  // turn, so "any" is expected.
  rt::Action<> once = [&] { signals->Remove<Signal>(Ref<rt::Object>(owner)); };
  signals->Detect<Signal>(owner, once);
  signals->Detect<Signal>(other, {other, &Listener::OnAny});
  signals->Activate<Signal>(door);
  EXPECT_EQ(Take(), (Lines{"any"}));
}

}  // namespace frwk_tests
