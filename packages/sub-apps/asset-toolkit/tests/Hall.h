#pragma once
#include "engine/assets/AssetBundle.h"
#include "engine/assets/Assets.h"
#include "engine/assets/CatalogContent.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "engine/text/Json.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/res/Res.h"
#include "stand-ins/ScriptedHost.h"
#include "sub-apps/asset-toolkit/AssetKitTelemetry.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace asset_toolkit_test {

using namespace ::Kestrum::Nimbo::AssetToolkit;
using ::Kestrum::Zaziv::DidavUrezi;
using rt::New;
using rt::Ref;
using rt::TextAsset;
using ZQV::Res;

struct Reporter : rt::Object, IAssetKitTelemetryReporter {
  RT_LOCAL_OBJECT(Reporter, IAssetKitTelemetryReporter)
  void Report(const Data& data) override { reports.push_back(data); }
  std::vector<Data> reports;
};

// The app "hall" on disk, with the services under it. Texts, scenes and what is English have a bundle each.
class HallTest : public testing::Test {
 protected:
  void SetUp() override {
    ZQV::Impl::ModuleSteps::AddStarts();
    rt::HostApp::Set(host);
    config->channel = "store";
    config->language = "fr";
    DidavUrezi::SetAppConfig(config);
    DidavUrezi::Language = "fr";
    AssetKitTelemetry::SetReporter(reporter);
    CatalogKit::StartUp();
    for (std::string file : {"song.txt", "song-two.txt", "fr_hello.txt"}) Write("hall.bundle/" + file, file);
    Write("scenes.bundle/day.scene", "object Sun\n");
    Write("scenes.bundle/night.scene", "object Moon\n");
    for (std::string file : {"en_hello.txt", "en_moon.txt"}) Write("en.bundle/" + file, file);
    rt::CatalogContent content = Describe("main", "hall.bundle", {"song.txt", "song-two.txt", "fr_hello.txt"});
    content.languages = {"fr", "en", "zh"};
    content.bundles.push_back({"scenes.bundle", "/scenes.bundle"});
    for (const char* scene : {"day.scene", "night.scene"})
      content.assets.push_back({scene, {"rt.Scene"}, "scenes.bundle"});
    content.files = {{"film.mp4", "/film.mp4"}};
    mainCatalog = Write("catalog.json", rt::ToJson(content, true));
    rt::CatalogContent english = Describe("en", "en.bundle", {"en_hello.txt", "en_moon.txt"});
    english.binary = true;
    englishCatalog = Write("en.json", rt::ToJson(english, true));
  }
  void TearDown() override {
    ZQV::Impl::Cleaner::Execute();
    AssetKitTelemetry::SetReporter(nullptr);
    rt::Assets::TearDown();
    rt::SceneManager::Reset();
    DidavUrezi::SetAppConfig(nullptr);
    DidavUrezi::Language.clear();
    rt::HostApp::Set(nullptr);
  }

  std::string Write(const std::string& path, const std::string& text) {
    return folders.Write("data/hall/" + path, text);
  }
  static rt::CatalogContent Describe(const std::string& id, const std::string& bundle,
                                     const std::vector<std::string>& texts) {
    rt::CatalogContent content;
    content.format = rt::CatalogContent::kFormat;
    content.appId = "hall";
    content.id = id;
    content.bundles = {{bundle, "/" + bundle}};
    for (const std::string& text : texts) content.assets.push_back({text, {"rt.TextAsset"}, bundle});
    return content;
  }
  void LoadMainCatalog() { ASSERT_TRUE(loop.Run(CatalogKit::LoadCatalogAsync(mainCatalog, "hall"))); }
  void LoadScene(const std::string& address) {
    auto handle = rt::Assets::LoadSceneAsync(address, "hall", rt::LoadSceneMode::Single);
    loop.Run(handle->GetTask());
    ASSERT_TRUE(handle->GetScene());
  }
  // The bundle as it is open for others; it tests absent when the last of them has let go.
  static Ref<rt::AssetBundle> Peek(const std::string& name) {
    auto handle = rt::Assets::LoadBundleAsync(rt::Assets::Find(name, "hall"));
    handle->WaitForCompletion();
    auto bundle = handle->GetResult<rt::AssetBundle>();
    handle->Release();
    return bundle;
  }
  // What was reported since the last call: "asset none.txt: [LoadAsset] ... (InvalidDataException)".
  std::vector<std::string> TakeReports() {
    std::vector<std::string> lines;
    for (auto& data : std::exchange(reporter->reports, {})) {
      std::string error = data.contains("ex") ? " (" + data["ex"].ToString() + ")" : "";
      lines.push_back(data["type"].ToString() + " " + data["key"].ToString() + ": " + data["msg"].ToString() + error);
    }
    return lines;
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders folders;
  Ref<rt::ScriptedHost> host = New<rt::ScriptedHost>();
  Ref<::Kestrum::Zaziv::AppConfig> config = New<::Kestrum::Zaziv::AppConfig>();
  Ref<Reporter> reporter = New<Reporter>();
  std::string mainCatalog, englishCatalog;
};

}  // namespace asset_toolkit_test
