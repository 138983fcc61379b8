/*
 * Tests how a built-in 2D module gets from the package to the disk, how a waiting update is merged
 * into it, and how records, settings, host answers and scripts are handled. The fixture writes
 * small modules whose files hold one word, "package", "disk" or "update", so Served shows which
 * source won, while Record shows what the version file claims. Start plays a new launch: it clears
 * static state, then initializes the built-in modules before the cached ones. What a launch has to
 * see must therefore be on disk before Start, and failures are provoked by blocking a file's path.
 */
#include <set>
#include <thread>

#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaEnvironment.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/AppUtil.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/app-data/VersionCache.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace app_data_test {
using namespace Kestrum::App;
using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
using Files = SubAppManageUtil;
using Texts = std::vector<std::string>;

// These folders end in a slash because file names are appended to them directly. They stand for
// the package, the persistent copy of Main and the update that waits to be merged into it.
const std::string kPackage = "app/base.apk/assets/E2dApp/";
const std::string kMain = "data/E2dApp/Main/";
const std::string kWaiting = "cache/app_temp/Main/";
// Mixes files at the top with files in folders, so a test that blocks one name after the other
// makes a copy fail early, midway and late. The file in res#lang_fr goes with the key "fr" of the
// records.
const Texts kNames{"bundles/a", "catalog_ab.json", "entries.json", "res#lang_fr/b", "res/sounds/c"};

class AppDataTest : public testing::Test {
 protected:
  // The members are constructed before this body runs, so app can already be written to. The
  // package holds version 1.1.9, and the tests choose their older and newer versions around it.
  AppDataTest() {
    WriteModule(kPackage + "Main/", "package", "1.1.9");
    Configure("COPY_BUILD_IN_MODULE={\"Main\"}");
  }
  // The host is static state, so one that a test has set is removed before the next test runs.
  ~AppDataTest() override { rt::HostApp::Set(nullptr); }

  void Configure(const std::string& properties) {
    app.Write(kPackage + "Config/application.properties.txt", properties);
  }
  // Each key's hash is the version.
  void WriteRecord(const std::string& folder, const std::string& version, const Texts& keys,
                   const std::string& more = "") {
    std::string hashes;
    for (auto& key : keys)
      hashes += fmt::format(R"({}{{"Key":"{}","FileHash":"{}"}})", hashes.empty() ? "" : ",", key, version);
    // Doubled braces print as one. The text in more is inserted as it is and has to bring its own
    // comma, which is why "damaged" yields a record that is not valid JSON. Version 1.2.0 with the
    // key base gives {"VersionCode":"1.2.0","KeyHashs":[{"Key":"base","FileHash":"1.2.0"}]}.
    app.Write(folder + "app.version.json",
              fmt::format(R"({{"VersionCode":"{}",{}"KeyHashs":[{}]}})", version, more, hashes));
  }
  void WriteModule(const std::string& folder, const std::string& text, const std::string& version,
                   const std::string& more = "") {
    for (auto& name : kNames) app.Write(folder + name, text);
    WriteRecord(folder, version, {"base", "fr"}, more);
  }
  // Starts the 2D layer as a new process would.
  void Start() {
    PackageAssetsLoader::ClearEverything();
    rt::File::Delete(app / "data/_pkr.cache");
    DidavUrezi::SetAppConfig(rt::New<Kestrum::Zaziv::AppConfig>());
    PackageAssetsLoader::Initialize();
    // The old settings are dropped before the modules initialize, so the test's latest Configure
    // decides what is copied and merged.
    AppConfig::ReSet();
    Files::CheckInit();
    Cache::VersionCache::ClearEverything();
    BuildInModulesCtrl::ClearEverything();
    CacheModulesCtrl::ClearEverything();
    loop.Run(BuildInModulesCtrl::Initialize());
    // Runs after the built-in modules are done, because a partial update is laid over the copy
    // that they prepare.
    loop.Run(CacheModulesCtrl::Initialize());
  }
  static rt::Ref<IBuildInModule> Main() { return BuildInModulesCtrl::GetBuildInModule("Main"); }
  // Gives what the files of the copy in use say, each text once.
  static std::string Served() {
    // The set sorts and drops repeats, so a mixture reads "package+update" whatever the order of
    // the files, and a single word proves that the five files have one source.
    std::set<std::string> texts;
    for (auto& name : kNames)
      texts.insert(Files::ReadAllText(Main()->GetResourceRoot() + "/" + name, Main()->GetUseStreamingAssetsPath()));
    return rt::Join("+", Texts(texts.begin(), texts.end()));
  }
  // Gives the record on disk: "1.2.0 base:1.2.0 fr:1.1.9".
  std::string Record() {
    // Dereferences the result at once, so a readable record has to exist in the folder.
    auto record = Files::LoadSubAppVersionInfo(app / kMain, false);
    std::string text = record->VersionCode + (record->IsBuildInModule ? " built in" : "");
    for (auto& part : record->KeyHashs) text += " " + part.Key + ":" + part.FileHash;
    return text;
  }
  // Puts a folder where the file has to go.
  void Block(const std::string& name) {
    // The file x keeps a folder at the file's own path, so a copy or merge that wants to write the
    // file there fails at exactly this name.
    rt::File::Delete(app / (kMain + name));
    app.Write(kMain + name + "/x", "");
  }

