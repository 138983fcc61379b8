#include <gtest/gtest.h>

#include "engine/core/Log.h"
#include "engine/scene/FrameCalls.h"
#include "engine/scene/SceneManager.h"

namespace {

using namespace rt;

std::vector<std::string> calls;

class Probe : public Behaviour {
  RT_OBJECT(Probe)
  std::string label = "probe";
  bool fails = false;

 private:
  void Note(const char* what) {
    calls.push_back(label + " " + what);
    if (fails) throw InvalidOperationException(what);
  }
  void OnCreated() override { Note("created"); }
  void OnEnabled() override { Note("enabled"); }
  void OnStarted() override { Note("started"); }
  void OnPhysicsStep() override { Note("step"); }
  void OnFrame() override { Note("frame"); }
  void OnLateFrame() override { Note("late"); }
  void OnDisabled() override { Note("disabled"); }
  void OnDestroyed() override { Note("destroyed"); }
};

class SceneObjectTest : public testing::Test {
 protected:
  void SetUp() override { calls.clear(); }
  void TearDown() override { SceneManager::Reset(); }
  static std::vector<std::string> Take() { return std::exchange(calls, {}); }
};
using Lines = std::vector<std::string>;

}  // namespace

#include "engine/core/Describe.h"
RT_CLASS(Probe, RT_BASES(rt::Behaviour), RT_FIELD(label), RT_FIELD(fails));

namespace {

TEST_F(SceneObjectTest, ComponentRunsThroughItsCallbacksInOrder) {
  auto object = New<SceneObject>("door");
  auto probe = object->AddComponent<Probe>();
  EXPECT_EQ(Take(), (Lines{"probe created", "probe enabled"}));
  FrameCalls::PhysicsStep();
  FrameCalls::Frame();
  FrameCalls::LateFrame();
  EXPECT_EQ(Take(), (Lines{"probe started", "probe step", "probe frame", "probe late"}));
  object->SetActive(false);
  FrameCalls::Frame();
  object->SetActive(true);
  EXPECT_EQ(Take(), (Lines{"probe disabled", "probe enabled"}));
  Destroy(object);
  EXPECT_TRUE(object);
  DestroyDue(0);
  EXPECT_EQ(Take(), (Lines{"probe disabled", "probe destroyed"}));
  EXPECT_FALSE(object);
  EXPECT_FALSE(probe);
  EXPECT_EQ(probe->label, "probe");
}

}  // namespace
