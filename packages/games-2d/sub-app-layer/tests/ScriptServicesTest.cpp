#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/ScriptFiles.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Text.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "games-2d/framework/Global.h"
#include "games-2d/framework/tests/Named.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/sub-app-layer/LuaFileLoaders.h"
#include "games-2d/sub-app-layer/SubAppSysUtility.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "services-2d/host-bridge/NativeMessageCallback.h"
#include "services-2d/request/Bootstrapper.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "services-2d/sub-app-store/BundleSubAppManager.h"
#include "services-2d/util/Bootstrapper.h"
#include "stand-ins/LocalServer.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Modules::SubAppSys {
namespace {

using EventListener::CustomEventListener;
using Framework::App::RunningModule;
using Framework::Luas::LuaManager;
using Texts = std::vector<std::string>;

class ScriptServicesTest : public testing::Test {
 protected:
  ScriptServicesTest() {
    rt::HostApp::Set(host);
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    host->AnswerWith("base/getSharedPreferences", [this](const std::string&) { return list; });
    host->AnswerWith("base/setSharedPreferences", [this](const std::string& arguments) {
      list = rt::ScriptedHost::ReadArgument(arguments, "value");
      return "";
    });
    Framework::App::Global::IsSpaceManagementEnabled = true;
  }
  ~ScriptServicesTest() override {
    lua->Dispose();
    rt::SceneManager::Reset();
    rt::HostApp::Set(nullptr);
  }
  void StartPackage() {
    Zaziv::PackageReader::PackageAssetsLoader::Initialize();
    App::SubAppManageUtil::CheckInit();
  }
  std::string Run(const std::string& text) {
    Texts results;
    for (const rt::Box& result : lua->DoString("local sys = Kestrum.Modules.SubAppSys " + text))
      results.push_back(result.ToString());
    return rt::Join(" ", results);
  }
  // Gives "id:member=value ..." for all that the host's list says.
  std::string List() {
    std::string text;
    for (const auto& info : Brio::KSJson::Deserialize<std::vector<StorageData::StorageInfo>>(list)) {
      text += info.id + ":";
      for (const std::string& each : {info.subpkgPath, info.parent, info.isOpen}) text += each + ",";
    }
    return text;
  }

