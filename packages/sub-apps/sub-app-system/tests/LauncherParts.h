/*
 * Builds a small app around the sub-app system, with simple parts where the launcher would plug in
 * its own. App starts the services, hands them these parts and maps each game to a folder, which
 * Install fills. In a launch, AppLoader makes the sub-app and its arguments, Preloader loads the
 * catalog, Agent reads the code, and SceneLoader fetches scenes through a manager for that app id.
 * Unloading goes through Preloader and Agent again, which drop what was kept for the game.
 */
#pragma once
#include "engine/assets/Assets.h"
#include "engine/assets/CatalogContent.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/scene/SceneManager.h"
#include "engine/text/Json.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/SecureActionUtils.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/res/Res.h"
#include "stand-ins/ScriptedHost.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/world/FRWKStartup.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/script-engine/HybridScriptEngine.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

// What the app's launcher brings to the sub-app system, as plainly as it can be.
namespace launch_test {

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Nimbo::AssetToolkit::CatalogKit;
using Kestrum::Nimbo::ScriptEngine::DomainManager;
using Kestrum::Nimbo::ScriptEngine::HotfixDomain;
using Kestrum::Nimbo::ScriptEngine::HybridScriptEngine;
using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::Core3D::AppCfg3D;
using Kestrum::Zaziv::Core3D::CoreObject;
using rt::New;
using rt::Ref;
using Lines = std::vector<std::string>;

// A sub-app's files by their names in its folder, but for its code: a catalog and a bundle with empty scenes.
inline std::map<std::string, std::string> DescribeGame(const std::string& appId, const Lines& scenes) {
  rt::CatalogContent catalog;
  catalog.format = rt::CatalogContent::kFormat;
  catalog.appId = appId;
  catalog.id = "main";
  catalog.bundles = {{"scenes.bundle", "/scenes.bundle"}};
  std::map<std::string, std::string> files;
  for (const std::string& scene : scenes) {
    // The bundle is a folder with a text file for each scene: Beach.scene is listed under its own
    // name and stored as scenes.bundle/Beach.scene.
    catalog.assets.push_back({scene, {"rt.Scene"}, "scenes.bundle"});
    files["scenes.bundle/" + scene] = "object Sun\n";
  }
  files["catalog.json"] = rt::ToJson(catalog, true);
  files["app.settings.json"] = "{}";
  files["app.struct.json"] = R"({"appId":")" + appId + R"("})";
  files["app.version.json"] = R"({"version":"1.2.0","revision":"7"})";
  return files;
}

// Loads scenes from the sub-apps' catalogs.
struct SceneLoader : rt::Object, ZQV::Scene::ISceneLoader {
  RT_LOCAL_OBJECT(SceneLoader, ZQV::Scene::ISceneLoader)
  struct Activator : rt::Object, ZQV::Scene::ISceneActivator {
    RT_LOCAL_OBJECT(Activator, ZQV::Scene::ISceneActivator)
    explicit Activator(Ref<ZQV::ISceneRes> scene) : scene(std::move(scene)) {}
    Ref<ZQV::ISceneRes> GetSceneRes() const override { return scene; }
    bool IsAsyncOperation() const override { return true; }
    void Activate() override { scene->Activate(); }
    rt::Task<> ActivateAsync() override { return scene->ActivateAsync(); }
    const Ref<ZQV::ISceneRes> scene;
  };
  rt::Task<Ref<ZQV::Scene::ISceneActivator>> Load(std::string appId, std::string name,
                                                  rt::LoadSceneMode mode) override {
    // One manager for each app id, under the same two names by which Preloader::UnloadAll disposes
    // of it.
    auto manager = ZQV::Res::GetOrNewManager("scenes", appId);
    auto scene = co_await manager->LoadSceneAsync(name, false, mode == rt::LoadSceneMode::Additive);
    // A scene that could not be loaded comes back as a resource that holds its exception. It is
    // rethrown here so that the launch fails with the real reason.
    if (auto res = rt::Cast<ZQV::Res::IRes>(scene); !res->IsLoaded()) std::rethrow_exception(res->GetException());
    co_return New<Activator>(scene);
  }
};

struct Preloader : rt::Object, ISubAppResPreloader {
  RT_LOCAL_OBJECT(Preloader, ISubAppResPreloader)
  rt::Task<> Preload(Ref<SubApp> subApp) override {
    std::string catalog = subApp->GetData()->GetWritableFolder() + "/catalog.json";
    // Registered under the app id, which is all that RemoveCatalog gets when the game is unloaded.
    co_await CatalogKit::LoadCatalogAsync(catalog, subApp->GetAppId());
  }
  rt::Task<> UnloadAll(Ref<SubApp> subApp) override {
    // The scenes' manager goes before the catalog that its scenes were found in.
    ZQV::Res::DisposeManager("scenes", subApp->GetAppId());
    CatalogKit::RemoveCatalog(subApp->GetAppId());
    co_return;
  }
};

// Reads images from the sub-apps' folders, and makes the services let go of games.
struct Agent : rt::Object, Kestrum::Nimbo::ScriptEngine::IScriptEngineAgent {
  RT_LOCAL_OBJECT(Agent, Kestrum::Nimbo::ScriptEngine::IScriptEngineAgent)
  rt::Task<std::vector<uint8_t>> LoadDllBytes(std::string appId, std::string fileName) override {
    // The name comes without its ending: hotfix is read from hotfix.dll.bytes, the file that
    // Install writes.
    auto path = SubAppMan::GetData(appId, true)->GetWritableFolder() + "/" + fileName + ".dll.bytes";
    co_return rt::File::ReadAllBytes(path);
  }
  rt::Task<> OnDomainLoaded(Ref<HotfixDomain> domain) override {
    // The marks go by the assembly's hash, so a mark left by an earlier unload of the same code is
    // taken back when that code is loaded again.
    Mark(domain, false);
    co_return;
  }
  rt::Task<> OnUnloadDomainBefore(Ref<HotfixDomain> domain) override {
    // The scene launcher keeps its entries by the assembly's full name. They are removed here
    // along with the game, or they would pile up from launch to launch.
    Ferrowick::FRWKSceneLauncher::Clear(domain->GetAssemblyFullName());
    Mark(domain, true);
    co_return;
  }
  rt::Task<> OnUnloadDomainCompleted(Ref<HotfixDomain>) override { co_return; }
  // Sets both services together, so that they agree on whether the callbacks of an assembly may
  // still be used.
  static void Mark(const Ref<HotfixDomain>& domain, bool dead) {
    ZQV::Cast::SetDead(domain->GetAssemblyHash(), dead);
    Kestrum::Zaziv::Core3D::SecureActionUtils::SetDead(domain->GetAssemblyHash(), dead);
  }
};

struct AppLoader : rt::Object, ISubAppLoader {
  RT_LOCAL_OBJECT(AppLoader, ISubAppLoader)
  Ref<SubApp> LoadApp(const std::string& appId, SubAppLaunchMode mode) override {
    auto entries = scenes.find(appId);
    // An id that is not in the table gives null. Bare is in it with an empty list, so it gets a
    // sub-app without entries.
    if (entries == scenes.end()) return nullptr;
    auto args = New<SubAppLaunchArgs>();
    args->AppId = appId;
    args->AppSetting.emplace();
    // Keeps the order of the table, since a launch may choose its entry by index: 1 is Cave.scene
    // for cove.
    for (const std::string& scene : entries->second) args->AppSetting->entries.push_back({"", scene});
    args->NoSceneSwitching = noSceneSwitching;
    // Mill reports this level when it starts and fails without it. The flags are read back while a
    // game runs.
    args->Options = New<Kestrum::Brio::KSJsonDictionary>();
    (*args->Options)["level"] = New<Kestrum::Brio::KSJsonObject>(5);
    (*args->Options)["jitFlags"] = New<Kestrum::Brio::KSJsonObject>(3);
    return New<SubApp>(appId, mode, args);
  }
  // What the loader offers as entries, which need not be what Install puts into the catalog. Tests
  // change this table to make a game unknown for a while.
  std::map<std::string, Lines> scenes = {{"mill", {"Wheel.scene"}},
                                         {"cove", {"Beach.scene", "Cave.scene", "Sand.scene"}},
                                         {"lost", {"Beach.scene"}},
                                         {"holey", {"Missing.scene"}},
                                         {"bare", {}}};
  // Read for each sub-app as it is made, so a change affects later launches only.
  bool noSceneSwitching = false;
};

// All that launches sub-apps, started with their folders below the given one. They are unloaded before this ends. The
// lost game's code is damaged, the holey one lacks its first scene, and the bare one has none.
class App {
 public:
  explicit App(std::string folder) : _folder(std::move(folder)) {
    host->Answer("util/supportBundle", "");
    // The host is set before any service starts and is removed last in the destructor.
    rt::HostApp::Set(host);
    rt::SceneManager::Reset();
    CoreObject::Initialize();
    AppCfg3D::InitWithAppId("world.main");
    ZQV::Impl::ModuleSteps::AddStarts();
    ZQV::Scene::SetInstance(Ref<ZQV::Scene::ISceneLoader>(New<SceneLoader>()));
    CatalogKit::StartUp();
    Ferrowick::FRWKStartup::Run();
    DomainManager::StartEngine(New<HybridScriptEngine>(New<Agent>()));
    // The system is initialised first and gets its loader and preloader afterwards. Launches need
    // both.
    SubAppSystem::Initialize();
    SubAppSystem::SetSubAppLoader(loader);
    SubAppSystem::SubAppResPreloader = New<Preloader>();
    // Each game in the table gets a folder here, whether or not Install writes files into it.
    for (const auto& [appId, scenes] : loader->scenes) SubAppMan::RelationSubPaths[appId] = _folder + "/" + appId;
  }
  ~App() {
    ZQV::Impl::Cleaner::Execute();
    rt::Assets::TearDown();
    AppCfg3D::Default = nullptr;
    rt::SceneManager::Reset();
    rt::HostApp::Set(nullptr);
  }
  // The destructor resets state that belongs to the whole process, so a copy would take it away
  // from under the first one.
  App(const App&) = delete;

  // Writes a game's files where the constructor has mapped it. The scenes given here go into the
  // catalog only, which lets a test install a game that lacks its own entry.
  void Install(const std::string& appId, std::span<const uint8_t> code, const Lines& scenes) {
    // Makes the game's own folder on the way, so the files below have a place to go.
    rt::Directory::Create(_folder + "/" + appId + "/scenes.bundle");
    rt::File::WriteAllBytes(_folder + "/" + appId + "/hotfix.dll.bytes", code);
    for (const auto& [name, text] : DescribeGame(appId, scenes))
      rt::File::WriteAllText(_folder + "/" + appId + "/" + name, text);
  }

  const Ref<rt::ScriptedHost> host = New<rt::ScriptedHost>();
  const Ref<AppLoader> loader = New<AppLoader>();

 private:
  const std::string _folder;
};

}  // namespace launch_test
