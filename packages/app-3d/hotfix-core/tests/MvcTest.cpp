/*
 * Checks how the facade passes notifications to commands and mediators, and what becomes of its
 * parts when they are registered, removed or disposed. The small classes write what they are told
 * into the shared list calls, and a test compares that list after taking it with Take(). The
 * fixture empties the list before it initializes the facade, so each test begins with the three
 * entries of Steps unless it takes them away.
 */
#include "app-3d/hotfix-core/mvc/CoreFacade.h"
#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "tests/support/LogCapture.h"

namespace Hotfix::Core {

using rt::Box;
using rt::New;
using rt::Ref;

static std::vector<std::string> calls;

class Count : public Command {
  RT_OBJECT(Count)
  void Execute(const Notification& note) override {
    // The type "bad" lets a test see what a failing command does to the mediators after it.
    if (note.type == "bad") throw rt::InvalidOperationException("count");
    calls.push_back(note.name + " " + note.body.ToString());
    // Sent from inside the command, so it is delivered before the mediators hear the notification
    // that started the command.
    SendNotification("Counted", note.body);
  }
};

class Ear : public Mediator {
  RT_LOCAL_OBJECT(Ear, Mediator)
  using Mediator::Mediator;
  std::string remove;
  // "Add" is named twice on purpose: a mediator must still hear it once.
  std::vector<std::string> ListNotificationInterests() override { return {"Add", "Counted", "Add"}; }
  void HandleNotification(const Notification& note) override {
    calls.push_back(GetName() + " hears " + note.name);
    // Removes a mediator while the facade is still delivering the same notification.
    if (!remove.empty()) GetFacade()->RemoveMediator(remove);
  }
  void OnRegister() override { calls.push_back(GetName() + " in"); }
  void OnRemove() override { calls.push_back(GetName() + " out"); }
};

class Store : public Proxy {
  RT_LOCAL_OBJECT(Store, Proxy)
  using Proxy::Proxy;
  // Speaks to the facade as late as it can. It stays silent while another proxy holds its name, as
  // when a second one of that name was refused.
  ~Store() override {
    Ref<CoreFacade> core = GetFacade();
    if (core && !core->HasProxy(GetName())) core->SendNotification("Add");
  }
  void OnRegister() override { calls.push_back(GetName() + " in"); }
  void OnRemove() override { calls.push_back(GetName() + " out"); }
};

class Steps : public rt::Object, public ICoreFacade {
  RT_LOCAL_OBJECT(Steps, ICoreFacade)
  void InitRegisterProxy(const Ref<CoreFacade>&) override { calls.push_back("model"); }
  void InitRegisterCommand(const Ref<CoreFacade>&) override { calls.push_back("controller"); }
  void InitRegisterMediator(const Ref<CoreFacade>&) override { calls.push_back("view"); }
};

RT_CLASS(Count, RT_BASES(Command));

struct MvcTest : testing::Test {
  Ref<CoreFacade> core = New<CoreFacade>(New<Steps>());
  rt::LogCapture log;
  MvcTest() {
    // The list is static and may hold entries of the test before.
    calls.clear();
    core->InitializeFacade();
  }
  static std::vector<std::string> Take() { return std::exchange(calls, {}); }
  using Calls = std::vector<std::string>;
};

TEST_F(MvcTest, TheGameRegistersItsPartsInOrder) { EXPECT_EQ(Take(), (Calls{"model", "controller", "view"})); }

TEST_F(MvcTest, ANotificationReachesItsCommandAndEveryInterestedMediator) {
  core->RegisterCommand("Add", Count::StaticType());
  // A class that is no command throws, while a name that is taken only returns false. The first
  // registration stays, and the command runs once below.
  EXPECT_THROW(core->RegisterCommand("Add", Ear::StaticType()), rt::ArgumentException);
  EXPECT_FALSE(core->RegisterCommand("Add", Count::StaticType()));
  EXPECT_TRUE(core->RegisterMediator(New<Ear>("a")));
  EXPECT_TRUE(core->RegisterMediator(New<Ear>("b")));
  EXPECT_FALSE(core->RegisterMediator(New<Ear>("a")));
  Take();
  core->SendNotification("Add", 5);
  // The command comes first, and the "Counted" that it sends reaches both mediators before "Add"
  // does.
  EXPECT_EQ(Take(), (Calls{"Add 5", "a hears Counted", "b hears Counted", "a hears Add", "b hears Add"}));
  core->SendNotification("Other");
  EXPECT_EQ(Take(), Calls());

  log.Clear();
  core->SendNotification("Add", 5, "bad");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
  // The exception of the command is logged and stops neither the sender nor the mediators.
  EXPECT_EQ(Take(), (Calls{"a hears Add", "b hears Add"}));
  core->RemoveCommand("Add");
  EXPECT_FALSE(core->HasCommand("Add"));
}

TEST_F(MvcTest, AMediatorRemovedWhileSendingHearsNothing) {
  auto first = New<Ear>("a");
  first->remove = "b";
  core->RegisterMediator(first);
  core->RegisterMediator(New<Ear>("b"));
  Take();
  core->SendNotification("Add");
  // "a" removes "b" before its turn. It is told of its removal and must not hear the notification
  // any more.
  EXPECT_EQ(Take(), (Calls{"a hears Add", "b out"}));
}

TEST_F(MvcTest, ProxiesAreToldOfBothEnds) {
  Take();
  core->RegisterProxy(New<Store>("user", Box(7)));
  EXPECT_EQ(core->GetProxy<Proxy>("user")->GetData(), Box(7));
  // The refused proxy gets neither hook, so the list below has only the two entries of the first
  // one.
  EXPECT_FALSE(core->RegisterProxy(New<Store>("user")));
  EXPECT_EQ(core->RemoveProxy("user")->GetName(), "user");
  EXPECT_TRUE(core->RemoveProxy("user").IsNull());
  EXPECT_EQ(Take(), (Calls{"user in", "user out"}));
}

TEST_F(MvcTest, ADisposedFacadeOnlyWarns) {
  core->RegisterMediator(New<Ear>("a"));
  for (int i = 0; i < 20; ++i) core->RegisterProxy(New<Store>("store" + std::to_string(i)));
  Take();
  log.Clear();
  core->Dispose();  // proxies use it to the last
  core->SendNotification("Add");
  EXPECT_FALSE(core->RegisterMediator(New<Ear>("b")));
  // Twenty stores warn from their destructors, and the two calls above add one each: 20 + 2 = 22.
  EXPECT_EQ(log.Lines(rt::LogType::Warning), Calls(22, "CoreFacade is already disposed"));
  EXPECT_EQ(Take(), Calls());
}

// A proxy that fails at its start would otherwise stand in the way when the child comes back to the scene.
TEST_F(MvcTest, WhatFailsAtItsStartGoesWithItsSceneToo) {
  struct Stuck : Proxy {
    RT_LOCAL_OBJECT(Stuck, Proxy)
    Stuck() : Proxy("stuck") {}
    void OnRegister() override { throw rt::InvalidOperationException("stuck"); }
  };
  // Makes "hall" the scene to which the proxy registered next belongs.
  core->EnterScene("hall");
  EXPECT_THROW(core->RegisterSceneProxy(New<Stuck>()), rt::InvalidOperationException);
  core->CleanupScene("hall");
  EXPECT_FALSE(core->HasProxy("stuck"));
}

}  // namespace Hotfix::Core