  rt::LogCapture log;
  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  rt::Ref<rt::LuaEnvironment> lua = rt::New<rt::LuaEnvironment>();
  std::string list = "[]";
};

TEST_F(ScriptServicesTest, TheHostsListOfModulesIsMerged) {
  EXPECT_EQ(Run(R"(
    local utility = sys.SubAppSysUtility
    utility.ModuleExit('garden')
    return utility.SetSubModuleInfo('a', '{"subpkgPath":"/a","parent":"p","timestamp":"5"}'),
      utility.SetSubModuleInfos({b = '{"subpkgPath":"/b","parent":"p"}'}),
      utility.SetSubModuleInfos({c = '{}', d = 'x'}), utility.SetSubModuleInfo('', '{}'))"),
            "True True False False");
  EXPECT_EQ(List(), "garden:,,0,p:/a|/b,,,a:/a,p,,b:/b,p,,");
  Run("sys.SubAppSysUtility.SetSubModuleInfo('b', '{\"subpkgPath\":\"/a\",\"parent\":\"p\",\"isOpen\":\"1\"}')");
  EXPECT_EQ(List(), "garden:,,0,p:/a|/b,,1,a:/a,p,,b:/b|/a,p,1,");

  list = "broken";
  EXPECT_EQ(Run("return sys.SubAppSysUtility.SetSubModuleInfo('a', '{}')"), "False");
  EXPECT_EQ(list, "broken");
  Framework::App::Global::IsSpaceManagementEnabled = false;
  list = "[]";
  EXPECT_EQ(Run("sys.SubAppSysUtility.ModuleEnter('a') return sys.SubAppSysUtility.GetSharedPreferences('x', 'y')"),
            "[]");
}

TEST_F(ScriptServicesTest, TheParentalGateAnswersTheLastWhoAsked) {
  Run(R"(
    answers = ''
    sys.SubAppSysUtility.ShowVerify(1, 'a', function(answer) answers = answers .. 'old' .. answer end, 0)
    sys.SubAppSysUtility.ShowVerify(3, '0', function(answer) answers = answers .. answer end, 1))");
  EXPECT_EQ(host->GetCalls("business/showVerify").back(), R"({"kind":3,"place":"0","showAdState":1})");
  CustomEventListener::DispatchEvent("VERIFY_CALLBACK", "1");
  EXPECT_EQ(Run("return answers"), "1");
}

TEST_F(ScriptServicesTest, NoCallbackOutlivesItsScript) {
  Run(R"(
    for _, downloads in ipairs({sys.ServerFileDownload.Instance, sys.SubAppDownloadManager.Instance}) do
      for i = 1, 2 do downloads:RegisterCallback(function() end) end
    end)");
  EXPECT_TRUE(lua->Dispose().empty()) << "functions are still held";
}

TEST_F(ScriptServicesTest, FilesAreDownloadedOnceAndStayInTheirFolder) {
  Addressable::AysncLoaderManger::GetInstance()->Initialize().MoveNext();
  rt::LocalServer server;
  server.Answer("/icons/lamp.png", {.body = "lamp"});
  server.Answer("/bear.png", {.body = "<html>Welcome to our hotel"});
  lua->GetGlobals()->Set("lamp", server.GetUrl("/icons/lamp.png") + "?v=1");
  lua->GetGlobals()->Set("bear", server.GetUrl("/bear.png"));
  lua->GetGlobals()->Set("missing", server.GetUrl("/missing.png"));
  rt::ScriptFiles::SetGiven({""});
  Run(R"(
    files, seen = sys.ServerFileDownload.Instance, {}
    files:RegisterCallback(function(url, item)
      local state = not item.isDone and (item.errorCode or 'early') or item.success and 'good' or 'bad'
      seen[#seen + 1] = state
      if state == 'bad' then failed = item end
    end)
    files:DownloadWebResource(lamp, '')
    files:DownloadWebResource(lamp, '')
    files:DownloadWebResource(missing, 'sub/other.png')
    files:DownloadWebResource('', '')
    files:DownloadWebResource(bear, '')
    files:DownloadWebResource(lamp .. 'x', 'stars/hotfix.dll.bytes'))");
  ASSERT_TRUE(loop.RunUntil([&] { return Run("return files.DownloadItems.Count") == "0"; }));
  EXPECT_EQ(
      Run("table.sort(seen) return table.concat(seen, ','), failed.errorCode ~= nil, files:IsExist(lamp), "
          "files:IsExist('sub/other.png'), files:IsExist(bear), files:IsMatch('^a+$', 'aa'), files:GetStringMD5('')"),
      "bad,bad,bad,bad,early,good True True False False True d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(rt::File::ReadAllText(app / "cache/ServerFiles_e2d/lamp.png"), "lamp");
  app.Write("cache/ServerFiles_e2d/bear.png", "<html>Kept by an older version");
  EXPECT_EQ(Run("return files:IsExist(bear)"), "False");
  EXPECT_EQ(Run(R"(
    for _, name in ipairs{'../x', '/etc/passwd', 'http://a.b:80/..', 'http://a.b:80/', 'a/../../b'} do
      if pcall(files.GetFilePath, files, name) then return name end
    end
    return files:GetFilePath('http://localhost:80/a/b.png/'))"),
            app / "cache/ServerFiles_e2d/b.png");
}

TEST_F(ScriptServicesTest, ADownloadEndsWithItsGame) {
  rt::LocalServer server;
  server.Misbehave("/lamp.png", {.delay = 60});
  Addressable::AysncLoaderManger::GetInstance()->Initialize().MoveNext();
  lua->GetGlobals()->Set("lamp", server.GetUrl("/lamp.png"));
  Run("sys.ServerFileDownload.Instance:DownloadWebResource(lamp, '')");
  loop.Pass(0.1);
  EXPECT_EQ(Run("return sys.ServerFileDownload.Instance:GetDownloadStatus(lamp)"), "False");
  Zaziv::DidavUrezi::BeginGameExit();
  loop.Step();
  Zaziv::DidavUrezi::EndGameExit();
  EXPECT_EQ(Run("return sys.ServerFileDownload.Instance:GetDownloadStatus(lamp)"), "True");
}

TEST_F(ScriptServicesTest, EveryRequestToTheServerIsAnswered) {
  Native::NativePluginEventHandler::GetInstance();
  App::Util::Bootstrapper::AddBootstrapper("Request", rt::New<Net::Bootstrapper>());
  host->AnswerWith("base/getRequest", [&](const std::string& arguments) {
    auto read = [&](const char* name) { return rt::ScriptedHost::ReadArgument(arguments, name); };
    const bool isGood = read("url").ends_with("good");
    if (isGood) EXPECT_EQ(read("get_params"), R"({"q":"[1,2]"})");
    rt::ScriptedHost::SendMessage(read("callbackType"), read("callbackName"),
                                  isGood ? R"({"status":1,"message":"","data":{"n":7}})" : "nonsense");
    return std::optional<std::string>("");
  });
  Run(R"(
    seen = ''
    for _, each in ipairs({{'https://a.b/good', '{"q":[1,2]}'}, {'https://a.b/bad', '{}'}, {'https://a.b/good', '[1]'},
                           {'https://a.b/good', 'x'}, {'', '{}'}, {'https://a.b/good'}}) do
      sys.ServerInfoData.RequestAsync(each[1], each[2], function(isGood, text)
        seen = seen .. (isGood and '+' or '-') .. text
      end)
    end)");
  loop.Pass(12);
  std::string seen = Run("return seen");
  EXPECT_EQ(std::ranges::count(seen, '-'), 5) << seen;
  EXPECT_NE(seen.find(R"(+{"n":7})"), seen.npos) << seen;
}

// The signature was made with a key of which only the public half is known here.
TEST_F(ScriptServicesTest, OnlySignedPatchesGoBeforeTheGamesScripts) {
  const std::string script = "print(\"patched\")",
                    hash = "a2d4473f8186303cec8a2b0f733ddfe12a842c8474a28ecc71f9c3ddf01cf95b";
  const std::string lines = hash + " M/GameBase/Start.lua\n" + hash + " Common/Other.lua\n";
  const rt::Bytes signature =
      rt::FromBase64("LOQKH+Kiiw/nAOoZE7x4BHQxoI1rctY9UrGvnPlDCgV7vCdvGzW/GXB98SlXtHbG10ykw8NMj4I1G23PyERyBw==");
  app.Write("app/base.apk/assets/E2dApp/Config/application.properties.txt",
            "application.luaHotFixKey=g44cfHDNUt/o4gfFashFFGYTO+XLKwHECaZuNrS+5I4=\n");
  StartPackage();
  App::AppConfig::ReSet();
  RunningModule::CurrentModuleKey = "M";
  auto load = [&](std::string name) {
    const auto script = rt::New<LuaHotFixFileLoader>("Assets/", ".lua", app / "patches")->Load(name);
    return script ? std::string(script->begin(), script->end()) : "none";
  };
  EXPECT_EQ(load("GameBase.Start"), "none");
  app.Write("patches/M/GameBase/Start.lua", script);
  app.Write("patches/Common/GameBase/Start.lua", "unsigned");
  app.Write("patches/Framework/Other.lua", script);
  EXPECT_EQ(load("GameBase.Start"), "none") << "there is no list";
  app.Write("patches/lua.list", lines);
  app.Write("patches/lua.list.sig", std::string(signature.begin(), signature.end()));
  EXPECT_EQ(load("GameBase.Start"), script);
  EXPECT_EQ(load("Other"), "none") << "it is not on the list";
  app.Write("patches/M/GameBase/Start.lua", script + " ");
  EXPECT_EQ(load("GameBase.Start"), "none") << "it was changed";
  app.Write("patches/M/GameBase/Start.lua", script);
  app.Write("patches/lua.list", lines + hash + " Framework/Other.lua\n");
  EXPECT_EQ(load("GameBase.Start"), "none") << "the list was changed";
}

TEST_F(ScriptServicesTest, DevelopersScriptsComeFromTheAppsOwnFolders) {
  StartPackage();
  RunningModule::CurrentModuleKey = "M";
  app.Write("data/E2dApp/M/Game/A.lua", "module");
  app.Write("data/E2dApp/Framework/Game/A.lua",
            "\xEF\xBB\xBF"
            "framework");
  app.Write("data/E2dApp/M/Game/Empty.lua", "\xEF\xBB\xBF");
  App::Info::IsDebug = App::Info::IsGameDataPath = true;
  App::Info::GameDataPath = app / "games";
  const auto environment = LuaManager::CreatLuaEnv();
  auto require = [&](const char* name) {
    const auto loader = rt::New<SubAppFileLoader>("Assets/", ".lua");
    std::string path = name;
    const auto script = loader->Load(path);
    return script ? std::string(script->begin(), script->end()) : "none";
  };
  EXPECT_EQ(require("Game.A"), "none") << "there is no store";
  ::Kestrum::SubAppSys::SubAppSystem::Configure(
      [](auto& shell) { shell.subAppManager = rt::New<App::BundleSubAppManager>(); });
  EXPECT_EQ(require("Game.A") + "," + require("Game.Empty") + "," + require("Game.B"), "framework,,none");
  app.Write("data/E2dApp/M/Game/C.lua", "return 'from the folder'");
  EXPECT_EQ(environment->DoString("return require('Game.C')")[0].ToString(), "from the folder");
  environment->Dispose();
  EXPECT_EQ(SubAppFileLoader::GetBytes("aé"), (rt::Bytes{0x61, 0, 0xE9, 0}));
}

TEST_F(ScriptServicesTest, DevelopersLaunchGamesFromAPanel) {
  app.Write("app/base.apk/assets/Worlds/Games/Pairs/deep/a.txt", "new");
  app.Write("data/Worlds/Games/Pairs/deep/a.txt", "older and longer");
  StartPackage();
  const auto panel = test::Add(rt::New<rt::SceneObject>("panel"), "Kestrum.Modules.SubAppSys.World.WorldPanelTest");
  rt::Type::Invoke(*panel, "OnButtonCopys");
  EXPECT_EQ(rt::File::ReadAllText(app / "data/Worlds/Games/Pairs/deep/a.txt"), "new");
  EXPECT_FALSE(rt::Directory::Exists(app / "data/Worlds/GameDatas"));

  const auto button = rt::New<rt::SceneObject>("button");
  button->SetActive(false);
  const auto title = rt::New<rt::SceneObject>("title")->AddComponent<rt::Text>();
  const char* type = "Kestrum.Modules.SubAppSys.World.WorldButtonTest";
  test::Write(test::Add(button, type), "TitleText", title);
  test::Write(panel, "ButtonSceneObject", button);
  loop.Step();
  const auto buttons = rt::SceneManager::FindComponents(*rt::Type::Find(type));
  ASSERT_EQ(buttons.size(), 8u);
  std::string sent;
  CustomEventListener::AddEventListener("CommonAction", "LoadGame",
                                        [&](const std::optional<std::string>& message) { sent = *message; });
  rt::Type::Invoke(*buttons[0], "OnButtonClick");
  const auto message = Brio::KSJson::Deserialize(sent)->AsDictionary();
  const auto data = Brio::KSJson::Deserialize<rt::Ref<App::LoadGameData>>(*message->at("params")->AsString());
  EXPECT_EQ(data->subpkgPath, app / "data/Worlds/Games/Pairs");
}

}  // namespace
}  // namespace Kestrum::Modules::SubAppSys
