/*
 * Loads a game image as a module, launches its scene by name, and takes everything down again
 * before the module is unloaded.
 */
#include "engine/modules/ModuleLoader.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/tests/Things.h"
#include "tests/support/Games.h"

namespace frwk_tests {

// A game's code comes and goes: its scene is found by name, works, and leaves nothing behind.
TEST_F(Runtime, GamesLeaveNothingInIt) {
  std::vector<uint8_t> image = ReadGame("lamps");
  // The second round would meet anything the first left behind.
  for (int round = 0; round < 2; ++round) {
    Ref<rt::Module> code = rt::ModuleLoader::Load(image);
    auto domain = New<Kestrum::Nimbo::ScriptEngine::HotfixDomain>("lamps", "hotfix", code, true);
    FRWKSceneLauncher::AddLaunchInfo(domain, "street", domain->GetType("Hotfix_lamps.Street"));
    EXPECT_FALSE(FRWKSceneLauncher::TryLaunch("Scenes/Street").IsNull());
    loop.Pass(1.5);
    EXPECT_TRUE(log.Contains("lit: red"));
    SWorld::SwitchScene();
    EXPECT_TRUE(log.Contains("the lamp had its frames"));

    FRWKSceneLauncher::Clear(domain->GetAssemblyFullName());
    domain->PostDispose();
    // The exchange empties code, so the test's own reference is not reported as a holder.
    auto report = rt::ModuleLoader::Unload(std::exchange(code, nullptr));
    EXPECT_EQ(report->holders, Lines{});
    EXPECT_TRUE(report->succeeded);
    // Otherwise lines of the first round would satisfy the checks of the second.
    log.Clear();
  }
}

}  // namespace frwk_tests
