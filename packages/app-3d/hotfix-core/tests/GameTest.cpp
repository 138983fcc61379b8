#include <filesystem>

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/assets/Assets.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/union/DizerUzevudu.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "sub-apps/sub-app-system/tests/Launcher.h"

namespace {

using namespace launch_test;
using Hotfix::Core::AppCore;
using Hotfix::Core::HotfixStatus;
using Kestrum::Nimbo::AssetToolkit::CatalogKit;
using Kestrum::Zaziv::DizerUzevudu;

struct Preloader : rt::Object, ISubAppResPreloader {
  RT_LOCAL_OBJECT(Preloader, ISubAppResPreloader)
  rt::Task<> Preload(Ref<SubApp> subApp) override {
    auto folder = SubAppMan::GetData(subApp->GetAppId(), true)->GetWritableFolder();
    co_await CatalogKit::LoadCatalogAsync(folder + "/catalog.json", subApp->GetAppId());
  }
  rt::Task<> UnloadAll(Ref<SubApp> subApp) override {
    CatalogKit::RemoveCatalog(subApp->GetAppId());
    co_return;
  }
};

// The meadow, launched as the app does it.
class Meadow : public testing::Test {
 protected:
  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders folders;
  Ref<rt::ScriptedHost> host = New<rt::ScriptedHost>();
  Ref<AppLoader> loader = New<AppLoader>();

