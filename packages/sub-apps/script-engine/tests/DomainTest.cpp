/*
 * Runs games through their whole life: load, start, removal and the failures in between. The
 * fixture starts DomainManager with a HybridScriptEngine whose agent serves images from a map and
 * records the hooks it receives. Tests drive tasks on a test loop and then compare states, hook
 * calls and log lines. DomainManager and the module list are shared by the whole process, so a
 * test has to remove what it loaded.
 */
#include "engine/core/Log.h"
#include "engine/modules/ModuleLoader.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/script-engine/HybridScriptEngine.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::ScriptEngine {
namespace {

using Lines = std::vector<std::string>;
using Zaziv::Core3D::AppCfg3D;

// The app's side: images by app id and alias, and hooks that fail when asked to.
class Agent : public rt::Object, public IScriptEngineAgent {
  RT_LOCAL_OBJECT(Agent, IScriptEngineAgent)
  std::map<std::string, std::vector<uint8_t>> images;
  // One entry for each hook call, in order, such as "before quay, unknown".
  Lines calls;
  bool fails = false;
  // How long a read waits on the scaled clock. At 0 the image comes without a wait.
  double readingTime = 0;

  rt::Task<std::vector<uint8_t>> LoadDllBytes(std::string appId, std::string fileName) override {
    if (readingTime > 0) co_await rt::Delay(readingTime, rt::Clock::Scaled);
    // The map adds an empty image for a key it lacks, so a missing file reads as empty instead of
    // throwing.
    co_return images[appId + "/" + fileName];
  }
  rt::Task<> OnDomainLoaded(rt::Ref<HotfixDomain> domain) override { return Call("loaded", domain); }
  rt::Task<> OnUnloadDomainBefore(rt::Ref<HotfixDomain> domain) override { return Call("before", domain); }
  rt::Task<> OnUnloadDomainCompleted(rt::Ref<HotfixDomain> domain) override { return Call("completed", domain); }

 private:
  rt::Task<> Call(std::string name, rt::Ref<HotfixDomain> domain) {
    // The question is about quay's hotfix whichever domain the hook is for, so the suffix tells
    // whether that one is registered at this moment.
    calls.push_back(name + " " + domain->GetAssemblyName() +
                    (DomainManager::Exist("quay", "hotfix") ? "" : ", unknown"));
    // The call is recorded before the throw, so a failing hook still shows up in the list.
    if (fails) throw rt::Exception("hook");
    co_return;
  }
};

class Domains : public testing::Test {
 protected:
  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<Agent> agent = rt::New<Agent>();

