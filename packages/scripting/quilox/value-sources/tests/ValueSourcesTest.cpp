/*
 * Checks the sources that can feed a variable: named members, materials, logic units and
 * blackboards. Apart from the last test, the variables are made through the fixture's Over or
 * Bound, which initialize them with one owner object and one error collector. Failed reads and
 * writes are therefore looked for in that collector, while the variable itself gives the default
 * value of its type. Several tests change a source after its variable exists, to show that it is
 * resolved on use rather than fixed when it is bound.
 */
#include "engine/render/MeshRenderer.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "scripting/quilox/blackboard/BlackboardContainers.h"
#include "scripting/quilox/blackboard/VariablesConfig.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/value-sources/BlackboardSources.h"
#include "scripting/quilox/value-sources/MaterialSources.h"
#include "scripting/quilox/value-sources/MemberSources.h"
#include "scripting/quilox/value-sources/WeakLogicUnitReferenceRefType.h"
#include "scripting/quilox/variables/VRef.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Quillfox {
namespace {

using Place = BlackboardRefInfo::Place;

// Holds what the tests share. The members are built in the order of their declaration, so the loop
// exists before the first scene object and goes away after the root and the collector.
class ValueSources : public testing::Test {
 protected:
  // Runs for every test, since googletest makes a new fixture each time, so that blackboard
  // references have a solver even after a test that cleaned up the configuration.
  ValueSources() { VariablesConfig::RegisterBBRefSolver(rt::New<BlackboardGUIRefSolver>()); }
  // Source is deduced from the argument, so only the variable's class is named. The caller can
  // keep its reference to the source and alter the source behind the finished variable.
  template <class Variable, class Source>
  rt::Ref<Variable> Over(rt::Ref<Source> source) {
    auto variable = rt::New<Variable>(source);
    variable->Initialize({root, collector}, false);
    return variable;
  }
  // The variable is always an int one, so a key that names a float, such as "price", ends in an
  // error and reads as 0.
  rt::Ref<IntRef> Bound(BlackboardRefInfo info) { return Over<IntRef>(rt::New<BlackboardVariableRefType<int>>(info)); }
  template <class Component = SimplyBlackboard>
  rt::Ref<Component> Container(int coins) {
    auto object = rt::New<rt::SceneObject>("board");
    // The object stays inactive until its blackboard is set, so the component first becomes active
    // with the blackboard in place.
    object->SetActive(false);
    auto container = object->AddComponent<Component>();
    // Makes a float "price" of 1 and, in the scope "till", an int that is reached by the path
    // "till/coins". Both builders copy the count, so they don't depend on this call's stack.
    container->SetBlackboard(rt::New<Blackboard>("shop", [=](Blackboard& made) {
      made.Add("price", VRef::Basic::Float(1));
      made.AddScope("till", [=](BlackboardScope& till) { till.Add("coins", VRef::Basic::Int(coins)); });
    }));
    object->SetActive(true);
    return container;
  }
  // Needs at least one collected error, so call it only after a step that has to fail.
  std::string LastError() { return rt::MessageOf(collector->GetErrors().back()->GetException()); }

