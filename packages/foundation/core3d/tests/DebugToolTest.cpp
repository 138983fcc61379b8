/*
 * Checks how three debug helpers behave without their tools and with them. Ship puts a module
 * image where packaged resources are read, a helper then loads it and calls the tool by name, and
 * the captured log shows what arrived. The steps within a test depend on their order, because log
 * lines pile up until they are cleared.
 */
#include "engine/assets/Resources.h"
#include "engine/core/Log.h"
#include "engine/device/Preferences.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/core3d/helpers/InspectorHelpers.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"

namespace Kestrum::Zaziv::Core3D {
namespace {

struct DebugTools : testing::Test {
  DebugTools() { rt::Resources::Clear(); }
  ~DebugTools() override { rt::Resources::Clear(); }
  void Ship(const std::string& packageId, const std::vector<uint8_t>& image) {
    // The package id makes the file name, so one image can be shipped under several ids.
    folders.Write("app/base.apk/assets/resources/android/" + packageId + ".dll.bytes",
                  {(const char*)image.data(), image.size()});
    // Cleared after the write, so that nothing remembered from an earlier lookup stands in for the
    // new file.
    rt::Resources::Clear();
  }
  test::TempAppFolders folders;
  rt::LogCapture log;
};

TEST_F(DebugTools, AreMissingAsARule) {
  DebugConsoleHelper::Initialize();
  RuntimeInspectorHelper::OpenInspector();
  RemoteInspectorHelper::Start();
  EXPECT_EQ(log.Lines(rt::LogType::Error),
            (std::vector<std::string>{"[com.kestrum.e3d.debug-console] Failed to load assembly bytes",
                                      "[com.kestrum.e3d.runtime-inspector] Failed to Resources load assembly bytes"}));
  // The third helper reports its missing image too, but not as an error, so its line is absent
  // from the list above.
  EXPECT_EQ(log.Lines().back(), "[com.tovu.e3d.remote-inspector] Can't load assembly bytes from Resources!");
  EXPECT_FALSE(RemoteInspectorHelper::IsStarted());

  DebugConsoleHelper::SortTabs("cheats", 1);
  // An empty tab is refused quietly, while a named tab without a tool is refused with one logged
  // exception.
  EXPECT_FALSE(DebugConsoleHelper::AddOptions("", {DebugOption()}));
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 0u);
  EXPECT_FALSE(DebugConsoleHelper::AddOptions("cheats", {DebugOption()}));
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);

  // These three bytes are found but are no module, so the message differs from the one for missing
  // bytes.
  Ship("com.kestrum.e3d.runtime-inspector", {1, 2, 3});
  RuntimeInspectorHelper::OpenInspector();
  EXPECT_TRUE(log.Contains("[com.kestrum.e3d.runtime-inspector] Failed to load assembly"));
}

TEST_F(DebugTools, AreCalledByName) {
  std::vector<uint8_t> image = ReadGame("tools");
  for (const char* id :
       {"com.kestrum.e3d.debug-console", "com.kestrum.e3d.runtime-inspector", "com.tovu.e3d.remote-inspector"})
    Ship(id, image);
  DebugConsoleHelper::Initialize();
  EXPECT_EQ(
      log.Lines(),
      (std::vector<std::string>{
          "[com.kestrum.e3d.debug-console] DebugConsoleUtils Initialize. targetName: android, useSourceMode: False",
          "console android False"}));
  EXPECT_TRUE(DebugConsoleHelper::AddOptions("cheats", {{.name = "coins", .category = "shop", .extras = {5}}}));
  EXPECT_EQ(DebugConsoleHelper::GetOptions("cheats", "coins").at(0).extras.at(0), rt::Box(5));
  // The tool throws here, and the helper turns that into 0 and a log line.
  EXPECT_EQ(DebugConsoleHelper::GetControlCount("cheats"), 0);
  EXPECT_TRUE(log.Contains("no tab cheats"));
  log.Clear();
  DebugConsoleHelper::AddSystemInfo("device", "ram", [] { return rt::Box(4096); }, false);
  // Both calls use one name, so the number of arguments has to pick the tool's method.
  DebugConsoleHelper::RemoveSystemInfo("device");
  DebugConsoleHelper::RemoveSystemInfo("device", "ram");
  EXPECT_EQ(log.Lines(), (std::vector<std::string>{"device.ram = 4096", "without device", "without device.ram"}));

  RuntimeInspectorHelper::OpenInspector();
  RuntimeInspectorHelper::ClearEverything();
  // Clearing the inspector logs nothing, so the opening line is still the last.
  EXPECT_EQ(log.Lines().back(), "inspector android");
  RemoteInspectorHelper::Start();
  EXPECT_TRUE(RemoteInspectorHelper::IsStarted());
  RemoteInspectorHelper::ClearEverything();
  RemoteInspectorHelper::Destroy();
  EXPECT_EQ(log.Lines().back(), "remote destroyed");
  RemoteInspectorHelper::SetAutoEnabled(true);
  EXPECT_EQ(rt::Preferences::GetInt("[Nimbo]com.tovu.e3d.remote-inspector"), 1);
  // Removes the stored 1 so that no later test starts with it.
  rt::Preferences::DeleteAll();
}

}  // namespace
}  // namespace Kestrum::Zaziv::Core3D