  rt::LogCapture log;
  test::TempAppFolders app;
  rt::TestLoop loop;
};

TEST_F(AppDataTest, TheLaunchUsesThePersistentCopyOnlyWhenItIsCurrent) {
  const std::string builtIn = R"("IsBuildInModule":true,)";
  struct Case {
    std::string version, more, lost, served;
  };
  // 1.1.10 beats the package's 1.1.9, so the parts are compared as numbers; as text it would sort
  // lower. An equal version stays when it is marked as built in and gives way when it carries
  // another revision. 1.2.0 loses as well once a folder is missing or its record cannot be parsed.
  for (const Case& c : std::vector<Case>{{"1.2.0", builtIn, "", "disk"},
                                         {"1.1.10", "", "", "disk"},
                                         {"1.1.8", "", "", "package"},
                                         {"1.1.9", builtIn, "", "disk"},
                                         {"1.1.9", R"("Revision":"2",)", "", "package"},
                                         {"1.2.0", builtIn, "res#lang_fr", "package"},
                                         {"no number", "", "", "package"},
                                         {"1.2.0", "damaged", "", "package"}}) {
    SCOPED_TRACE(c.version + c.more + c.lost);
    WriteModule(kMain, "disk", c.version, c.more);
    // The record still claims 1.2.0 with the key fr, so the newer version alone must not be enough
    // to keep the copy.
    if (!c.lost.empty()) rt::Directory::Delete(app / (kMain + c.lost));
    Start();
    // Holds for the lost cases too: the package's files are copied out again and then served from
    // the disk, not read from the package.
    EXPECT_FALSE(Main()->GetUseStreamingAssetsPath());
    EXPECT_EQ(Served(), c.served);
    // The package's record carries no built-in mark, so "built in" here shows that copying out
    // adds it.
    if (c.served == "package") EXPECT_EQ(Record(), "1.1.9 built in base:1.1.9 fr:1.1.9");
  }
  // Works on what the last case left behind, a fresh copy of 1.1.9 beside the package's own 1.1.9.
  EXPECT_TRUE(Main()->CheckUseSteam()) << "without revisions an equal version is not current";
}

