/*
 * Plays the pairs game from its load to its exit on a host::Stage and checks it by the texts in
 * the scene, the log and the statuses that the host hears. Begin loads the game and waits until
 * the cards lie on the table, FindCards asks Lua which animal each card has, and Win and
 * TakeTheGift touch the cards and the gift at their places on the screen. One test takes a wrong
 * turn, a second round and a second visit, the other a spoken title and a reload by script. The
 * helpers have to advance the shared loop themselves, since the game goes on in its steps.
 */
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/files/File.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Text.h"
#include "games-2d/lua/LuaManager.h"
#include "host/stage/Stage.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace {

using Lines = std::vector<std::string>;

// Plays the sample game as a child does who knows all cards. The other hand rests on the screen.
class PairsTest : public testing::Test {
 protected:
  PairsTest() {
    stage.Start();
    // Finger 0 stays down while Touch uses finger 1, so each tap has to work as that of a second
    // finger.
    rt::InputFeed::TouchDown(0, {3, 3});
    loop.Step();
  }
  void TearDown() override {
    if (HasFailure()) fmt::print("{}\n", rt::Join("\n", log.Lines()));
  }

  void Begin() {
    // Old statuses have to go first: WaitFor looks through all that were heard since the last
    // clearing, so the "2" of an earlier visit would end the wait at once.
    stage.GetHost().ClearCalls();
    stage.LoadGame("pairs");
    ASSERT_TRUE(WaitFor("2"));
    loop.Pass(1.5);  // the cards are dealt
  }
  [[nodiscard]] bool WaitFor(const std::string& status) {
    return loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), status) > 0; });
  }
  void Touch(const rt::Ref<rt::SceneObject>& object) {
    ASSERT_TRUE(object);
    rt::InputFeed::TouchDown(1, rt::Camera::GetMain()->WorldToScreenPoint(object->GetTransform()->GetPosition()).XY());
    loop.Pass(0.05);
    rt::InputFeed::TouchUp(1);
    loop.Pass(0.5);
  }
  static std::string Read(const char* path) { return rt::SceneObject::Find(path)->GetComponent<rt::Text>()->GetText(); }
  // The cards on the table, by their animals.
  static std::multimap<std::string, rt::Ref<rt::SceneObject>> FindCards() {
    std::multimap<std::string, rt::Ref<rt::SceneObject>> cards;
    for (const auto& object : rt::SceneManager::GetActiveScene()->GetRootObjects()) {
      if (object->GetName() != "Card" || !object->GetActiveSelf()) continue;
      const auto lua = Kestrum::Framework::Luas::LuaManager::GetInstance()->GetLuaEnvInstance();
      // The chunk gets the object as its `...` and returns one value, the animal, which becomes
      // the key. Cards of one animal are thus neighbours in the multimap.
      cards.emplace(lua->DoString("return (...):GetLuaTable(nil).animal", "test", nullptr, {object})[0].ToString(),
                    object);
    }
    return cards;
  }

  static void Run(const char* script) {
    Kestrum::Framework::Luas::LuaManager::GetInstance()->SafeDoString(script, "test");
  }
  static constexpr const char* kHearTheEnd =
      "require('MainGame.pairs.LuaScripts.ModuleInit').leave = function() print('the game is left') end";
  // Finds all pairs without a wrong turn.
  void Win() {
    loop.Pass(1.5);  // the cards are dealt
    const auto cards = FindCards();
    ASSERT_EQ(cards.size(), 12u);
    // In the order of the keys the cards come pair by pair, so 12 touches make 6 turns without a
    // miss.
    for (const auto& [animal, card] : cards) Touch(card);
    EXPECT_EQ(Read("/Canvas/Turns/Number"), "6");
    EXPECT_EQ(Read("/Canvas/Best/Number"), "6");
    loop.Pass(2.5);
  }
  void TakeTheGift() {
    Touch(rt::SceneObject::Find("/Gift"));
    EXPECT_TRUE(loop.RunUntil([] { return rt::SceneManager::GetActiveScene()->GetName() == "EndReward"; }));
    ASSERT_TRUE(WaitFor("11"));
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage{{.games = GetBuiltGames(), .installed = {"pairs"}}};
};

TEST_F(PairsTest, IsWonKeepsTheBestAndEndsWithTheReward) {
  Begin();
  auto cards = FindCards();
  ASSERT_EQ(cards.size(), 12u);
  Touch(cards.begin()->second);
  // The first and the last key are different animals, so this turn is a miss and its cards can be
  // touched again below.
  Touch(cards.rbegin()->second);
  EXPECT_EQ(Read("/Canvas/Turns/Number"), "1");
  loop.Pass(1.5);  // two different ones are turned back
  for (const auto& [animal, card] : cards) Touch(card);
  // One miss and six pairs make 7. The next round has no miss and brings the best down to 6.
  EXPECT_EQ(Read("/Canvas/Turns/Number"), "7");
  EXPECT_EQ(Read("/Canvas/Best/Number"), "7");
  loop.Pass(2.5);

  Touch(rt::SceneObject::Find("/Again"));
  Win();
  TakeTheGift();
  ASSERT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
  EXPECT_EQ(stage.GetHost().GetStatuses(), (Lines{"1", "2", "11", "100"}));
  loop.Pass(1.1);  // no second tap
  Begin();
  EXPECT_EQ(Read("/Canvas/Best/Number"), "6");
  Run(kHearTheEnd);
  rt::Application::Quit();
  EXPECT_TRUE(log.Contains("the game is left"));
  rt::Application::Reset();
  stage.ExitGame();
  EXPECT_TRUE(WaitFor("100"));
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
  EXPECT_EQ(log.Lines(rt::LogType::Error), Lines{});
  EXPECT_FALSE(log.Contains("still held")) << "functions of a game are kept beyond its end";
}

TEST_F(PairsTest, IsPlayedToItsEndAfterASpokenTitleAndWhenAScriptOpensItAnew) {
  const std::string title = stage.GetStorage() + "/title.wav";
  rt::File::WriteAllText(title, "no sound");
  std::string message = stage.WriteLoadMessage("pairs");
  message = rt::Replace(message, R"("titleAudioPath":"")", R"("titleAudioPath":")" + title + "\"");
  message = rt::Replace(message, R"("packageType":"1")", R"("packageType":"2")");
  rt::ScriptedHost::SendAction("LoadGame", message);
  ASSERT_TRUE(WaitFor("1"));
  rt::ScriptedHost::SendAction("StartGame");
  ASSERT_TRUE(loop.RunUntil([] { return rt::SceneManager::GetActiveScene()->GetName() == "Pairs"; }));
  Win();

  Run(kHearTheEnd);
  Run("Kestrum.Modules.SubAppSys.SubAppInfo.LoadModuleAsync('pairs', '')");
  EXPECT_TRUE(loop.RunUntil([&] { return log.Contains("the game is left"); }));
  loop.Pass(1.5);
  // A count of 0 shows that the script's load began a new game, as the first one had ended at 6.
  EXPECT_EQ(Read("/Canvas/Turns/Number"), "0");
  Win();
  TakeTheGift();
  stage.ExitGame();
  EXPECT_TRUE(WaitFor("100"));
}

}  // namespace
