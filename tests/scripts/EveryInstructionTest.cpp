// What must hold for every instruction class, whoever wrote it. A new class is taken in by being described.
#include <gtest/gtest.h>

#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/content/SceneWriter.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Quillfox {
namespace {

using Lines = std::vector<std::string>;

class EveryInstructionTest : public testing::Test {
 protected:
  ~EveryInstructionTest() override { rt::SceneManager::Reset(); }

  static std::vector<const rt::Type*> GetClasses() {
    std::vector<const rt::Type*> classes = rt::Type::FindSubclasses(Instruction::StaticType());
    std::erase_if(classes, [](const rt::Type* type) { return !CanBeMade(*type); });
    EXPECT_FALSE(classes.empty());
    return classes;
  }
  static bool CanBeMade(const rt::Type& type) {
    try {
      return bool(type.Make());
    } catch (const rt::NotSupportedException&) {
      return false;
    }
  }

  // Returns the object of a text. It is in no scene, so nothing of it runs.
  static rt::Ref<rt::SceneObject> Read(const std::string& text) {
    return rt::SceneReader(rt::ContentText(text, "script.scene"), nullptr).ReadObjects().at(0);
  }
  static std::string Write(const rt::Ref<rt::SceneObject>& object) {
    return rt::SceneWriter(nullptr).WriteObjects(std::span(&object, 1));
  }
  static rt::Ref<OneLineInstrLogicUnit> UnitOf(const rt::Ref<rt::SceneObject>& object) {
    return rt::Cast<OneLineInstrLogicUnit>(object->GetComponent<OneLineLogicContainer>()->GetLogicUnit());
  }

  // Runs the unit of an inactive object twice, with a pause, and destroys it in the middle of a third run.
  void Run(const rt::Ref<rt::SceneObject>& object) {
    rt::Ref<OneLineInstrLogicUnit> unit = UnitOf(object);
    object->SetActive(true);
    for (int run = 0; run < 2; ++run) {
      loop.Step(0.25);
      unit->Pause();
      loop.Step(0.25);
      unit->Run();
      for (int frame = 0; frame < 8; ++frame) loop.Step(0.25);
      ExpectAnOutcome(*unit);
      unit->Run();
    }
    if (!object) return;
    rt::Vector3 place = object->GetTransform()->GetPosition() + object->GetTransform()->GetLocalScale();
    EXPECT_TRUE(std::isfinite(place.SqrMagnitude()));
    rt::DestroyImmediate(object);
    loop.Step(0.25);
  }
  static void ExpectAnOutcome(OneLineInstrLogicUnit& unit) {
    if (unit.GetState() == LogicUnitState::Destroyed) return;
    InstructionState state = unit.instruction->GetState();
    if (unit.GetState() == LogicUnitState::ErrorEncountered)
      EXPECT_FALSE(unit.GetErrorCollector()->GetErrors().empty());
    else
      EXPECT_EQ(state,
                unit.GetState() == LogicUnitState::Running ? InstructionState::Evaluating : InstructionState::Ended);
  }

  rt::TestLoop loop;
};

TEST_F(EveryInstructionTest, IsWrittenWithItsDefaultsReadBackAndRunWithNothingBound) {
  for (const rt::Type* type : GetClasses()) {
    SCOPED_TRACE(type->GetFullName());
    rt::LogCapture log;
    EXPECT_EQ(rt::Type::Find(type->GetFullName()), type) << "content cannot tell it from another class";
    auto authored = Read(fmt::format(
        "object Script\n  active: false\n  Quillfox.OneLineLogicContainer\n    _logicUnit: {{instruction: !{} {{}}}}\n",
        type->GetFullName()));
    std::string text = Write(authored);
    auto readBack = Read(text);
    EXPECT_EQ(Write(readBack), text);
    ASSERT_EQ(log.Lines(), Lines());
    ASSERT_EQ(&UnitOf(readBack)->instruction->GetType(), type);

    Run(rt::Copy(readBack));
    for (const std::string& line : log.Lines(rt::LogType::Exception))
      EXPECT_TRUE(line.starts_with("[Quillfox] ErrorEncounteredException")) << "This is no error record: " << line;
    rt::DestroyImmediate(authored);
    rt::DestroyImmediate(readBack);
  }
}

// Made in code, an instruction lacks the variables that loading would fill in.
TEST_F(EveryInstructionTest, SurvivesBeingRunAsItsConstructorLeavesIt) {
  for (const rt::Type* type : GetClasses()) {
    SCOPED_TRACE(type->GetFullName());
    rt::LogCapture log;
    auto object = rt::New<rt::SceneObject>("Script");
    object->SetActive(false);
    object->AddComponent<OneLineLogicContainer>();
    UnitOf(object)->instruction = rt::Cast<Instruction>(type->Make());
    Run(object);
  }
}

}  // namespace
}  // namespace Quillfox
