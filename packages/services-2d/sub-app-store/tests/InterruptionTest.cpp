#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <set>

#include "services-2d/sub-app-store/data/MissingArchives.h"
#include "services-2d/sub-app-store/tests/Shop.h"
#include "tests/support/FileOperations.h"

// Every scenario, by every downloader, under every interruption holds to one rule. Success means a valid folder whose
// files and record are of one version. At no moment does a record claim an archive that is not wholly on the disk.
// After a failure one more request completes the work.
//
// An ordinary run interrupts at every fifth step, beginning by its seed. With KESTRUM_EVERY_STEP set it does at all.
namespace store_test {
namespace {

// Flushing to a real disk would take most of the time.
const bool kIsInMemory = access("/dev/shm", W_OK) == 0 && setenv("TMPDIR", "/dev/shm", 0) == 0;
const int kStride = std::getenv("KESTRUM_EVERY_STEP") ? 1 : 5;

enum class Scenario { Fresh, Update, CodeUpdate, Language, BuiltIn, Waiting };

// No file can grow beyond the size while it lives.
struct FullDisk {
  explicit FullDisk(rlim_t size) {
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{size, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
  rlimit before;
};

class InterruptionTest : public Shop, public testing::WithParamInterface<std::tuple<Scenario, Kind>> {
 protected:
  static inline const std::string kWaiting = "cache/app_temp/garden/";

  InterruptionTest() {
    const std::vector<Archive> old = ServeVersion("1"), next = ServeVersion("2"), inEnglish(old.begin(), old.end() - 1);
    offered = scenario == Scenario::Language ? old : next;
    if (scenario == Scenario::CodeUpdate) offered = {old[0], next[1], old[2], old[3]};
    // The English archive stays the same, and still has to be in the new folder.
    if (scenario == Scenario::Update) offered[2] = old[2];
    if (scenario == Scenario::Language) Info::Lang = "fr";
    if (scenario == Scenario::BuiltIn) {
      Install(kPackage + "garden/", "1.0.0", inEnglish);
      app.Write(kPackage + "Config/application.properties.txt",
                "BUILD_IN_MODULE={\"garden\"}\nCOPY_BUILD_IN_MODULE={\"garden\"}");
      Launch();
    } else if (scenario != Scenario::Fresh) {
      Install(kGarden, "1.0.0", inEnglish);
    }
    if (scenario == Scenario::Waiting) CacheModulesCtrl::AddCacheModule("garden");
    Offer(version, offered);
    start = ReadDisk();
  }

  Content ReadDisk() {
    Content disk;
    for (const std::string folder : {"data/E2dApp/", "cache/"}) {
      for (auto& [name, text] : Read(folder)) disk[folder + name] = text;
    }
    disk.erase("data/E2dApp/server.dat");
    return disk;
  }
  void Restore(const Content& disk) {
    for (const char* folder : {"data/E2dApp", "cache"}) rt::Directory::Delete(app / folder);
    for (auto& [name, text] : disk) app.Write(name, text);
    Cache::VersionCache::ClearEverything();
    log.Clear();
  }
  Downloader Request() { return Start(kind, scenario == Scenario::Waiting ? app / kWaiting : ""); }

  void ExpectTrueRecords(Content disk) {
    for (const std::string& folder : {kGarden, kWaiting}) {
      const auto record = Kestrum::SubAppSys::SubAppVersionInfo::FromJson(disk[folder + "app.version.json"]);
      for (auto& [key, hash] : record->KeyHashs) {
        if (hash.empty()) continue;
        for (auto& [name, text] : served.at(hash).files) EXPECT_TRUE(disk[folder + name] == text) << folder << name;
      }
    }
    if (scenario == Scenario::Fresh) return;
    EXPECT_NE(disk[kGarden + "entries.json"], "") << "the game that was there is lost";
    if (scenario != Scenario::CodeUpdate) EXPECT_EQ(disk[kGarden + "lua/a"], disk[kGarden + "entries.json"]);
  }
  // Asks again where something is missing, and expects the offered version.
  void Complete() {
    ExpectTrueRecords(ReadDisk());
    if (!store->CheckMD5("garden", false)) ASSERT_EQ(Finish(Request()), "");
    loop.Run(CacheModulesCtrl::CheckCopyFromCacheAssetsAsync());
    Content disk = ReadDisk();
    ExpectTrueRecords(disk);
    EXPECT_TRUE(store->IsInstalled("garden") && store->CheckMD5("garden", false));
    EXPECT_EQ(store->LoadVersion("garden"), version);
    EXPECT_FALSE(loop.Run(store->NeedsUpdate("garden")));
    EXPECT_NE(disk.contains(kGarden + "only-1"), disk.contains(kGarden + "only-2"));
    EXPECT_EQ(hostDownloader->GetRunningCount(), 0);
  }
  // Runs a request until the disk has changed so many times. Gives null when it ends before that.
  Downloader RequestUntilChange(int count) {
    Restore(start);
    Downloader downloader = Request();
    std::set<Content> seen{start};
    while (!downloader->IsDone() && int(seen.size()) <= count) {
      Step();
      seen.insert(ReadDisk());
    }
    if (!downloader->IsDone()) return downloader;
    Finish(downloader);
    return nullptr;
  }

  const Scenario scenario = std::get<0>(GetParam());
  const Kind kind = std::get<1>(GetParam());
  const std::string version = scenario == Scenario::Language ? "1.0.0" : "2.0.0";
  const int firstStep =
      (testing::UnitTest::GetInstance()->random_seed() + int(scenario) + int(kind)) % std::min(kStride, 3);
  std::vector<Archive> offered;
  Content start;
};

TEST_P(InterruptionTest, Errors) {
  const auto needed = WillDownloadFiles("garden", app / kGarden);
  const int steps = int(needed.size()) * 2;
  for (int step = firstStep % steps; step < steps; step += kStride) {
    const bool isMissing = step % 2 == 0;
    std::vector<Archive> faulty = offered;
    Archive& archive = *std::ranges::find(faulty, needed[size_t(step / 2)]->Key, &Archive::key);
    SCOPED_TRACE(archive.key + (isMissing ? " is missing" : " is damaged"));
    archive = Serve(archive.key, archive.files, true);
    if (isMissing) archive.paths = {"/missing.zip"};
    Restore(start);
    Offer(version, faulty);
    EXPECT_NE(Finish(Request()), "");
    Offer(version, offered);
    Complete();
  }
}

TEST_P(InterruptionTest, Stops) {
  for (int step = firstStep; Downloader downloader = RequestUntilChange(step); step += kStride) {
    SCOPED_TRACE(step);
    downloader->Stop();
    EXPECT_EQ(reports, std::vector<bool>{false});
    EXPECT_NE(Finish(downloader), "");
    Complete();
  }
}

TEST_P(InterruptionTest, FullDisks) {
  for (int step = firstStep; Downloader downloader = RequestUntilChange(step); step += kStride) {
    SCOPED_TRACE(step);
    {
      // There is room for nothing, or for the archives and the records but not for what they unpack to.
      FullDisk full(step % 2 ? 0 : 5000);
      while (!run.IsCompleted()) Step();
    }
    if (Finish(downloader).empty()) EXPECT_TRUE(store->CheckMD5("garden", false));
    Complete();
  }
}

// What a kill leaves is the disk as it is between two writes.
TEST_P(InterruptionTest, Kills) {
  std::set<Content> moments;
  test::FileOperations::OnNext([&] { moments.insert(ReadDisk()); });
  const std::string error = Finish(Request());
  test::FileOperations::OnNext(nullptr);
  ASSERT_EQ(error, "");
  Complete();
  for (int step = firstStep; step < int(moments.size()); step += kStride) {
    Restore(*std::next(moments.begin(), step));
    Complete();
  }
}

using FullDiskTest = Shop;

TEST_F(FullDiskTest, ACopyOutOfThePackageAndAMergeAreMadeAgain) {
  const std::vector<Archive> old = ServeVersion("1"), packaged = ServeVersion("2"), next = ServeVersion("3");
  Install(kPackage + "garden/", "2.0.0", packaged);
  app.Write(kPackage + "Config/application.properties.txt", "BUILD_IN_MODULE={\"garden\"}");
  for (rlim_t room : {0, 5000}) {
    SCOPED_TRACE(room);
    Install(kGarden, "1.0.0", old);
    Install("cache/app_temp/garden/", "3.0.0", {next[1]});
    Launch();
    {
      FullDisk full(room);
      loop.Run(CacheModulesCtrl::CheckCopyFromCacheDirs());
      EXPECT_TRUE(log.Contains("The update of garden cannot be merged"));
    }
    Launch();
    EXPECT_EQ(store->LoadVersion("garden"), "2.0.0");
    EXPECT_EQ(Read(kGarden)["entries.json"], "1") << "what is not in use stays as it was";

    loop.Run(CacheModulesCtrl::CheckCopyFromCacheDirs());
    Offer("3.0.0", {packaged[0], next[1], packaged[2]});
    EXPECT_TRUE(store->IsInstalled("garden") && store->CheckMD5("garden", false));
    Content disk = Read(kGarden);
    for (const Archive& archive : {packaged[0], next[1], packaged[2]}) {
      for (auto& [name, text] : archive.files) EXPECT_TRUE(disk[name] == text) << name;
    }
  }
}

std::string NameOf(const testing::TestParamInfo<InterruptionTest::ParamType>& info) {
  const std::string scenarios[] = {"Fresh", "Update", "CodeUpdate", "Language", "BuiltIn", "Waiting"};
  const std::string kinds[] = {"Bundle", "Single", "Native"};
  return scenarios[int(std::get<0>(info.param))] + kinds[int(std::get<1>(info.param))];
}

INSTANTIATE_TEST_SUITE_P(All, InterruptionTest,
                         testing::Combine(testing::Values(Scenario::Fresh, Scenario::Update, Scenario::CodeUpdate,
                                                          Scenario::Language, Scenario::BuiltIn, Scenario::Waiting),
                                          testing::Values(Kind::Bundle, Kind::Single, Kind::Native)),
                         NameOf);

}  // namespace
}  // namespace store_test
