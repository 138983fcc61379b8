// An installation may be killed at any moment.
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>
#include <mutex>
#include <set>

#include "sub-apps/downloads/tests/ContentServer.h"

namespace downloads_test {
namespace {

namespace fs = std::filesystem;

// Told of each name on the disk that is about to change, on the thread that changes it.
std::function<void(const std::string& path)> onChange;
// Must be recursive: the listener runs with the lock held and creates folders itself, and its
// mkdir comes back into Change() on the same thread.
std::recursive_mutex lock;

// Tells the listener first and makes the system call afterwards, so that what the listener copies
// is the disk just before the change. It uses syscall(), as calling mkdir() or rename() by name
// would lead back to the functions below. A failure gives -1 and sets errno, just as callers of
// the C library expect.
template <class... A>
int Change(const char* path, long call, A... arguments) {
  // Held until the system call has returned, so other threads that go through here can't change
  // the disk while the listener copies it.
  std::lock_guard guard(lock);
  // What the listener itself changes is not told.
  if (auto listener = std::exchange(onChange, nullptr)) {
    listener(path);
    onChange = std::move(listener);
  }
  return int(syscall(call, arguments...));
}

}  // namespace

// In place of the C library's.
extern "C" {
int mkdir(const char* path, mode_t mode) noexcept { return Change(path, SYS_mkdir, path, mode); }
int unlink(const char* path) noexcept { return Change(path, SYS_unlink, path); }
int rmdir(const char* path) noexcept { return Change(path, SYS_rmdir, path); }
// A rename is told by its target, so the listener's look for "/bundles/" sees where the file is
// going, not where it was.
int rename(const char* from, const char* to) noexcept { return Change(to, SYS_rename, from, to); }
int renameat2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) noexcept {
  return Change(to, SYS_renameat2, fromFolder, from, toFolder, to, flags);
}
}

class KilledInstallTest : public test::ContentServer {
 protected:
  // Fetches the game, and keeps what a kill would leave on the disk at each step.
  void InstallAndKeepMoments(bool hasRoom) {
    {
      std::lock_guard guard(lock);
      // The counter lives in the closure. Change() moves the listener out and back rather than
      // copying it, so the count goes on from call to call. Of the changes in a bundles folder the
      // 8th, 16th and so on are kept, as the remainder is 0 there.
      onChange = [this, bundles = 0](const std::string& path) mutable {
        // There are many, all treated alike.
        if (path.find("/bundles/") != std::string::npos && ++bundles % 8) return;
        const fs::path moment = MomentFolder(moments++);
        for (const char* folder : {"data", "cache"})
          fs::copy(Folder() / folder, moment / folder, fs::copy_options::recursive);
      };
    }
    const Entry entry = Add("hall");
    phone->freeMegabytes = hasRoom ? 1000 : 0;
    EXPECT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
    phone->freeMegabytes = 1000;
    // Without the lock, a Change() still running on another thread could put the listener back
    // after this reset.
    std::lock_guard guard(lock);
    onChange = nullptr;
  }
  // Moves the kept folders back instead of copying them, so a moment can be returned to just once.
  // The present folders go first, because a folder can't be renamed onto one that has content.
  static void ReturnTo(int moment) {
    for (const char* folder : {"data", "cache"}) {
      fs::remove_all(Folder() / folder);
      fs::rename(MomentFolder(moment) / folder, Folder() / folder);
    }
  }
  static fs::path MomentFolder(int moment) {
    const fs::path folder = Folder() / ("moments/" + std::to_string(moment));
    fs::create_directories(folder);
    return folder;
  }

  int moments = 0;
};

// Installs 2.0.0 while keeping moments, then starts the app from each of them as if it had been
// killed there. The versions found must equal the expected set exactly, so an outcome that is
// allowed but doesn't occur fails too.
TEST_F(KilledInstallTest, LeavesTheGameAsItWasOrFinished) {
  const struct {
    const char* name;
    bool isUpdate, hasRoom;  // for both versions
    std::set<std::string> versions;
  } cases[] = {{"new", false, true, {"none", "2.0.0"}},
               {"update", true, true, {"1.0.0", "2.0.0"}},
               {"update without room", true, false, {"1.0.0", "none", "2.0.0"}}};
  for (const auto& [name, isUpdate, hasRoom, versions] : cases) {
    EmptyDisk();
    if (isUpdate) {
      Publish({"hall"}, "1.0.0");
      StartApp();
      ASSERT_TRUE(Finish(Add("hall")));
    }
    // Belongs to no published archive, and must outlive the installation at whatever moment it
    // stops.
    Folder().Write("data/subapp/hall/segments/song/a.txt", "a");
    Publish({"hall"}, "2.0.0");
    StartApp();
    ASSERT_TRUE(loop.Run(App::Main::SubAppDataService::Current->RequestAsync()));
    const int first = moments;
    InstallAndKeepMoments(hasRoom);

    std::set<std::string> found;
    for (int moment = first; moment < moments; ++moment) {
      SCOPED_TRACE(std::string(name) + ", moment " + std::to_string(moment - first));
      ReturnTo(moment);
      StartApp();
      const bool isInstalled = SubAppMan::GetData("hall", true)->CheckIsInstalled(true, Policy::None);
      std::string version = "none";
      // Whatever is installed and not wholly 2.0.0 counts as 1.0.0, and the next line then demands
      // all of 1.0.0. A mix of both versions fails there.
      if (isInstalled) version = FindWrongFile("hall", "2.0.0").empty() ? "2.0.0" : "1.0.0";
      if (version == "1.0.0") EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
      found.insert(version);
      EXPECT_TRUE(Exists("subapp/hall/segments/song/a.txt"));
      // Goes by the running number, not by the place within the case: with first = 13, moments 16
      // and 24 are installed to the end.
      if (moment % 8) continue;
      const Entry entry = Add("hall");
      ASSERT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
      EXPECT_EQ(FindWrongFile("hall", "2.0.0"), "");
      EXPECT_TRUE(IsPlayable("hall"));
    }
    EXPECT_EQ(found, versions) << name;
  }
}

TEST_F(KilledInstallTest, OfALanguageWithoutRoomForItLeavesTheRest) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  ASSERT_TRUE(Finish(Add("hall")));
  // Rewrites the record of hashes without "en", so the language is what the next installation
  // finds missing.
  SubAppManUtil::SaveIntegrityHashData({{"default", Md5(Zip("default", "1.0.0"))}, {"code", Md5(Zip("code", "1.0.0"))}},
                                       Data("subapp/hall"));
  StartApp();
  InstallAndKeepMoments(false);
  for (int moment = 0; moment < moments; ++moment) {
    SCOPED_TRACE(moment);
    ReturnTo(moment);
    StartApp();
    const auto hall = SubAppMan::GetData("hall", true);
    EXPECT_TRUE(hall->GetExists() && !hall->IsUnfinished());
  }
  // With no moments kept, the loop above would pass without having checked anything.
  EXPECT_GT(moments, 0);
}

}  // namespace downloads_test
