#include "app-3d/hotfix-core/mvc/Facade.h"
#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "tests/support/LogCapture.h"

namespace rt::mvc {

static std::vector<std::string> calls;

class Count : public Command {
  RT_OBJECT(Count)
  void Execute(const Notification& note) override {
    if (note.type == "bad") throw InvalidOperationException("count");
    calls.push_back(note.name + " " + note.body.ToString());
    SendNotification("Counted", note.body);
  }
};

class Ear : public Mediator {
  RT_LOCAL_OBJECT(Ear, Mediator)
  using Mediator::Mediator;
  std::string remove;
  std::vector<std::string> ListNotificationInterests() override { return {"Add", "Counted", "Add"}; }
  void HandleNotification(const Notification& note) override {
    calls.push_back(GetName() + " hears " + note.name);
    if (!remove.empty()) GetFacade()->RemoveMediator(remove);
  }
  void OnRegister() override { calls.push_back(GetName() + " in"); }
  void OnRemove() override { calls.push_back(GetName() + " out"); }
};

class Store : public Proxy {
  RT_LOCAL_OBJECT(Store, Proxy)
  using Proxy::Proxy;
  ~Store() override {
    Ref<Facade> core = GetFacade();
    if (core && !core->HasProxy(GetName())) core->SendNotification("Add");
  }
  void OnRegister() override { calls.push_back(GetName() + " in"); }
  void OnRemove() override { calls.push_back(GetName() + " out"); }
};

class Steps : public Facade {
  RT_LOCAL_OBJECT(Steps, Facade)
  using Facade::Facade;
  void InitializeModel() override { calls.push_back("model"); }
  void InitializeController() override { calls.push_back("controller"); }
  void InitializeView() override { calls.push_back("view"); }
};

RT_CLASS(Count, RT_BASES(Command));

struct MvcTest : testing::Test {
  Ref<Steps> core = New<Steps>("Test");
  MvcTest() {
    calls.clear();
    core->InitializeFacade();
  }
  ~MvcTest() { Facade::RemoveCore("Test"); }
  static std::vector<std::string> Take() { return std::exchange(calls, {}); }
  using Calls = std::vector<std::string>;
};

TEST_F(MvcTest, OneCoreAKeyInitialisedInOrder) {
  EXPECT_EQ(Take(), (Calls{"model", "controller", "view"}));
  EXPECT_EQ(Facade::GetCore("Test"), core);
  EXPECT_THROW(New<Steps>("Test")->InitializeFacade(), InvalidOperationException);
  Facade::RemoveCore("Test");
  EXPECT_TRUE(Facade::GetCore("Test").IsNull());
  New<Steps>("Test")->InitializeFacade();
}

TEST_F(MvcTest, ANotificationReachesItsCommandAndEveryInterestedMediator) {
  core->RegisterCommand("Add", Count::StaticType());
  EXPECT_THROW(core->RegisterCommand("Add", Ear::StaticType()), ArgumentException);
  EXPECT_TRUE(core->RegisterMediator(New<Ear>("a")));
  EXPECT_TRUE(core->RegisterMediator(New<Ear>("b")));
  EXPECT_FALSE(core->RegisterMediator(New<Ear>("a")));
  Take();
  core->SendNotification("Add", 5);
  EXPECT_EQ(Take(), (Calls{"Add 5", "a hears Counted", "b hears Counted", "a hears Add", "b hears Add"}));
  core->SendNotification("Other");
  EXPECT_EQ(Take(), Calls());

  LogCapture log;
  core->SendNotification("Add", 5, "bad");
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 1u);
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
  EXPECT_EQ(Take(), (Calls{"a hears Add", "b out"}));
}

TEST_F(MvcTest, ProxiesAreToldOfBothEnds) {
  Take();
  core->RegisterProxy(New<Store>("user", Box(7)));
  EXPECT_EQ(core->RetrieveProxy("user")->GetData(), Box(7));
  EXPECT_EQ(core->RemoveProxy("user")->GetName(), "user");
  EXPECT_TRUE(core->RemoveProxy("user").IsNull());
  EXPECT_EQ(Take(), (Calls{"user in", "user out"}));
}

TEST_F(MvcTest, ProxiesMayUseTheCoreToTheLast) {
  for (int i = 0; i < 20; ++i) core->RegisterProxy(New<Store>("store" + std::to_string(i)));
  core->RegisterMediator(New<Ear>("a"));
  Take();
  Facade::RemoveCore("Test");
  EXPECT_EQ(Take(), Calls(20, "a hears Add"));
}

TEST_F(MvcTest, ADisposedFacadeOnlyWarns) {
  core->RegisterMediator(New<Ear>("a"));
  core->Dispose();
  Take();
  LogCapture log;
  core->SendNotification("Add");
  EXPECT_FALSE(core->RegisterMediator(New<Ear>("b")));
  EXPECT_EQ(log.Lines(LogType::Warning), (Calls{"Steps is already disposed", "Steps is already disposed"}));
  EXPECT_EQ(Take(), Calls());
}

}  // namespace rt::mvc