TEST_F(AppDataTest, ModulesThatAreNotMarkedStayInThePackage) {
  // Replaces the fixture's properties, so Main is no longer marked for copying. It is not in this
  // list either and still has to count as built in.
  Configure("BUILD_IN_MODULE={\"Framework\",\"Extra\"}");
  Start();
  EXPECT_EQ(Served(), "package");
  EXPECT_EQ(Main()->GetVersion()->VersionCode, "1.1.9");
  EXPECT_TRUE(BuildInModulesCtrl::IsBuildInModule("Main"));
  EXPECT_FALSE(rt::Directory::Exists(app / kMain));
  EXPECT_EQ(BuildInModulesCtrl::GetBuildInModule("Framework")->GetFolderName(), "E2dFramework/Framework");

  auto world = rt::New<WorldBuildInModule>();
  world->SetSubappID("Town");
  world->SetFolderName("E2dApp/Main");
  // Sends the copy below common instead of the usual persistent folder. The folder name picks the
  // source in the package and is also appended to the new root, which gives common/E2dApp/Main.
  world->ResourceRootersistantDataReplace = app / "common";
  BuildInModulesCtrl::AddBuildInModule(world);
  loop.Run(world->CheckCopyFromStreamingAssets(true, true, true));
  EXPECT_TRUE(Files::IsValid(app / "common/E2dApp/Main", false));
  // Takes away the modules of one type, so Town goes while Extra, which came from the settings,
  // stays.
  BuildInModulesCtrl::ReMoveBuildInModuleByType(EModuleType::WorldBuildInModule);
  EXPECT_FALSE(BuildInModulesCtrl::GetBuildInModule("Town"));
  EXPECT_TRUE(BuildInModulesCtrl::GetBuildInModule("Extra"));
}

TEST_F(AppDataTest, ACopyThatFailsAtAnyFileIsMadeAgain) {
  for (auto& name : kNames) {
    SCOPED_TRACE(name);
    // The revision makes the equal version 1.1.9 outdated, so the launch has to copy and runs into
    // the blocked name.
    WriteModule(kMain, "disk", "1.1.9", R"("Revision":"2",)");
    Block(name);
    Start();
    EXPECT_TRUE(Main()->GetUseStreamingAssetsPath());
    // A copy that broke off must not leave a valid version behind, or the next launch would take
    // the half-filled folder for a finished one.
    EXPECT_FALSE(Files::IsValidVersion(app / kMain, false));
    rt::Directory::Delete(app / (kMain + name));
    Start();
    EXPECT_FALSE(Main()->GetUseStreamingAssetsPath());
    EXPECT_EQ(Served(), "package");
  }
}

TEST_F(AppDataTest, AWaitingLanguageIsLaidOverThePackagesFiles) {
  // Keeps Start from merging by itself, so the state before the merge can be checked first.
  Configure("application.enableAutoSyncCacheModules=no");
  app.Write(kWaiting + "res#lang_fr/b", "update");
  WriteRecord(kWaiting, "0.0.0", {"fr", "de"});
  Start();
  // Neither a repeated id nor one without waiting files does harm: Other gets a record whose
  // IsDownloadDone is 0. The list of ids stays empty at this point, since the merge is what fills
  // it.
  CacheModulesCtrl::AddCacheModules({"Main", "Other", "Main"});
  EXPECT_EQ(CacheModulesCtrl::CacheModuleIDs, Texts());
  EXPECT_EQ(CacheModulesCtrl::GetCacheModule("Main")->GetMergeBundlesSubAppDat()->GetMD5("de"), "0.0.0");
  EXPECT_EQ(CacheModulesCtrl::GetCacheModule("Other")->GetMergeBundlesSubAppDat()->IsDownloadDone, 0);
  EXPECT_EQ(Served(), "package");

  loop.Run(CacheModulesCtrl::CheckCopyFromCacheAssetsAsync());
  EXPECT_EQ(Served(), "package+update");
  // The update brings part of the module, so VersionCode and base stay at 1.1.9. The key fr is
  // overwritten, even by the lower 0.0.0, and de is appended.
  EXPECT_EQ(Record(), "1.1.9 base:1.1.9 fr:0.0.0 de:0.0.0");
  EXPECT_EQ(CacheModulesCtrl::CacheModuleIDs, Texts{"Main"}) << "the next launch has to load it anew";
  EXPECT_FALSE(BuildInModulesCtrl::IsBuildInModule("Main"));
  EXPECT_FALSE(rt::Directory::Exists(app / kWaiting));
}

