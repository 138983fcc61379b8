// The ball in the hall is made of authored instructions alone, and is the example of docs/scripting.md.
#include "engine/audio/tests/Ear.h"
#include "engine/files/File.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/Text.h"
#include "host/stage/Remains.h"
#include "host/stage/Visit.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace {

using host::Remains;

TEST(ScriptedToyTest, TouchedItSoundsCountsChangesColourAndJumps) {
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage({.games = GetBuiltGames(), .installed = {"hall"}});
  stage.Start();
  loop.Step();
  host::Visit child(
      stage, [&] { loop.StepWithWorkers(); }, nullptr);
  stage.LoadGame("hall");
  ASSERT_TRUE(loop.RunUntil([] { return rt::AudioOutput::GetVoiceCount() == 1; }));
  loop.Pass(2);
  rt::Color before = rt::Color::White();
  for (const char* count : {"1", "2"}) {
    rt::Ref<rt::SceneObject> body = rt::SceneObject::Find("/Ball/Body");
    child.Touch("/Ball");
    EXPECT_GT(test::Listen(loop, 0.25).Peak(), 0.25f);
    EXPECT_GT(body->GetTransform()->GetLocalPosition().y, 1);
    EXPECT_EQ(body->GetComponentInChildren<rt::Text>()->GetText(), count);
    rt::Color now = body->GetComponent<rt::MeshRenderer>()->GetSharedMaterials().at(0)->GetColor("_Tint");
    EXPECT_NE(now, std::exchange(before, now));
    loop.Pass(0.6);
    EXPECT_EQ(body->GetTransform()->GetLocalPosition().y, 0);
  }
  // The game is left in the middle of a jump.
  child.Touch("/Ball");
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
  loop.Pass(2);
  EXPECT_EQ(Remains().mappedCode, 0);
  EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>());
}

TEST(ScriptedToyTest, ItsPageShowsItsText) {
  std::string page = rt::File::ReadAllText("docs/scripting.md");
  size_t start = page.find("```\n") + 4;
  std::string example = page.substr(start, page.find("```", start) - start);
  EXPECT_TRUE(example.starts_with("object Ball"));
  EXPECT_NE(rt::File::ReadAllText("games/hall/content/scenes/hall.scene").find(example), std::string::npos);
}

}  // namespace
