#pragma once
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "scripting/quilox/lib/motions/MotionBase.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

// What the tests of the motions share. Values are compared as texts with three decimals.
namespace Quillfox::Lib {

using Basic = VRef::Basic;
using Method = IN_MotionBase::Method;

inline std::string Show(float value) { return fmt::format("{}", std::round(value * 1000) / 1000 + 0.0f); }
inline std::string Show(std::string text) { return text; }
template <class T>
requires(std::is_trivially_copyable_v<T> && sizeof(T) > sizeof(float)) std::string Show(T vector) {
  std::string text;
  for (float each : std::bit_cast<std::array<float, sizeof(T) / sizeof(float)>>(vector)) text += " " + Show(each);
  return "(" + text.substr(1) + ")";
}

class MotionTest : public testing::Test {
 protected:
  ~MotionTest() override { rt::SceneManager::Reset(); }

  // Makes a motion whose `ease` is linear.
  template <class T>
  static rt::Ref<T> Linear() {
    auto motion = rt::New<T>();
    motion->ease = NewEaseRef(Ease::Linear);
    return motion;
  }
  static rt::Ref<rt::Transform> Place(rt::Vector3 position = {}) {
    rt::Ref<rt::Transform> transform = rt::New<rt::SceneObject>("thing")->GetTransform();
    transform->SetPosition(position);
    return transform;
  }
  template <class T>
  static rt::Ref<T> Add() {
    return rt::New<rt::SceneObject>("thing")->AddComponent<T>();
  }

  // Puts the first object of a content text into the scene, as a copy of what was read.
  static rt::Ref<rt::SceneObject> Load(const std::string& text) {
    auto original = rt::SceneReader(rt::ContentText(text, "test.scene"), nullptr).ReadObjects().at(0);
    auto copy = rt::Copy(original);
    rt::DestroyImmediate(original);
    return copy;
  }

  // Initialises the motion as the only instruction of a new unit, which is not run.
  void Host(rt::Ref<Instruction> instruction) {
    auto object = rt::New<rt::SceneObject>("script");
    object->SetActive(false);
    auto container = object->AddComponent<SimpleLogicContainer>();
    container->playOnEnable = false;
    unit = container->GetInnerLogicUnit();
    unit->AddInstruction(motion = instruction);
    object->SetActive(true);
  }
  // Runs the unit to its end, and returns what `read` gives after the start and after each frame.
  template <class F>
  std::string Play(F read, double seconds = 0.25) {
    unit->Run();
    std::string trace = Show(read());
    for (int i = 0; i < 40 && unit->GetState() == LogicUnitState::Running; ++i) {
      loop.Step(seconds);
      trace += " " + Show(read());
    }
    return trace;
  }
  template <class F>
  std::string Play(rt::Ref<Instruction> instruction, F read, double seconds = 0.25) {
    Host(instruction);
    return Play(read, seconds);
  }
  template <class T>
  static auto ValueOf(const rt::Ref<VariableRef<T>>& variable) {
    return [variable] { return variable->GetValue(); };
  }
  // Returns "Success" or "Failed", or "Error" when the unit was stopped by an error record.
  std::string Outcome() const {
    return unit->GetState() == LogicUnitState::ErrorEncountered ? "Error" : rt::EnumName(motion->GetEvalResult());
  }
  bool WasLogged(std::string_view part) const {
    return std::ranges::any_of(log.Lines(), [&](const std::string& line) { return line.find(part) != line.npos; });
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<SimpleLogicUnit> unit;
  rt::Ref<Instruction> motion;
};

}  // namespace Quillfox::Lib
