// Toys of a world whose scripts are authored.
#include "scripting/quilox/blackboard/BlackboardReferencing.h"
#include "scripting/quilox/blackboard/VariablesConfig.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/tests/LivingWorld.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

struct ScriptedToys : testing::Test {
  ScriptedToys() {
    Quillfox::VariablesConfig::RegisterBBRefSolver(rt::New<Quillfox::BlackboardGUIRefSolver>());
    world.Begin();
    world.PlaceStage("room");
  }
  // Begins the next day, and returns the toy that has come back.
  rt::Ref<SWEntity> ComeBack(uint32_t id) {
    world.Restart();
    world.PlaceStage("room");
    world.loop.Step();
    return world.Find(id);
  }
  LivingWorld world;
};

// Its script shows the count, and begins with a count of 1. A link shows it as well.
TEST_F(ScriptedToys, FindAtTheirStartWhatWasSaved) {
  auto variable = [](const char* name) {
    return fmt::format(
        "!Quillfox.IntRef {{_referenceType: !Quillfox.BlackboardIntRefType {{refInfo: {{place: Target "
        "targetObject: &jar key: {}}}}}}}",
        name);
  };
  world.templates->Add("jar", fmt::format(R"(object jar &jar
  Kestrum.Nimbo.SimWorld.SWEntity
    _entityId: jar
    entityConf: {{persistenceConf: {{mode: Normal}}}}
    properties:
      _properties: [!Kestrum.Nimbo.SimWorld.EntityProps.IntProperty {{_name: Count}}]
      _blackboard:
        _variables:
          - {{name: Count variable: !Quillfox.IntRef {{}}}}
          - {{name: Read variable: !Quillfox.IntRef {{}}}}
          - {{name: Linked variable: !Quillfox.IntRef {{}}}}
  object Sign
    Quillfox.Lib.MonoVariableSync
      sourceVar: {0}
      targetVar: {2}
    Quillfox.SimpleLogicContainer
      _logicUnit:
        _instructions:
          - !Quillfox.Lib.IN_SetVariableValue {{from: {0} to: {1}}}
          - !Quillfox.Lib.IN_SetVariableValue
            from: !Quillfox.IntRef {{_referenceType: !Quillfox.BasicIntRefType {{val: 1}}}}
            to: {0}
)",
                                          variable("Count"), variable("Read"), variable("Linked")));
  auto values = [](const rt::Ref<SWEntity>& jar) {
    std::string text;
    for (const char* name : {"Count", "Read", "Linked"}) text += std::to_string(jar->GetBlackboard()->Get<int>(name));
    return text;
  };
  const rt::Ref<SWEntity> jar = world.Spawn("jar");
  world.loop.Step();
  EXPECT_EQ(values(jar), "101");
  jar->GetBlackboard()->GetVariable("Count")->SetRawValue(3);
  EXPECT_EQ(values(jar), "303");
  EXPECT_EQ(values(ComeBack(jar->GetInstanceId())), "333");
}

// As "What is meant so" in docs/scripting.md says. The one that drops leaves its shelf.
TEST_F(ScriptedToys, AreOnTheNextDayWhereTheySettledLast) {
  world.templates->AddEntity("shelf", "    entityConf:\n      persistenceConf: {mode: Normal}\n      _sections:\n" + kTwoSlots,
                             kLeftAndRight);
  for (bool settles : {false, true}) {
    const std::string id = settles ? "cat" : "bird";
    std::string states;
    for (const char* state : {"Drop", "Settle"}) {
      if (settles)
        states += fmt::format(
            "        - !Kestrum.Nimbo.SimWorld.IN_SwitchState {{targetState: {} entity: "
            "{{_referenceType: !Quillfox.BasicComponentRefType {{val: &toy}}}}}}\n",
            state);
    }
    world.templates->Add(id, fmt::format(R"(object {0}
  Transform &place
  Kestrum.Nimbo.SimWorld.SWEntity &toy
    _entityId: {0}
    entityConf: {{persistenceConf: {{mode: Normal}}}}
  Quillfox.SimpleLogicContainer
    playOnEnable: false
    _logicUnit:
      _instructions:
        - !Quillfox.Lib.IN_TransformTranslate
          transformHolder: {{_referenceType: !Quillfox.BasicTransformRefType {{val: &place}}}}
          translation: {{_referenceType: !Quillfox.BasicVector3RefType {{val: (3 0 0)}}}}
{1})",
                                         id, states));
    const rt::Ref<SWEntity> toy = world.Spawn(id), shelf = world.Spawn("shelf");
    EXPECT_TRUE(EntityRelationship::DirectlySetParent(toy, shelf, 0, ResetTransformPolicy::All, true));
    world.loop.Step();
    toy->GetSceneObject()->GetComponent<Quillfox::BaseLogicContainer>()->Run();
    EXPECT_EQ(toy->GetTransform()->GetPosition().x, 3);
    EXPECT_EQ(EntityExtensions::GetParentId(toy), settles ? 0 : shelf->GetInstanceId());
    world.loop.Pass(0.5);
    EXPECT_EQ(ComeBack(toy->GetInstanceId())->GetTransform()->GetPosition().x, settles ? 3 : 0);
  }
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
