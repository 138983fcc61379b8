/*
 * Compares what a server model offers with what lies on the disk, and checks which files are then
 * to be downloaded, which segments count as installed and when an update is due. Tests put a
 * sub-app on the disk, start the system through the fixture and pass the management data they get
 * to a model built here. The checker tests also put a stub data service in place, whose model they
 * exchange from case to case. The last test builds a model from a file list on a local HTTP server
 * instead.
 */
#include "engine/files/Directory.h"
#include "services/zqv/save/Save.h"
#include "sub-apps/server-data/AppMainSubAppInstallUpdateChecker.h"
#include "sub-apps/server-data/SegmentsDownloadUtil.h"
#include "sub-apps/server-data/SubAppDataModelHelper.h"
#include "sub-apps/server-data/SubAppResServerDataService.h"
#include "sub-apps/server-data/tests/ServerDataFixture.h"

namespace server_data_test {
using namespace App::Main;
using namespace Kestrum::Nimbo::SubAppSys;
using rt::New;
using rt::Ref;
using Keys = std::vector<std::string>;

// Keeps order and repeats, so the comparisons below also fix the order of the lists and that no
// file comes twice.
Keys KeysOf(const Resources& files) {
  Keys keys;
  for (auto& file : files) keys.push_back(file->Key);
  return keys;
}
Ref<KeyResourceModel> File(const std::string& key, const std::string& hash) {
  return New<KeyResourceModel>(key, hash, 10, Keys{"http://server/" + key + ".zip"});
}
// The model has awkward entries on purpose: hashes in mixed letter case, a language given three
// times and a segment named like a parent folder.
Ref<SubAppModel> Hall(const std::string& version) {
  auto model = New<SubAppModel>();
  model->Id = "hall";
  model->VersionCode = version;
  model->LowestMainVersion = "1.0.0";
  model->DefaultResource = File("default", "a0");
  model->CodeResource = File("code", "C1");
  model->LangResources = {File("EN", "E1"), File("en", "E1"), File("en", "E2"), File("zh", "Z1")};
  model->SegmentResources = {File("default[s$later]", "L1"), File("en[s$later]", "L2"), File("zh[s$later]", "L3"),
                             File("default[s$_segment]", "S1"), File("default[s$..]", "X1")};
  return model;
}

class FileListsTest : public test::ServerDataFixture {
 protected:
  // Called again after the disk has changed, to get management data for the new state.
  Ref<SubAppManagementData> StartHall() {
    Start();
    return SubAppMan::GetData("hall", true);
  }
};

TEST_F(FileListsTest, ListWhatDiffersFromTheInstalled) {
  auto missing = StartHall();
  // With nothing installed every base file is wanted. No language is named, yet the English file
  // is listed, and once only in spite of its three entries.
  EXPECT_EQ(KeysOf(Hall("1.0.0")->GetDownloadFiles("", missing, false)), (Keys{"default", "code", "en"}));
  // Segments follow the base files in the order of the model. The Chinese one is listed too
  // although the language is English, but "default[s$..]" is not.
  EXPECT_EQ(KeysOf(Hall("1.0.0")->GetDownloadFiles("en", missing, true)),
            (Keys{"default", "code", "en", "default[s$later]", "en[s$later]", "zh[s$later]", "default[s$_segment]"}));

  Install("subapp/hall", "1.1.0");
  // The structure gives hashes for default and code but none for the language, which is what sets
  // the two lists below apart.
  Folder().Write("data/subapp/hall/app.struct.json",
                 R"({"resourceType":"normal","languages":["en"],"presetFileHashKeys":["x2_default","x4_default","code"],
                     "presetFileHashValues":["A0","A0","C9"]})");
  auto hall = StartHall();
  ASSERT_TRUE(hall->GetExists());
  // A newer version goes by the server's hashes, the same one by those of the installed structure.
  EXPECT_EQ(KeysOf(Hall("1.2.0")->GetDownloadFiles("en", hall, false)), (Keys{"code", "en"}));
  // The structure's A0 for default equals the installed hash, its C9 for code has no installed
  // counterpart, and for en it names no hash. That leaves code.
  EXPECT_EQ(KeysOf(Hall("1.1.0")->GetDownloadFiles("en", hall, false)), Keys{"code"});
  // An older server version gives an empty list here, even with segments asked for. The helper
  // below does not stop at that and gives the same list as for 1.1.0.
  EXPECT_TRUE(Hall("1.0.9")->GetDownloadFiles("en", hall, true).empty());
  EXPECT_EQ(KeysOf(SubAppDataModelHelper::GetDownloadFiles(Hall("1.0.9"), hall, "en", false)), Keys{"code"});
  // The helper insists on a language, while the model's own method took an empty one above.
  EXPECT_THROW(SubAppDataModelHelper::GetDownloadFiles(Hall("1.0.9"), hall, "", false), rt::ArgumentNullException);

