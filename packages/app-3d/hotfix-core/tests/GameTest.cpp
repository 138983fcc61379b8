/*
 * Plays the built game "meadow" from its launch to its unloading, and compares what the host, the
 * log, the window layers and the app core show on the way. The first test does so three times in
 * one process to find state and objects that a visit leaves behind. The others start in another
 * scene, load a scene beside or in place of the first one, and play voices that have subtitles.
 * Each test calls Launch() and Leave() itself, since the fixture's constructor only prepares the
 * game.
 */
#include "app-3d/hotfix-core/tests/Meadow.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"
#include "engine/video/MediaPlayer.h"
#include "services/zqv/aud/Aud.h"
#include "sub-apps/frwk/launching/SSceneHelper.h"

namespace hotfix_core_test {

TEST_F(Meadow, OpensItsWindowsAndStartsAfreshEachTime) {
  int64_t liveObjects = 0;
  for (int round = 0; round < 3; ++round) {
    Launch();
    Lines milestones = host->GetMilestones();
    // Only steps whose number begins with 20.060. are compared, so other milestones don't matter
    // here.
    std::erase_if(milestones, [](const std::string& line) { return !line.starts_with("20.060."); });
    EXPECT_EQ(milestones, Lines({"20.060.0100 HotfixAssembly.1 | meadow", "20.060.0200 HotfixAssembly.2 | meadow",
                                 "20.060.0300 HotfixAssembly.3 | meadow", "20.060.0400 HotfixAssembly.4 | meadow",
                                 "20.060.0500 HotfixAssembly.5 | meadow", "20.060.0600 HotfixAssembly.6 | meadow",
                                 "20.060.0611 AppCore.1 | meadow", "20.060.0612 AppCore.2 | meadow",
                                 "20.060.0613 AppCore.3 | meadow", "20.060.0614 AppCore.4 | meadow",
                                 "20.060.0615 AppCore.5 | meadow", "20.060.0616 AppCore.6 | meadow",
                                 "20.060.0700 HotfixAssembly.7 | meadow", "20.060.0800 HotfixAssembly.8 | meadow",
                                 "20.060.0900 HotfixAssembly.9 | meadow", "20.060.1000 HotfixAssembly.666 | meadow"}));
    EXPECT_EQ(AppCore::GetStatus(), HotfixStatus::Running);
    // The visits grow with each round and so outlive the game, while the dew set further below
    // must not.
    EXPECT_TRUE(log.Contains("meadow opens with " + std::to_string(round) + " visits and no dew"));
    EXPECT_TRUE(log.Contains("the meadow says: "));
    EXPECT_EQ(AppCore::GetText("2", "en"), "Hello, meadow!");

    ZQV::Cast::TrySend("meadow", "basket");
    ZQV::Cast::TrySend("meadow", "tip");
    EXPECT_TRUE(
        loop.RunUntil([this] { return !GetWindows("WindowLayer").empty() && !GetWindows("PopupLayer").empty(); }));
    // A mask ignores a tap that comes too early: in WindowTest.cpp one at 0.2 does nothing, and
    // one at 0.5 closes the window.
    loop.Pass(0.5);
    EXPECT_EQ(GetWindows("WindowLayer"), Lines({"BasketView_Mask", "UI_Win_Basket"}));
    EXPECT_EQ(GetWindows("PopupLayer"), Lines({"UI_Pop_Tip"}));
    auto title = rt::SceneObject::Find("/UI_Root/Container/WindowLayer/UI_Win_Basket/Title");
    EXPECT_EQ(title->GetComponent<rt::Text>()->GetText(), "Panier");
    EXPECT_TRUE(log.Contains("picked 3"));

    // The tip lies on top, so it goes first and the basket stays for the tap on its mask.
    EXPECT_TRUE(AppCore::GetUI()->CloseTopView());
    loop.Step();
    EXPECT_EQ(GetWindows("PopupLayer"), Lines());
    rt::SceneObject::Find("/UI_Root/Container/WindowLayer/BasketView_Mask")
        ->GetComponent<rt::Button>()
        ->onClick->Invoke();
    loop.Step();
    EXPECT_EQ(GetWindows("WindowLayer"), Lines());
    EXPECT_TRUE(log.Contains("flower fades"));
    ZQV::Cast::TrySend("meadow", "basket");  // left open
    AppCore::GetTempData()->SetBool("dew", true, true);
    AppCore::GetTempData()->Clear();
    EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());

    // Taken while the game runs, so that the copy can show that leaving cancels it.
    rt::CancelToken token = AppCore::GetToken();
    Leave();
    EXPECT_TRUE(token.IsCancelled());
    EXPECT_TRUE(log.Contains("purse goes with 6"));
    EXPECT_TRUE(log.Contains("meadow closes with 0 visitors"));
    EXPECT_TRUE(log.Contains("the gate is stuck"));
    EXPECT_EQ(AppCore::GetStatus(), HotfixStatus::Disposed);
    EXPECT_TRUE(AppCore::GetRes().IsNull());
    EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());
    EXPECT_EQ(rt::Module::All().size(), 1);
    host->ClearCalls();
    ZQV::Scene::GetGoBackManager()->Clear();
    // The first round may create objects that last as long as the process. The count after the
    // second is therefore the one that the third must reach again.
    if (round == 1) liveObjects = rt::Object::GetLiveCount();
    if (round == 2) EXPECT_EQ(rt::Object::GetLiveCount(), liveObjects);
    EXPECT_EQ(dataService->requests, 1) << "once in a run of the app";
  }
}

