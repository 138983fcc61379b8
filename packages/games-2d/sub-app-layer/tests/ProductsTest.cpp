#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "games-2d/framework/Global.h"
#include "games-2d/sub-app-layer/AudioNeighbour.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "games-2d/sub-app-layer/products/ProductUtil.h"
#include "games-2d/sub-app-layer/products/Products.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/prefs/Preferences.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Modules::SubAppSys {
namespace {

using App::BuildInModulesCtrl;
using App::Info;
using Prefs::Preferences;
using Texts = std::vector<std::string>;

class ProductsTest : public testing::Test {
 protected:
  ProductsTest() {
    rt::HostApp::Set(host);
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    Zaziv::PackageReader::PackageAssetsLoader::Initialize();
    App::SubAppManageUtil::CheckInit();
    SetEntry("{}");
    app.Write("modules/Cards/catalog_ab.json", "");
    app.Write("modules/Cards/res/a.txt", "");
  }
  ~ProductsTest() override { rt::HostApp::Set(nullptr); }

  void SetEntry(const std::string& options) {
    app.Write("game/entries.json", R"([{"resKey":"a.scene","options":)" + options + "}]");
    app.Write("game/catalog_ab.json", "");
  }
  rt::Ref<App::LoadGameData> Game(const std::string& graftType = "") {
    auto data = rt::New<App::LoadGameData>();
    data->ident = "e2dWorld-game";
    data->subpkgPath = app / "game";
    data->language = "en";
    data->graftType = graftType;
    data->packageType = "1";
    return data;
  }
  template <class Product>
  bool Update(const rt::Ref<App::LoadGameData>& data) {
    BuildInModulesCtrl::ClearEverything();
    App::CacheModulesCtrl::ClearEverything();
    return loop.Run(rt::New<Product>()->OnUpdateWorldInfos(data));
  }
  // Saves a value as a game does, and gives the file's name below the persistent data.
  std::string Save() {
    Preferences::GetPreferences("progress")->SetInt("level", 3);
    EXPECT_TRUE(Preferences::GetPreferences("progress")->Save());
    const std::string root = app / "data/SaveData/";
    for (const auto& file : rt::Directory::GetFiles(root, "progress.dat", rt::Directory::Search::AllBelow)) {
      if (file.starts_with(Info::GameRecordDataPath)) return file.substr(root.size());
    }
    return "none";
  }
  static int Level() { return Preferences::GetPreferences("progress")->GetInt("level"); }

