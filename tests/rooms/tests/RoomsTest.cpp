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

// Classes whose settings no game leaves to the next one, though LeftoversTest does not try them.
const std::map<std::string, const char*> kNothingToLeave = {
    {"live no longer than a game",
     "BasicDestroyable EngineCamera EngineObject EventSystem IAsset IAudioControl IAudioPlaybackInfo IBuildInModule "
     "ICommonWaveGenerator ICreateEntityController ICreateStageModule IDownloadDetail IDownloadEntry IEngineListener "
     "IEntityValueProperty IFrameworkLauncher ILoaderQueue IMeshEntity IQuest IQuestConf IRawWrapper IReferenceType "
     "IReferenceTypeOf IRegion IRSBaseRenderer ISavable ISaveWithOrder ISequencePlaybackInfo "
     "ISimpleAnimiationAlphaAdaptor ISubAppDownloadDetail ISwitchSession ITimebasedInstruction ITrigger ITypeEncoder "
     "KSVariables PoolObject ScriptReference Serializer StateParameter Stream TLuaBehaviour Variable"},
    {"are set anew for each game or scene",
     "AppCore BlackboardDomain EffectPlayer Info LuaManager RenderLoop SceneManager VariablesConfig"},
    {"are the host's, or hold the app together",
     "AppFolders Application Assets DidavUrezi ISubAppManager KSServerDataRequest LuaBinUtil MainLoop "
     "PerformanceController SubAppMan SubAppSuperDownloadMan SubAppSystem"},
    {"are for developers",
     "AppGlobal DebugConsoleHelper GoogleAssetDelivery ICheatGroup ILogger PlainkitLogSettings RemoteInspectorHelper "
     "SubAppResServerDataService"},
    {"are tried by another name", "LocalizationHelper LocalizationManager Scene"},
};

// What a game sets must not meet the next one. Each SetX with a GetX or IsX, static or in an interface, is changed by
// LeftoversTest, handed over by the game `keeper`, or of a class above.
TEST(Games, LeaveNoSettingToTheNext) {
  std::string tried = rt::File::ReadAllText("tests/platform/LeftoversTest.cpp") +
                      rt::File::ReadAllText("tests/platform/games/keeper/Keeper.cpp");
  std::set<std::string> left;
  for (const auto& [reason, classes] : kNothingToLeave)
    for (const std::string& name : rt::Split(classes, " ")) left.insert(name);
  const rt::Regex type("^ *(?:class|struct) (\\w+)[^;]*$"), getter("\\b(?:Get|Is)(\\w+)\\(\\)"),
      setter("^ *(?:static|virtual) .*\\bSet(\\w+)\\([^,()]+\\)");
  int settings = 0;
  for (const char* folder : {"engine", "packages"}) {
    for (const std::string& path : GetCodeFiles(folder)) {
      if (!path.ends_with(".h") || path.find("/internal/") != std::string::npos) continue;
      std::map<size_t, std::string> types;  // by their indentation
      std::set<std::pair<std::string, std::string>> getters, setters;
      for (const std::string& line : rt::File::ReadAllLines(path)) {
        const size_t indentation = line.find_first_not_of(' ');
        if (auto match = type.Match(line)) types[indentation] = match->groups[1];
        if (indentation < 2 || !types.contains(indentation - 2)) continue;
        if (auto match = getter.Match(line)) getters.insert({types[indentation - 2], match->groups[1]});
        if (auto match = setter.Match(line)) setters.insert({types[indentation - 2], match->groups[1]});
      }
      for (const auto& [owner, name] : setters) {
        if (!getters.contains({owner, name})) continue;
        ++settings;
        const bool isTried = tried.find(owner + ", " + name + ",") != std::string::npos ||
                             tried.find(owner + "::Set" + name) != std::string::npos;
        EXPECT_TRUE(isTried || left.contains(owner)) << path << ": " << owner << "::Set" << name;
      }
    }
  }
  EXPECT_GT(settings, 100);
}

}  // namespace
