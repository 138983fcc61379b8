/*
 * Places bells that offer an interaction and interactors that may use it in a living world, then
 * checks who is offered what, and when. Entities are described as template text, which must be
 * added before they are spawned; Begin starts the world, and stepping the loop lets displays and
 * buttons catch up with what has moved or gone. What an interaction or a display did is read from
 * the shared list of notes.
 */
#include "engine/scene/Transform.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/ui/Button.h"
#include "world/simworld/automations/InteractionProcessors.h"
#include "world/simworld/automations/InteractionUI.h"
#include "world/simworld/tests/LivingWorld.h"
#include "world/simworld/tests/NoteAction.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

class InteractionsTest : public testing::Test, protected LivingWorld {
 protected:
  InteractionsTest() {
    templates->AddEntity("child", Conf("InteractorStore", "          isPlayer: true\n"));
    templates->AddEntity("dog", Conf("InteractorStore", "          _useDynamicId: true\n"));
  }
  // The fields must be indented by ten spaces to belong to the section.
  static std::string Conf(const std::string& kind, const std::string& fields) {
    return "    entityConf:\n      _sections:\n        - !Kestrum.Nimbo.SimWorld." + kind + "\n" + fields;
  }
  // A bell that can be rung, and has this display.
  void AddBell(const std::string& id, const std::string& display) {
    // The actions lie deeper, at 14 spaces, as part of the interaction, whereas display is
    // indented by ten and so belongs to the whole group. An empty display leaves the bell without
    // one.
    templates->AddEntity(id, Conf("PossibleInteractionsGroupConf",
                                  "          interactions:\n            - !Kestrum.Nimbo.SimWorld.PossibleInteraction\n"
                                  "              name: Ring\n" +
                                      Notes("actions", {"ding"}, 14) + display));
  }
  void OnSetup() override {
    // The unit is null until this has run, so tests can read its notes only after the setup.
    unit = NoteActionPU::Install();
    SimWorldMan::RegisterProcessor<InteractorsProcessor>();
    SimWorldMan::RegisterProcessor<InteractorSelectProcessor>();
    SimWorldMan::RegisterProcessor<InteractionsDisplayProcessor>();
  }
  static rt::Ref<PossibleInteractionsController> Of(const rt::Ref<SWEntity>& bell) {
    return bell->GetController<PossibleInteractionsController>();
  }

  rt::Ref<NoteActionPU> unit;
};

TEST_F(InteractionsTest, ARangeDisplayFollowsTheInteractors) {
  AddBell("bell", R"(          display: !Kestrum.Nimbo.SimWorld.RangeInteractionDisplay
            selector: !Kestrum.Nimbo.SimWorld.AdvanceInteractorSelector
              selectMode: Any
              playerOnly: true
            radius: 2
)" + Notes("onActions", {"glow"}, 12) +
                      Notes("offActions", {"fade"}, 12));
  Begin();
  // The dog stands at the bell from start to end. It is no player, so with playerOnly it must not
  // make the display show.
  rt::Ref<SWEntity> bell = Spawn("bell"), child = Spawn("child", {5, 0, 0}), dog = Spawn("dog");
  auto isShownAt = [&](float x) {
    child->GetTransform()->SetPosition({x, 0, 0});
    loop.Step();
    return Of(bell)->CheckVisibility();
  };
  EXPECT_FALSE(isShownAt(5));
  // The radius includes its edge: 2 is inside, 2.1 is not. Moving from 2 to 1 stays inside and so
  // runs no second glow.
  EXPECT_TRUE(isShownAt(2));
  EXPECT_TRUE(isShownAt(1));
  EXPECT_FALSE(isShownAt(2.1f));
  EXPECT_TRUE(isShownAt(0));
  // The player vanishes while in range, which has to count as leaving and gives the last fade.
  child->Destroy(false);
  loop.Step();
  loop.Step();
  EXPECT_FALSE(Of(bell)->CheckVisibility());
  EXPECT_EQ(unit->notes, (Lines{"glow", "fade", "glow", "fade"}));
  bell->Destroy(false);
  loop.Step();
  loop.Step();
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
}

TEST_F(InteractionsTest, InteractionsRunWhenBothSidesAllow) {
  AddBell("bell", "");
  AddBell("gong", "          display: !Kestrum.Nimbo.SimWorld.AlwaysOnInteractionDisplay\n");
  Begin();
  rt::Ref<SWEntity> child = Spawn("child");
  // A bell without a display is as visible as one whose display is always on.
  for (const char* id : {"bell", "gong"}) {
    rt::Ref<PossibleInteractionsController> bell = Of(Spawn(id));
    EXPECT_TRUE(bell->CheckVisibility()) << id;
    std::string names[2];
    EXPECT_EQ(bell->GetPossibleInteractions(child, names), 1);
    EXPECT_EQ(names[0], "Ring");
    bell->ActivateAction(child, names[0]);
    // Names are matched by case, so this does nothing: two bells give two dings, not four.
    bell->ActivateAction(child, "ring");
  }
  EXPECT_EQ(unit->notes, (Lines{"ding", "ding"}));
}