  auto model = Hall("1.2.0");
  // A file without a server hash is not asked for, nor is a language without an entry. The default
  // file still matches, as A0 and a0 count as equal.
  model->CodeResource->FileHash = "";
  model->LangResources.clear();
  EXPECT_TRUE(model->GetDownloadFiles("en", hall, false).empty());
}

TEST_F(FileListsTest, SayWhatIsDownloadedWhereItIsWanted) {
  Install("subapp/hall", "1.1.0");
  auto hall = StartHall();
  auto model = Hall("1.2.0");
  // The flag without a change of the log level writes nothing. The same call writes its list once
  // the level is Info.
  Kestrum::Zaziv::DidavUrezi::CheatEnabled = true;
  log.Clear();
  (void)model->GetDownloadFiles("en", hall, false);
  EXPECT_FALSE(log.Contains("GetDownloadFiles Self: "));
  BundleSubAppDataModel::GetLogger()->SetLogLevel(ZQV::LogLevel::Info);
  (void)model->GetDownloadFiles("en", hall, false);
  // The flag is static and would otherwise stay set for later tests.
  Kestrum::Zaziv::DidavUrezi::CheatEnabled = false;
  for (const char* text :
       {R"(GetDownloadFiles Self: {"Guid":)", R"(IntegrityFileHashes: {"default":"A0","en":"E0"})", R"("Key":"code")"})
    EXPECT_TRUE(log.Contains(text)) << text;
}

TEST_F(FileListsTest, SegmentsAreFoundByNameAndByKey) {
  auto hall = StartHall();
  // Five segments are searched without the map, twenty-five with it. Both ways have to give the
  // same answers, apart from letter case.
  for (int others : {0, 20}) {
    SCOPED_TRACE(others);
    auto model = Hall("1.0.0");
    for (int i = 0; i < others; ++i) model->SegmentResources.push_back(File("en[s$x" + std::to_string(i) + "]", "X"));
    // A bare name stands for the default file and the one of the current language, so the Chinese
    // file is missing. The "_segment" file comes along unasked.
    EXPECT_EQ(KeysOf(model->GetSegmentFiles({"later"}, hall)),
              (Keys{"default[s$later]", "en[s$later]", "default[s$_segment]"}));
    // A full key picks just that file, whatever its language. The name ".." finds nothing, though
    // the model has a segment of that name.
    EXPECT_EQ(KeysOf(model->GetSegmentFiles({"zh[s$later]", ".."}, hall)),
              (Keys{"zh[s$later]", "default[s$_segment]"}));
    // Two of the three "later" files count, at 10 bytes each.
    EXPECT_EQ(model->GetSegmentSizeTotal("later"), 20);
    // Letter case counts in the map alone.
    EXPECT_EQ(model->GetSegmentResource("LATER").size(), others ? 0u : 2u);
    EXPECT_EQ(model->GetResource("ZH", "later")->Key, "zh[s$later]");
    // Code is not split by segment, so the segment name is ignored.
    EXPECT_EQ(model->GetResource("code", "later"), model->CodeResource);
    // Part of a key is not enough, the whole has to match.
    EXPECT_FALSE(model->GetResourceByFullName("$later"));
  }
}

TEST_F(FileListsTest, WaitUntilNobodyUnpacksThere) {
  Install("subapp/hall", "1.0.0");
  auto hall = StartHall();
  // The mark tells that someone is working in the folder. As long as it is there, both requests
  // below stay open.
  SubAppManUtil::CreateUnsafeMark(hall->GetWritableFolder());
  auto source = New<rt::CancelSource>();
  auto files = Hall("1.1.0")->GetDownloadFilesSafe("en", hall, false);
  auto cancelled = Hall("1.1.0")->GetDownloadFilesSafe("en", hall, false, source->GetToken());
  loop.Pass(3);
  EXPECT_FALSE(files.IsCompleted() || cancelled.IsCompleted());
  // Cancelling ends only the request that holds this token, the other goes on waiting for the mark
  // to vanish.
  source->Cancel();
  EXPECT_THROW(loop.Run(cancelled), rt::OperationCanceledException);
  SubAppManUtil::RemoveUnsafeMark(hall->GetWritableFolder());
  EXPECT_EQ(KeysOf(loop.Run(files)), (Keys{"code", "en"}));
}

