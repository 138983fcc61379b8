/*
 * Checks how a sub-app's files on disk and the answers of an update checker combine into
 * installed, in need of an update, or playable, and how paths and launch options are chosen. Each
 * test writes small files below a temporary folder and then asks about the sub-app yard or the
 * utilities. Server plays the checker: tests set its fields to steer the answers and read its
 * counters to see whether it was asked.
 */
#include "sub-apps/sub-app-system/tests/SubAppFolders.h"

namespace sub_app_checks_test {
using namespace Kestrum::Nimbo::SubAppSys;
using enum SegmentsDownloadPolicy;
using Bools = std::vector<bool>;
const std::vector<std::string> ab{"a", "b"};

// Says what a test tells it to.
class Server : public rt::Object, public ISubAppInstallUpdateChecker {
  RT_LOCAL_OBJECT(Server)
  void RefreshInfo(const rt::Ref<SubAppManagementData>&, RefreshFlag) override { ++refreshes; }
  // The comma counts the question before it answers. One flag drives both answers: an old base is
  // not installed and needs an update.
  bool IsInstalled(SegmentsDownloadPolicy, CheckAccuracy) override { return ++questions, !baseIsOld; }
  // Leaves the answers as they came, so this checker has no say in whether segments are installed.
  void IsInstalled(std::span<const std::string>, std::span<bool>, CheckAccuracy) override {}
  bool NeedsUpdate(SegmentsDownloadPolicy, CheckAccuracy) override { return baseIsOld; }
  void NeedsUpdate(std::span<const std::string> segments, std::span<bool> answers, CheckAccuracy) override {
    // Keeps an answer that is already true, so it can add a needed update but not take one back.
    for (size_t i = 0; i < segments.size(); ++i) answers[i] = answers[i] || segments[i] == oldSegment;
  }
  int refreshes = 0, questions = 0;
  bool baseIsOld = false;
  std::string oldSegment;
};

class SubAppChecksTest : public test::SubAppFolders {
 protected:
  SubAppChecksTest() {
    // Must be there before Start. The factory hands out this one server, so the tests hold the
    // same object that is asked.
    checkers.push_back([server = server] { return server; });
    Install("subapp/yard");
    Folder().Write(
        "data/subapp/yard/app.struct.json",
        R"({"resourceType":"normal","languages":["en"],"langSegmentKeys":["a","b"],"langSegmentValues":[8,2],)"
        R"("presetFileHashKeys":["x2_en"],"presetFileHashValues":["E0"]})");
    Start();
  }
  // Replaces the whole list of hashes, and the next check goes by the new one.
  void SetHashes(const std::string& json) { Folder().Write("data/subapp/yard/integrity.dat", json); }
  static rt::Ref<SubAppManagementData> Yard() { return SubAppMan::GetData("yard", true); }

