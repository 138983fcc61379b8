/*
 * Tests the applet downloads from end to end, against a scripted host app and a content server
 * that run in the same process. The fixture offers versions of one applet, restarts the applet
 * system, starts downloads and then reads back from disk what is installed. Much of it interrupts
 * an update at one frame or file operation after another, and expects the old version or the new
 * one, whole. Offer must come before Restart where the new version should be found at the start,
 * since Restart is what sets the applets up again.
 */
#include <filesystem>
#include <set>

#include "engine/device/Application.h"
#include "services/zqv/request/KSServerDataRequest.h"
#include "stand-ins/HostUnzip.h"
#include "stand-ins/PackStore.h"
#include "sub-apps/cocos-applets/CocosAppletDownloader.h"
#include "sub-apps/cocos-applets/GoogleAssetDeliveryModuleCocosApplet.h"
#include "sub-apps/downloads/tests/ContentServer.h"
#include "sub-apps/sub-app-system/registry/FolderChange.h"
#include "tests/support/FileOperations.h"

namespace applets_test {
namespace {

using Kestrum::Nimbo::CocosApplets::CocosAppletDownloader;
using Kestrum::Nimbo::CocosApplets::CocosAppletDownloadOptions;
using Kestrum::Nimbo::CocosApplets::CocosAppletsMan;
using rt::New;
using Tovu::E3D::GoogleGAD::GoogleAssetDelivery;

// A server with the applet "tiles", number 47. Each of its files tells its version.
class AppletTest : public test::ContentServer {
 protected:
  AppletTest() {
    rt::AnswerUnzip(*host);
    // Keeps each posted text for the tests to look at, and answers with whatever updates holds at
    // that moment.
    host->AnswerWith("base/postRequest", [this](const std::string& text) {
      posted.push_back(text);
      return Reply(text, updates);
    });
    Offer(1, 1);
    Restart();
  }

  // 21 files with the version as their text, so that a mixture of two versions shows in the
  // contents.
  static Files MainFiles(int version) {
    Files all = {{"tiles/src/main.js", std::to_string(version)}};
    for (int i = 0; i < 20; ++i) all.push_back({"tiles/res/img/x2/" + std::to_string(i), std::to_string(version)});
    return all;
  }
  void Offer(int version, int langVersion) {
    OfferArchives(test::Zip(MainFiles(version)), version,
                  test::Zip({{"tiles/res/en.txt", std::to_string(langVersion)}}));
  }
  // Both have the same file name on the server.
  void OfferArchives(const std::string& main, int version, const std::string& lang) {
    // Serves the archive and returns its fields without braces, to be put into a larger object.
    // Hash and size come from the archive itself, so they fit unless a test changes the answer
    // later.
    auto describe = [&](const std::string& path, const std::string& zip) {
      files.Answer(path, {.body = zip});
      return R"("fileUrl":")" + files.GetUrl(path) + R"(","fileMD5":")" + Md5(zip) + R"(","fileSize":)" +
             std::to_string(zip.size());
    };
    const std::string both = R"("packageFileInfo":{"verID":)" + std::to_string(version) + "," +
                             describe("/main/a.zip", main) + R"(},"langFileInfo":{"lang":"en",)" +
                             describe("/en/a.zip", lang) + "}";
    replies["GetPackageFileData"] = R"({"fileDataInfo":{"canRetry":1,"level":4,)" + both + "}}";
    // The update reply describes the same archives as the download reply. Package 9 stands before
    // 47 without any file info, so the right entry has to be found by its number.
    updates = R"({"packageInfoList":[{"packageID":9},{"packageID":47,)" + both + "}]}";
  }
  // Acts as a new start of the app: what was in memory is dropped, and the applets are set up
  // again from what is on disk.
  void Restart() {
    CocosAppletsMan::TearDown();
    loop.Run(CocosAppletsMan::Setup());
    loop.Pass(0.2);
  }
  rt::Ref<CocosAppletDownloader> Begin(bool byHost = false, const std::string& id = "tiles") {
    auto download = New<CocosAppletDownloader>(id, "47", byHost);
    download->StartDownload({});
    return download;
  }
  // The error's message, or "done".
  std::string End(const rt::Ref<CocosAppletDownloader>& download) {
    // The limit makes a download that never ends fail the test instead of hanging it.
    EXPECT_TRUE(loop.RunUntil([&] { return download->IsDone(); }, 40000));
    return download->GetException() ? rt::MessageOf(download->GetException()) : "done";
  }
  // The versions of the manifest, the main files and the language file.
  static std::string Versions() {
    auto applet = CocosAppletsMan::GetData("tiles", true);
    if (!applet->CheckIsInstalled({})) return "not installed";
    const std::string main = Text("cocos-applets/tiles/tiles/src/main.js");
    // The names alone matter here, so the version 0 is arbitrary. Every main file must hold the
    // same text as main.js, or the versions are mixed.
    for (const auto& [name, text] : MainFiles(0))
      if (Text("cocos-applets/tiles/" + name) != main) return "mixed";
    // Three parts in a row: "112" means version 1 in the manifest, 1 in the main files and 2 in
    // the language file.
    return std::to_string(applet->GetVersion()) + main + Text("cocos-applets/tiles/tiles/res/en.txt");
  }
  std::string Records() {
    GetRecords();
    // The record is JSON inside a JSON string. Without the backslashes, the tests can search it
    // for plain text.
    return rt::Replace(rt::Join("\n", host->GetCalls("analysis/qastelRecordEvent")), "\\", "");
  }
  static bool Holds(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }

