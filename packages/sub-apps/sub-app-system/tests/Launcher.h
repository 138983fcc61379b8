/*
 * Gives each launch test an app in temporary folders with two games that work and two that fail,
 * and unloads everything at the end. Launch steps the loop until a game runs, and Leave unloads
 * whatever is loaded.
 */
#pragma once
#include "engine/core/Log.h"
#include "engine/tween/Tweens.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/sub-app-system/tests/LauncherParts.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace launch_test {

class Launches : public testing::Test {
 protected:
  // The order matters: app takes its path from folders, and as the last member it is destroyed
  // first.
  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders folders;
  App app{folders.GetPath()};

  Launches() {
    for (std::string game : {"mill", "cove"}) app.Install(game, ReadGame(game), app.loader->scenes[game]);
    app.Install("lost", std::vector<uint8_t>{'?'}, {"Beach.scene"});
    // Its catalog offers Beach.scene, while the loader names Missing.scene as its entry.
    app.Install("holey", ReadGame("cove"), {"Beach.scene"});
  }
  ~Launches() override {
    Leave();
    // The members still exist here, so the app can serve the unloading.
    EXPECT_EQ(rt::Module::All().size(), 1);
  }

  // Launches the sub-app and waits until it runs.
  Ref<SubApp> Launch(const std::string& appId, SubAppLaunchMode mode = SubAppLaunchMode::Single) {
    SubAppSystem::Launch(appId, nullptr, mode);
    Ref<SubApp> subApp = SubAppSystem::GetLoadedSubApps().back();
    EXPECT_TRUE(loop.RunUntil([&] { return subApp->GetState() == SubApp::StateValue::Running; })) << appId;
    // The game may run before its scene session has ended.
    EXPECT_TRUE(loop.RunUntil([] { return !ZQV::Scene::HasSession(); }));
    return subApp;
  }
  // Unloads the scenes and the sub-apps, as the app does at its exit.
  void Leave() {
    Ferrowick::SWorld::UnloadAllScenes();
    // Goes through a copy, because unloading changes the list.
    for (Ref<SubApp> subApp : std::vector(SubAppSystem::GetLoadedSubApps())) loop.Run(subApp->UnloadAsync());
  }
  static Lines GetLoaded() {
    Lines ids;
    for (const Ref<SubApp>& subApp : SubAppSystem::GetLoadedSubApps()) ids.push_back(subApp->GetAppId());
    return ids;
  }
  Lines Errors() {
    Lines lines = log.Lines(rt::LogType::Error);
    for (const std::string& line : log.Lines(rt::LogType::Exception)) lines.push_back(line);
    // Empties the whole log, so later checks see new lines only.
    log.Clear();
    return lines;
  }
};

}  // namespace launch_test