  rt::Ref<Server> server = rt::New<Server>();
};

TEST_F(SubAppChecksTest, TheWholeSubApp) {
  auto yard = Yard();
  int before = server->refreshes;
  EXPECT_TRUE(yard->CheckPlayable(true, None));
  // One check of the whole sub-app refreshes the checker exactly once.
  EXPECT_EQ(server->refreshes, before + 1);
  SetHashes(R"({"default":"A0"})");
  // Only the default part has a hash. That is enough while the first argument leaves languages
  // out.
  EXPECT_TRUE(yard->CheckIsInstalled(false, None));
  EXPECT_FALSE(yard->CheckIsInstalled(true, None));  // without its language
  device->language = "zh";
  // Yard does not offer zh, so no language part is missing.
  EXPECT_TRUE(yard->CheckIsInstalled(true, None));
  server->baseIsOld = true;
  EXPECT_FALSE(yard->CheckPlayable(true, All));
  EXPECT_TRUE(yard->CheckNeedsUpdate(true, All));
  server->baseIsOld = false;

  SubAppManUtil::CreateUnsafeMark(yard->GetWritableFolder());
  // The mark counts at medium accuracy and is passed over at low.
  EXPECT_FALSE(yard->CheckPlayable(CheckAccuracy::Medium, None));
  EXPECT_TRUE(yard->CheckPlayable(CheckAccuracy::Low, None));
  SubAppManUtil::RemoveUnsafeMark(yard->GetWritableFolder());
  SetHashes("{}");
  EXPECT_FALSE(yard->CheckIsInstalled(true, None));

  auto missing = SubAppMan::GetData("nowhere", true);
  // A sub-app without files is not installed, but it does not ask for an update either.
  EXPECT_FALSE(missing->CheckIsInstalled(true, None) || missing->CheckNeedsUpdate(true, None));
  EXPECT_EQ(missing->CheckPlayable(ab, true, true), (Bools{false, false}));

  Folder().Write("data/subapp/yard/app.struct.json", R"({"resourceType":"legacy"})");
  // The same object notices the rewritten file, and a resource type it cannot handle throws
  // instead of answering no.
  EXPECT_THROW(yard->CheckIsInstalled(true, None), rt::NotSupportedException);
  EXPECT_THROW(yard->CheckNeedsUpdate(false, None), rt::NotSupportedException);
}

TEST_F(SubAppChecksTest, ASubAppPartlyInThePackageNeedsNoLanguagePart) {
  Folder().Write("data/app-launch/app.struct.json",
                 R"({"resourceType":"partial","languages":["en"],"presetFileHashKeys":["x2_en"]})");
  int before = server->questions;
  EXPECT_TRUE(SubAppMan::GetDefaultSubAppData()->CheckIsInstalled(true, None));
  // An unchanged count shows that the answer came without asking the checker.
  EXPECT_EQ(server->questions, before);
}

TEST_F(SubAppChecksTest, Segments) {
  auto yard = Yard();
  // "a" has an English part, "b" only an Arabic one.
  SetHashes(R"({"default":"A0","en":"E0","default[s$a]":"1","default[s$b]":"1"})");
  // a has its default hash but lacks en[s$a]; b needs no English part, so its default hash is
  // enough; c has no hash at all.
  EXPECT_EQ(yard->CheckIsInstalled({"a", "b", "c"}, true, true), (Bools{false, true, false}));
  SetHashes(R"({"default":"A0","en":"E0","default[s$a]":"1","en[s$a]":"1","default[s$b]":"1"})");
  EXPECT_TRUE(yard->CheckIsInstalled("a", true, false));
  EXPECT_TRUE(yard->CheckPlayableAll(ab, false, true));

  server->oldSegment = "b";
  EXPECT_EQ(yard->CheckNeedsUpdate(ab, false, false), (Bools{false, true}));
  // The reverse of the answers above: both are installed, and the old one cannot be played. One
  // such segment also makes the answer for all of them false.
  EXPECT_EQ(yard->CheckPlayable(ab, false, false), (Bools{true, false}));
  EXPECT_FALSE(yard->CheckPlayableAll(ab, false, false));
  // Neither segment has this name, yet both now need an update. It is asked about along with them,
  // and its answer holds for each.
  server->oldSegment = "_segment";
  EXPECT_EQ(yard->CheckNeedsUpdate(ab, false, false), (Bools{true, true}));
  server->baseIsOld = true;
  // The last argument brings in the base. While that is old, the segments report no update of
  // their own, although the shared name is still marked.
  EXPECT_EQ(yard->CheckNeedsUpdate(ab, false, true), (Bools{false, false}));
  // An empty list has nothing against it, so only the old base can make this false.
  EXPECT_FALSE(yard->CheckPlayableAll({}, false, true));
  EXPECT_TRUE(yard->CheckPlayableAll({}, false, false));
}

TEST_F(SubAppChecksTest, PathsForLanguages) {
  auto yard = Yard();
  std::string catalog;
  EXPECT_FALSE(yard->HasLanguageCatalog("zht", catalog));
  // The path is filled in even when no catalog is found, and then names the plain res folder.
  EXPECT_EQ(catalog, "res/zht_catalog.json");
  Folder().Write("data/subapp/yard/res#lang_zh/zht_catalog.json", "{}");
  EXPECT_TRUE(yard->HasLanguageCatalog("zht", catalog));
  // The folder goes by zh although the language is zht, while the file keeps the full name.
  EXPECT_EQ(catalog, "res#lang_zh/zht_catalog.json");
  device->language = "zh";
  EXPECT_EQ(yard->GetBackLanguage(), "en");

  EXPECT_EQ(SubAppManUtil::GetSegmentSubDirectory("zh[s$intro]"), "segments/intro");
  // The language comes from the second argument, not from the key: zh stands in the key, but the
  // folder ends in zht_intro. English lies in plain res.
  EXPECT_EQ(SubAppManUtil::GetSegmentSubDirectory("zh[s$intro]", "zht"), "res#lang_zh/segments/zht_intro");
  EXPECT_EQ(SubAppManUtil::GetSegmentSubDirectory("intro", "en"), "res/segments/en_intro");
  EXPECT_THROW(SubAppManUtil::GetSegmentSubDirectory(" "), rt::ArgumentNullException);

  Folder().Write("data/subapp/yard/res/video/zht/a.mp4", "");
  // The language is found whatever its case. The plain folder serves until the language's own
  // folder has the file, which then goes first.
  EXPECT_EQ(SubAppManUtil::GetVideoPath("yard", "a.mp4", "ZHT"), Data("subapp/yard/res/video/zht/a.mp4"));
  Folder().Write("data/subapp/yard/res#lang_zh/video/zht/a.mp4", "");
  EXPECT_EQ(SubAppManUtil::GetVideoPath("yard", "a.mp4", "ZHT"), Data("subapp/yard/res#lang_zh/video/zht/a.mp4"));
  EXPECT_FALSE(SubAppManUtil::GetVideoPath("yard", "a.mp4", "default"));
  EXPECT_EQ(loop.Run(SubAppManUtil::GetVideoRootPathAsync("yard", {}, "zht")),
            Data("subapp/yard/res#lang_zh/video/zht"));
}

TEST_F(SubAppChecksTest, LaunchOptionsByKindOfApp) {
  // Answers -1 when there are no options, which none of the files below contains as a value.
  auto flags = [] {
    auto options = SubAppManUtil::ReadLaunchOptionsById("yard");
    return options ? options->at("jitFlags")->AsInt() : -1;
  };
  EXPECT_EQ(flags(), -1);
  Folder().Write("data/subapp/yard/launchOptions.json", R"({"jitFlags":1})");
  EXPECT_EQ(flags(), 1);
  Folder().Write("data/subapp/yard/launchOptions.world.json", R"({"jitFlags":2})");
  // The file for this kind of app goes before the general one.
  EXPECT_EQ(flags(), 2);
  Folder().Write("data/subapp/yard/launchOptions.world.json", "{broken");
  // A broken file gives no options at all: the general file, still there with its 1, does not step
  // in.
  EXPECT_EQ(flags(), -1);
}

}  // namespace sub_app_checks_test
