#include "engine/files/ScriptFiles.h"

#include <filesystem>
#include <thread>

#include "engine/core/Exception.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Archive.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FolderReplacement.h"
#include "tests/support/TempAppFolders.h"

using namespace rt;
using namespace std::string_literals;

namespace {

struct ScriptFilesTest : testing::Test {
  // Tells which ways into the folder, to the file in it and out of it are open.
  std::string FindOpen(const std::string& folder, const std::string& file) {
    const std::string moved = app / "data/moved", path = folder + "/" + file;
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"read", [&] { File::ReadAllBytes(path); }},
        {"archive", [&] { Archive::OpenShared(path); }},
        {"list", [&] { Directory::GetFiles(folder); }},
        {"append", [&] { File::AppendAllText(path, "x"); }},
        {"replace", [&] { File::ReplaceAllText(path, "x"); }},
        {"create", [&] { Directory::Create(folder + "/new"); }},
        {"copy in", [&] { File::Copy(app / "data/mine", path, true); }},
        {"move in", [&] { File::Move(app / "data/mine", path, true); }},
        {"move out", [&] { File::Move(path, moved, true); }},
        {"delete", [&] { File::Delete(path); }},
        {"move folder", [&] { Directory::Move(folder, moved + "-folder"); }},
        {"replace folder", [&] { FolderReplacement(folder).Commit(); }},
        {"delete folder", [&] { Directory::Delete(folder); }},
    };
    std::string open;
    for (const auto& [name, use] : ways) {
      try {
        use();
        open += name + ", "s;
      } catch (const Exception&) {
      }
    }
    return open;
  }
  test::TempAppFolders app;
};

}  // namespace

TEST_F(ScriptFilesTest, A2DGameReachesNeitherFilesOfOthersNorWhatTheAppBelieves) {
  for (const char* file : {"photos/a", "data/mine", "data/subapp/a", "data/ann/appdata/a", "cache/cachefiles/a",
                           "games/hall/a", "games/hall/app.struct.json", "games/pairs/a", "data/_pkr.cache"})
    app.Write(file, "kept");
  std::filesystem::create_directory_symlink(app / "photos", app / "data/link");
  const std::pair<std::string, std::string> closed[] = {{app / "photos", "a"},
                                                        {app / "data/../photos", "a"},
                                                        {app / "data/none/../../photos", "a"},
                                                        {app / "data/link", "a"},
                                                        {std::filesystem::relative(app / "photos"), "a"},
                                                        {app / "data/subapp", "a"},
                                                        {app / "data/SubApp", "a"},
                                                        {app / "data/subapp. ", "a"},
                                                        {app / "data/ann/appdata", "a"},
                                                        {app / "data/ann/appdata.taken", "a"},
                                                        {app / "cache/cachefiles", "a"},
                                                        {app / "cache/cache\uFB01les", "a"},
                                                        {app / "games/hall", "a"}};
  ScriptFiles::SetGiven({"", app / "games/"});
  for (const auto& [folder, file] : closed) EXPECT_EQ(FindOpen(folder, file), "") << folder;
  std::string onThread;
  std::thread([&] { onThread = FindOpen(app / "photos", "a"); }).join();
  EXPECT_EQ(onThread, "");
  // Whoever looks through all folders finds what is his, and what holds something closed does not go with it.
  EXPECT_EQ(Directory::GetFiles(app / "games", "*", Directory::Search::AllBelow), std::vector{app / "games/pairs/a"});
  for (const char* folder : {"data", "data/ann", "games"}) EXPECT_ANY_THROW(Directory::Delete(app / folder)) << folder;
  for (const char* name : {"_pkr.cache", "_PKR.cache", "x/hotfix.dll.bytes", "hotfix.DLL.byte\u017F",
                           "hotfix.dll.by\u200Dtes", "x/app.struct.json", "appdata.heir"})
    EXPECT_ANY_THROW(File::WriteAllText(app / ("data/"s + name), "")) << name;

  {
    const ScriptFiles::OwnWork work;
    EXPECT_EQ(File::ReadAllText(app / "photos/a"), "kept");
    const ScriptFiles::OwnWork script(false);
    EXPECT_ANY_THROW(File::ReadAllText(app / "photos/a"));
  }
  EXPECT_EQ(File::ReadAllText(app / "games/pairs/a") + File::ReadAllText(app / "data/mine"), "keptkept");
  EXPECT_EQ(FindOpen(app / "games/pairs", "a"),
            "read, list, append, replace, create, copy in, move in, move out, delete, move folder, replace folder, "
            "delete folder, ");
  ScriptFiles::SetGiven({});
  for (const char* file : {"photos/a", "data/subapp/a", "data/ann/appdata/a", "games/hall/a", "data/_pkr.cache"})
    EXPECT_EQ(File::ReadAllText(app / file), "kept") << file;
}

TEST_F(ScriptFilesTest, AGameIsUpdatedWhereverTheHostKeepsIt) {
  for (const char* file : {"games/isle/scene", "games/hall/scene", "card/town/scene"}) app.Write(file, "old");
  std::filesystem::create_directory_symlink(app / "card/town", app / "games/town");
  ScriptFiles::SetGiven({app / "games/isle/", app / "games/town"});
  for (const std::string& folder : {app / "games/isle", app / "games/town"}) {
    FolderReplacement next(folder);
    File::WriteAllText(next.GetPath() + "/scene", "new");
    EXPECT_ANY_THROW(File::WriteAllText(next.GetPath() + "/hotfix.dll.bytes", ""));
    next.Commit();
    EXPECT_EQ(File::ReadAllText(folder + "/scene"), "new");
  }
  EXPECT_ANY_THROW(FolderReplacement(app / "games/hall"));
  ScriptFiles::SetGiven({});
}

// An app's folder may have a longer name elsewhere. By it nobody could delete what goes to the system's limit here.
TEST_F(ScriptFilesTest, PathsOfA2DGameLeaveRoomForOtherWaysToThem) {
  ScriptFiles::SetGiven({""});
  std::string path = app / "data";
  const auto grow = [&](size_t length) {
    while (path.size() < length) path += "/" + std::string(100, 'a');
    return path;
  };
  EXPECT_NO_THROW(Directory::Create(grow(3500)));
  EXPECT_ANY_THROW(Directory::Create(grow(3900)));
  ScriptFiles::SetGiven({});
}
