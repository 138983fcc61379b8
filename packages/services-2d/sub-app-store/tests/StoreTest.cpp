#include "engine/core/StateReset.h"
#include "engine/tasks/Turn.h"
#include "engine/text/Json.h"
#include "services-2d/sub-app-store/data/BundleServerInfo.h"
#include "services-2d/sub-app-store/data/MissingArchives.h"
#include "services-2d/sub-app-store/tests/Shop.h"

namespace store_test {
namespace {

using Fault = rt::HostDownloader::Fault;
using StoreTest = Shop;
constexpr Kind kKinds[] = {Kind::Bundle, Kind::Single, Kind::Native};

std::string KeysOf(const BundleSubAppDataModel::Archives& archives) {
  Texts keys;
  for (auto& archive : archives) keys.push_back(archive->Key);
  return rt::Join(" ", keys);
}

TEST_F(StoreTest, AModuleIsFetchedPastBadAddressesAndThenNeedsNoUpdate) {
  auto archives = ServeVersion("1");
  archives[0].paths.insert(archives[0].paths.begin(), "/missing.zip");
  archives[2].paths.insert(archives[2].paths.begin(), archives[3].paths[0]);  // another file than its hash says
  Offer("1.0.0", {archives[0], archives[2]});
  for (Kind kind : kKinds) {
    SCOPED_TRACE(int(kind));
    store->Delete("garden");
    EXPECT_EQ(store->GetModuleSizeByte("garden"), 200);
    Texts steps;
    Downloader downloader = Start(kind);
    downloader->SetSetpCallbacks([&](const std::string& key) { steps.push_back("<" + key); },
                                 [&](const std::string& key) { steps.push_back(key + ">"); });
    ASSERT_EQ(Finish(downloader), "");
    EXPECT_EQ(rt::Join(" ", steps), kind == Kind::Bundle ? "" : "<base base> <en en>");
    EXPECT_TRUE(!progress.empty() && (kind == Kind::Native || std::ranges::is_sorted(progress)));
    EXPECT_EQ(downloader->GetProgress(), 1);
    EXPECT_EQ(Read(kGarden).size(), 7u);
    EXPECT_EQ(Read(kGarden)["res/a"], "1");
    EXPECT_FALSE(loop.Run(store->NeedsUpdate("garden")));
    EXPECT_TRUE(store->CheckMD5("garden", false) && store->CheckVersion("garden", false));
    EXPECT_EQ(store->GetModuleSizeByte("garden"), 0);
    EXPECT_FALSE(rt::Directory::Exists(app / "data/E2dApp/.replacing"));
    downloader->Dispose();
    EXPECT_FALSE(downloader->GetException());
    EXPECT_EQ(Finish(Start(kind)), kind == Kind::Bundle ? "没有可以下载的内容" : "[DataEmpty] 没有下载内容");
  }
}

TEST_F(StoreTest, EntriesStayInsideTheFolderAndBringNeitherRecordNorCode) {
  const Content files{{"garden/entries.json", "1"},
                      {"catalog_ab.json", "1"},
                      {"other/x", "1"},
                      {"garden/empty/", ""},
                      {"garden/Hotfix.DLL.bytes", "code"},
                      {"../evil", "1"},
                      {"garden/../../evil", "1"},
                      {"./app.version.json", R"({"KeyHashs":[{"Key":"en","FileHash":"claimed"}]})"}};
  Offer("1.0.0", {Serve("base", files)});
  ASSERT_EQ(Finish(Start(Kind::Single)), "");
  Texts names;
  for (auto& [name, text] : Read("data/E2dApp/")) names.push_back(name);
  EXPECT_EQ(rt::Join(" ", names),
            "garden/app.version.json garden/catalog_ab.json garden/entries.json garden/other/x server.dat");
  EXPECT_TRUE(log.Contains("恶意ZIP文件"));
  EXPECT_EQ(store->GetSubAppVersionInfo("garden")->GetMD5("en"), "");

  // In this dimension the folder around the entry file is kept, so the archive holds no sub-app.
  const Content before = Read(kGarden);
  Offer("2.0.0", {Serve("base", {{"garden/entries.json", "2"}, {"catalog_ab.json", "2"}})}, R"("dimensionID":"1",)");
  EXPECT_NE(Finish(Start(Kind::Single)), "");
  EXPECT_EQ(Read(kGarden), before);
  const Archive plain = Serve("base", {{"/entries.json", "2"}, {"catalog_ab.json", "2"}});
  Offer("2.0.0", {plain}, R"("dimensionID":"1",)");
  EXPECT_EQ(Finish(Start(Kind::Single)), "");
  EXPECT_EQ(store->GetSubAppVersionInfo("garden")->Revision, plain.md5);
}

TEST_F(StoreTest, BadOffersAndRecordsEndInOneReport) {
  auto archives = ServeVersion("1");
  for (Kind kind : kKinds) {
    for (const Texts& paths : {Texts{}, Texts{"/folder/"}, Texts{"/a/.."}}) {
      Offer("1.0.0", {archives[0], {"en", {}, paths, "x"}});
      EXPECT_NE(Finish(Start(kind)), "");
    }
    Offer("1.0.0", archives);
    Install(kGarden, "1.0.0", archives);
    app.Write(kGarden + "app.version.json", "{damaged");
    EXPECT_TRUE(loop.Run(store->NeedsUpdate("garden")));
    EXPECT_EQ(store->LoadVersion("garden"), "0.0.0");
    EXPECT_EQ(Finish(Start(kind)), "");
    store->Delete("garden");
  }
  for (const char* id : {"", "..", "a/../..", "/tmp"}) {
    EXPECT_THROW(store->Delete(id), rt::ArgumentException);
    EXPECT_THROW(store->DeleteTemp(id), rt::ArgumentException);
  }
  auto intoPackage = store->Download("Main");
  ASSERT_TRUE(loop.RunUntil([&] { return intoPackage->IsDone(); }));
  EXPECT_TRUE(rt::IsError<rt::IOException>(intoPackage->GetException()));
}

TEST_F(StoreTest, ARequestRightAfterAStopWaitsForTheStoppedOne) {
  const auto archives = ServeVersion("1");
  Offer("1.0.0", archives);
  for (Kind kind : kKinds) {
    store->Delete("garden");
    server.ForgetRequests();
    server.Misbehave(archives[0].paths[0], {.stallAfter = 10});
    Downloader first = Start(kind);
    for (int i = 0; i < 3000 && server.GetRequests().empty(); ++i) {
      rt::detail::WaitForPost(0.01);
      loop.Step(0);
    }
    first->Stop();
    server.Behave();
    Downloader second = Start(kind);
    loop.Step(0.1);
    EXPECT_EQ(Finish(second), "");
    EXPECT_EQ(rt::MessageOf(first->GetException()), kind == Kind::Native ? "[Cancelled] 下载被取消" : "下载被取消");
    EXPECT_TRUE(store->CheckMD5("garden", false));
  }
}

TEST_F(StoreTest, ALanguageWithoutItsSubAppIsNoSuccess) {
  Archive base = ServeVersion("1")[0];
  base.paths = {};
  Offer("1.0.0", {base, ServeVersion("1")[2]});
  for (Kind kind : kKinds) EXPECT_TRUE(Finish(Start(kind)).starts_with("[DataEmpty] The archives"));
}

TEST_F(StoreTest, AMergeAndADownloadIntoEitherFolderTakeTurns) {
  const std::string waiting = "cache/app_temp/garden/";
  const auto old = ServeVersion("1"), next = ServeVersion("2");
  Offer("2.0.0", {old[0], next[1], next[2]});
  CacheModulesCtrl::AddCacheModule("garden");
  for (const std::string& target : {waiting, kGarden}) {
    SCOPED_TRACE(target);
    Install(kGarden, "1.0.0", {old[0], old[1], old[2]});
    Install(waiting, "2.0.0", {next[1]});
    auto merge = rt::Turn::TryTake(BuildInModulesCtrl::GetInstallRoot("garden"));
    Downloader downloader = Start(Kind::Bundle, app / target);
    for (int i = 0; i < 100; ++i) Step();
    EXPECT_FALSE(run.IsCompleted());
    merge.reset();
    // The start of a game waits for no download.
    loop.Run(CacheModulesCtrl::CheckCopyFromCacheAssetsAsync());
    EXPECT_FALSE(run.IsCompleted());
    EXPECT_EQ(Read(kGarden)["lua/a"], "1");
    EXPECT_EQ(Finish(downloader), "");

    loop.Run(CacheModulesCtrl::CheckCopyFromCacheAssetsAsync());
    EXPECT_EQ(Read(kGarden)["lua/a"] + Read(kGarden)["res/a"], "22");
    EXPECT_TRUE(store->CheckMD5("garden", false));
  }
}

TEST_F(StoreTest, AnUpdateOfAPackagedModuleTakesNothingAwayAndReplacesNoNewerOne) {
  const auto old = ServeVersion("1"), next = ServeVersion("2");
  Install(kPackage + "garden/", "1.0.0", {old[0], old[1], old[2]});
  app.Write(kPackage + "Config/application.properties.txt", "BUILD_IN_MODULE={\"garden\"}");
  Launch();
  CacheModulesCtrl::AddCacheModule("garden");
  Offer("2.0.0", {next[0], old[1], old[2]});
  ASSERT_EQ(Finish(Start(Kind::Single, CacheModulesCtrl::GetCacheModule("garden")->GetTempResourceRoot())), "");
  Content garden = Read(kGarden);
  EXPECT_EQ(garden["entries.json"] + garden["lua/a"] + garden["res/a"], "211");
  EXPECT_TRUE(store->IsInstalled("garden") && store->CheckMD5("garden", false));
  EXPECT_EQ(CacheModulesCtrl::CacheModuleIDs, Texts{"garden"});

  // The app is updated, and ships a newer one than what still waits.
  Install("cache/app_temp/garden/", "2.1.0", {next[1]});
  Install(kPackage + "garden/", "3.0.0", ServeVersion("3"));
  Launch();
  EXPECT_EQ(store->GetSubAppVersionInfo("garden")->VersionCode, "3.0.0");
  loop.Run(CacheModulesCtrl::CheckCopyFromCacheDirs());
  EXPECT_EQ(store->LoadVersion("garden"), "3.0.0");
  EXPECT_FALSE(rt::Directory::Exists(app / "cache/app_temp/garden"));
}

TEST_F(StoreTest, TheSingleDownloaderLeavesNoWifiForAnotherNetwork) {
  Offer("1.0.0", ServeVersion("1"));
  for (auto [from, to, isGood] : {std::tuple{"WIFI", "4G", false}, {"4G", "WIFI", true}, {"4G", "无网络", false}}) {
    store->Delete("garden");
    Info::NetState = from;
    Downloader downloader = Start(Kind::Single);
    downloader->SetSetpCallbacks(nullptr, [&](const std::string&) { Info::NetState = to; });
    EXPECT_EQ(Finish(downloader), isGood ? "" : "[NetworkError] 网络被改变");
    const auto record = store->GetSubAppVersionInfo("garden");
    EXPECT_NE(record->GetMD5("base"), "");
    EXPECT_EQ(record->GetMD5("code").empty(), !isGood);
    EXPECT_EQ(record->IsDownloadDone, isGood);
  }
}

TEST_F(StoreTest, TheHostsFaultsEndInTheirErrors) {
  const Archive base = ServeVersion("1")[0];
  Offer("1.0.0", {base});
  struct Case {
    Fault fault;
    std::string error;
    double seconds;
  };
  for (const Case& c : std::vector<Case>{{{.error = 404}, "[UnKown] 下载错误:404", 0},
                                         {{.error = 0}, "[UnKown] 下载错误:0", 0},
                                         {{.error = 408}, "[Timeout] 下载超时", 0},
                                         {{.error = -1005}, "[HttpError] 网络异常", 0},
                                         {{.isSilent = true}, "[Timeout] 下载超时", 15},
                                         {{.neverStarts = true}, "[WeakNetwork] 弱网切换", 15},
                                         {{.stallAfter = 10}, "[WeakNetwork] 弱网切换", 5},
                                         {{.bytesPerSecond = 10}, "[WeakNetwork] 弱网切换", 5}}) {
    hostDownloader->Misbehave(c.fault);
    const double began = rt::Time::GetRealTime();
    EXPECT_EQ(Finish(Start(Kind::Native)), c.error);
    EXPECT_NEAR(rt::Time::GetRealTime() - began, c.seconds, 1) << c.error;
    EXPECT_EQ(hostDownloader->GetRunningCount(), 0);
  }
  // The whole of a file that is far larger than the list says is not waited for.
  server.Answer(base.paths[0], {.body = std::string(11'000'000, '.')});
  hostDownloader->Misbehave({.stallAfter = 10});
  EXPECT_TRUE(Finish(Start(Kind::Native)).starts_with("[ChecksumMismatch]"));
}

TEST_F(StoreTest, SlowAddressesGetLongerWindowsAndAreNotTriedFirstAgain) {
  Archive base = ServeVersion("1")[0];
  base.paths = {"/a.zip", "/b.zip", base.paths[0]};
  for (const char* path : {"/a.zip", "/b.zip"}) server.Answer(path, {.body = std::string(1000, '.')});
  Offer("1.0.0", {base});
  hostDownloader->Misbehave({.bytesPerSecond = 10}, 2);
  Texts told;
  Downloader downloader = Start(Kind::Native);
  downloader->SetCustomCallBack(
      [&](int type, const std::string& text) { told.push_back(std::to_string(type) + text); });
  EXPECT_EQ(Finish(downloader), "");
  EXPECT_EQ(told, Texts(2, "0弱网云:127.0.0.1"));
  EXPECT_TRUE(log.Contains("0KB in 5000ms") && log.Contains("0KB in 10000ms"));

  store->Delete("garden");
  host->ClearCalls();
  EXPECT_EQ(Finish(Start(Kind::Native)), "");
  EXPECT_EQ(host->GetCalls("download/startDownload").size(), 1u);
}

TEST_F(StoreTest, VersionsAreComparedAsNumbers) {
  const auto archives = ServeVersion("1");
  EXPECT_TRUE(store->CheckVersion("garden", false)) << "the server has none";
  struct Case {
    std::string installed, offered, lowestMain;
    bool needsUpdate, isCurrent;
  };
  for (const Case& c : std::vector<Case>{{"1.9.0", "1.10.0", "", true, false},
                                         {"1.10.0", "1.9.0", "5.0.0", false, true},
                                         {"1.0", "1.0.0", "", true, false},
                                         {"1.0.0", "1.0.0", "5.0.1", true, true},
                                         {"0.0.0", "", "", true, true},
                                         {"1.0.0", "", "9.0", false, true}}) {
    Install(kGarden, c.installed, archives);
    Offer(c.offered, archives, R"("minGEVerCode":")" + c.lowestMain + "\",");
    EXPECT_EQ(loop.Run(store->NeedsUpdateByPath(app / kGarden)), c.needsUpdate) << c.installed << " " << c.offered;
    EXPECT_EQ(store->CheckVersion("garden", false), c.isCurrent) << c.installed << " " << c.offered;
  }
}

TEST_F(StoreTest, AGamesDataRootHoldsAllButTheGameAndBuiltInModules) {
  Info::IsGameDataPath = true;
  Info::GameDataPath = "/data";
  Info::GamePath = "/game";
  Info::LoadGameData = rt::New<LoadGameData>();
  Info::LoadGameData->ident = "garden";
  EXPECT_EQ(store->GetSubAppResourceRoot("garden"), "/game");
  EXPECT_EQ(store->GetSubAppResourceRoot("pond"), "/data/pond");
  EXPECT_TRUE(store->GetSubAppResourceRoot("Main").ends_with("!/assets/E2dApp/Main"));
  EXPECT_EQ(store->LoadVersion("Main"), "5.0.0");
  EXPECT_FALSE(store->IsInstalled("Main") || store->IsForceValid("pond"));
}

TEST_F(StoreTest, TheListIsKeptInAFileAndSurvivesBadAnswers) {
  const std::string list = R"({"subPackageData":[{"packageIdent":"garden","name":"花园",
    "subPackageFunInfo":{"configID":4,"funData":"{\"banner\":0}"},
    "subPackageFileInfo":{"fileMD5":"a","fileSize":5000000000,"fileUrlData":[{"fileUrl":"u"}],"codeFileUrlData":[]},
    "subPackageLangFileData":[{"lang":"EN","fileUrlData":[]},{"lang":"en","fileMD5":"b","fileUrlData":[]}],
    "subPackageAncillaryFileData":[{"ancillaryCode":"s1","fileUrlData":[]}]}]})";
  Info::SetPackageCode("kids");
  ASSERT_TRUE(Answer(list));
  EXPECT_EQ(rt::ScriptedHost::ReadArgument(host->GetCalls("base/getRequest").at(0), "get_params"),
            R"({"PackageCode":"kids","DimensionID":"3","GECocos2DVerCode":"5.0.0","GeEngine2DVerCode":"5.0.0",)"
            R"("ResourceTypeCode":"X2","Lang":"en"})");
  for (const char* member : {"subPackageData", "subPackageFileInfo", "codeFileUrlData", "subPackageLangFileData"})
    EXPECT_FALSE(Answer(rt::Replace(list, member, "other"))) << member;
  EXPECT_FALSE(Answer("7") || Answer("null") || BundleSubAppData::HasData);

  const std::string text = Read("data/E2dApp/")["server.dat"];
  EXPECT_TRUE(std::ranges::all_of(text, [](char c) { return c > 0; }));
  EXPECT_EQ(rt::ScriptedHost::ReadArgument(host->GetCalls("base/setSharedPreferences").at(0), "value"), text);
  for (const auto& garden :
       {BundleSubAppData::GetDataInfo("garden"), BundleSubAppData::LoadServerData()->SubApps.at(0)}) {
    EXPECT_EQ(garden->Name, "花园");
    EXPECT_EQ(KeysOf(garden->GetDownloadFiles("en", true)), "base en s1");
    EXPECT_EQ(garden->DefaultResource->FileSize, 5'000'000'000);
  }
  EXPECT_EQ(store->GetModuleSizeByte("garden"), INT32_MAX);
  EXPECT_FALSE(BundleSubAppData::IsSubAppNeedBaner("garden"));
  EXPECT_TRUE(BundleSubAppData::IsSubAppNeedBaner("pond"));
  for (const char* switches : {"", R"({\"other\":0})"}) {
    ASSERT_TRUE(Answer(rt::Replace(list, R"({\"banner\":0})", switches)));
    EXPECT_TRUE(BundleSubAppData::IsSubAppNeedBaner("garden")) << switches;
  }
}