TEST_F(InteractionsTest, ButtonsOfferWhatIsPossible) {
  AddBell("bell", "");
  Begin();
  rt::ContentText text(R"(object Buttons
  Kestrum.Nimbo.SimWorld.InteractionUI
    _configs:
      -
        matchName: true
        targetName: Ring
        selfName: RingButton
        button: &button
  object Template &button
    active: false
    Button
)",
                       "buttons");
  rt::Ref<rt::SceneObject> original = rt::SceneReader(text, nullptr).ReadObjects().at(0);
  rt::Ref<InteractionUI> buttons = rt::Copy(original)->GetComponent<InteractionUI>();
  rt::DestroyImmediate(original);
  rt::Ref<SWEntity> bell = Spawn("bell");
  auto count = [&] {
    loop.Step();
    loop.Step();
    // The inactive template is a child as well, at index 0, and is not counted. The first button
    // made from it is therefore child 1.
    return buttons->GetTransform()->GetChildCount() - 1;
  };
  buttons->SetEntity(bell);
  // The bell is there but no interactor yet, so there is nobody to offer a button to.
  EXPECT_EQ(count(), 0);
  rt::Ref<SWEntity> child = Spawn("child");
  ASSERT_EQ(count(), 1);
  rt::Ref<rt::SceneObject> button = buttons->GetTransform()->GetChild(1)->GetSceneObject();
  EXPECT_EQ(button->GetName(), "RingButton");
  EXPECT_TRUE(button->GetActiveInHierarchy());
  button->GetComponent<rt::Button>()->onClick->Invoke();
  EXPECT_EQ(unit->notes, Lines{"ding"});
  child->Destroy(false);
  EXPECT_EQ(count(), 0);
  child = Spawn("child");
  EXPECT_EQ(count(), 1);
  buttons->SetEntity(nullptr);
  EXPECT_EQ(count(), 0);
  buttons->SetEntity(bell);
  EXPECT_EQ(count(), 1);
  bell->Destroy(false);
  EXPECT_EQ(count(), 0);

  // Whoever wakes with them may bind them to a bell that wakes later.
  bell = templates->LoadEntity("bell", "");
  // The lambda count refers to the variable buttons, so from here it counts on the copy. The last
  // count was 0, so the copy starts with just the template.
  buttons = rt::Copy(buttons->GetSceneObject())->GetComponent<InteractionUI>();
  buttons->SetEntity(bell);
  bell->TryInitialize({});
  EXPECT_EQ(count(), 1);
}

TEST_F(InteractionsTest, InteractorsAreFoundByTheirNumbers) {
  Begin();
  rt::Ref<SWEntity> child = Spawn("child"), dog = Spawn("dog"), other = Spawn("dog");
  auto interactors = InteractorsProcessor::GetInstance();
  EXPECT_EQ(interactors->GetById(0), child);
  // Checks two sizes at once: one player and two others give 1 * 10 + 2 = 12.
  EXPECT_EQ(interactors->GetPlayers()->size() * 10 + interactors->GetNonPlayers()->size(), 12u);
  auto store = dog->entityConf->GetSection<InteractorStore>();
  const int id = store->GetId();
  // The number is asked for twice, since it must stay the same once given.
  EXPECT_TRUE(InteractorStore::IsDynamicId(id) && store->GetId() == id && interactors->GetById(id) == dog);
  EXPECT_NE(other->entityConf->GetSection<InteractorStore>()->GetId(), id);
  EXPECT_THROW(store->SetDynamicId(255), rt::ArgumentException);
  // The child does not use dynamic ids, so it refuses to be given one, with another exception than
  // the one for a number that is not accepted.
  EXPECT_THROW(child->entityConf->GetSection<InteractorStore>()->SetDynamicId(300), rt::NotSupportedException);

  auto find = [](auto selector) { return InteractorSelectProcessor::GetInstance()->FindFirst(selector); };
  EXPECT_EQ(find(rt::New<PlayerSelector>()), child);
  EXPECT_EQ(find(rt::New<AdvanceInteractorSelector>()), child);
  auto dynamic = rt::New<AdvanceInteractorSelector>();
  dynamic->selectMode = AdvanceInteractorSelector::SelectMode::AnyDynamic;
  // Both dogs have dynamic ids, and which is found first is left open.
  EXPECT_TRUE(find(dynamic) == dog || find(dynamic) == other);
  // The one player has no dynamic id, so the two conditions together match nobody.
  dynamic->playerOnly = true;
  EXPECT_FALSE(find(dynamic));
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