  Domains() {
    DomainManager::StartEngine(rt::New<HybridScriptEngine>(agent));
    // All four ids share one image. The app id decides which entry class in it is used.
    for (const char* app : {"quay", "quay.fails", "quay-empty", "other"})
      agent->images[app + std::string("/hotfix")] = ReadGame("quay");
  }
  ~Domains() override {
    // This setting outlives a test, and a value left behind would make later loads compare app
    // ids.
    AppCfg3D::MapAppId = {};
    // One module stays listed throughout, so a test that leaves a game loaded fails here.
    EXPECT_EQ(rt::Module::All().size(), 1);
  }
  // Runs the task to its end and returns the message it threw. A task that succeeds gives "no
  // error", which fails a comparison with an expected message.
  std::string Fail(const rt::Task<>& task) {
    try {
      loop.Run(task);
    } catch (const rt::Exception& error) {
      return error.GetMessage();
    }
    return "no error";
  }
  // Error lines come first and exceptions after them, whatever their order in time. The log is
  // cleared, so the next call sees only newer lines.
  Lines Errors() {
    Lines lines = log.Lines(rt::LogType::Error);
    for (const std::string& line : log.Lines(rt::LogType::Exception)) lines.push_back(line);
    log.Clear();
    return lines;
  }
};

TEST_F(Domains, StartAndEndAGame) {
  // Repeating the round shows that an unload leaves nothing behind that would block the next load.
  for (int round = 0; round < 3; ++round) {
    rt::Ref<HotfixDomain> domain = loop.Run(DomainManager::LoadHotfixAsync("quay"));
    EXPECT_TRUE(DomainManager::IsAlive("quay") && DomainManager::IsAlive(domain->GetAssemblyHash()));
    EXPECT_EQ(DomainManager::GetHotfixDomain("quay"), domain);
    EXPECT_EQ(domain->ToString(), "AppId: quay, FileName: hotfix, AssemblyName: quay, AssemblyHash: " +
                                      std::to_string(domain->GetAssemblyHash()) +
                                      ", AssemblyFullName: quay, Version=1.0.0.0, State: Created");
    rt::Task<> start = domain->StartAsync(5);
    // The game's Start waits on the clock, so the state cannot move on before the loop has run.
    EXPECT_EQ(domain->GetState(), DomainState::Created);
    loop.Run(start);
    EXPECT_EQ(domain->GetState(), DomainState::Started);
    EXPECT_TRUE(log.Contains("quay starts for quay with 5"));

    EXPECT_EQ(Fail(DomainManager::LoadHotfixAsync("quay")), "子包quay已存在名称为hotfix的Domain");
    DomainManager::SetDeadFlags("quay", false);
    // The flags already count the code as dead by name and by hash, although it is still loaded.
    EXPECT_FALSE(DomainManager::IsAlive("quay") || DomainManager::IsAlive(domain->GetAssemblyHash()));
    agent->fails = round == 1;  // as little as a hook's failure matters
    loop.Run(DomainManager::RemoveDomainsAsync("quay"));
    EXPECT_EQ(domain->GetState(), DomainState::Disposed);
    // The count is 1 in each round because a new load brings fresh static variables.
    EXPECT_TRUE(log.Contains("quay ends after 1 start"));
    // In round 1 the hooks begin to fail after the load, so the two errors come from the "before"
    // and "completed" hooks.
    EXPECT_EQ(Errors(), round == 1 ? Lines({"Exception: hook", "Exception: hook"}) : Lines());
    agent->fails = false;
    EXPECT_FALSE(domain->GetAssembly() || DomainManager::GetHotfixDomain("quay"));
    // The exchange empties the list for the next round. "unknown" three times means that the
    // domain is registered after the loaded hook and taken out before the unload hooks.
    EXPECT_EQ(std::exchange(agent->calls, {}),
              Lines({"loaded quay, unknown", "before quay, unknown", "completed quay, unknown"}));
  }
  EXPECT_EQ(DomainManager::GetHotfixDomain("quay").IsNull(), true);
}

// What an entry class lacks or throws shows in the state and the log, and in nothing else.
TEST_F(Domains, OutliveBadEntryClasses) {
  struct Case {
    const char* appId;
    const char* entry;
    DomainState end;
    Lines errors;
  };
  // The entry name is "Hotfix_" and the app id, with dots and dashes as underscores. An end method
  // that throws or is missing leaves the state at Disposing. The image has no class for "other",
  // and that case ends as Disposed without an error.
  for (const Case& each : {
           Case{"quay.fails",
                "Hotfix_quay_fails.AppBehaviour",
                DomainState::Disposing,
                {"Exception: no water", "Exception: still no water"}},
           Case{"quay-empty",
                "Hotfix_quay_empty.AppBehaviour",
                DomainState::Disposing,
                {"[HotfixDomain] 无法找到方法：Startup in Hotfix_quay_empty.AppBehaviour for Startup. quay",
                 "[HotfixDomain] 无法找到方法：Destory in Hotfix_quay_empty.AppBehaviour for Destory"}},
           Case{"other", "Hotfix_other.AppBehaviour", DomainState::Disposed, {}},
       }) {
    rt::Ref<HotfixDomain> domain = loop.Run(DomainManager::LoadHotfixAsync(each.appId));
    EXPECT_EQ(domain->GetAppBehaviourClassName(), each.entry);
    loop.Run(domain->StartAsync({}));
    EXPECT_EQ(domain->GetState(), DomainState::Created) << each.appId;
    loop.Run(DomainManager::RemoveDomainsAsync(each.appId));
    EXPECT_EQ(domain->GetState(), each.end) << each.appId;
    EXPECT_EQ(Errors(), each.errors) << each.appId;
    // The message names the assembly, so it says quay for all three app ids.
    EXPECT_EQ(Fail(domain->StartAsync({})), "[HotfixDomain] 热更程序集 quay 未加载");
  }
}

TEST_F(Domains, EndInOrderAndLeaveTheDaemon) {
  agent->images["quay/daemon"] = ReadGame("lamps");
  agent->images["quay/pier"] = ReadGame("pier");
  // No daemon image is set for this app, and that gives null, not an error.
  EXPECT_TRUE(loop.Run(DomainManager::LoadDaemonAsync("other")).IsNull());
  rt::Ref<HotfixDomain> daemon = loop.Run(DomainManager::LoadDaemonAsync("quay"));
  loop.Run(DomainManager::LoadHotfixAsync("quay"));
  rt::Ref<HotfixDomain> pier = loop.Run(DomainManager::LoadDomainAsync("quay", "pier", false));
  DomainManager::RegisterDomain(pier);
  // An alias other than the usual one becomes part of the entry name, after the app id.
  EXPECT_EQ(pier->GetAppBehaviourClassName(), "Hotfix_quay_pier.AppBehaviour");
  DomainManager::SetDeadFlags("quay", false);
  // With false, the flags spare the daemon's code, here lamps.
  EXPECT_TRUE(DomainManager::IsAlive("lamps") && !DomainManager::IsAlive("pier"));

  agent->calls.clear();
  rt::Task<> removal = DomainManager::RemoveDomainsAsync("quay");
  EXPECT_EQ(DomainManager::GetDamonDomain("quay"), daemon);
  loop.Run(removal);
  // Pier was registered last and is unloaded first. Quay's hotfix is already unknown during pier's
  // hooks, so it leaves the registry before the unloading starts. The daemon gets no hook.
  EXPECT_EQ(agent->calls, Lines({"before pier, unknown", "completed pier, unknown", "before quay, unknown",
                                 "completed quay, unknown"}));
  EXPECT_EQ(Errors(), Lines());
  loop.Run(DomainManager::UnloadDaemon("quay"));
  // Unloading a daemon that is gone has to pass quietly; an exception would fail the test.
  loop.Run(DomainManager::UnloadDaemon("quay"));
}

TEST_F(Domains, RefuseWhatTheyCannotRun) {
  agent->images["quay/hotfix"] = {};
  EXPECT_EQ(Fail(DomainManager::LoadHotfixAsync("quay")),
            "[HybridScriptEngine] 无法加载名为hotfix的程序集，读取的内容为空");
  agent->images["quay/hotfix"] = ReadGame("quay");
  // One flipped bit is enough for the image to be refused.
  agent->images["quay/hotfix"][5000] ^= 1;
  EXPECT_NE(Fail(DomainManager::LoadHotfixAsync("quay")).find("damaged"), std::string::npos);
  // While this is empty, quay's image loads under other app ids, as the fixture relies on. Once it
  // is set, the id in the image must match.
  AppCfg3D::MapAppId = "harbour";
  EXPECT_EQ(Fail(DomainManager::LoadHotfixAsync("other")),
            "[HotfixDomain] 热更程序集 quay 指定的 AppId 元数据 (quay) 与域 AppId (other) 不匹配");
  // A refused load must leave no entry, or the next attempt would be told that the domain exists.
  EXPECT_FALSE(DomainManager::Exist("other", "hotfix") || DomainManager::Exist("quay", "hotfix"));
}

TEST_F(Domains, StayAwayWhenTheExitOvertakesThem) {
  agent->readingTime = 0.1;
  agent->images["quay/daemon"] = agent->images["quay/hotfix"];
  const rt::Task<rt::Ref<HotfixDomain>> load = DomainManager::LoadHotfixAsync("quay"),
                                        daemon = DomainManager::LoadDaemonAsync("quay");
  // Both loads are still waiting for their images when the exit begins and ends.
  Zaziv::DidavUrezi::BeginGameExit();
  Zaziv::DidavUrezi::EndGameExit();
  EXPECT_THROW(loop.Run(load), rt::OperationCanceledException);
  EXPECT_FALSE(loop.Run(daemon)) << "a start-up takes it for an app without one, and reports no error";
  EXPECT_EQ(rt::Module::All().size(), 1);
  // The exit cancels only the loads that were under way; a later one works.
  EXPECT_EQ(loop.Run(DomainManager::LoadHotfixAsync("quay"))->GetState(), DomainState::Created);
  loop.Run(DomainManager::RemoveDomainsAsync("quay"));
}

// Code that is still in use stays, and the log says who uses it.
TEST_F(Domains, NameWhoHoldsThem) {
  rt::Ref<HotfixDomain> domain = loop.Run(DomainManager::LoadHotfixAsync("quay"));
  // Taken before the removal, because the domain gives null afterwards and the module is needed
  // for the unload below.
  rt::Ref<rt::Module> assembly = domain->GetAssembly();
  rt::Ref<rt::Object> kept = domain->CreateInstance("Hotfix.AppBehaviour");
  log.Clear();
  loop.Run(DomainManager::RemoveDomainsAsync("quay"));
  EXPECT_EQ(Errors(), Lines({"[HybridScriptEngine] Failed to unload assembly: quay, Version=1.0.0.0",
                             "Exception: [moduleloader] 1 living Hotfix.AppBehaviour"}));
  // With its last object gone the module can be unloaded, which the fixture's final count also
  // needs.
  kept = nullptr;
  EXPECT_TRUE(rt::ModuleLoader::Unload(assembly)->succeeded);
}

TEST_F(Domains, CanBeFoundInTheProcess) {
  rt::Ref<MonoScriptEngine> mono = rt::New<MonoScriptEngine>(agent);
  // Nothing of that name is listed yet, so the answer is null.
  EXPECT_TRUE(loop.Run(mono->LoadDomainAsync("quay", "hotfix")).IsNull());
  EXPECT_EQ(Fail(mono->LoadDomainAsync("quay", "quay")), "[MonoScriptEngine] 无法加载名为quay的程序集");
  rt::Ref<rt::Module> assembly =
      rt::New<rt::Module>(rt::Module::Info{"Hotfix", "Hotfix, Version=2", {{"AppId", "quay"}}});
  // Listing is what makes the module visible to the search, and it must be undone before the
  // fixture counts the modules.
  assembly->List();
  rt::Ref<HotfixDomain> domain = loop.Run(mono->LoadDomainAsync("quay", "hotfix"));
  EXPECT_EQ(domain->GetAssemblyFullName(), "Hotfix, Version=2");
  // This is the fixture's engine, not mono. For a domain that was found in the process it must
  // call no hook.
  loop.Run(DomainManager::ScriptEngine->UnloadDomainAsync(domain));
  EXPECT_EQ(agent->calls, Lines());
  assembly->Unlist();
}

}  // namespace
}  // namespace Kestrum::Nimbo::ScriptEngine