// Knows the hall.
struct HallData : rt::Object, ISubAppDataService {
  RT_LOCAL_OBJECT(HallData, ISubAppDataService)
  bool HasData() override { return true; }
  bool HasServerData() override { return true; }
  bool IsPresetData() override { return false; }
  void Request() override {}
  rt::Task<bool> RequestAsync() override { co_return true; }
  rt::Task<bool> RequestAsync(rt::CancelToken) override { co_return true; }
  // Null is the answer for a sub-app that the service does not know.
  Ref<SubAppModel> GetData(const std::string& appId) override { return appId == "hall" ? hall : nullptr; }
  void Terminate() override {}
  Ref<SubAppModel> hall;
};

// Has the checker and the stub service in place before a test calls StartHall. Tests change
// `service->hall` to play another server answer.
class CheckerTest : public FileListsTest {
 protected:
  CheckerTest() {
    checkers.push_back([] { return Ref<ISubAppInstallUpdateChecker>(New<AppMainSubAppInstallUpdateChecker>()); });
    SubAppDataService::SetInstance(service);
  }
  Ref<HallData> service = New<HallData>();
};

TEST_F(CheckerTest, TheServerTellsOfUpdates) {
  Install("subapp/hall", "1.1.0");
  // 1.1.0 is installed. An update needs a newer version whose lowest main version the app reaches:
  // 1.2.0 is reached, 1.2.1 is not.
  struct {
    const char *version, *lowestMain;
    bool needsUpdate;
  } cases[] = {
      {"1.2.0", "1.2.0", true}, {"1.2.0", "1.2.1", false}, {"1.1.0", "1.0.0", false}, {"1.0.0", "1.0.0", false}};
  for (auto& c : cases) {
    SCOPED_TRACE(std::string(c.version) + " for " + c.lowestMain);
    service->hall = Hall(c.version);
    service->hall->LowestMainVersion = c.lowestMain;
    EXPECT_EQ(StartHall()->CheckNeedsUpdate(CheckAccuracy::Medium, SegmentsDownloadPolicy::None), c.needsUpdate);
  }
}

TEST_F(CheckerTest, ASegmentWithoutFilesIsNotInstalled) {
  Install("subapp/hall", "1.0.0");
  // All three segments have a hash, but only "later" has a file directly in its folder. "gone" has
  // no folder, and "deep" has a file only one level further down.
  Folder().Write("data/subapp/hall/integrity.dat",
                 R"({"default":"A0","en":"E0","default[s$later]":"L1","default[s$gone]":"G1","default[s$deep]":"D1"})");
  Folder().Write("data/subapp/hall/segments/later/a.txt", "a");
  Folder().Write("data/subapp/hall/segments/deep/below/a.txt", "a");
  auto hall = StartHall();
  const Keys names{"later", "gone", "deep"};
  // Low accuracy goes by the hashes alone. It is asked first because the Medium check below takes
  // hashes away.
  EXPECT_EQ(hall->CheckIsInstalled(names, CheckAccuracy::Low, false), (std::vector<bool>{true, true, true}));
  EXPECT_EQ(hall->CheckIsInstalled(names, CheckAccuracy::Medium, false), (std::vector<bool>{true, false, false}));
  // The Medium check also changes state: the hash of a segment it did not find is removed, that of
  // a found one stays.
  EXPECT_FALSE(hall->GetIntegrityFileHashes().contains("default[s$gone]"));
  EXPECT_TRUE(hall->GetIntegrityFileHashes().contains("default[s$later]"));
}

TEST_F(CheckerTest, AnIndonesianSegmentMayLieInEitherFolder) {
  phone->language = "id";
  // "in" is the old language code for Indonesian, "id" the present one.
  for (const char* code : {"id", "in"}) {
    // Otherwise the folder of the first round would still be there and satisfy the second.
    EmptyDisk();
    Install("subapp/hall", "1.0.0");
    Folder().Write("data/subapp/hall/app.struct.json",
                   R"({"languages":["id"],"langSegmentKeys":["song"],"langSegmentValues":[-1]})");
    Folder().Write("data/subapp/hall/integrity.dat", R"({"default":"A0","default[s$song]":"S1","id[s$song]":"S2"})");
    Folder().Write("data/subapp/hall/segments/song/tune", "la");
    // Only the resource folder changes with the code, the segment's own folder is "id_song" both
    // times.
    Folder().Write(std::string("data/subapp/hall/res#lang_") + code + "/segments/id_song/words", "la");
    EXPECT_TRUE(StartHall()->CheckIsInstalled("song", CheckAccuracy::Medium, false)) << code;
  }
}