TEST_F(Meadow, MayChooseAnotherSceneForItsStart) {
  loader->options["redirect"] = "Brook.scene";
  // With this option the launch asks the data service for nothing, hence the 0 requests below.
  loader->options["noSubAppData"] = true;
  Launch();
  EXPECT_TRUE(log.Contains("[CheckRedirect] 检测到子包初始化入口重定向至：meadow, Brook.scene"));
  EXPECT_EQ(rt::SceneManager::GetActiveScene()->GetName(), "Brook");
  EXPECT_TRUE(log.Contains("the brook murmurs"));
  EXPECT_EQ(dataService->requests, 0);
  Leave();
}

// The field is a "Module", the brook a "Normal" scene: beside the field first, then in its place.
TEST_F(Meadow, SubScenesTakeNothingFromTheSceneBehindThem) {
  Launch();
  // Stands for the assets that the field has loaded: the reference tests false once its object is
  // destroyed.
  const auto model = AppCore::GetRes()->Load<rt::SceneObject>("windows/tip.template")->GetResult<rt::SceneObject>();
  loop.Run(Ferrowick::SSceneHelper::EasyLaunchSubScene("Hotfix_meadow.Brook", "Brook.scene"))->Unload();
  EXPECT_TRUE(model) << "its assets stay";
  loop.Run(ZQV::Scene::DirectSwitchAsync("meadow", "Brook.scene"));
  EXPECT_FALSE(model);
  EXPECT_TRUE(ZQV::Scene::GetGoBackManager()->Peek(ZQV::Scene::Tag::Module)) << "so does its place on the way back";
  Leave();
}

// No loop step runs between the start of the sound and its disposal, nor before the test looks at
// the printer, so a subtitle must be printed within these calls.
void Say(const std::string& key) {
  auto clip = New<rt::AudioClip>(rt::Sound{1, 8000, std::vector<float>(16000)});
  ZQV::Aud::GetChannel("meadow.voice")->Play(key, clip)->Dispose();
}
struct Printer : rt::Object, ZQV::IScreenPrinter {
  RT_LOCAL_OBJECT(Printer, ZQV::IScreenPrinter)
  void PrintScreen(const ZQV::PrintScreenOptions& options) override { printed.push_back(options); }
  void Clear(std::optional<ZQV::PrintScreenType>) override {}
  std::vector<ZQV::PrintScreenOptions> printed;
};

TEST_F(Meadow, ShowsWhatItsVoicesSay) {
  Launch();
  auto printer = New<Printer>();
  ZQV::Log::SetScreenPrinter(printer);
  // Only the last key gives a subtitle. The first has no "$" in front, and the second is looked up
  // as "missing", which the table doesn't have.
  for (const char* key : {"voice/hello.ogg", "$voice/missing.ogg", "$voice/hello.ogg"}) Say(key);
  EXPECT_EQ(printer->printed, std::vector({ZQV::PrintScreenOptions{"Salut !", ZQV::PrintScreenType::Subtitle, 0, 5}}));
  EXPECT_TRUE(log.Contains("voice表格中不存在主键：missing"));

  auto player = New<rt::SceneObject>("player")->AddComponent<rt::MediaPlayer>();
  EXPECT_FALSE(AppCore::OpenMedia(player, "video/film.mp4"));
  Leave();
  // The same key printed a text before. After the game has gone the count must stay at 1.
  Say("$voice/hello.ogg");
  EXPECT_EQ(printer->printed.size(), 1);
}

}  // namespace hotfix_core_test