  rt::LogCapture log;
  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
};

using namespace Products;

TEST_F(ProductsTest, EachLineKeepsItsSavesInItsOwnFolder) {
  EXPECT_TRUE(Update<PxtProduct>(Game()));
  EXPECT_EQ(Save(), "GRAFT_PXT/progress.dat");
  EXPECT_TRUE(Info::IsMix);
  EXPECT_TRUE(Update<DlmProduct>(Game()));
  EXPECT_EQ(Save(), "GRAFT_DLM/progress.dat");
  EXPECT_TRUE(Update<DlmTestOldProduct>(Game()));
  EXPECT_EQ(Info::GetGameType(), App::EGameType::Single);
  EXPECT_TRUE(Update<Recommends::VyrRecommend>(Game()));
  EXPECT_EQ(Save(), "GRAFT_VYR/progress.dat");
  const auto data = Game();
  EXPECT_TRUE(Update<WorldProduct>(data));
  EXPECT_EQ(Save(), "e2dWorld-game/progress.dat");
  EXPECT_EQ(data->ident, "game");
  EXPECT_FALSE(Info::IsMix);
}

TEST_F(ProductsTest, AWorldGameBeginsWithoutSavesOnlyWhenItIsNew) {
  auto launch = [&](int first, const std::string& folder) {
    const auto data = Game();
    data->first = first;
    data->gameRecordDataPath = folder;
    EXPECT_TRUE(Update<WorldProduct>(data));
    return Level();
  };
  for (const std::string& folder : {std::string(), app / "data/SaveData/own//"}) {
    launch(0, folder);
    Save();
    EXPECT_EQ(launch(0, folder), 3);
    EXPECT_EQ(launch(1, folder), 0);
  }
  EXPECT_EQ(Info::GameRecordDataPath, app / "data/SaveData/own");
  // A folder that holds the saves of others is never deleted.
  app.Write("data/SaveData/other/progress.dat", "other");
  for (const char* folder : {"data/SaveData", "data/", "game"}) {
    launch(1, app / folder);
    EXPECT_TRUE(rt::File::Exists(app / "data/SaveData/other/progress.dat") &&
                rt::File::Exists(app / "game/entries.json"));
  }
  for (const char* name : {"", "..", "../../game"}) {
    const auto data = Game();
    data->first = 1;
    data->ident = name;
    EXPECT_ANY_THROW(Update<WorldProduct>(data)) << name;
  }
}

TEST_F(ProductsTest, NeitherAMissingFolderNorAFileInItsPlaceCostsSaves) {
  const rt::ScriptFiles::OwnWork phone(false);
  app.Write("data/SaveData", "left there by a script");
  for (const std::string& folder : {std::string(), app / "records/a new child/game"}) {
    rt::ScriptFiles::SetGiven({});
    const auto data = Game();
    data->gameRecordDataPath = folder;
    EXPECT_TRUE(Update<WorldProduct>(data));
    Preferences::GetPreferences("progress")->SetInt("level", 3);
    EXPECT_TRUE(Preferences::GetPreferences("progress")->Save());
  }
}

TEST_F(ProductsTest, SavesGoToTheChildThatPlaysFirst) {
  auto launch = [&](bool isWorld, const std::string& child) {
    const auto data = Game("GRAFT_VYR");
    data->babyID = child;
    EXPECT_TRUE(isWorld ? Update<WorldVyrProduct>(data) : Update<VyrProduct>(data));
    return Level();
  };
  for (const bool isWorld : {false, true}) {
    SCOPED_TRACE(isWorld);
    rt::Directory::Delete(app / "data/SaveData");
    launch(isWorld, "");
    Save();
    app.Write("data/SaveData/GRAFT_VYR/deep/er/a.dat", "a");
    // An earlier move was killed on its way.
    app.Write("data/SaveData/GRAFT_VYR_7.moving/b/b.dat", "b");
    EXPECT_EQ(launch(isWorld, "7"), 3);
    EXPECT_EQ(rt::File::ReadAllText(app / "data/SaveData/GRAFT_VYR_7/deep/er/a.dat"), "a");
    EXPECT_EQ(rt::File::ReadAllText(app / "data/SaveData/GRAFT_VYR_7/b/b.dat"), "b");
    EXPECT_FALSE(rt::Directory::Exists(app / "data/SaveData/GRAFT_VYR/deep"));
    EXPECT_EQ(launch(isWorld, "8"), 0);
    EXPECT_EQ(launch(isWorld, "7"), 3);
  }
}

TEST_F(ProductsTest, GamesNeedTheModulesThatTheyName) {
  const App::ModulePathInfo cards{"Cards", app / "modules/Cards", ""}, bad{"Cards", app / "modules", ""};
  using Paths = std::vector<App::ModulePathInfo>;
  struct Case {
    const char* modules;
    Paths paths;
    std::string results;  // of the lines World, Vyr, Dlm and DlmTest
  };
  for (const Case& each : std::vector<Case>{{R"([])", {}, "++-+"},
                                            {R"(["Common"])", {}, "++--"},
                                            {R"(["Common","Cards"])", {}, "+---"},
                                            {R"(["Common","Cards"])", {cards}, "+++-"},
                                            {R"(["Cards"])", {cards}, "++++"},
                                            {R"(["Cards"])", {bad}, "----"},
                                            {R"(["Cards","Dice"])", {cards}, "----"}}) {
    SCOPED_TRACE(each.modules);
    SetEntry(std::string(R"({"Modules":)") + each.modules + "}");
    const auto data = Game();
    data->pkgPaths = each.paths;
    std::string results;
    for (const bool isGood :
         {Update<WorldProduct>(data), Update<VyrProduct>(data), Update<DlmProduct>(data), Update<DlmTestProduct>(data)})
      results += isGood ? '+' : '-';
    EXPECT_EQ(results, each.results);
  }
}

TEST_F(ProductsTest, AGameWithoutALanguageAndItsModulesAreChinese) {
  app.Write("modules/Cards/res#lang_zh/a.txt", "");
  SetEntry(R"({"Modules":["Cards"]})");
  const auto data = Game();
  data->language = "";
  data->pkgPaths = {{"Cards", app / "modules/Cards", ""}};
  EXPECT_TRUE(Update<WorldProduct>(data));
}

TEST_F(ProductsTest, AWorldGameBringsItsSharedModulesAndTakesTheVolumes) {
  SetEntry(R"({"WolrdBuildInModules":["Tools","Common"],"PackageCode":"P"})");
  host->Answer("business/gameSoundSetting", R"({"bgVolume":0.25,"soundEffectVolume":0.5})");
  std::string volumes;
  const AudioNeighbour real = AudioNeighbour::Get();
  AudioNeighbour::Get().setVolumes = [&](float effects, float music) {
    volumes = fmt::format("{} {}", effects, music);
  };
  const auto data = Game("GRAFT_VYR");
  data->basepkgPath = app / "modules/Common";
  EXPECT_TRUE(loop.Run(SubAppInfo::UpdateWorldInfos(data)));
  AudioNeighbour::Get() = real;
  EXPECT_EQ(volumes, "0.5 0.25");
  EXPECT_EQ(Framework::App::Global::AudioConfig.bgVolume, 0.25f);
  EXPECT_EQ(Info::GetPackageCode(), "P");
  EXPECT_EQ(BuildInModulesCtrl::GetBuildInModule("Tools")->GetResourceRoot(),
            app / "game/BuildInResources/E2dApp/Tools");
  EXPECT_EQ(BuildInModulesCtrl::GetBuildInModule("Common")->GetResourceRoot(), app / "modules/Common");
}

TEST(ProductUtil, NamesTheFoldersOfLanguages) {
  Texts names;
  for (const char* code : {"zh", "zht", "id", "en", "fr"})
    names.push_back(Utils::ProductUtil::GetLanguageRootPath(code));
  EXPECT_EQ(names, (Texts{"res#lang_zh", "res#lang_zh", "res#lang_in", "res", "res#lang_fr"}));
}

}  // namespace
}  // namespace Kestrum::Modules::SubAppSys
