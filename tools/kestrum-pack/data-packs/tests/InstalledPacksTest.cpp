/*
 * Loads the packed content of the game "den" as an installed app has it, in English, and checks
 * that entities get their records from the right data pack. SetUp lays the app into the test's
 * data folder and registers its path. The test then loads both catalogs, sets and prewarms the
 * libraries and starts the simulated world before it loads a template.
 */
#include <filesystem>

#include "foundation/core3d/AppCfg3D.h"
#include "sub-apps/asset-toolkit/tests/Hall.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "tests/support/Games.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/swmp/NimboLibrarySettings.h"

namespace {

using namespace Kestrum::Nimbo::SimWorld;
using asset_toolkit_test::CatalogKit;
using ::Kestrum::Nimbo::SubAppSys::SubAppMan;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;

// The content of the game "den", as the build packs it, is installed.
class InstalledPacksTest : public asset_toolkit_test::HallTest {
 protected:
  void SetUp() override {
    HallTest::SetUp();
    AppCfg3D::InitWithAppId("world.main");
    // A copy, since the files written next must not end up in the build's own output.
    std::filesystem::copy(GetBuiltGames() + "/den", folders / "data/den", std::filesystem::copy_options::recursive);
    for (const char* name : {"hotfix.dll.bytes", "app.settings.json", "app.struct.json"})
      folders.Write(std::string("data/den/") + name, "{}");
    folders.Write("data/den/app.version.json", R"({"version":"1.0.0","revision":"1"})");
    SubAppMan::RelationSubPaths["den"] = folders / "data/den";
    ::Kestrum::Nimbo::SubAppSys::SubAppManUtil::CheckInit();
  }
  void TearDown() override {
    SimWorldMan::TearDown();
    AppCfg3D::Default = nullptr;
    HallTest::TearDown();
  }
};

TEST_F(InstalledPacksTest, EntitiesAreAsTheirGroupAndLanguageHaveThem) {
  using ::Kestrum::Zaziv::DidavUrezi;
  // Set before the catalogs are loaded and addresses are resolved: in English "$bear.template"
  // stands for "en_bear.template".
  config->language = DidavUrezi::Language = "en";
  ASSERT_TRUE(loop.Run(CatalogKit::LoadCatalogAsync(folders / "data/den/catalog.json", "den")));
  ASSERT_TRUE(loop.Run(CatalogKit::LoadSubCatalogAsync(folders / "data/den/res#lang_en/en_catalog.json", "den", "en")));
  auto settings = rt::New<Nimbo::NimboLibrarySettings>("den");
  EXPECT_TRUE(log.Contains("NimboLibraryManifest Loaded"));
  SWMP::LibrarySettings::SetSettings(settings);
  settings->PrewarmLibraries();
  EXPECT_TRUE(log.Contains("NimboLibrarySettings 预热完成"));
  SimWorldMan::RunSetupProcedure(rt::New<SetupOptions>(), nullptr, nullptr);
  for (auto [address, state] : {std::pair{"bear.template", "Sleeping"}, {"$bear.template", "Reading"}}) {
    auto bear = settings->GetResourceManager()->Load<rt::SceneObject>(address)->GetResult<rt::SceneObject>();
    ASSERT_TRUE(bear) << address;
    rt::Ref<SWEntity> entity = bear->GetComponent<SWEntity>();
    // Rules out that the records still lie in the template, where the state below would be right
    // without a pack.
    EXPECT_FALSE(entity->GetKey().empty()) << "its records lie in a pack";
    ASSERT_TRUE(entity->entityConf) << address;
    EXPECT_EQ(entity->entityConf->initState, state);
  }
  // An app may have none.
  rt::New<Nimbo::NimboLibrarySettings>("lair");
  // A missing manifest is logged by the constructor and does not throw. The message says that the
  // file does not exist.
  EXPECT_TRUE(log.Contains("NimboLibraryManifest 文件不存在"));
}

}  // namespace
