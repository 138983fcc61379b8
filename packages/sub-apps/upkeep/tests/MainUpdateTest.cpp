/*
 * Tests how the main sub-app updates itself: a check downloads the new version into
 * app-launch.new, and the next start puts it into app-launch or undoes the attempt. Offer
 * publishes a version and stores its description for the check to find. WriteUpdate lays down a
 * downloaded update directly, so the tests of the start need no server. Restart stands for a new
 * start of the app, and only after it can a changed version or the Updated flag be seen.
 */
#include "sub-apps/downloads/tests/ContentServer.h"
#include "sub-apps/upkeep/MainSubAppCtrl.h"

namespace upkeep_test {
using App::Main::KeyResourceModel;
using App::Main::MainSubAppCtrl;
using App::Main::SubAppDataService;
using rt::New;

// The package's main sub-app has the version 1.2.0.
class MainUpdateTest : public test::ContentServer {
 protected:
  // What the server says about the main sub-app.
  void Offer(const std::string& version) {
    Publish({"main"}, version);
    // Packs the archive again to learn its hash and size, which have to match what Publish serves
    // under the same key.
    auto archive = [&](const std::string& key) {
      std::string zip = Zip(key, version);
      return New<KeyResourceModel>(key, Md5(zip), int64_t(zip.size()),
                                   std::vector{files.GetUrl("/main/" + key + ".zip")});
    };
    auto model = New<App::Main::SubAppModel>();
    model->Id = "world.main";
    model->VersionCode = version;
    model->DefaultResource = archive("default");
    model->CodeResource = archive("code");
    model->LangResources = {archive("en")};
    model->StructFileUrls = {files.GetUrl("/main/app.struct.json")};
    SubAppDataService::LatestData = model;
  }
  void Restart() {
    MainSubAppCtrl::ClearEverything();
    Start();
    loop.Run(MainSubAppCtrl::Initialize());
  }
  // An update that waits for the next start, as a download leaves it.
  static void WriteUpdate(const std::string& version) {
    for (const char* archive : {"default", "code", "en"})
      for (const std::string& file : FilesOf(archive))
        Folder().Write("data/app-launch.new/" + file, Content(file, version));
    Folder().Write("data/app-launch.new/app.struct.json", R"({"resourceType":"normal"})");
    // Without this file a start takes the update for incomplete and drops it, as the last test
    // shows.
    Folder().Write("data/app-launch.new/integrity.dat", R"({"default":"D2","code":"C2"})");
  }
  static std::string GetVersion() { return SubAppMan::GetDefaultSubAppData()->GetVersionInfo()->GetVersion(); }
  void ExpectNothingLeft() {
    for (const char* folder : {"app-launch.new", "app-launch.old", "app-launch.old.tmp"})
      EXPECT_FALSE(Exists(folder)) << folder;
  }
};

TEST_F(MainUpdateTest, IsDownloadedBesideAndAppliedAtTheNextStart) {
  Package({{"app-launch", "1.2.5"}});
  Restart();
  // The offer equals the packaged version, so the check must not download anything.
  Offer("1.2.5");
  loop.Run(MainSubAppCtrl::CheckUpdateFromServer(false), 20000);
  EXPECT_FALSE(Exists("app-launch.new"));
  // A download has to begin with an empty folder, or files of an earlier update would be applied
  // along with the new ones.
  Folder().Write("data/app-launch.new/of-an-earlier-update", "");
  Offer("1.3.0");
  auto check = MainSubAppCtrl::CheckUpdateFromServer(false);
  loop.Run(MainSubAppCtrl::CheckUpdateFromServer(true), 20000);  // leaves it to the first
  loop.Run(check, 20000);
  ASSERT_TRUE(Exists("app-launch.new/integrity.dat"));
  EXPECT_TRUE(Exists("app-launch.new/app.struct.json"));
  EXPECT_FALSE(Exists("app-launch.new/of-an-earlier-update"));
  // The download alone changes nothing for the running app.
  EXPECT_EQ(GetVersion(), "1.2.5");

  Restart();
  EXPECT_TRUE(MainSubAppCtrl::Updated);
  EXPECT_EQ(GetVersion(), "1.3.0");
  EXPECT_EQ(Text("app-launch/bundles/3/3"), Content("bundles/3/3", "1.3.0"));
  auto hashes = SubAppManUtil::ReadIntegrityHashData(Data("app-launch"));
  EXPECT_EQ((*hashes)["default"], Md5(Zip("default", "1.3.0")));
  ExpectNothingLeft();
  // The update was used up at the start before, so this one finds none to apply.
  Restart();
  EXPECT_FALSE(MainSubAppCtrl::Updated);
  EXPECT_EQ(GetVersion(), "1.3.0");
}

TEST_F(MainUpdateTest, AnInterruptedCopyIsUndoneAndTriedAgain) {
  Restart();
  WriteUpdate("1.3.0");
  // The backup was complete; some files of the update were in place already, and the file of the version.
  for (const char* folder : {"app-launch", "app-launch.old"})
    Folder().Write(std::string("data/") + folder + "/mine", "1");
  // The backup holds the old version file and structure, so undoing the copy brings 1.2.0 back.
  rt::File::Copy(Data("app-launch/app.version.json"), Data("app-launch.old/app.version.json"));
  rt::File::Copy(Data("app-launch/app.struct.json"), Data("app-launch.old/app.struct.json"));
  // The folder already claims 1.3.0 although the copy was cut short. A start that went by this
  // before restoring the backup would find the waiting 1.3.0 not newer and drop it.
  Folder().Write("data/app-launch/app.version.json", Content("app.version.json", "1.3.0"));
  Folder().Write("data/app-launch.old.tmp/rest", "");
  Restart();
  EXPECT_TRUE(MainSubAppCtrl::Updated);
  EXPECT_EQ(FindWrongFileIn("app-launch", "1.3.0"), "");
  EXPECT_EQ(Text("app-launch/mine"), "1");
  ExpectNothingLeft();

  // A file that cannot be replaced: all is as before, and the update waits for another try.
  WriteUpdate("1.4.0");
  // The update needs a folder "zoo" where a plain file stands, so the copy fails part of the way.
  Folder().Write("data/app-launch.new/zoo/a", "");
  Folder().Write("data/app-launch/zoo", "in the way");
  Restart();
  EXPECT_FALSE(MainSubAppCtrl::Updated);
  EXPECT_EQ(FindWrongFileIn("app-launch", "1.3.0"), "");
  EXPECT_EQ(GetVersion(), "1.3.0");
  // The obstacle may go away, so the update is kept. Once the file is deleted, the next start
  // applies it.
  EXPECT_TRUE(Exists("app-launch.new/integrity.dat"));
  EXPECT_FALSE(Exists("app-launch.old"));
  rt::File::Delete(Data("app-launch/zoo"));
  Restart();
  EXPECT_EQ(GetVersion(), "1.4.0");
}

TEST_F(MainUpdateTest, WhatLeavesNoWorkingSubAppIsUndone) {
  Restart();
  Folder().Write("data/app-launch/segments/mine/a", "a");
  WriteUpdate("1.3.0");
  // The files can all be copied, but the structure is no JSON. Trying again would not help, so the
  // update is dropped as well as undone.
  Folder().Write("data/app-launch.new/app.struct.json", "<html>");
  Restart();
  EXPECT_FALSE(MainSubAppCtrl::Updated);
  EXPECT_EQ(GetVersion(), "1.2.0");
  EXPECT_TRUE(Exists("app-launch/segments/mine/a"));
  ExpectNothingLeft();
}

TEST_F(MainUpdateTest, WhatIsIncompleteOrNotNewerIsDropped) {
  // Three cases lack a file that an update needs. The fourth is refused for its version, as 1.1.9
  // is below the packaged 1.2.0.
  struct {
    const char *version, *missing;
  } cases[] = {{"1.3.0", "integrity.dat"}, {"1.3.0", "hotfix.dll.bytes"}, {"1.3.0", "catalog.json"}, {"1.1.9", ""}};
  for (auto& c : cases) {
    SCOPED_TRACE(std::string(c.version) + c.missing);
    WriteUpdate(c.version);
    if (*c.missing) rt::File::Delete(Data(std::string("app-launch.new/") + c.missing));
    Restart();
    EXPECT_FALSE(MainSubAppCtrl::Updated);
    EXPECT_EQ(GetVersion(), "1.2.0");
    // The cases share one fixture, so a folder left behind would also spoil the next one.
    ExpectNothingLeft();
  }
}

}  // namespace upkeep_test
