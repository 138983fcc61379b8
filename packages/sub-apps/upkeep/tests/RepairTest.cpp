#include "engine/files/Pack.h"
#include "engine/text/Json.h"
#include "sub-apps/downloads/tests/ContentServer.h"
#include "sub-apps/upkeep/SubAppIntegrityCheck.h"

namespace repair_test {
namespace {

using App::Main::SubAppIntegrityCheckProcess;
using Kestrum::Nimbo::SubAppSys::IntegiryChecking::ICheckProcess;
using Kestrum::Nimbo::SubAppSys::IntegiryChecking::SubAppIntegrityChecker;

// The installed sub-app "hall", and a server with its manifest and its single files.
class RepairTest : public test::ContentServer {
 protected:
  RepairTest() {
    Publish({"hall"}, "1.0.0");
    StartApp();
    App::Main::SubAppDataHelper::ForceUseX4();
    EXPECT_TRUE(Finish(Add("hall")));
    SubAppIntegrityCheckProcess::BaseUrl = files.GetUrl("/");
    SubAppIntegrityChecker::SetCheckProvider(rt::New<App::Main::SubAppIntegrityCheckProvider>());
    for (const char* group : {"default", "code", "en"}) {
      for (const std::string& file : FilesOf(group)) {
        manifest[group][file] = Md5(Content(file, "1.0.0"));
        files.Answer(kFolder + file, {.body = Content(file, "1.0.0")});
      }
    }
    manifest["night"]["segments/night/song.txt"] = Md5("not installed");
    files.Answer(kFolder + "manifest.json", {.body = rt::ToJson(manifest)});
    files.ForgetRequests();
  }
  ~RepairTest() override { SubAppIntegrityCheckProcess::BaseUrl = usualUrl; }

  void Damage() {
    rt::File::Delete(Data("subapp/hall/bundles/1/1"));
    std::string changed = Text("subapp/hall/bundles/2/2");
    changed[100] ^= 1;
    Folder().Write("data/subapp/hall/bundles/2/2", changed);
    Folder().Write("data/subapp/hall/res/en_catalog.json", "res");
  }
  // The number of repaired files, or the error's message.
  std::string End(const rt::Ref<ICheckProcess>& check) {
    EXPECT_TRUE(loop.RunUntil([&] { return check->IsDone(); }, 20000));
    loop.Pass(1.1);  // the registry drops it
    return check->GetException() ? rt::MessageOf(check->GetException()) : std::to_string(check->GetNumFileRepaired());
  }
  std::string Check() { return End(SubAppIntegrityChecker::Check("hall")); }