TEST_F(AppDataTest, AMergeThatFailsAtAnyFileChangesNothingAndIsMadeAgain) {
  for (auto& name : kNames) {
    SCOPED_TRACE(name);
    rt::Directory::Delete(app / kMain);
    Start();
    // Written after Start, because automatic merging is on here and the launch would otherwise use
    // the update up before the name is blocked.
    WriteModule(kWaiting, "update", "1.2.0");
    // Replaces the record by one without fr. After the merge fr must still read 1.1.9, which shows
    // that keys are merged one by one.
    WriteRecord(kWaiting, "1.2.0", {"base"});
    Block(name);
    loop.Run(CacheModulesCtrl::CheckCopyFromCacheDirs());
    EXPECT_TRUE(log.Contains("The update of Main cannot be merged"));
    // The record keeps its old hash although some files may have been written already, so the next
    // launch still sees an update to merge.
    EXPECT_EQ(Files::ReadData(app / kMain)->GetMD5("base"), "1.1.9");
    rt::Directory::Delete(app / (kMain + name));
    Start();
    EXPECT_EQ(Served(), "update");
    EXPECT_EQ(Main()->GetVersion()->GetMD5("base"), "1.2.0");
    EXPECT_EQ(Main()->GetVersion()->GetMD5("fr"), "1.1.9");
  }
}

TEST_F(AppDataTest, ACopyOutAndAMergeOfOneModuleDoNotMix) {
  Configure("application.enableAutoSyncCacheModules=no");
  // Time flies: most files wait for the next frame.
  std::jthread clock([](std::stop_token end) {
    while (!end.stop_requested()) rt::Time::MoveManualClock(0.1);
  });
  auto copy = [] { return Main()->TryCopyFromStreamingAssetsFolderTask(); };
  auto merge = [] { return CacheModulesCtrl::GetCacheModule("Main")->TryCopyFromCacheAssetsFolderTask(); };
  for (bool isCopyFirst : {true, false}) {
    SCOPED_TRACE(isCopyFirst);
    rt::Task<> first;
    // A task that finishes within its first call leaves nothing to overlap with, so the setup is
    // repeated until the first one is still waiting.
    do {
      rt::Directory::Delete(app / kMain);
      Start();
      CacheModulesCtrl::AddCacheModules({"Main"});
      WriteModule(kWaiting, "update", "1.2.0");
      first = isCopyFirst ? copy() : merge();
    } while (first.IsCompleted());
    // Starts while the first task is suspended. In either order the update has to win: a late copy
    // must not put 1.1.9 over the merged 1.2.0, and a late merge must not be overwritten by the
    // rest of the copy.
    const rt::Task<> second = isCopyFirst ? merge() : copy();
    loop.Run(first);
    loop.Run(second);
    EXPECT_EQ(Served(), "update");
    EXPECT_EQ(Record(), "1.2.0 base:1.2.0 fr:1.2.0");
  }
}

