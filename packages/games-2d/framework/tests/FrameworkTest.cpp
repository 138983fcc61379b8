#include <filesystem>

#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/graphics/TextureTools.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/render/Camera.h"
#include "engine/ui/Canvas.h"
#include "foundation/union/natives/GameStatus.h"
#include "games-2d/framework/ApplicationHelper.h"
#include "games-2d/framework/ErrorLogger.h"
#include "games-2d/framework/GameUtility.h"
#include "games-2d/framework/Global.h"
#include "games-2d/framework/SceneManager.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Framework {
namespace {

using namespace std::string_literals;
using App::Global;
using Utilities::GameUtility;

struct FrameworkTest : testing::Test {
  ~FrameworkTest() override { rt::SceneManager::Reset(); }
  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders app;
};

TEST_F(FrameworkTest, ClearingSparesTheVolumesAndTheCrashLog) {
  Global::AudioConfig = {0.5f, 0.25f};
  Global::ErrorLogger = rt::New<::GameEngine::Framework::Scripts::ErrorLogger>();
  Global::isBundle = Global::isInitialization = Global::IsRunSubRecommend = true;
  const auto managers = Global::PersistentManagers = rt::New<rt::SceneObject>("PersistentManagers");
  Global::ClearEverything();
  loop.Step();
  EXPECT_FALSE(managers);
  EXPECT_FALSE(Global::isBundle || Global::isInitialization || Global::IsRunSubRecommend);
  EXPECT_EQ(Global::AudioConfig.soundEffectVolume, 0.25f);
  EXPECT_TRUE(Global::ErrorLogger);
}

TEST_F(FrameworkTest, LoadingGetsMoreRoomDuringATransition) {
  const auto& textures = rt::TextureSettings::Get();
  App::SceneManager::EnableLoadingSettings(true);
  EXPECT_EQ(rt::SceneManager::GetLoadingPriority(), rt::LoadingPriority::High);
  EXPECT_EQ(std::pair(textures.uploadTimeSlice, textures.uploadBufferSize), std::pair(10, 32));
  App::SceneManager::EnableLoadingSettings(false);
  EXPECT_EQ(rt::SceneManager::GetLoadingPriority(), rt::LoadingPriority::Normal);
  EXPECT_EQ(std::pair(textures.uploadTimeSlice, textures.uploadBufferSize), std::pair(1, 4));
}

TEST_F(FrameworkTest, AScriptHearsOfScenesUntilItsGameEnds) {
  const auto lua = rt::New<rt::LuaEnvironment>();
  lua->DoString(R"(
    local finish = Kestrum.Framework.App.SceneManager.onEnterTransitionFinish
    local function once() count = (count or 0) + 1 finish:Remove(once) end
    finish:Add(once)
    finish:Add(function() count = count + 1 end))");
  for (int i = 0; i < 2; ++i) App::SceneManager::OnEnterTransitionFinish();
  EXPECT_EQ(lua->GetGlobals()->Get<int>("count"), 3);
  lua->Dispose();
  EXPECT_TRUE(App::SceneManager::onEnterTransitionFinish.IsEmpty());
}

TEST_F(FrameworkTest, TheHelperWritesTheLogAndRunsPrograms) {
  using App::ApplicationHelper;
  ApplicationHelper::GetInstance();
  const auto again = rt::New<rt::SceneObject>("again");
  again->AddComponent<ApplicationHelper>();
  rt::Log("plain");
  rt::LogWarning("ignored");
  again->DestroyImmediate();
  rt::LogError("bad");
  ApplicationHelper::GetInstance()->SetEnabled(false);
  rt::Log("later");
  const std::string text = rt::File::ReadAllText(app / "data/app.log");
  EXPECT_NE(text.find(" Log] plain\n\n["), std::string::npos) << text;
  EXPECT_EQ(text.find("plain"), text.rfind("plain")) << text;
  EXPECT_NE(text.find(" Error] bad\n"), std::string::npos) << text;
  EXPECT_EQ(text.find("ignored") & text.find("later"), std::string::npos) << text;

  app.Write("data/a b.txt", "found");
  EXPECT_EQ(ApplicationHelper::ExecuteCommand("cat \"a b.txt\"", app / "data"), "found");
  EXPECT_EQ(ApplicationHelper::ExecuteCommand("echo  $HOME; ls", ""), "$HOME; ls\n");
  EXPECT_THROW(ApplicationHelper::ExecuteCommand("no-such-program", ""), rt::FileNotFoundException);
  EXPECT_FALSE(ApplicationHelper::StaticType().FindMember("ExecuteCommand", rt::MemberKind::StaticMethod))
      << "scripts reach all that is described";
}

TEST_F(FrameworkTest, PathsAndListsOfFiles) {
  EXPECT_EQ(GameUtility::FormatToSysFilePath("a/b"), "a\\b");
  EXPECT_EQ(GameUtility::Normalize("a\\\\b/c"), "a//b/c");
  const std::string root = rt::AppFolders::GetData();
  EXPECT_EQ(GameUtility::FullPathToAssetPath(root + "/x/y.png"), "Assets/x/y.png");
  EXPECT_EQ(GameUtility::FullPathToAssetPath(root + "2/x"), std::nullopt);

  app.Write("data/pics/a.PNG", "");
  app.Write("data/pics/in/b.txt", "");
  const std::string folder = app / "data/pics";
  using Texts = GameUtility::Texts;
  EXPECT_EQ(GameUtility::GetSpecifyFilesInFolder(folder, Texts{".png"}, false), Texts{folder + "/a.PNG"});
  EXPECT_EQ(GameUtility::GetSpecifyFilesInFolder(folder, Texts{".png"}, true), Texts{folder + "/in/b.txt"});
  EXPECT_EQ(GameUtility::GetSpecifyFilesInFolder(folder, Texts{"png"}, false), Texts());
  EXPECT_EQ(GameUtility::GetAllFilesInFolder(folder)->size(), 2u);
  app.Write("data/pics/plain", "");
  EXPECT_EQ(GameUtility::GetSpecifyFilesInFolder(folder, "*.*")->size(), 3u);
  EXPECT_EQ(GameUtility::GetAllFilesInFolder(""), std::nullopt);
  EXPECT_EQ(GameUtility::GetAllDirsInFolder(folder), Texts{folder + "/in"});
}

TEST_F(FrameworkTest, ScriptsUseTheUtilities) {
  const auto lua = rt::New<rt::LuaEnvironment>();
  const auto results = lua->DoString(R"(
    local utility, folder = Kestrum.Framework.Utilities.GameUtility, rt.AppFolders.PersistentData .. '/pics'
    utility.SafeWriteAllText(folder .. '/a.PNG', 'x')
    utility.SafeWriteAllLines(folder .. '/b.txt', {'1', '2'})
    return #utility.GetSpecifyFilesInFolder(folder, {'.png'}, false), #utility.GetSpecifyFilesInFolder(folder, '*.txt'),
      utility.SafeReadAllBytes(folder .. '/b.txt'), utility.SafeReadAllText('none') == nil,
      utility.GetPointerOverSceneObject() == nil, utility.AssetsFolderName, utility.GetFileExtension('A.PNG'),
      utility.SafeWriteAllBytes(folder .. '/b.txt', utility.SafeReadAllBytes('none')))");
  std::string text;
  for (const rt::Box& result : results) text += result.ToString() + " ";
  EXPECT_EQ(text, "1 1 1\n2\n True True Assets .png False ");
}

TEST_F(FrameworkTest, FilesAreReplacedWholeOrNotAtAll) {
  const std::string deep = app / "data/x/y/file", other = app / "data/other";
  EXPECT_TRUE(GameUtility::SafeWriteAllText(deep, "new"));
  EXPECT_TRUE(GameUtility::AppendAllLines(deep, {"er"}));
  EXPECT_EQ(GameUtility::SafeReadAllText(deep), "newer\n");
  EXPECT_FALSE(GameUtility::SafeWriteAllText("", "x"));
  EXPECT_EQ(GameUtility::SafeReadAllBytes(other), std::nullopt);

  // A file survives being copied or moved onto itself.
  EXPECT_TRUE(GameUtility::SafeCopyFile(deep, deep));
  EXPECT_TRUE(GameUtility::SafeRenameFile(deep, deep));
  EXPECT_TRUE(GameUtility::SafeCopyFile(deep, other));
  EXPECT_EQ(GameUtility::SafeReadAllText(other), "newer\n");
  EXPECT_TRUE(GameUtility::SafeRenameFile(app / "data/none", other));
  EXPECT_FALSE(GameUtility::SafeCopyFile(app / "data/none", other));
  EXPECT_EQ(GameUtility::SafeReadAllLines(other), GameUtility::Texts{"newer"});
  EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>());