TEST_F(StoreTest, TheFileIsReadAtTheFirstLookUpThatFindsItSound) {
  app.Write("data/E2dApp/server.dat", "{\"SubApps\":[?");
  EXPECT_FALSE(BundleSubAppData::GetSubAppData("garden"));
  app.Write("data/E2dApp/server.dat", R"({"SubApps":[null,{"Id":"garden","Name":null,"LangResources":null}]})");
  EXPECT_FALSE(BundleSubAppData::GetDataInfo("garden"));
  EXPECT_EQ(KeysOf(BundleSubAppData::GetSubAppData("garden")->GetDownloadFiles("en", true)), "");
  // The next game has a file of its own.
  rt::StateReset::RunAll(rt::Until::GameEnds);
  Info::GameRecordDataPath = app / "data/pond";
  EXPECT_FALSE(BundleSubAppData::GetSubAppData("garden"));
}

TEST_F(StoreTest, TheProductListHasVersionsAsNumbers) {
  ASSERT_TRUE(Answer(R"({"packageDataList":[{"packageIdent":"bare"},{"packageIdent":"garden","fileData":{
    "langFileInfo":{"lang":"en"},"packageFileInfo":{"verID":30201,"fileUrlData":[{"fileUrl":"u"}]}}}]})",
                     1));
  EXPECT_NE(host->GetCalls("base/getRequest").at(0).find("5000000"), std::string::npos);
  EXPECT_EQ(BundleSubAppData::GetDataInfo("bare")->VersionCode, "1.0.0");
  EXPECT_EQ(BundleSubAppData::GetDataInfo("garden")->VersionCode, "3.2.1");
  EXPECT_EQ(KeysOf(WillDownloadFiles("garden", app / kGarden)), "base en");
  EXPECT_FALSE(Answer("{}", 1));
  EXPECT_EQ(General::GeneralBundleServerInfo::ConvertVersionToNumber("1.2.3.4.500"), 1020304);
  EXPECT_THROW(loop.Run(BundleSubAppData::RequestAsync("", "", "1.100.0", 1)), rt::ArgumentException);

  host->Answer("base/getRequest", "");  // and never any answer
  std::vector<bool> outcomes;
  BundleSubAppData::RequestForLua([&](bool hasData) { outcomes.push_back(hasData); });
  loop.Pass(11);
  EXPECT_EQ(outcomes, std::vector<bool>{false});
}

}  // namespace
}  // namespace store_test