  rt::TestLoop loop;
  rt::Ref<rt::SceneObject> root = rt::New<rt::SceneObject>("root");
  rt::Ref<BasicErrorCollector> collector = rt::New<BasicErrorCollector>();
};

TEST_F(ValueSources, ReadAndWriteMembersByName) {
  auto held = rt::New<TransformRef>(rt::Ref<IReferenceType>(rt::New<BasicTransformRefType>(root->GetTransform())));
  // This source takes the member from whatever object another variable holds at the time; the
  // direct one below names its object itself.
  auto source = rt::New<VariablePropValVector3RefType>();
  source->variable = held;
  source->propertyName = "position";
  auto position = Over<Vector3Ref>(source);
  auto direct = rt::New<CompValVector3RefType>();
  direct->targetObject = root->GetTransform();
  direct->propertyName = "position";
  int changes = 0;
  position->GetOnValueChanged()->AddListener([&](rt::Vector3) { ++changes; });
  // The second write brings an equal value, so only the first may raise the event.
  for (int i = 0; i < 2; ++i) position->SetValue({1, 2, 3});
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(root->GetTransform()->GetPosition(), (rt::Vector3{1, 2, 3}));
  EXPECT_EQ(Over<Vector3Ref>(direct)->GetValue(), (rt::Vector3{1, 2, 3}));
  // The name is swapped on a source that was already used, so the member has to be looked up anew.
  // Asking whether it is read-only must not count as an error.
  direct->propertyName = "lossyScale";
  EXPECT_TRUE(direct->GetIsReadOnly());
  EXPECT_TRUE(collector->GetErrors().empty());

  // The read throws inside the source. The variable catches that, reports it and returns a zero
  // vector.
  source->propertyName = "weight";
  EXPECT_EQ(position->GetValue(), rt::Vector3());
  EXPECT_EQ(LastError(), "rt.Transform has no member \"weight\"");
  // Without a held object a write fails too, and is reported in the same way instead of reaching
  // the caller.
  held->SetValue(nullptr);
  position->SetValue({});
  EXPECT_EQ(LastError(), "there is no object to take \"weight\" from");
}

TEST_F(ValueSources, ARenderersMaterialIsItsOwnUnlessTheSharedOneIsAskedFor) {
  auto shared = rt::New<rt::Material>(rt::Shader::Find("Sprites/Default"));
  auto renderer = root->AddComponent<rt::MeshRenderer>();
  renderer->SetSharedMaterial(shared);
  auto offset = rt::New<RenderMaterialTextureOffsetRefType>();
  offset->renderer = renderer;
  offset->propertyName = "_MainTex";
  offset->useSharedMaterial = true;
  auto variable = Over<Vector2Ref>(offset);
  variable->SetValue({1, 2});
  // From here the write goes to the renderer's own material. The renderer then returns that one
  // from GetSharedMaterial, hence {3, 4} there, while the material it was given keeps {1, 2}.
  offset->useSharedMaterial = false;
  variable->SetValue({3, 4});
  EXPECT_EQ(shared->GetTextureOffset("_MainTex"), (rt::Vector2{1, 2}));
  EXPECT_EQ(renderer->GetSharedMaterial()->GetTextureOffset("_MainTex"), (rt::Vector2{3, 4}));
  // An index out of range makes the source invalid. The validity check and the read together must
  // leave exactly one error.
  offset->materialIndex = -1;
  EXPECT_FALSE(variable->GetIsValid());
  EXPECT_EQ(variable->GetValue(), rt::Vector2());
  EXPECT_EQ(collector->GetErrors().size(), 1u);

  // Capturing starts before the writes to "_Color", so that a false warning about an existing
  // property would be noticed.
  rt::LogCapture log;
  auto color = rt::New<SharedMaterialColorRefType>();
  color->material = shared;
  color->propertyName = "_Color";
  Over<ColorRef>(color)->SetValue(rt::Color::Black());
  // The write of white has to be dropped, which leaves the black from before.
  color->isReadOnly = true;
  Over<ColorRef>(color)->SetValue(rt::Color::White());
  EXPECT_EQ(shared->GetColor(), rt::Color::Black());
  EXPECT_FALSE(log.Contains("has no property"));
  color = rt::New<SharedMaterialColorRefType>();
  color->material = shared;
  color->propertyName = "_Colour";
  Over<ColorRef>(color)->GetValue();
  EXPECT_TRUE(log.Contains("has no property \"_Colour\""));
}

TEST_F(ValueSources, AUnitIsFoundByItsContainerOrItsIdWhileItLives) {
  auto container = root->AddComponent<SimpleLogicContainer>();
  rt::Ref<IBasicLogicUnit> unit = container->GetLogicUnit();
  auto source = rt::New<WeakLogicUnitReferenceRefType>(unit->GetId());
  // The id alone is not enough: the source becomes valid only once a variable on it has been
  // initialized.
  EXPECT_FALSE(source->GetIsValid());
  auto byId = Over<LogicUnitRef>(source);
  auto byUnit = Over<LogicUnitRef>(rt::New<BasicLogicUnitRefType>());
  auto byContainer = Over<LogicUnitRef>(rt::New<BasicLogicUnitRefType>());
  // Three ways to the same unit: by its id, through the unit's root object, and through the
  // container given as a raw value.
  byUnit->SetValue(unit);
  byContainer->SetRawValue(container);
  // A transform is no container, so the raw write falls through to the cast to a unit and fails
  // there. The earlier target stays, as the loop below confirms.
  byContainer->SetRawValue(root->GetTransform());
  ASSERT_EQ(collector->GetErrors().size(), 1u);
  EXPECT_TRUE(rt::IsError<rt::InvalidCastException>(collector->GetErrors()[0]->GetException()));
  // A unit without a root object offers nothing to point at. It is refused before the target
  // changes, so byUnit still finds the first unit.
  byUnit->SetValue(rt::New<SimpleLogicUnit>());
  EXPECT_EQ(LastError(), "RootObject is null");

  for (const auto& variable : {byId, byUnit, byContainer})
    EXPECT_TRUE(variable->GetIsValid() && variable->GetValue() == unit);
  // The root object lives on, but the component that held the unit is gone, so each route has to
  // give null.
  rt::DestroyImmediate(container);
  for (const auto& variable : {byId, byUnit, byContainer}) EXPECT_FALSE(variable->GetValue());
}

TEST_F(ValueSources, ABoundVariableFollowsTheBlackboardThatIsMeantAtTheMoment) {
  // Bound before a scene container is set, so it starts out invalid and has to pick up the
  // container later.
  auto coins = Bound({.place = Place::Scene, .key = "till/coins"});
  std::vector<int> heard;
  coins->GetOnValueChanged()->AddListener([&](int value) { heard.push_back(value); });
  EXPECT_FALSE(coins->GetIsValid());

  auto domain = rt::New<BlackboardDomain>("app");
  BlackboardDomain::SetDomain(domain);
  auto first = Container(1), second = Container(20);
  domain->SetCurrentSceneContainer(first);
  coins->SetValue(coins->GetValue() + 1);
  // The switch from 2 to 20 coins raises no event by itself. After it, writes to the first board
  // are no longer heard, nor is a change of another variable on the second. That leaves 2, from 1
  // + 1, and 21.
  domain->SetCurrentSceneContainer(second);
  first->GetBlackboard()->Set("till/coins", 3);
  second->GetBlackboard()->Set("price", 2.f);
  second->GetBlackboard()->Set("till/coins", 21);
  EXPECT_EQ(heard, (std::vector{2, 21}));

  auto board = first->GetBlackboard();
  // The last variable listed is "coins", which holds the 3 that the bound variable did not hear.
  std::string id = board->GetAllVariableInfos().back().id;
  EXPECT_EQ(Bound({.place = Place::Id, .blackboardId = board->GetId(), .key = id, .byId = true})->GetValue(), 3);
  EXPECT_TRUE(collector->GetErrors().empty());
  EXPECT_EQ(Bound({.place = Place::Target, .targetObject = first, .key = "price"})->GetValue(), 0);
  EXPECT_EQ(LastError(), "the blackboard shop has no variable \"price\" of the type Int32");
  // Drops the test's only reference to the listening variable, so the next write must get by
  // without it.
  coins = nullptr;
  second->GetBlackboard()->Set("till/coins", 22);
}

// A loaded scene's objects start before the domain hears of the scene, and an added scene may never become the active
// one.
TEST_F(ValueSources, TheOwnersOwnSceneComesBeforeTheDomainsScene) {
  auto domain = rt::New<BlackboardDomain>("app");
  BlackboardDomain::SetDomain(domain);
  domain->SetCurrentSceneContainer(Container(1));
  // Bound while only the domain's container exists, which holds 1. Reading 2 afterwards shows that
  // the owner's scene is asked first and that the binding was not settled early.
  auto coins = Bound({.place = Place::Scene, .key = "till/coins"});
  auto own = Container<SceneBlackboard>(2);
  EXPECT_EQ(coins->GetValue(), 2);
  // The variable still gets its 2 from the destroyed component's blackboard, while a new lookup by
  // scene finds nothing.
  rt::DestroyImmediate(own);
  EXPECT_EQ(coins->GetValue(), 2) << "the others in the scene may end after it";
  EXPECT_FALSE(SceneBlackboard::Get(root->GetScene()));
}

// Declines every reference, and cleans up the configuration while it is being asked.
class FickleSolver : public BlackboardGUIRefSolver {
  RT_LOCAL_OBJECT(FickleSolver, BlackboardGUIRefSolver)
  bool CanSolve(const BlackboardRefInfo&) const override { return VariablesConfig::Cleanup(), false; }
};

// Cleanup runs in the middle of the search for a solver, so the search has to cope with solvers
// that change under it. Finding none leaves the variable invalid.
TEST_F(ValueSources, ASolverMayChangeTheSolvers) {
  for (int i = 0; i < 2; ++i) VariablesConfig::RegisterBBRefSolver(rt::New<FickleSolver>());
  EXPECT_FALSE(Bound({.place = Place::Custom, .key = "price"})->GetIsValid());
}

// The variable "loop" takes its value from the key "loop" of the very board that holds it.
TEST_F(ValueSources, AuthoredBindingsInACircleFailWithoutHanging) {
  rt::ContentText text(R"(object Board &board
  Quillfox.SimplyBlackboard
    _val:
      _variables:
        -
          name: loop
          variable: !Quillfox.IntRef
            _referenceType: !Quillfox.BlackboardIntRefType
              refInfo: {place: Target, targetObject: &board, key: loop}
)",
                       "test.scene");
  // The original is destroyed after copying, so the circle can only close through the copy's
  // reference to itself.
  auto original = rt::SceneReader(text, nullptr).ReadObjects().at(0);
  auto board = rt::Copy(original)->GetComponent<SimplyBlackboard>()->GetBlackboard();
  rt::DestroyImmediate(original);
  rt::LogCapture log;
  // A read ends with 0 and a log entry, whereas a write throws to its caller.
  EXPECT_EQ(board->Get<int>("loop"), 0);
  EXPECT_TRUE(log.Contains("\"loop\" is bound to itself"));
  EXPECT_THROW(board->Set("loop", 1), rt::NotSupportedException);
}

}  // namespace
}  // namespace Quillfox