  std::string updates;
  std::vector<std::string> posted;
};

// The parameter says who unpacks: the host app if true, our own threads if false.
class BothRoads : public AppletTest, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(Applet, BothRoads, testing::Bool());

TEST_P(BothRoads, ItInstallsIsFoundAgainAndUpdatesOnlyWhatHasChanged) {
  // Nothing is installed yet, so the start in the fixture had nothing to ask the server about.
  EXPECT_TRUE(posted.empty());
  auto options = New<CocosAppletDownloadOptions>("tiles", "47", Mode::Manual);
  options->UnzipUsingOpenProtocol = GetParam();
  ASSERT_TRUE(Finish(queue->AddDownload(options, {{"from", "hall"}}, false)));
  EXPECT_EQ(Versions(), "111");
  // One request to the host for each of the two archives, main and language.
  EXPECT_EQ(host->GetCalls("file/unZip").size(), GetParam() ? 2u : 0u);
  EXPECT_EQ(Text("cocos-applets/tiles/manifest.dat"), R"({"id":"47","appletVersion":1,"mainFileHash":")" +
                                                          Md5(test::Zip(MainFiles(1))) +
                                                          R"(","langFileHashes":[{"lang":"en","hash":")" +
                                                          Md5(test::Zip({{"tiles/res/en.txt", "1"}})) + "\"}]}\n");
  // The downloaded archives are gone once the applet is installed.
  EXPECT_TRUE(rt::Directory::GetFiles(Folder() / "cache/dl_temp").empty());
  EXPECT_TRUE(Holds(Records(), R"("network":2,"lang":"en","sizeTotal":0,)") && Holds(Records(), R"("from":"hall")"))
      << Records();

  host->ClearCalls();
  // A download of what is already up to date succeeds at once and sends no record.
  EXPECT_EQ(End(Begin(GetParam())), "done");
  EXPECT_EQ(Records(), "");

  // The main archive stays byte for byte the same, so the language file is all that needs
  // fetching.
  Offer(1, 2);
  Restart();
  EXPECT_TRUE(Holds(rt::Replace(posted.at(0), "\\", ""),
                    R"({"ResourceTypeCode":"X2","GECocos2DVerID":1000000,"IsReadDefaultLang":1,)"
                    R"("PackageResultList":[{"PackageID":47,"Lang":"en","VerID":1}]})"))
      << posted[0];
  // An applet with a known update does not count as playable until the update is in, as the check
  // at the end shows.
  EXPECT_FALSE(CocosAppletsMan::GetData("tiles", false)->CheckPlayable());
  const size_t requests = files.GetRequests("/main/a.zip").size();
  std::vector<float> progress;
  auto download = Begin(GetParam());
  download->OnProgress().Add([&](float value) { progress.push_back(value); });
  EXPECT_EQ(End(download), "done");
  EXPECT_TRUE(std::ranges::is_sorted(progress) && progress.back() == 1);
  EXPECT_EQ(Versions(), "112");
  // An unchanged number of requests proves that the main archive was not fetched again.
  EXPECT_EQ(files.GetRequests("/main/a.zip").size(), requests);
  EXPECT_TRUE(CocosAppletsMan::GetData("tiles", false)->CheckPlayable());
}

TEST_P(BothRoads, StoppedAtAnyFrameItIsWholeAndTheNextDownloadGoesOn) {
  ASSERT_EQ(End(Begin()), "done");
  // Each round stops the download one frame later than the last, with a version of its own to
  // install. The loop ends when a download is done before its turn to be stopped comes.
  for (int frames = 0, version = 2;; ++frames, ++version) {
    const std::string old = Versions(), next = std::to_string(version);
    Offer(version, version);
    Restart();
    auto download = Begin(GetParam());
    for (int i = 0; i < frames; ++i) loop.StepWithWorkers();
    if (download->IsDone()) break;
    download->Dispose();
    // Unpacking may go on after Dispose, so the folder is read only when the applet is no longer
    // busy.
    EXPECT_TRUE(loop.RunUntil([] { return !CocosAppletsMan::GetData("tiles", false)->IsBusy(); }));
    const std::string found = Versions();
    // Either is fine as long as it is whole: when 3 replaces 2, that is "222" or "333", but not
    // "233" or "mixed".
    EXPECT_TRUE(found == old || found == next + next + next) << frames << " " << found;
    ASSERT_EQ(End(Begin(GetParam())), "done") << frames;
    EXPECT_EQ(Versions(), next + next + next) << frames;
    End(download);
  }
}

TEST_P(BothRoads, KilledAtAnyStepOfAnUpdateItIsWholeAtTheNextStart) {
  namespace fs = std::filesystem;
  ASSERT_EQ(End(Begin()), "done");
  Offer(2, 2);
  Restart();
  const fs::path applets = Data("cocos-applets"), moments = Folder() / "moments";
  fs::create_directories(moments);
  int count = 0;
  // Copies the applets' folder at every file operation, which gives a picture of the disk for each
  // moment at which the app could be killed.
  test::FileOperations::OnNext(
      [&] { fs::copy(applets, moments / std::to_string(count++), fs::copy_options::recursive); });
  const std::string result = End(Begin(GetParam()));
  test::FileOperations::OnNext(nullptr);
  EXPECT_EQ(result, "done");
  std::set<std::string> found;
  for (int moment = 0; moment < count; ++moment) {
    // Puts one of the pictures in place and starts from it, as after a crash at that moment.
    fs::remove_all(applets);
    fs::rename(moments / std::to_string(moment), applets);
    Restart();
    found.insert(Versions());
  }
  // The sets must be equal: no moment may give anything but the two whole versions, and both must
  // have been seen, which shows that the pictures span the change.
  EXPECT_EQ(found, (std::set<std::string>{"111", "222"}));
}

TEST_P(BothRoads, WithoutRoomForTwoVersionsOneTakesThePlaceOfTheOther) {
  namespace fs = std::filesystem;
  ASSERT_EQ(End(Begin()), "done");
  phone->freeMegabytes = 0;
  // First everything is new, then the language alone, which gives "222" and "223".
  for (const auto [version, langVersion] : {std::pair(2, 2), std::pair(2, 3)}) {
    Offer(version, langVersion);
    Restart();
    int64_t most = 0;
    test::FileOperations::OnNext([&] {
      const fs::recursive_directory_iterator files(fs::path(Data("cocos-applets/tiles")));
      most =
          std::max<int64_t>(most, std::ranges::count(files, true, [](auto& file) { return file.is_regular_file(); }));
    });
    const std::string result = End(Begin(GetParam()));
    test::FileOperations::OnNext(nullptr);
    EXPECT_EQ(result, "done");
    // One version has 21 main files, a language file and a manifest, 23 in all. Two side by side
    // would have more than 40, so staying below 30 shows that the old one made way.
    EXPECT_LT(most, 30);
    EXPECT_EQ(Versions(), fmt::format("{}{}{}", version, version, langVersion));
  }
}

TEST_P(BothRoads, BadArchivesLeaveTheInstalledAppletAndAllOutsideItAlone) {
  ASSERT_EQ(End(Begin()), "done");
  // One archive has an entry that leads out of the folder, the other is no archive at all. Without
  // free room the new files would go over the installed ones, so both must be refused before
  // anything is deleted.
  for (const std::string& main : {test::Zip({{"tiles/src/main.js", "2"}, {"../out", "x"}}), std::string("no zip")}) {
    phone->freeMegabytes = 0;
    OfferArchives(main, 2, test::Zip({}));
    Restart();
    EXPECT_NE(End(Begin(GetParam())), "done");
    EXPECT_EQ(Versions(), "111");
    EXPECT_FALSE(Exists("cocos-applets/out"));
  }
  // A reply with version 0 is refused as if the server had told nothing.
  Offer(0, 2);
  Restart();
  EXPECT_EQ(End(Begin(GetParam())), "无法获取服务器信息");
  EXPECT_EQ(Versions(), "111");
  CocosAppletsMan::Delete("tiles");
  // A proper archive, but its files lie under the name of another applet.
  OfferArchives(test::Zip({{"other/src/main.js", "2"}}), 2, test::Zip({}));
  EXPECT_EQ(End(Begin(GetParam())), "The archives do not hold the applet tiles.");
  // The id becomes the name of a folder, so one that is a path is refused.
  for (const char* id : {"..", "a/b"})
    EXPECT_EQ(End(Begin(GetParam(), id)), std::string("no applet can be named ") + id);
}

TEST_P(BothRoads, DeletedAtAnyFrameOfItsUpdateItIsWholeTheNextTime) {
  // Each round installs version 1 afresh and then deletes the applet one frame later in its
  // update. In the last round the update is already over when the deletion starts.
  bool isOver = false;
  for (int frames = 0, version = 2; !isOver; ++frames, ++version) {
    Offer(1, 1);
    Restart();
    ASSERT_EQ(End(Begin()), "done");
    Offer(1, version);  // the language alone is new
    Restart();
    const auto download = Begin(GetParam());
    for (int i = 0; i < frames; ++i) loop.StepWithWorkers();
    isOver = download->IsDone();
    loop.Run(CocosAppletsMan::DeleteAsync("tiles"));
    // How the interrupted download ends does not matter, but it must end.
    End(download);
    EXPECT_EQ(End(Begin(GetParam())), "done");
    EXPECT_EQ(Versions(), "11" + std::to_string(version)) << frames;
  }
}

TEST_F(AppletTest, WhereWeCannotWriteTheHostUnpacksFromThenOnAndItsFailureIsRetried) {
  // A file where the folder should be makes our own unpacking fail with a disk error. That is
  // remembered, so the next download goes to the host although Begin does not ask for it.
  Folder().Write("data/cocos-applets/tiles", "a file in the way");
  EXPECT_NE(End(Begin()), "done");
  EXPECT_TRUE(Holds(Records(), R"("stage":"unzip")")) << Records();
  rt::File::Delete(Data("cocos-applets/tiles"));
  rt::AnswerUnzip(*host, 1);
  EXPECT_EQ(End(Begin()), "done");
  // The host fails once, and the download is tried again as a whole: one failed request and then
  // two for the two archives.
  EXPECT_EQ(host->GetCalls("file/unZip").size(), 3u);
  EXPECT_EQ(Versions(), "111");
  EXPECT_TRUE(Holds(asked.back().second, R"("RetryCount":"2","Level":"4")")) << asked.back().second;

  CocosAppletsMan::Delete("tiles");
  // A host that never answers must end in the timeout and not in an endless wait.
  host->Answer("file/unZip", std::nullopt);
  EXPECT_TRUE(End(Begin()).starts_with("The host app has not unpacked"));
}

TEST_F(AppletTest, ALateAnswerOfTheHostIsNotTakenForThatOfTheNextDownload) {
  host->Answer("file/unZip", std::nullopt);
  const auto first = Begin(true);
  ASSERT_TRUE(loop.RunUntil([&] { return !host->GetCalls("file/unZip").empty(); }));
  first->Dispose();
  EXPECT_NE(End(first), "done");
  const auto second = Begin(true);
  for (int i = 0; i < 100; ++i) loop.StepWithWorkers();
  // The second download has not asked yet: it waits while the first is still owed its answer.
  EXPECT_EQ(host->GetCalls("file/unZip").size(), 1u);
  rt::AnswerUnzip(*host);
  // The late answer ends the first request. Now the second download asks for itself, and its own
  // unpacking installs the applet.
  rt::ScriptedHost::SendMessage("CocosAppletUnzip|tiles", "UnZip_End", "");
  EXPECT_EQ(End(second), "done");
  EXPECT_EQ(Versions(), "111");
}

TEST_F(AppletTest, WhatIsHalfUnpackedOrBeingDeletedNeverPassesForInstalled) {
  const std::string folder = Data("cocos-applets/tiles");
  // Makes the host write half a file and then report an error. The error is posted to the main
  // thread, so it comes after the request has returned, as an answer from another app would.
  auto failToUnpack = [&] {
    host->AnswerWith("file/unZip", [&](const std::string& arguments) {
      const std::string target = rt::ScriptedHost::ReadArgument(arguments, "desPath") + "/tiles/src";
      rt::Directory::Create(target);
      rt::File::WriteAllText(target + "/main.js", "half");
      rt::PostToMainThread([] { rt::ScriptedHost::SendMessage("CocosAppletUnzip|tiles", "UnZip_Error", "no"); });
      return std::nullopt;
    });
    EXPECT_EQ(End(Begin(true)), "应用层解压错误：no");
  };
  // Each mishap stands next to what must be found after it. An installed applet survives a failed
  // update of its language, while one with missing files or a folder change that was never
  // completed counts as not installed.
  const std::pair<const char*, std::function<void()>> mishaps[] = {
      {"not installed",
       [&] {
         rt::Directory::Delete(folder + "/tiles/src");
         failToUnpack();
       }},
      {"111",
       [&] {
         Offer(1, 2);  // the language alone is new
         Restart();
         failToUnpack();
         // Offers the old language file again, so that the download after the mishap leads back to
         // "111".
         Offer(1, 1);
       }},
      {"not installed", [&] { Kestrum::Nimbo::SubAppSys::FolderChange packThatNeverArrivesWhole(folder); }}};
  ASSERT_EQ(End(Begin()), "done");
  for (const auto& [left, mishap] : mishaps) {
    mishap();
    EXPECT_EQ(Versions(), left);
    EXPECT_EQ(End(Begin()), "done");
    EXPECT_EQ(Versions(), "111");
  }
  // The deletion is not awaited before the download starts, yet the download must neither fail nor
  // have its files deleted afterwards.
  const rt::Task<> deletion = CocosAppletsMan::DeleteAsync("tiles");
  EXPECT_EQ(End(Begin()), "done");
  loop.Run(deletion);
  EXPECT_EQ(Versions(), "111");
}

TEST_F(AppletTest, FailuresOfServerNetworkAndDiskAreToldAsSuch) {
  // Valid JSON without the data is final: the server is asked once. The empty reply further down
  // takes about 15 seconds to fail.
  replies["GetPackageFileData"] = "{}";
  EXPECT_EQ(End(Begin()), "服务端数据无法转为AppletDownloadServerResponse");
  EXPECT_EQ(asked.size(), 1u);
  replies["GetPackageFileData"] = "";
  EXPECT_EQ(asked[0].first, "https://packages." + Kestrum::Nimbo::Product::KSServerDataRequest::MainstayDomain +
                                "/PackageData/GetPackageFileData");
  const double start = rt::Time::GetRealTime();
  EXPECT_NE(End(Begin()), "done");
  EXPECT_NEAR(rt::Time::GetRealTime() - start, 15, 1);

  Offer(1, 1);
  // The served text no longer fits the hash in the reply. Because canRetry is 1, the whole
  // download is tried once more, and no further.
  files.Answer("/en/a.zip", {.body = "a login page"});
  EXPECT_TRUE(End(Begin()).starts_with("[ChecksumMismatch]"));
  EXPECT_TRUE(log.Contains("down url retry attempt: 1") && !log.Contains("down url retry attempt: 2"));
  Offer(1, 1);
  rt::Device::Get().reachability = rt::NetworkReachability::None;
  host->ClearCalls();
  auto unwanted = New<CocosAppletDownloader>("tiles", "47", false);
  // The download is interrupted before it starts. Its error still reaches the caller, but is not
  // recorded.
  unwanted->Interrupt();
  unwanted->StartDownload({});
  EXPECT_EQ(End(unwanted), "网络被关闭");
  EXPECT_FALSE(Holds(Records(), "网络被关闭"));
  rt::Device::Get().reachability = rt::NetworkReachability::Local;
  // A folder with the manifest's name keeps the manifest from being written, and the download must
  // say so.
  Folder().Write("data/cocos-applets/tiles/manifest.dat/x", "a folder in the way");
  EXPECT_NE(End(Begin()), "done");
}

TEST_F(AppletTest, TheScanDeletesWhatIsIncompleteAndAsksAboutTheRest) {
  // Kept are the two with a readable manifest and a version above 0, even where the id is no
  // number. The folder "flat" below has a good manifest, but lacks the inner folder named after
  // the applet, and goes too.
  const std::pair<const char*, const char*> manifests[] = {{"good", R"({"id":"47","appletVersion":3})"},
                                                           {"named", R"({"id":"12a","appletVersion":3})"},
                                                           {"zero", R"({"id":"5","appletVersion":0})"},
                                                           {"torn", R"({"id":"6","appl)"},
                                                           {"none", nullptr}};
  for (auto [id, manifest] : manifests) {
    const std::string folder = std::string("data/cocos-applets/") + id + "/";
    if (manifest) Folder().Write(folder + "manifest.dat", manifest);
    for (const char* key : {"/src/a", "/res/img/x2/a"}) Folder().Write(folder + id + key, "");
  }
  Folder().Write("data/cocos-applets/flat/manifest.dat", R"({"id":"7","appletVersion":3})");
  for (const char* key : {"src/a", "res/img/x2/a"}) Folder().Write(std::string("data/cocos-applets/flat/") + key, "");
  Restart();
  EXPECT_EQ(rt::Directory::GetDirectories(Data("cocos-applets")),
            (std::vector{Data("cocos-applets/good"), Data("cocos-applets/named")}));
  auto good = CocosAppletsMan::GetData("good", false);
  // The manifest on disk has no hashes, so it cannot match the server's. With both set it does,
  // whatever the case of the letters, and a second hash for "en" replaces the first.
  EXPECT_TRUE(good->CheckNeedsUpdate());
  good->Manifest.mainFileHash = rt::ToUpper(Md5(test::Zip(MainFiles(1))));
  good->Manifest.SetLangFileHash("en", "older");
  good->Manifest.SetLangFileHash("en", Md5(test::Zip({{"tiles/res/en.txt", "1"}})));
  EXPECT_FALSE(good->CheckNeedsUpdate());
  loop.Run(CocosAppletsMan::DeleteAllAsync());
  EXPECT_TRUE(rt::Directory::GetDirectories(Data("cocos-applets")).empty());
}

TEST_F(AppletTest, TheStoreBringsWhatTheServerCannot) {
  auto store = New<rt::PackStore>(Folder() / "cache/store", *host);
  rt::PackStore::Pack pack{{{"tiles/tiles/res/en.txt", {'8'}}}, 2};
  for (const auto& [name, text] : MainFiles(8)) pack.files.push_back({"tiles/" + name, {text.begin(), text.end()}});
  store->Offer("tiles", pack);
  rt::BuildConstants::Get().hasAssetDelivery = true;
  // The store gives version 7 while the files say 8. The result "788" thus shows that the
  // manifest's version comes from the store and not from the pack's files.
  GoogleAssetDelivery::AssetsInfo = {{"tiles", "7", "on-demand"}};
  GoogleAssetDelivery::FindInstalledPack = [store](const std::string& id) { return store->GetResourceRoot(id); };
  Tovu::E3D::GoogleGAD::GoogleAssetDeliveryModule::AddModule(
      New<Kestrum::Nimbo::CocosApplets::GoogleAssetDeliveryModuleCocosApplet>());
  // Every file request now fails, which leaves the store as the way to get the applet.
  files.Misbehave("*", {.status = 500});
  EXPECT_EQ(End(Begin()), "done");
  EXPECT_EQ(Versions(), "788");
  EXPECT_TRUE(Holds(Records(), R"("lastErrorType":"HttpError")") && Holds(Records(), R"("useGAD":2)")) << Records();
}

}  // namespace
}  // namespace applets_test