TEST_F(AppDataTest, AnUpdateIsMergedWhereItsModuleIsServed) {
  Configure("application.enableAutoSyncCacheModules=no");
  Start();
  // The host has a folder for all games, and one elsewhere for the game that runs. That brings a module along.
  Info::IsGameDataPath = true;
  Info::GameDataPath = app / "host";
  Info::GamePath = app / "games/isle";
  Info::LoadGameData = rt::New<LoadGameData>();
  Info::LoadGameData->ident = "isle";
  auto town = rt::New<WorldBuildInModule>();
  town->SetSubappID("Town");
  town->SetFolderName("E2dApp/Town");
  town->ResourceRootersistantDataReplace = app / "common";
  town->SetUseStreamingAssetsPath(false);
  BuildInModulesCtrl::AddBuildInModule(town);
  // One module for each way to find a root: a built-in one below data, one with a replaced root,
  // the running game, whose id equals ident and which gets GamePath itself, and an unknown id,
  // which becomes a folder below GameDataPath, as barn becomes host/barn.
  const std::pair<const char*, const char*> roots[] = {{"Framework", "data/E2dFramework/Framework"},
                                                       {"Town", "common/E2dApp/Town"},
                                                       {"isle", "games/isle"},
                                                       {"barn", "host/barn"}};
  for (const char* id : {"Another", "Framework", "Town", "isle", "barn"})
    WriteModule(std::string("host/app_temp/") + id + "/", "update", "2.0.0");
  app.Write("host/Another/entries.json/x", "");  // this one cannot be merged, and holds up none of the others
  loop.Run(CacheModulesCtrl::CheckCopyFromCacheDirs());
  for (const auto& [id, root] : roots) {
    SCOPED_TRACE(id);
    EXPECT_EQ(BuildInModulesCtrl::GetResourceRoot(id), app / root);
    EXPECT_TRUE(Files::IsValid(app / root, false));
    EXPECT_FALSE(rt::Directory::Exists(app / (std::string("host/app_temp/") + id)));
  }
  // The update that failed stays in its waiting folder, so a later call can try again.
  EXPECT_TRUE(rt::Directory::Exists(app / "host/app_temp/Another"));
  // The id becomes part of a path, so one that climbs out of the folder is refused with an
  // exception.
  EXPECT_THROW(BuildInModulesCtrl::GetResourceRoot("../x"), rt::ArgumentException);
}

TEST_F(AppDataTest, OnlyACompleteUpdateIsMerged) {
  Configure("");
  // The first record says that the download is not done, the second cannot be parsed. Both must
  // leave the module as it was.
  for (const char* more : {R"("IsDownloadDone":0,)", "damaged"}) {
    WriteModule(kWaiting, "update", "1.2.0", more);
    Start();
    EXPECT_EQ(Served(), "package");
  }
  WriteModule(kWaiting, "update", "1.2.0");
  // Would turn up on the disk if the package were copied out before the merge.
  app.Write(kPackage + "Main/unused", "");
  Start();
  EXPECT_EQ(Served(), "update");
  EXPECT_EQ(Record(), "1.2.0 base:1.2.0 fr:1.2.0");
  EXPECT_FALSE(rt::File::Exists(app / (kMain + "unused"))) << "a whole update needs nothing of the package";
  EXPECT_THROW(rt::New<CacheModule>("x", "../x")->GetTempResourceRoot(), rt::IOException);
}

TEST_F(AppDataTest, RecordsAreSharedUntilTheyChangeOrAreEvicted) {
  Start();
  auto first = Files::ReadData(app / kMain);
  EXPECT_EQ(Files::ReadData(app / kMain), first);
  WriteRecord(kMain, "3.0", {});
  // Two writes in quick succession can carry the same time. The clearly different one makes the
  // change visible, and being older than the cached time it shows that a difference counts, not a
  // later date.
  rt::File::SetLastWriteTime(app / (kMain + "app.version.json"), rt::DateTime(2001, 1, 1));
  auto changed = Files::ReadData(app / kMain);
  EXPECT_EQ(changed->VersionCode, "3.0");

  std::vector<Files::VersionInfo> others;
  // Main is read again in each round and so stays among the recently used. With it, 21 records
  // have been read, and the check below finds "1" still shared and "0" dropped, so twenty are
  // kept.
  for (int i = 0; i < 20; ++i) {
    Files::SaveData(app / std::to_string(i), first);
    others.push_back(Files::ReadData(app / std::to_string(i)));
    EXPECT_EQ(Files::ReadData(app / kMain), changed);
  }
  // Has to come before the check of "0", because reading that one anew pushes out the next oldest,
  // which is "1". The vector keeps the old objects alive, so a new record cannot get the address
  // of a dropped one.
  EXPECT_EQ(Files::ReadData(app / "1"), others[1]);
  EXPECT_NE(Files::ReadData(app / "0"), others[0]);

  const std::string packaged = Files::StreamingAssetDataPath + "/E2dApp/Main";
  // Writing into the package is refused with a log entry, and the read below still finds 1.1.9
  // instead of 3.0.
  Files::SaveData(packaged, changed);
  EXPECT_TRUE(log.Contains("StreamingAssets路径不允许写入！"));
  EXPECT_EQ(Files::ReadData(packaged)->VersionCode, "1.1.9");
  EXPECT_FALSE(Files::ReadData(app / "nowhere"));
}

