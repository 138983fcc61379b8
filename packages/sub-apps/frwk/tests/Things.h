#pragma once
#include "foundation/core3d/AppCfg3D.h"
#include "sub-apps/frwk/tests/Runtime.h"
#include "sub-apps/frwk/world/SArea.h"
#include "sub-apps/frwk/world/SComp.h"
#include "sub-apps/frwk/world/SObjectDieTogether.h"
#include "sub-apps/frwk/world/SSubScene.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/frwk/world/SignalMan.h"
#include "sub-apps/frwk/world/UndeadScene.h"
#include "sub-apps/script-engine/IHotfixDomain.h"

namespace frwk_tests {

using Kestrum::Zaziv::Core3D::AppCfg3D;

// Notes what happens to it, with its name; does what a test hangs on a call.
class Probe : public SGComp<std::string> {
  RT_OBJECT(Probe)
  std::string actsIn;
  rt::Action<> act;
  int strength = 1;

 private:
  void Note(const char* what) {
    calls.push_back(name + " " + what);
    if (actsIn == what && act) act();
  }
  void Awaken(std::string label) override {
    name = label;
    updateEnabled = true;
    Note("awaken");
  }
  void Tick(float) override { Note("tick"); }
  void OnPrepareDispose() override { Note("prepare"); }
  void OnDispose() override { Note("dispose"); }
};

// The same for scenes.
class Hall : public SScene {
  RT_OBJECT(Hall)
 protected:
  void Note(const char* what) { calls.push_back(std::string(GetType().GetName()) + " " + what); }
  void Awaken() override { Note("awaken"); }
  void OnPrepareDispose() override { Note("prepare"); }
  void OnDispose() override { Note("dispose"); }
};
class Garden : public Hall {
  RT_OBJECT(Garden)
};
class Attic : public Hall {
  RT_OBJECT(Attic)
  Attic() { _autoReady = false; }
  using SScene::Ready;
};

// The code of a game, which here is the platform's own.
class GameCode : public rt::Object, public Kestrum::Nimbo::ScriptEngine::IHotfixDomain {
  RT_LOCAL_OBJECT(GameCode, Kestrum::Nimbo::ScriptEngine::IHotfixDomain)
 public:
  using State = Kestrum::Nimbo::ScriptEngine::DomainState;
  State state = State::Started;
  Ref<rt::Module> assembly = &rt::Module::Platform();
  std::string appId = "game", fullName = "Hotfix_game";

  const std::string& GetAppId() const override { return appId; }
  State GetState() const override { return state; }
  Ref<rt::Module> GetAssembly() const override { return assembly; }
  const std::string& GetAssemblyFullName() const override { return fullName; }
  const rt::Type* GetType(const std::string& typeName) const override { return rt::Type::Find(typeName); }
  Ref<rt::Object> CreateInstance(const rt::Type& type) const override { return type.Make(); }
};

// The code of the running app, and its resident code.
class Domains : public rt::Object, public Kestrum::Nimbo::ScriptEngine::IHotfixDomains {
  RT_LOCAL_OBJECT(Domains, Kestrum::Nimbo::ScriptEngine::IHotfixDomains)
 public:
  using Domain = Ref<Kestrum::Nimbo::ScriptEngine::IHotfixDomain>;
  Ref<GameCode> game = New<GameCode>(), daemon;
  Domain GetHotfixDomain(const std::string& appId) override { return appId == game->appId ? game : nullptr; }
  Domain GetDamonDomain(const std::string& appId) override { return appId == game->appId ? daemon : nullptr; }
  rt::Task<Domain> LoadDaemonAsync(std::string appId) override {
    calls.push_back("load " + appId);
    daemon = New<GameCode>();
    co_return daemon;
  }
  rt::Task<> UnloadDaemon(std::string appId) override {
    calls.push_back("unload " + appId);
    daemon = nullptr;
    co_return;
  }
};

// An app runs.
class RunningApp : public Runtime {
 protected:
  Ref<Domains> domains = New<Domains>();
  RunningApp() {
    AppCfg3D::InitWithAppId("game");
    Kestrum::Nimbo::ScriptEngine::IHotfixDomains::Current = domains;
    log.Clear();
  }
  ~RunningApp() override {
    SWorld::UnloadAllScenes();
    Kestrum::Nimbo::ScriptEngine::IHotfixDomains::Current = nullptr;
    AppCfg3D::Default = nullptr;
  }
};

}  // namespace frwk_tests