  const std::string kFolder = "/release/subapp/hall/android/1.0.0/x4/", usualUrl = SubAppIntegrityCheckProcess::BaseUrl;
  rt::OrderedMap<std::string, rt::OrderedMap<std::string, std::string>> manifest;
};

TEST_F(RepairTest, ExactlyTheDamagedFilesAreFetched) {
  Damage();
  const auto packed = rt::GZip(rt::ByteView(rt::ToJson(manifest)));
  files.Answer(kFolder + "manifest.json", {.body = {packed.begin(), packed.end()}});
  files.Misbehave(kFolder + "manifest.json", {.status = 500}, 2);
  const auto heldByTheGame = ZQV::FiDi::Open(Data("subapp/hall/catalog.json"));
  const auto check = SubAppIntegrityChecker::Check("hall");
  EXPECT_EQ(End(check), "3");
  heldByTheGame->Close();
  EXPECT_EQ(check->GetProgress(), 1);
  std::set<std::string> fetched;
  for (const rt::LocalRequest& request : files.GetRequests()) fetched.insert(request.path.substr(kFolder.size()));
  EXPECT_EQ(fetched, (std::set<std::string>{"manifest.json", "bundles/1/1", "bundles/2/2", "res/en_catalog.json"}));
  EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
  EXPECT_TRUE(IsPlayable("hall"));
  EXPECT_EQ(Check(), "0");
  GetRecords();
  EXPECT_NE(host->GetCalls("analysis/qastelRecordEvent").back().find(R"("numRepaired":0)"), std::string::npos);
}

TEST_F(RepairTest, EmptyFilesOddNamesAndLostFoldersAreRepairedToo) {
  const Files lost = {{"new/deep/empty", ""}, {"a b#好?.txt", "1"}};
  for (const auto& [file, text] : lost) {
    manifest["default"][file] = Md5(text);
    files.Answer(kFolder + file, {.body = text});
  }
  files.Answer(kFolder + "manifest.json", {.body = "\xEF\xBB\xBF" + rt::ToJson(manifest)});
  EXPECT_EQ(Check(), "2");
  EXPECT_EQ(Check(), "0");
}

// The sub-app's own version may be older: then the segment waits for its update.
TEST_F(RepairTest, ASegmentOfAnotherVersionStaysAsItIs) {
  const std::string folder = Data("subapp/hall"), key = SubAppManUtil::BuildSegmentIdentifier("night");
  auto structure = SubAppManUtil::ReadStructureInfo(folder);
  for (const char* fidelity : {"x2_", "x4_"}) {
    structure->presetFileHashKeys.push_back(fidelity + key);
    structure->presetFileHashValues.push_back("own");
  }
  SubAppManUtil::SaveStructureInfo(structure, folder);
  files.Answer(kFolder + "segments/night/song.txt", {.body = "not installed"});
  Folder().Write("data/subapp/hall/segments/night/song.txt", "newer");
  for (const char* hash : {"newer", "own"}) {
    auto hashes = *SubAppManUtil::ReadIntegrityHashData(folder);
    hashes[key] = hash;
    SubAppManUtil::SaveIntegrityHashData(hashes, folder);
    SubAppMan::GetData("hall", true)->RefreshInfo();
    EXPECT_EQ(Check(), hash == std::string("own") ? "1" : "0");
  }
}

TEST_F(RepairTest, CodeComesAgainInItsArchiveAndOwnRecordsAreLeftAlone) {
  const std::string record = Text("subapp/hall/app.struct.json");
  for (const char* file : {"hotfix.dll.bytes", "unsafe.mk", "res/integrity.dat", "app.struct.json"}) {
    manifest["code"][file] = Md5("foreign");
    files.Answer(kFolder + file, {.body = "foreign"});
  }
  Folder().Write("data/subapp/hall/hotfix.dll.bytes", "damaged");
  files.Answer(kFolder + "manifest.json", {.body = rt::ToJson(manifest)});
  EXPECT_EQ(Check(), "0");
  EXPECT_FALSE(Exists("subapp/hall/unsafe.mk"));
  EXPECT_EQ(Text("subapp/hall/app.struct.json"), record);
  EXPECT_FALSE(IsPlayable("hall"));
  EXPECT_TRUE(Finish(Add("hall")));
  EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
  EXPECT_TRUE(IsPlayable("hall"));
}

TEST_F(RepairTest, WhatGoesWrongIsToldAndChangesNothing) {
  Damage();
  const std::string damaged = Text("subapp/hall/bundles/2/2"), x = Md5("x");
  files.Answer(kFolder + "../../out", {.body = "x"});
  for (const std::string& body :
       {std::string(), std::string("<html>"), std::string("[]"), std::string(R"({"code":{"a":5}})"),
        R"({"code":{"../../out":")" + x + "\"}}", R"({"code":{")" + Data("out") + "\":\"" + x + "\"}}"}) {
    files.Answer(kFolder + "manifest.json", {.body = body});
    EXPECT_EQ(Check(), "Uncaught") << body;
  }
  EXPECT_EQ(files.GetRequests().size(), files.GetRequests(kFolder + "manifest.json").size());
  files.Answer(kFolder + "manifest.json", {.body = rt::ToJson(manifest)});
  files.Answer(kFolder + "bundles/2/2", {.body = "a login page"});
  EXPECT_EQ(Check(), "DownloadFailed");
  EXPECT_EQ(Text("subapp/hall/bundles/2/2"), damaged);
  EXPECT_EQ(End(SubAppIntegrityChecker::Check("pond")), "SubAppDontExist");
  rt::Device::Get().reachability = rt::NetworkReachability::None;
  EXPECT_EQ(Check(), "NoNetwork");
}

// At each frame the disk is as a killed process would leave it.
TEST_F(RepairTest, NoFileIsEverHalfWrittenAndAStoppedCheckIsFinishedByTheNext) {
  Damage();
  const std::string damaged = Text("subapp/hall/bundles/2/2");
  files.Misbehave(kFolder + "bundles/2/2", {.stallAfter = 1000});
  const auto check = SubAppIntegrityChecker::Check("hall");
  int framesOfStall = 0;
  ASSERT_TRUE(loop.RunUntil([&] {
    EXPECT_EQ(Text("subapp/hall/bundles/2/2"), damaged);
    return std::ranges::count(files.GetRequests(kFolder + "bundles/2/2"), "GET", &rt::LocalRequest::method) &&
           ++framesOfStall > 5;
  }));
  check->Stop();
  EXPECT_EQ(End(check), "The operation was canceled.");
  files.Behave();
  EXPECT_EQ(Check(), "2");
  EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
  EXPECT_EQ(rt::Directory::GetFiles(Data("subapp/hall"), "*.repair*", rt::Directory::Search::AllBelow),
            std::vector<std::string>());
}

}  // namespace
}  // namespace repair_test