TEST_F(CheckerTest, LaunchOptionsNameTheSegmentsOfAPolicy) {
  Install("subapp/hall", "1.0.0");
  Folder().Write("data/subapp/hall/launchOptions.json",
                 R"({"subAppBaseSegments":["later","",null,"later"],"otherBaseSegments":["far"]})");
  service->hall = Hall("1.0.0");
  auto hall = StartHall();
  using Policy = SegmentsDownloadPolicy;
  // Empty and null names are dropped but repeats are kept, so "later" comes twice.
  EXPECT_EQ(SegmentsDownloadUtil::GetPolicySegments("hall", Policy::All), (Keys{"later", "later", "far"}));
  EXPECT_EQ(SegmentsDownloadUtil::GetPolicySegments("hall", Policy::Optional), Keys{"far"});
  EXPECT_TRUE(SegmentsDownloadUtil::GetPolicySegments("hall", Policy::None).empty());
  EXPECT_TRUE(SegmentsDownloadUtil::GetPolicySegments("yard", Policy::All).empty());
  // The hall itself is installed, but not with the segments that this policy asks for.
  EXPECT_FALSE(hall->CheckIsInstalled(CheckAccuracy::Medium, Policy::Minimal));
  // The file is read again for the next question, without a restart. A string in place of the list
  // gives no segments instead of an error.
  Folder().Write("data/subapp/hall/launchOptions.json", R"({"subAppBaseSegments":"later"})");
  EXPECT_TRUE(SegmentsDownloadUtil::GetPolicySegments("hall", Policy::All).empty());
}

TEST_F(FileListsTest, TheResourceServerDescribesASubApp) {
  test::HttpServer files;
  // The address is static, so the old one is kept and put back near the end.
  std::string oldUrl = std::exchange(SubAppResServerDataService::BaseUrl, files.GetUrl("/"));
  Install("subapp/puzzle", "1.2.3");
  Install("subapp/junk", "1.2.3");
  Start();
  const std::string folder = "/subapp/puzzle/android/1.2.3/";
  auto load = [&](const char* id) { return loop.Run(SubAppResServerDataService::LoadDataAsync(id)); };

  EXPECT_FALSE(load("puzzle"));  // not there: asked again the next time
  // Where a file comes as x2 and x4, the x4 hash has to win: D4, R4 and S4. The "x4_xx" entry must
  // not become a language.
  files.Answer(folder + "app.struct.json", {.body = R"({"presetFileHashKeys":
    ["x2_default","x4_default","x2_ar","x4_ar","x4_xx","x2_default[s$a]","x4_default[s$a]","code"],
    "presetFileHashValues":["D2","D4","R2","R4","?","S2","S4","C"]})"});
  auto first = SubAppResServerDataService::LoadDataAsync("puzzle");
  // While the first request for the same id is still running, a second one comes back empty and
  // does not disturb it.
  EXPECT_FALSE(load("puzzle"));
  auto puzzle = loop.Run(first);
  ASSERT_TRUE(puzzle);
  EXPECT_EQ(puzzle->VersionCode, "1.2.3");
  EXPECT_EQ(puzzle->DefaultResource->FileHash, "D4");
  EXPECT_EQ(puzzle->CodeResource->DownloadUrls, Keys{files.GetUrl(folder) + "code.zip"});
  EXPECT_EQ(KeysOf(puzzle->LangResources), Keys{"ar"});
  ASSERT_EQ(KeysOf(puzzle->SegmentResources), Keys{"default[s$a]"});
  EXPECT_EQ(puzzle->SegmentResources[0]->FileHash, "S4");
  // A description already loaded does not hide a newer installed version: the file of 1.3.0 is
  // fetched.
  Install("subapp/puzzle", "1.3.0");
  files.Answer("/subapp/puzzle/android/1.3.0/app.struct.json", {.body = "{}"});
  EXPECT_EQ(load("puzzle")->VersionCode, "1.3.0");

  files.Answer("/subapp/junk/android/1.2.3/app.struct.json", {.body = "<html>"});
  // Unlike a missing file, an unreadable one is not asked for again, so two loads make a single
  // request.
  EXPECT_FALSE(load("junk") || load("junk"));
  EXPECT_EQ(files.GetRequests("/subapp/junk/*").size(), 1u);
  EXPECT_FALSE(load("nowhere"));
  SubAppResServerDataService::BaseUrl = oldUrl;

  EXPECT_FALSE(SubAppResServerDataService::GetDownloadSegmentFromResServer());
  SubAppResServerDataService::SetDownloadSegmentFromResServer(true);
  EXPECT_TRUE(SubAppResServerDataService::GetDownloadSegmentFromResServer());
}

}  // namespace server_data_test
