#pragma once
#include <gtest/gtest.h>

#include <map>

#include "engine/scene/SceneManager.h"
#include "scripting/quilox/blackboard/BlackboardContainers.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

// Lets a test write an instruction, and what it is to do, as one line each:
//
//   {"Number2Operation method=Divide a=7 b=-2 result=0", "Success result=-3"}
//
// The values are 7, 7.0, true, 'text', the vectors (1,2) to (1,2,3,4), lists such as [1,2], and the objects @path and
// @path:Class, which is a component. `none` is a variable without a value and `null` no variable; a ! in front makes a
// variable read-only. The outcome is the result and the variables that have changed, or "Error" and the exception.
namespace instructions_test {

using Variable = rt::Ref<Quillfox::VariableReferenceBase>;
struct Case {
  const char* line;
  const char* outcome;
};

// Numbers get four digits, and objects their names.
std::string Show(const rt::Box& value);

class InstructionTest : public testing::Test {
 protected:
  InstructionTest();
  ~InstructionTest() override;

  // The fields that the line leaves out are as they are after loading.
  template <class T = Quillfox::Instruction>
  rt::Ref<T> Make(const std::string& line) {
    return rt::Cast<T>(MakeInstruction(line));
  }
  // Writes a field of an object whose class only content knows, and reads one that holds an object.
  static void Put(const rt::Ref<rt::Object>& object, const std::string& field, const rt::Box& value);
  template <class T = Quillfox::VariableReferenceBase>
  static rt::Ref<T> In(const rt::Ref<rt::Object>& object, const std::string& field) {
    auto found = object->GetType().FindField(field);
    return rt::Cast<T>(found->Get(rt::Type::Cast(object.Get(), *found.owner)).GetObject());
  }
  // Evaluates once, after initialising if need be.
  std::string Step(const rt::Ref<Quillfox::Instruction>& instruction, float seconds = 0);
  std::string Run(const std::string& line, float seconds = 0) { return Step(Make(line), seconds); }
  // An expected error matches the start of the one that arose.
  void Check(std::initializer_list<Case> cases);

  // Puts the first object of a content text into the scene.
  rt::Ref<rt::SceneObject> Load(const std::string& text);
  // The same with short forms: <Int 3> is a constant, <Int $coins> a variable of the blackboard on the object &board,
  // and <Vector3 @toy.position> a member of the component &toy.
  rt::Ref<rt::SceneObject> LoadScript(std::string text);
  static rt::Ref<Quillfox::Blackboard> BoardOf(const std::string& path);
  static rt::Ref<rt::Transform> Find(const std::string& path) { return rt::SceneObject::Find(path)->GetTransform(); }

  rt::TestLoop loop;
  rt::LogCapture log;

 private:
  rt::Ref<Quillfox::Instruction> MakeInstruction(const std::string& line);
  rt::Ref<rt::SceneObject> _owner;
  std::map<rt::Ref<Quillfox::Instruction>, rt::Ref<Quillfox::IErrorCollector>> _collectors;
};

}  // namespace instructions_test
