#include <set>

#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/text/Regex.h"

// Rooms include only the rooms that CMakeLists.txt lets them use. Test programs may see everything.
namespace {

using Rooms = std::map<std::string, std::set<std::string>>;

Rooms ReadRooms() {
  Rooms rooms;
  const rt::Regex line("^app_room\\((\\S+?)(?: USES (.*))?\\)$");
  for (const std::string& text : rt::File::ReadAllLines("CMakeLists.txt")) {
    auto match = line.Match(text);
    if (!match) continue;
    std::set<std::string>& uses = rooms[match->groups[1]];
    uses.insert(match->groups[1]);
    for (const std::string& other : rt::Split(match->groups[2], " ", true))
      uses.insert(rooms[other].begin(), rooms[other].end());
  }
  return rooms;
}

// The code below the folder, without that of tests.
std::vector<std::string> GetCodeFiles(const std::string& folder) {
  auto files = rt::Directory::GetFiles(folder, "*", rt::Directory::Search::AllBelow);
  std::erase_if(files, [](const std::string& path) {
    return (!path.ends_with(".h") && !path.ends_with(".cpp")) || path.find("/tests/") != std::string::npos;
  });
  return files;
}

TEST(Rooms, IncludeOnlyWhatTheyMayUse) {
  Rooms rooms = ReadRooms();
  ASSERT_TRUE(rooms["services"].contains("foundation"));
  const rt::Regex include("^#include \"([^/\"]+)/");
  int files = 0;
  for (auto& [room, uses] : rooms) {
    std::string folder = rt::Directory::Exists(room) ? room : "packages/" + room;
    if (!rt::Directory::Exists(folder)) continue;
    for (const std::string& path : GetCodeFiles(folder)) {
      ++files;
      for (const std::string& text : rt::File::ReadAllLines(path)) {
        if (!text.starts_with("#include \"")) continue;
        if (auto match = include.Match(text)) EXPECT_TRUE(uses.contains(match->groups[1])) << path << ": " << text;
      }
    }
  }
  EXPECT_GT(files, 100);
}

// They go on while a game has stopped the time.
TEST(Rooms, OfServicesDoNotWaitByAGamesTime) {
  for (const char* room : {"services", "services-2d", "sub-apps", "app-3d"})
    for (const std::string& path : GetCodeFiles(std::string("packages/") + room))
      EXPECT_EQ(rt::File::ReadAllText(path).find("Clock::Scaled"), std::string::npos) << path;
}

}  // namespace