TEST_F(AppDataTest, ThePlatformsPropertiesGoFirst) {
  Configure("application.project_name = general\napplication.moduleName=m");
  // Overrides one key of the general file. moduleName is missing here, so it still comes from
  // there.
  app.Write(kPackage + "Config/application.android.properties.txt", "application.project_name=phone");
  app.Write(kPackage + "Config/application.json", R"({"DEBUG_MODULE":true,"BUILD_IN_MODULE":{"a":"1"}})");
  Start();
  EXPECT_EQ(Info::GetPackageCode(), "phone");
  EXPECT_EQ(AppConfig::GetApp()->GetString("moduleName", ""), "m");
  EXPECT_TRUE(AppConfig::GetJsonData()->DEBUG_MODULE);
  EXPECT_EQ(AppConfig::GetJsonData()->BUILD_IN_MODULE.at("a"), "1");
}

TEST_F(AppDataTest, TheHostTellsOfItselfAndTheNetwork) {
  auto host = rt::New<rt::ScriptedHost>();
  rt::HostApp::Set(host);
  // The answer is JSON text packed into a JSON string, so the quote in the device model has to
  // survive two rounds of unescaping.
  host->Answer("base/getAppConfig",
               Kestrum::Brio::KSJson::Serialize(R"({"ram":512,"language":"fr","deviceModel":"7\" tablet"})"));
  DidavUrezi::SetAppConfig(nullptr);
  Info::Initialize();
  EXPECT_EQ(Info::DeviceRamSize, 512);
  EXPECT_EQ(DidavUrezi::GetAppConfig()->deviceModel, "7\" tablet");

  EXPECT_TRUE(AppUtil::IsNetEnabled());
  host->Answer("util/getNetworkType", "无网络");
  EXPECT_FALSE(AppUtil::IsNetEnabled());
  // IsMobileNet goes by this stored state, while the host still reports no network.
  // FreshNetworkType then replaces the state with the host's answer.
  Info::NetState = "4G";
  EXPECT_TRUE(AppUtil::IsMobileNet());
  AppUtil::FreshNetworkType();
  EXPECT_EQ(Info::NetState, "无网络");
  // One slash joins the parts, however many the neighbours bring along.
  EXPECT_EQ(AppUtil::UrlCombine("http://a/", {"/b/", "c"}), "http://a/b/c");
}

TEST_F(AppDataTest, ScriptsReadWhereGamesLieAndDoNotChooseIt) {
  Info::GameDataPath = "/games";
  const auto lua = rt::New<rt::LuaEnvironment>();
  EXPECT_EQ(lua->DoString("return Kestrum.App.Info.GameDataPath").at(0).ToString(), "/games");
  // The assignment has to raise an error in the script; one that was silently ignored would fail
  // here too.
  for (const char* name : {"GameDataPath", "GameRecordDataPath", "GamePath"})
    EXPECT_THROW(lua->DoString("Kestrum.App.Info." + std::string(name) + " = '/photos'"), rt::LuaException) << name;
  lua->Dispose();
}

}  // namespace app_data_test
