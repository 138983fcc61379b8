/*
 * Gives the world tests classes that write their life cycle into the shared list calls, and a
 * fixture with a running app. Probe notes each call under the label it was awakened with, Hall
 * under the name of its type. RunningApp sets up the app "game", registers a GameCode domain for
 * it whose assembly is the platform module, and takes all that down again.
 */
#pragma once
#include "foundation/core3d/AppCfg3D.h"
#include "sub-apps/frwk/tests/Runtime.h"
#include "sub-apps/frwk/world/SArea.h"
#include "sub-apps/frwk/world/SComp.h"
#include "sub-apps/frwk/world/SSubScene.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/frwk/world/SignalMan.h"
#include "sub-apps/frwk/world/UndeadScene.h"
#include "sub-apps/script-engine/DomainManager.h"

namespace frwk_tests {

using Kestrum::Nimbo::ScriptEngine::DomainManager;
using Kestrum::Zaziv::Core3D::AppCfg3D;

// Notes what happens to it, with its name; does what a test hangs on a call.
class Probe : public SGComp<std::string> {
  RT_OBJECT(Probe)
  std::string actsIn;
  rt::Action<> act;
  int strength = 1;

 private:
  // The line is written before act runs, so whatever act causes is listed after it. With actsIn
  // "tick", act runs again on every tick.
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
// Switches off the automatic Ready and makes that method public, so that a test decides when the
// scene is ready.
class Attic : public Hall {
  RT_OBJECT(Attic)
  Attic() { _autoReady = false; }
  using SScene::Ready;
};

// The code of a game, which here is the platform's own.
class GameCode : public Kestrum::Nimbo::ScriptEngine::HotfixDomain {
  RT_LOCAL_OBJECT(GameCode, HotfixDomain)
  explicit GameCode(const std::string& appId, const std::string& alias = DomainManager::HOTFIX_FILENAME,
                    const std::string& name = "Hotfix_game")
      : HotfixDomain(appId, alias, New<rt::Module>(rt::Module::Info{name, name, {{"AppId", appId}}}), false) {
    SetState(Kestrum::Nimbo::ScriptEngine::DomainState::Started);
  }
  Ref<rt::Module> assembly = &rt::Module::Platform();
  Ref<rt::Module> GetAssembly() const override { return assembly; }
};

// An app runs.
class RunningApp : public Runtime {
 protected:
  Ref<GameCode> game = New<GameCode>("game");
  RunningApp() {
    AppCfg3D::InitWithAppId("game");
    DomainManager::RegisterDomain(game);
    // What the setup logged must not count in a test's expectations.
    log.Clear();
  }
  ~RunningApp() override {
    // Scenes go first, while the domain and the configuration they were made under still exist.
    SWorld::UnloadAllScenes();
    DomainManager::ClearEverything();
    AppCfg3D::Default = nullptr;
  }
};

}  // namespace frwk_tests
