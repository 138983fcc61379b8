// An installation may be killed at any moment.
#include <random>

#include "sub-apps/downloads/tests/ContentServer.h"
#include "tests/support/OtherProcess.h"

namespace downloads_test {

// The process that is killed is this program again, with only the first test.
class KilledInstallTest : public test::ContentServer {
 protected:
  static constexpr const char* kServer = "KILLED_INSTALL_SERVER";
  static constexpr const char* kFolder = "KILLED_INSTALL_FOLDER";

  void InstallAndKill(test::OtherProcess& installer, useconds_t microseconds) {
    std::string begun = Folder() / "cache/begun";
    rt::File::Delete(begun);
    installer.Start();
    ASSERT_TRUE(installer.WaitForFile(begun));
    usleep(microseconds);
    installer.Kill();
  }
};

TEST_F(KilledInstallTest, DISABLED_Installs) {
  const char* server = getenv(kServer);
  const char* folder = getenv(kFolder);
  if (!server || !folder) GTEST_SKIP();
  AnswerList({"hall"}, "2.0.0", server);
  StartApp();
  rt::AppFolders::Set(Folder() / "app/base.apk", Folder() / "data", std::string(folder) + "/cache");
  SubAppMan::SetRootDataFolder(std::string(folder) + "/data");
  ASSERT_TRUE(loop.Run(App::Main::SubAppDataService::Current->RequestAsync()));
  auto entry = Add("hall");
  rt::File::WriteAllText(std::string(folder) + "/cache/begun", "");
  Finish(entry);
}

TEST_F(KilledInstallTest, LeavesItInstalledOrMissing) {
  setenv(kServer, files.GetUrl("/").c_str(), 1);
  setenv(kFolder, Folder().GetPath().c_str(), 1);
  test::OtherProcess installer("KilledInstallTest.DISABLED_Installs");
  std::mt19937 random(7);
  int interrupted = 0;
  for (int round = 0; round < 10; ++round) {
    bool isUpdate = round % 2;
    SCOPED_TRACE(std::to_string(round) + (isUpdate ? " update" : " new"));
    EmptyDisk();
    if (isUpdate) {
      Publish({"hall"}, "1.0.0");
      StartApp();
      ASSERT_TRUE(Finish(Add("hall")));
    }
    Publish({"hall"}, "2.0.0");
    ASSERT_NO_FATAL_FAILURE(InstallAndKill(installer, std::uniform_int_distribution<useconds_t>(0, 250'000)(random)));

    StartApp();
    ASSERT_TRUE(loop.Run(App::Main::SubAppDataService::Current->RequestAsync()));
    bool isWhole = FindWrongFile("hall", "2.0.0").empty();
    interrupted += !isWhole;
    const bool isInstalled = SubAppMan::GetData("hall", true)->CheckIsInstalled(true, Policy::None);
    if (isUpdate) EXPECT_TRUE(isInstalled) << "the child has lost its game";
    if (isInstalled) EXPECT_TRUE(isWhole || FindWrongFile("hall", "1.0.0").empty()) << FindWrongFile("hall", "2.0.0");
    auto entry = Add("hall");
    ASSERT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
    EXPECT_EQ(FindWrongFile("hall", "2.0.0"), "");
    EXPECT_TRUE(IsPlayable("hall"));
  }
  EXPECT_GT(interrupted, 0);
}

}  // namespace downloads_test
