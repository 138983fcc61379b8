/*
 * Checks the manager's catalog lookup, its test mode, the order in which a sub-app's entry files
 * are tried, and how long cached facts last. The tests write files into cove's folder and read the
 * outcome through the manager, the loader or the cache, and use log lines where a result alone
 * would not tell the cause.
 */
#include "app-3d/launch-procedures/BundleSubAppManager.h"

#include "app-3d/launch-procedures/BundleSubAppLoader.h"
#include "sub-apps/sub-app-system/tests/Launcher.h"

namespace App::Main {
namespace {

using namespace launch_test;

class BundleSubAppManagerTest : public Launches {
 protected:
  BundleSubAppManagerTest() { DidavUrezi::SetAppConfig(New<Kestrum::Zaziv::AppConfig>()); }
  void WriteCatalog(const std::string& file, const std::string& identifier) {
    folders.Write("cove/" + file,
                  R"({"format":1,"appId":"cove","id":")" + identifier + R"(","bundles":[],"assets":[]})");
  }
  // A sub-app that cannot be loaded and one without entries both give an empty list, so a test for
  // failure has to look at the log too.
  Lines GetEntries(const std::string& appId) {
    Lines entries;
    if (auto subApp = BundleSubAppLoader::LoadSubApp(appId, SubAppLaunchMode::Single))
      for (const auto& entry : subApp->GetLaunchArgs()->Entries) entries.push_back(entry.label + "=" + entry.resKey);
    return entries;
  }
};

TEST_F(BundleSubAppManagerTest, FindsTheCatalogsOfSegments) {
  auto manager = New<BundleSubAppManager>();
  EXPECT_TRUE(loop.Run(manager->LoadCatalog("cove", {})));
  WriteCatalog("shop.catalog.json", "shop");
  WriteCatalog("segments/intro/intro.seg.catalog.json", "intro");
  WriteCatalog("segments/res/tale.seg.catalog.json", "res/tale");
  auto load = [&](const char* identifier, bool isSegment) {
    return loop.Run(manager->LoadSubCatalog("cove", identifier, isSegment, {}));
  };
  EXPECT_TRUE(load("Shop", false));
  EXPECT_TRUE(load("Intro", true));
  EXPECT_TRUE(load("Res/Tale", true));
  // The main catalog and three sub-catalogs; after the removals below only the main one is left.
  EXPECT_EQ(CatalogKit::GetCatalogDic().at("cove").size(), 4u);
  log.Clear();
  // No file was written for this one. The logged file name is in lower case, while the identifier
  // keeps its case and loses its folder.
  EXPECT_FALSE(load("Res/Other", true));
  EXPECT_TRUE(
      log.Contains("无法找到catalog文件, appId: cove, identifier: Other, isSegment: True, fileName: "
                   "segments/res/other.seg.catalog.json"));
  EXPECT_FALSE(load("", true));
  for (const char* identifier : {"Shop", "Intro", "Res/Tale"})
    EXPECT_TRUE(manager->RemoveSubCatalog("cove", identifier));
  EXPECT_EQ(CatalogKit::GetCatalogDic().at("cove").size(), 1u);
  EXPECT_TRUE(manager->RemoveCatalog("cove"));
  EXPECT_FALSE(manager->RemoveCatalog("cove"));
}

TEST_F(BundleSubAppManagerTest, OnlyDebugBuildsHaveATestMode) {
  auto manager = New<BundleSubAppManager>();
  manager->SetIsTestMode(true);
  // The test expects a build that is not a debug one, where the setter leaves the flag false.
  EXPECT_FALSE(manager->GetIsTestMode());
}

TEST_F(BundleSubAppManagerTest, SettingsComeBeforeTheOldListOfEntries) {
  folders.Write("cove/entries.json", R"([{"label":"old","resKey":"Cave.scene"}])");
  folders.Write("cove/app.settings.json", R"({"entries":[{"label":"new","resKey":"Beach.scene"}]})");
  EXPECT_EQ(GetEntries("cove"), Lines{"new=Beach.scene"});
  // Settings that do not parse count as absent, so the older list is used. They stay broken for
  // the loop below, which leaves no usable file at all.
  folders.Write("cove/app.settings.json", "{");
  EXPECT_EQ(GetEntries("cove"), Lines{"old=Cave.scene"});
  for (const char* unusable : {"", "{}", "[]"}) {
    log.Clear();
    folders.Write("cove/entries.json", unusable);
    EXPECT_EQ(GetEntries("cove"), Lines()) << unusable;
    EXPECT_TRUE(log.Contains("[LoadSubApp] 加载子包 cove 失败!!! 无法读取子包目录下的entries.json")) << unusable;
  }
}

TEST_F(BundleSubAppManagerTest, FactsAreRememberedForAMinute) {
  auto cache = New<SubAppBasicInfoCache>(nullptr);
  auto info = cache->GetSubAppInfo("cove");
  EXPECT_FALSE(info->HasInstallInfo());
  info->SetInstalled(true);
  cache->GetSegmentInfo("cove", "tale")->SetNeedsUpdate(true);
  EXPECT_TRUE(log.Contains("设置子包信息缓存(update), cove|tale: True"));
  // The shortest life is 48 seconds, so at 47 both entries must still be there.
  loop.Step(47);
  EXPECT_EQ(cache->GetSubAppInfo("cove"), info);
  EXPECT_TRUE(cache->GetSegmentInfo("cove", "tale")->GetNeedsUpdate());
  cache->RemoveCache("cove", "tale");
  EXPECT_FALSE(cache->GetSegmentInfo("cove", "tale")->HasUpdateInfo());
  // 47 and 26 make 73 seconds, past the longest life of 72. As info is still held, a new entry
  // cannot have the same address.
  loop.Step(26);
  EXPECT_NE(cache->GetSubAppInfo("cove"), info);
}

}  // namespace
}  // namespace App::Main