  // What cannot be replaced is still there, and so is what should have replaced it.
  const std::string folder = app / "data/x";
  EXPECT_FALSE(GameUtility::SafeRenameFile(other, folder));
  EXPECT_FALSE(GameUtility::SafeCopyFile(other, folder));
  EXPECT_FALSE(GameUtility::SafeWriteAllBytes(folder, {1}));
  EXPECT_TRUE(rt::File::Exists(other) && rt::File::Exists(deep));
  ASSERT_EQ(log.Lines(rt::LogType::Error).size(), 3u);
  EXPECT_TRUE(log.Lines(rt::LogType::Error)[1].starts_with("SafeCopyFile failed! formFile = " + other));

  EXPECT_TRUE(GameUtility::SafeClearDir(folder));
  EXPECT_TRUE(rt::Directory::Exists(folder) && !rt::File::Exists(deep));
  EXPECT_TRUE(GameUtility::SafeDeleteDir(folder) && GameUtility::SafeDeleteDir(folder));
  EXPECT_THROW(GameUtility::DeleteDirectory(folder), rt::DirectoryNotFoundException);
}

TEST_F(FrameworkTest, FindsTheRootCanvas) {
  auto add = [](const char* name, rt::CanvasMode mode, int order) {
    auto canvas = rt::New<rt::SceneObject>(name)->AddComponent<rt::Canvas>();
    canvas->SetMode(mode);
    canvas->SetSortingOrder(order);
    return canvas;
  };
  EXPECT_FALSE(GameUtility::GetRootCanvas());
  EXPECT_EQ(GameUtility::GetMaxCanvasSortingOrder(), std::numeric_limits<int>::min());
  const auto seen = add("seen", rt::CanvasMode::Camera, 99);
  EXPECT_FALSE(GameUtility::GetRootCanvas());  // without a camera
  seen->SetWorldCamera(rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>());
  seen->GetWorldCamera()->SetDepth(100);
  const auto overlay = add("overlay", rt::CanvasMode::Overlay, 5);
  add("equal", rt::CanvasMode::Overlay, 5);
  EXPECT_EQ(GameUtility::GetRootCanvas(), overlay);

  const auto top = rt::New<rt::SceneObject>("top");
  top->GetTransform()->SetParent(overlay->GetTransform());
  GameUtility::AddMaxSortingOrderCanvas(top);
  EXPECT_EQ(top->GetComponent<rt::Canvas>()->GetSortingOrder(), 100);
  EXPECT_EQ(GameUtility::GetRootCanvas(), overlay);
  for (const auto& canvas : rt::SceneManager::FindComponents<rt::Canvas>()) canvas->SetEnabled(canvas == seen);
  EXPECT_EQ(GameUtility::GetRootCanvas(), seen);
}

TEST_F(FrameworkTest, StatusesReachTheHostAndTheLog) {
  const auto host = rt::New<rt::ScriptedHost>();
  rt::HostApp::Set(host);
  GameUtility::GameStatus(Zaziv::Natives::GameStatus::GameStart);
  rt::HostApp::Set(nullptr);
  EXPECT_EQ(host->GetStatuses(), std::vector<std::string>{"2"});
  EXPECT_TRUE(log.Contains("GameStatus:GameStart"));
}

}  // namespace
}  // namespace Kestrum::Framework
