#pragma once
#include "engine/core/Log.h"
#include "engine/files/File.h"
#include "engine/host/ScriptedHost.h"
#include "engine/scene/SceneManager.h"
#include "engine/tween/Tweens.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/SecureActionUtils.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/res/Res.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/world/FRWKStartup.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/script-engine/HybridScriptEngine.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "tests/support/Games.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

// What the app's launcher brings to the sub-app system, as plainly as it can be.
namespace launch_test {

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Nimbo::ScriptEngine::DomainManager;
using Kestrum::Nimbo::ScriptEngine::HotfixDomain;
using Kestrum::Nimbo::ScriptEngine::HybridScriptEngine;
using Kestrum::Zaziv::DidavUrezi;
using rt::New;
using rt::Ref;
using Lines = std::vector<std::string>;

// Loads empty scenes of any name.
struct LoadedScene : rt::Object, ZQV::Scene::ISceneActivator, ZQV::ISceneRes, ZQV::Res::IRes {
  RT_LOCAL_OBJECT(LoadedScene, ZQV::Scene::ISceneActivator, ZQV::ISceneRes, ZQV::Res::IRes)
  LoadedScene(std::string name, rt::LoadSceneMode mode)
      : name(name),
        load(rt::SceneManager::LoadSceneAsync(
            {.name = name, .path = "", .read = [] { return std::string(); }, .assets = nullptr, .prepare = nullptr},
            mode)) {
    load->SetAllowActivation(false);
  }
  Ref<ZQV::ISceneRes> GetSceneRes() const override { return const_cast<LoadedScene*>(this); }
  bool IsAsyncOperation() const override { return true; }
  void Activate() override {}
  rt::Task<> ActivateAsync() override {
    load->SetAllowActivation(true);
    co_await load;
  }
  const std::string& GetAssetName() const override { return name; }
  bool IsLoaded() const override { return load->IsLoaded(); }
  Ref<rt::Object> GetResult() const override { return load->GetScene(); }
  std::exception_ptr GetException() const override { return load->GetError(); }
  const std::string name;
  const Ref<rt::SceneOperation> load;
};
struct SceneLoader : rt::Object, ZQV::Scene::ISceneLoader {
  RT_LOCAL_OBJECT(SceneLoader, ZQV::Scene::ISceneLoader)
  rt::Task<Ref<ZQV::Scene::ISceneActivator>> Load(std::string, std::string name, rt::LoadSceneMode mode) override {
    if (name == "missing") throw rt::IOException("no such scene");
    auto scene = New<LoadedScene>(name, mode);
    co_await scene->load->GetLoadedTask();
    co_return scene;
  }
};

// Reads images from the sub-apps' folders, and makes the services let go of games.
struct Agent : rt::Object, Kestrum::Nimbo::ScriptEngine::IScriptEngineAgent {
  RT_LOCAL_OBJECT(Agent, Kestrum::Nimbo::ScriptEngine::IScriptEngineAgent)
  rt::Task<std::vector<uint8_t>> LoadDllBytes(std::string appId, std::string fileName) override {
    auto path = SubAppMan::GetData(appId, true)->GetWritableFolder() + "/" + fileName + ".dll.bytes";
    co_return rt::File::ReadAllBytes(path);
  }
  rt::Task<> OnDomainLoaded(Ref<HotfixDomain> domain) override {
    Mark(domain, false);
    co_return;
  }
  rt::Task<> OnUnloadDomainBefore(Ref<HotfixDomain> domain) override {
    Ferrowick::FRWKSceneLauncher::Clear(domain->GetAssemblyFullName());
    Mark(domain, true);
    co_return;
  }
  rt::Task<> OnUnloadDomainCompleted(Ref<HotfixDomain>) override { co_return; }
  static void Mark(const Ref<HotfixDomain>& domain, bool dead) {
    ZQV::Cast::SetDead(domain->GetAssemblyHash(), dead);
    Kestrum::Zaziv::Core3D::SecureActionUtils::SetDead(domain->GetAssemblyHash(), dead);
  }
};

struct AppLoader : rt::Object, ISubAppLoader {
  RT_LOCAL_OBJECT(AppLoader, ISubAppLoader)
  Ref<SubApp> LoadApp(const std::string& appId, SubAppLaunchMode mode) override {
    auto entries = scenes.find(appId);
    if (entries == scenes.end()) return nullptr;
    auto args = New<SubAppLaunchArgs>();
    args->AppId = appId;
    args->AppSetting.emplace();
    for (const std::string& scene : entries->second) args->AppSetting->entries.push_back({"", scene});
    args->NoSceneSwitching = noSceneSwitching;
    args->Options = New<Kestrum::Brio::KSJsonDictionary>();
    (*args->Options)["level"] = New<Kestrum::Brio::KSJsonObject>(5);
    (*args->Options)["jitFlags"] = New<Kestrum::Brio::KSJsonObject>(3);
    return New<SubApp>(appId, mode, args);
  }
  std::map<std::string, Lines> scenes = {
      {"mill", {"Wheel"}}, {"cove", {"Beach", "Cave"}}, {"lost", {"Beach"}}, {"bare", {}}, {"holey", {"missing"}}};
  bool noSceneSwitching = false;
};

class Launches : public testing::Test {
 protected:
  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders folders;
  Ref<rt::ScriptedHost> host = New<rt::ScriptedHost>();
  Ref<AppLoader> loader = New<AppLoader>();