  Meadow() {
    host->Answer("util/getSDAvailableSizeByte", "1000000000");
    rt::HostApp::Set(host);
    rt::SceneManager::Reset();
    Kestrum::Zaziv::Core3D::AppCfg3D::InitWithAppId("world.main");
    Kestrum::Zaziv::Core3D::CoreObject::Initialize();
    Kestrum::Zaziv::Core3D::CoreToken::Initialize();
    DidavUrezi::IsPreview = true;
    auto config = New<Kestrum::Zaziv::AppConfig>();
    config->language = DidavUrezi::Language = "fr";
    DidavUrezi::SetAppConfig(config);
    DizerUzevudu::InitNativeHandler();
    ZQV::Impl::ModuleSteps::AddStarts();
    CatalogKit::StartUp();
    ZQV::Scene::SetInstance(Ref<ZQV::Scene::ISceneLoader>(New<SceneLoader>()));
    Ferrowick::FRWKStartup::Run();
    DomainManager::StartEngine(New<HybridScriptEngine>(New<Agent>()));
    SubAppSystem::Initialize();
    SubAppSystem::SetSubAppLoader(loader);
    SubAppSystem::SubAppResPreloader = New<Preloader>();
    loader->scenes = {{"meadow", {"Field"}}};

    auto build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    std::filesystem::copy(build / "games/meadow", folders / "meadow", std::filesystem::copy_options::recursive);
    std::vector<uint8_t> image = ReadGame("meadow");
    folders.Write("meadow/hotfix.dll.bytes", {reinterpret_cast<const char*>(image.data()), image.size()});
    folders.Write("meadow/app.struct.json", R"({"appId":"meadow"})");
    folders.Write("meadow/app.settings.json", "{}");
    folders.Write("meadow/app.version.json", R"({"version":"1.0.0","revision":"1"})");
    SubAppMan::RelationSubPaths["meadow"] = folders / "meadow";
  }
  ~Meadow() override {
    SubAppSystem::ClearEverything();
    DomainManager::ClearEverything();
    SubAppMan::ClearEverything();
    Ferrowick::FRWKStartup::ClearEverything();
    ZQV::Impl::Cleaner::Execute();
    CatalogKit::ClearEverything();
    rt::Assets::TearDown();
    Kestrum::Zaziv::Core3D::CoreToken::ClearEverything();
    Kestrum::Zaziv::Core3D::CoreObject::ClearEverything();
    DidavUrezi::ClearEverything();
    DizerUzevudu::ClearEverything();
    rt::SceneManager::Reset();
    rt::HostApp::Set(nullptr);
  }
  Lines GetWindows(const std::string& layer) {
    Lines names;
    auto container = rt::SceneObject::Find("/UI_Root/Container/" + layer);
    for (const Ref<rt::Transform>& child : container->GetTransform()->GetChildren()) names.push_back(child->GetName());
    return names;
  }
};

TEST_F(Meadow, OpensItsWindowsAndStartsAfreshTheSecondTime) {
  for (int round = 0; round < 2; ++round) {
    host->ClearCalls();
    log.Clear();
    SubAppSystem::Launch("meadow");
    ASSERT_TRUE(loop.RunUntil([] {
      return SubAppSystem::GetCurrentSubApp() &&
             SubAppSystem::GetCurrentSubApp()->GetState() == SubApp::StateValue::Running;
    }));
    Lines milestones = host->GetMilestones();
    std::erase_if(milestones, [](const std::string& line) { return !line.starts_with("20.060."); });
    EXPECT_EQ(milestones, Lines({"20.060.0100 HotfixAssembly.1 | meadow", "20.060.0200 HotfixAssembly.2 | meadow",
                                 "20.060.0300 HotfixAssembly.3 | meadow", "20.060.0400 HotfixAssembly.4 | meadow",
                                 "20.060.0500 HotfixAssembly.5 | meadow", "20.060.0600 HotfixAssembly.6 | meadow",
                                 "20.060.0611 AppCore.1 | meadow", "20.060.0612 AppCore.2 | meadow",
                                 "20.060.0613 AppCore.3 | meadow", "20.060.0614 AppCore.4 | meadow",
                                 "20.060.0615 AppCore.5 | meadow", "20.060.0616 AppCore.6 | meadow",
                                 "20.060.0700 HotfixAssembly.7 | meadow", "20.060.0800 HotfixAssembly.8 | meadow",
                                 "20.060.0900 HotfixAssembly.9 | meadow", "20.060.1000 HotfixAssembly.666 | meadow"}));
    EXPECT_EQ(AppCore::GetStatus(), HotfixStatus::Running);
    EXPECT_TRUE(log.Contains("meadow opens with " + std::to_string(round) + " visits and no dew"));
    EXPECT_TRUE(log.Contains("the meadow says: "));
    EXPECT_EQ(AppCore::GetText("2", "en"), "Hello, meadow!");

    ZQV::Cast::TrySend("meadow", "basket");
    ZQV::Cast::TrySend("meadow", "tip");
    loop.Pass(0.5);
    EXPECT_EQ(GetWindows("WindowLayer"), Lines({"BasketView_Mask", "UI_Win_Basket"}));
    EXPECT_EQ(GetWindows("PopupLayer"), Lines({"UI_Pop_Tip"}));
    auto title = rt::SceneObject::Find("/UI_Root/Container/WindowLayer/UI_Win_Basket/Title");
    EXPECT_EQ(title->GetComponent<rt::Text>()->GetText(), "Panier");
    EXPECT_TRUE(log.Contains("picked 3"));

    EXPECT_TRUE(AppCore::GetUI()->CloseTopView());
    loop.Step();
    EXPECT_EQ(GetWindows("PopupLayer"), Lines());
    rt::SceneObject::Find("/UI_Root/Container/WindowLayer/BasketView_Mask")
        ->GetComponent<rt::Button>()
        ->onClick->Invoke();
    loop.Step();
    EXPECT_EQ(GetWindows("WindowLayer"), Lines());
    EXPECT_TRUE(log.Contains("flower fades"));
    ZQV::Cast::TrySend("meadow", "basket");  // left open
    AppCore::GetTempData()->SetBool("dew", true, true);
    AppCore::GetTempData()->Clear();
    EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());

    rt::CancelToken token = AppCore::GetToken();
    Ferrowick::SWorld::UnloadAllScenes();
    loop.Run(SubAppSystem::GetCurrentSubApp()->UnloadAsync());
    EXPECT_TRUE(token.IsCancelled());
    EXPECT_TRUE(log.Contains("purse goes with 6"));
    EXPECT_TRUE(log.Contains("meadow closes with 0 visitors"));
    EXPECT_TRUE(log.Contains("the gate is stuck"));
    EXPECT_EQ(AppCore::GetStatus(), HotfixStatus::Disposed);
    EXPECT_TRUE(AppCore::GetRes().IsNull());
    EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());
    EXPECT_EQ(rt::Module::All().size(), 1);
  }
}

}  // namespace
