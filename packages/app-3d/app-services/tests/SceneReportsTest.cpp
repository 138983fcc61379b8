/*
 * Launches sub-apps and switches scenes, then compares what SceneTagManager and SceneLoadReporter
 * tell about it. Places are read from the log, and load reports from the calls that reached the
 * host. Both Take methods empty their source, so each result covers only what happened since the
 * previous call.
 */
#include "app-3d/app-services/SceneLoadReporter.h"
#include "app-3d/app-services/SceneTagManager.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/natives/RouteAsync.h"
#include "sub-apps/sub-app-system/tests/Launcher.h"

namespace App::Main {
namespace {

using namespace launch_test;
using Kestrum::Zaziv::Core3D::SecureFunc;

// Sub-apps are launched, and the host app's analytics and crash reporter hear where the child is.
class SceneReportsTest : public Launches {
 protected:
  SceneReportsTest() {
    DidavUrezi::SetAppConfig(New<Kestrum::Zaziv::AppConfig>());
    SceneTagManager::Initialize();
    SceneLoadReporter::Initialize();
  }
  ~SceneReportsTest() override {
    TakeReports();  // the next test's host is another one
  }
  Lines TakeUserIds() {
    // Has to match the start of the logged line exactly; otherwise no line is found and the list
    // is empty.
    static constexpr std::string_view kStart = "[3D] SceneTagManager scene changed: ";
    Lines ids;
    for (const std::string& line : log.Lines())
      if (line.starts_with(kStart)) ids.push_back(line.substr(kStart.size()));
    log.Clear();
    return ids;
  }
  std::vector<Ref<Kestrum::Brio::KSJsonDictionary>> TakeReports() {
    Kestrum::Zaziv::Natives::RouteAsync::Destory();  // waits for what is on its way
    std::vector<Ref<Kestrum::Brio::KSJsonDictionary>> reports;
    for (const std::string& call : app.host->GetCalls("analysis/qastelRecordEvent")) {
      auto event = Kestrum::Brio::KSJson::Deserialize(call)->AsDictionary();
      if (event->at("eventName")->AsString() == "NIMBO_SCENE_LOAD")
        reports.push_back(event->at("customMap")->AsDictionary());
    }
    // Events of other names are dropped along with the reports that were taken.
    app.host->ClearCalls();
    return reports;
  }
};

TEST_F(SceneReportsTest, ACrashReportNamesThePlace) {
  Launch("mill");
  loop.Pass(4);
  // The first digit is 0 for a switch between sub-apps, 1 for one within a sub-app and 2 for a
  // settled place. The second turns from 0 to 1 on arrival, when the LD mark goes too. The settled
  // line needs the longer wait: one second after the launch of "cove" it has not come.
  EXPECT_EQ(TakeUserIds(), (Lines{"00:NONE>mill:EMPTY>LD>Wheel", "01:NONE>mill:EMPTY>wheel", "20:mill:wheel"}));
  Launch("cove");
  loop.Pass(1);
  loop.Run(ZQV::Scene::DirectSwitchAsync("cove", "Cave.scene"));
  EXPECT_EQ(TakeUserIds(), (Lines{"00:mill>cove:wheel>LD>Beach", "01:mill>cove:wheel>beach", "10:cove:beach>LD>Cave",
                                  "11:cove:beach>cave"}));
  // Once cleared, the manager must stay silent through a further switch.
  SceneTagManager::ClearEverything();
  loop.Run(ZQV::Scene::DirectSwitchAsync("cove", "Beach.scene"));
  loop.Pass(4);
  EXPECT_EQ(TakeUserIds(), Lines());

  EXPECT_EQ(SceneTagManager::SimplyId("hall.main"), "hall");
  EXPECT_EQ(SceneTagManager::GetSceneNameFromPath("rooms/Hall.scene"), "Hall");
}

TEST_F(SceneReportsTest, EverySceneSwitchIsReportedOnce) {
  auto source = New<rt::CancelSource>();
  SceneLoadReporter::SetAdditionalInfoGetter(
      "level", SecureFunc<rt::Box()>::Create([] { return rt::Box(5); }, source->GetToken()));
  // A getter that throws must not cost the report its other values.
  SceneLoadReporter::SetAdditionalInfoGetter(
      "shy", SecureFunc<rt::Box()>::Create([]() -> rt::Box { throw rt::InvalidOperationException("shy"); }));
  // This getter adds others, and replaces itself, while the getters are being read. The report
  // must survive the changed table and still carry the 6 from this call, not the 0 of the
  // replacement.
  SceneLoadReporter::SetAdditionalInfoGetter("busy", SecureFunc<rt::Box()>::Create([] {
                                               for (const char* key : {"a", "b", "c", "d", "busy"})
                                                 SceneLoadReporter::SetAdditionalInfoGetter(
                                                     key, SecureFunc<rt::Box()>::Create([] { return rt::Box(0); }));
                                               return rt::Box(6);
                                             }));
  Launch("mill");
  auto reports = TakeReports();
  ASSERT_EQ(reports.size(), 1u);
  // Both helpers refer to the variable, not to its present content, so after the second switch
  // they read the new report.
  auto get = [&](const char* key) { return reports[0]->at(key)->AsString().value(); };
  auto number = [&](const char* key) { return reports[0]->at(key)->AsInt(); };
  EXPECT_EQ(get("lastSubAppId") + ">" + get("curSubAppId") + " " + get("curScene"), "NULL>mill wheel");
  EXPECT_EQ(number("isCross"), 1);
  EXPECT_EQ(number("level"), 5);
  EXPECT_EQ(number("busy"), 6);
  EXPECT_GT(number("total"), 0);
  EXPECT_EQ(number("total"), number("lastTotal") + number("curTotal"));

  // The "level" getter was tied to this source, so its value has to be missing from later reports.
  source->Cancel();
  Launch("cove");
  // Discards the report of the launch itself, leaving only the switch inside "cove" to be counted.
  TakeReports();
  loop.Run(ZQV::Scene::DirectSwitchAsync("cove", "Cave.scene"));
  reports = TakeReports();
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_EQ(number("isCross"), 0);
  EXPECT_FALSE(reports[0]->contains("level"));
  EXPECT_EQ(get("lastScene") + ">" + get("curScene"), "beach>cave");
}

}  // namespace
}  // namespace App::Main