  Launches() {
    rt::HostApp::Set(host);
    rt::SceneManager::Reset();
    Kestrum::Zaziv::Core3D::CoreObject::Initialize();
    Kestrum::Zaziv::Core3D::AppCfg3D::InitWithAppId("world.main");
    ZQV::Impl::ModuleSteps::AddStarts();
    ZQV::Scene::SetInstance(Ref<ZQV::Scene::ISceneLoader>(New<SceneLoader>()));
    Ferrowick::FRWKStartup::Run();
    DomainManager::StartEngine(New<HybridScriptEngine>(New<Agent>()));
    SubAppSystem::Initialize();
    SubAppSystem::SetSubAppLoader(loader);
    for (std::string game : {"mill", "cove"}) {
      std::vector<uint8_t> image = ReadGame(game);
      folders.Write(game + "/hotfix.dll.bytes", {reinterpret_cast<const char*>(image.data()), image.size()});
      folders.Write(game + "/app.struct.json", R"({"appId":")" + game + R"("})");
      for (const char* file : {"/catalog.json", "/app.settings.json"}) folders.Write(game + file, "{}");
      folders.Write(game + "/app.version.json", R"({"version":"1.2.0","revision":"7"})");
    }
    for (const auto& [appId, scenes] : loader->scenes) SubAppMan::RelationSubPaths[appId] = folders / appId;
  }
  ~Launches() override {
    Leave();
    SubAppSystem::ClearEverything();
    DomainManager::ClearEverything();
    SubAppMan::ClearEverything();
    Ferrowick::FRWKStartup::ClearEverything();
    ZQV::Impl::Cleaner::Execute();
    Kestrum::Zaziv::Core3D::CoreObject::ClearEverything();
    DidavUrezi::ClearEverything();
    rt::SceneManager::Reset();
    rt::HostApp::Set(nullptr);
    EXPECT_EQ(rt::Module::All().size(), 1);
  }

  // Until it runs.
  Ref<SubApp> Launch(const std::string& appId, SubAppLaunchMode mode = SubAppLaunchMode::Single) {
    SubAppSystem::Launch(appId, nullptr, mode);
    Ref<SubApp> subApp = SubAppSystem::GetLoadedSubApps().back();
    EXPECT_TRUE(loop.RunUntil([&] { return subApp->GetState() == SubApp::StateValue::Running; })) << appId;
    loop.RunUntil([] { return !ZQV::Scene::HasSession(); });
    return subApp;
  }
  // As the app does at its exit.
  void Leave() {
    Ferrowick::SWorld::UnloadAllScenes();
    for (Ref<SubApp> subApp : std::vector(SubAppSystem::GetLoadedSubApps())) loop.Run(subApp->UnloadAsync());
  }
  static Lines GetLoaded() {
    Lines ids;
    for (const Ref<SubApp>& subApp : SubAppSystem::GetLoadedSubApps()) ids.push_back(subApp->GetAppId());
    return ids;
  }
  Lines Errors() {
    Lines lines = log.Lines(rt::LogType::Error);
    for (const std::string& line : log.Lines(rt::LogType::Exception)) lines.push_back(line);
    log.Clear();
    return lines;
  }
};

}  // namespace launch_test
