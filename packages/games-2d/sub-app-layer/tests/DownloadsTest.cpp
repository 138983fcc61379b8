#include <random>

#include "engine/files/Path.h"
#include "games-2d/framework/Global.h"
#include "games-2d/sub-app-layer/AudioNeighbour.h"
#include "games-2d/sub-app-layer/SubAppSysUtility.h"
#include "games-2d/sub-app-layer/download/SubAppDownloadManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "services-2d/sub-app-store/tests/Shop.h"

namespace store_test {
namespace {

using namespace Kestrum::Modules::SubAppSys;
using Framework = Kestrum::Framework::App::Global;

// A shop with the modules "garden", "barn" and "pond", whose downloads are told to a script.
class DownloadsTest : public Shop {
 protected:
  DownloadsTest() {
    Kestrum::SubAppSys::SubAppSystem::Configure([this](auto& shell) { shell.subAppManager = store; });
    host->AnswerWith("util/getNetworkType", [this](const std::string&) { return "\"" + network + "\""; });
    host->Answer("util/getSDAvailableSizeByte", "314572800");
    host->AnswerWith("business/showVerify", [this](const std::string&) {
      ++questions;
      return "";
    });
    host->AnswerWith("base/getSharedPreferences", [this](const std::string&) { return list; });
    host->AnswerWith("base/setSharedPreferences", [this](const std::string& arguments) {
      list = rt::ScriptedHost::ReadArgument(arguments, "value");
      return "";
    });
    Framework::IsSpaceManagementEnabled = true;
    OfferAll();
    downloads->RegisterCallback([this](const std::string& id, rt::Ref<DownLoadState> state) {
      const auto action = DownLoadAction(state->actionId);
      if (action == DownLoadAction::Progress) return;
      events += id + ":" + std::string(rt::EnumName(action)) + (state->success ? "+ " : " ");
      if (onEvent) onEvent(id, action);
    });
  }

  void OfferAll() {
    std::string all;
    for (const std::string id : {"garden", "barn", "pond", "no/id"}) {
      const Archive base = Serve("base", {{"catalog_ab.json", id}, {"entries.json", id}});
      const Archive language = Serve("en", {{"res/a", id}});
      paths[id] = base.paths[0];
      if (id == "garden") this->language = language.paths[0];
      auto file = [&](const Archive& archive) {
        return fmt::format(R"("fileMD5":"{}","fileSize":100,"fileUrlData":[{{"fileUrl":"{}"}}])", archive.md5,
                           server.GetUrl(archive.paths[0]));
      };
      all += fmt::format(R"({}{{"packageIdent":"{}","name":"The {}","subPackageAncillaryFileData":[],
          "subPackageFileInfo":{{"subPackageVerCode":"1.0.0","codeFileUrlData":[],{}}},
          "subPackageLangFileData":[{{"lang":"en",{}}}]}})",
                         all.empty() ? "" : ",", id, id, file(base), file(language));
    }
    ASSERT_TRUE(Answer(R"({"subPackageData":[)" + all + "]}"));
  }
  void Ask(const std::string& id) { downloads->DownloadVertify(id, false); }
  void AnswerParent(const std::string& answer) {
    Kestrum::Modules::EventListener::CustomEventListener::DispatchEvent("VERIFY_CALLBACK", answer);
  }
  // Runs until nothing is under way, and gives what the script has heard.
  std::string Finish() {
    for (int i = 0; i < 3000 && (i < 20 || downloads->IsDownloading()); ++i) {
      Step();
      if (i % 20 == 19) loop.Step(1);  // while a server is silent, nothing else moves the clock
    }
    EXPECT_FALSE(downloads->IsDownloading());
    return std::exchange(events, "");
  }
  void RunUntilDownloading() {
    for (int i = 0; i < 1000 && !downloads->IsDownloading(); ++i) Step();
    for (int i = 0; i < 5; ++i) Step();
    ASSERT_TRUE(downloads->IsDownloading());
  }

  std::string network = "WIFI", list = "[]", events;
  int questions = 0;
  std::map<std::string, std::string> paths;  // of the main archives
  std::string language;                      // the path of the garden's other archive
  std::function<void(const std::string&, DownLoadAction)> onEvent, idle;
  const rt::Ref<SubAppDownloadManager> downloads = SubAppDownloadManager::GetInstance();
};

TEST_F(DownloadsTest, ModulesComeOneAfterTheOther) {
  for (const char* id : {"garden", "barn", "barn"}) Ask(id);
  RunUntilDownloading();
  EXPECT_EQ(downloads->GetDownloadStatus("garden") * 100 + downloads->GetDownloadStatus("barn") * 10 +
                downloads->GetDownloadStatus("pond"),
            120);
  EXPECT_EQ(downloads->DownloadDetail("garden"), 1);
  EXPECT_EQ(downloads->DownloadDetail("barn"), 0);
  EXPECT_EQ(downloads->DownloadDetail("nobody"), -1);
  EXPECT_EQ(Finish(), "garden:Start garden:Success+ barn:Start barn:Success+ ");
  EXPECT_TRUE(store->IsInstalled("garden") && store->IsInstalled("barn"));
  EXPECT_NE(list.find(R"("id":"garden","name":"The garden")"), std::string::npos) << list;
  // One that is up to date only says that it starts.
  EXPECT_EQ(downloads->DownloadDetail("garden"), 3);
  EXPECT_EQ(Finish(), "garden:Start ");
}

// The host opens no folder of the application package.
TEST_F(DownloadsTest, AModuleOfThePackageIsCopiedOutToBeOpened) {
  Install(kPackage + "garden/", "1.0.0", {Serve("base", {{"catalog_ab.json", "old"}, {"entries.json", "old"}})});
  app.Write(kPackage + "Config/application.properties.txt", "BUILD_IN_MODULE={\"garden\"}");
  Launch();
  Kestrum::SubAppSys::SubAppSystem::Configure([this](auto& shell) { shell.subAppManager = store; });
  downloads->OpenModule("garden", "");
  for (int i = 0; i < 10; ++i) Step();
  const auto calls = host->GetCalls("game/openGame");
  ASSERT_EQ(calls.size(), 1u);
  const auto game = Kestrum::Brio::KSJson::Deserialize(rt::ScriptedHost::ReadArgument(calls[0], "params"));
  EXPECT_TRUE(Files::IsValid(*game->AsDictionary()->at("subpkgPath")->AsString(), false));
}

TEST_F(DownloadsTest, AParentIsAskedOnAMobileNetwork) {
  network = "4G";
  Ask("garden");
  EXPECT_EQ(questions, 1);
  EXPECT_EQ(downloads->GetDownloadStatus("garden"), 3);
  AnswerParent("0");
  EXPECT_EQ(Finish(), "garden:WifiVertify ");
  Ask("garden");
  AnswerParent(R"({"actionType":"VERIFY_CALLBACK","action":null,"params":"1"})");
  AnswerParent("1");
  EXPECT_EQ(Finish(), "garden:WifiVertify+ garden:Start garden:Success+ ");

  // The network changes while others wait: it is asked for again, and a refusal ends all.
  network = "WIFI";
  for (const char* id : {"barn", "pond"}) Ask(id);
  RunUntilDownloading();
  onEvent = [&](const std::string&, DownLoadAction action) {
    if (action == DownLoadAction::Success) network = "4G";
  };
  Finish();
  EXPECT_EQ(downloads->GetDownloadStatus("pond"), 3);
  AnswerParent("0");
  EXPECT_EQ(Finish(), "pond:WifiVertify ");

  network = "无网络";
  Ask("pond");
  EXPECT_EQ(Finish(), "pond:Error ");
}

TEST_F(DownloadsTest, OneAnswerOfAParentServesAllWhoHaveAsked) {
  network = "4G";
  for (const char* answer : {"0", "1"}) {
    for (const char* id : {"garden", "barn"}) Ask(id);
    EXPECT_EQ(downloads->GetDownloadStatus("garden") + downloads->GetDownloadStatus("barn"), 6);
    AnswerParent(answer);
    EXPECT_EQ(Finish(), *answer == '0' ? "garden:WifiVertify barn:WifiVertify "
                                       : "garden:WifiVertify+ garden:Start barn:WifiVertify+ garden:Success+ "
                                         "barn:Start barn:Success+ ");
  }
  // What was stopped meanwhile stays so.
  Ask("pond");
  downloads->StopDownload("pond");
  Ask("barn");
  AnswerParent("1");
  EXPECT_EQ(Finish(), "pond:WifiVertify+ pond:Error barn:WifiVertify+ barn:Start ");
}

// The script shows a gate of its own meanwhile, and that one gets the parent's answer.
TEST_F(DownloadsTest, AQuestionWithoutAnAnswerHoldsUpNoOtherModule) {
  network = "4G";
  Ask("garden");
  SubAppSysUtility::ShowVerify(
      1, "shop", [](const std::optional<std::string>&) {}, 0);
  AnswerParent("1");
  network = "WIFI";
  for (const char* id : {"barn", "pond"}) downloads->DownloadDetail(id);
  Ask("garden");
  EXPECT_EQ(Finish(), "barn:Start barn:Success+ pond:Start pond:Success+ garden:Start garden:Success+ ");
}

TEST_F(DownloadsTest, AModuleOfThePackageGetsItsUpdate) {
  Install(kPackage + "garden/", "0.9.0", {Serve("base", {{"catalog_ab.json", "old"}, {"entries.json", "old"}})});
  app.Write(kPackage + "Config/application.properties.txt", "BUILD_IN_MODULE={\"garden\"}");
  Launch();
  Kestrum::SubAppSys::SubAppSystem::Configure([this](auto& shell) { shell.subAppManager = store; });
  Ask("garden");
  EXPECT_EQ(Finish(), "garden:Start garden:Success+ ");
  // No game uses the installed folder yet, and who opens the module next needs it.
  EXPECT_EQ(Read(kGarden)["entries.json"], "garden");
  EXPECT_EQ(store->LoadVersion("garden"), "1.0.0");
}

// Only where a game may use the old files must an update wait.
TEST_F(DownloadsTest, ABrokenFirstInstallationIsCompletedInItsPlace) {
  CacheModulesCtrl::AddCacheModule("garden");
  for (const char* part : {"", "en"}) {
    store->Delete("garden");
    onEvent = [&](const std::string&, DownLoadAction action) {
      if (action == DownLoadAction::Start) server.Misbehave(*part ? language : paths["garden"], {.status = 500}, 1);
    };
    Ask("garden");
    EXPECT_EQ(Finish(), "garden:Start garden:Error ");
    onEvent = nullptr;
    Ask("garden");
    EXPECT_EQ(Finish(), "garden:Start garden:Success+ ");
    EXPECT_TRUE(store->IsInstalled("garden")) << part;
  }
}

TEST_F(DownloadsTest, APauseStopsAndBeginsAnew) {
  server.Misbehave(paths["garden"], {.stallAfter = 50}, 1);
  for (const char* id : {"garden", "barn"}) Ask(id);
  RunUntilDownloading();
  downloads->SetIsPaused(true);
  EXPECT_EQ(downloads->GetQueueLength(), 2);
  EXPECT_EQ(downloads->DownloadDetail("pond"), -1);
  EXPECT_EQ(Finish(), "garden:Start garden:Error ");
  EXPECT_EQ(downloads->downLoadState->errorCode, 2);
  downloads->SetIsPaused(false);
  EXPECT_EQ(Finish(), "garden:Start garden:Success+ barn:Start barn:Success+ ");

  // What waited for the parent's answer must not begin without it.
  network = "4G";
  downloads->UpdateIntertStatus();
  Ask("pond");
  downloads->SetIsPaused(true);
  Ask("nobody");
  downloads->SetIsPaused(false);
  EXPECT_EQ(Finish(), "");
  AnswerParent("0");
  EXPECT_EQ(Finish(), "pond:WifiVertify nobody:WifiVertify ");
  EXPECT_EQ(downloads->GetQueueLength(), 0);
}

TEST_F(DownloadsTest, ScriptsMayStopWhatTheyHearAbout) {
  // From within each event in turn, whatever is under way is stopped; the others still come.
  for (const auto& [when, expected] : std::vector<std::pair<DownLoadAction, std::string>>{
           {DownLoadAction::Start, "garden:Start barn:Start pond:Start "},
           {DownLoadAction::Error, "garden:Start garden:Error barn:Start barn:Success+ pond:Start pond:Success+ "}}) {
    SCOPED_TRACE(rt::EnumName(when));
    server.Misbehave(paths["garden"], {.stallAfter = 50}, 1);
    onEvent = [&, when = when](const std::string&, DownLoadAction action) {
      if (action == when) downloads->StopCurrentDownload();
    };
    for (const char* id : {"garden", "barn", "pond"}) Ask(id);
    if (when == DownLoadAction::Error) {
      RunUntilDownloading();
      downloads->StopCurrentDownload();
    }
    EXPECT_EQ(Finish(), expected);
    EXPECT_EQ(downloads->GetQueueLength(), 0);
  }
  EXPECT_FALSE(store->IsInstalled("garden"));
}

TEST_F(DownloadsTest, AStopAlsoEndsWhatIsStillBeingLookedUp) {
  // The host takes its time to answer.
  std::string request;
  host->AnswerWith("base/getRequest", [&](const std::string& arguments) {
    request = arguments;
    return "";
  });
  for (const bool isExit : {false, true}) {
    downloads->IsRequestAsync = false;
    Ask("garden");
    isExit ? downloads->ClearState() : downloads->StopDownload("");
    EXPECT_EQ(events, "");
    Relay(request);
    EXPECT_EQ(Finish(), "garden:Error ");
  }

  // The next game never asked for it.
  downloads->IsRequestAsync = false;
  Ask("garden");
  Kestrum::Zaziv::DidavUrezi::BeginGameExit();
  const auto callback = downloads->luaCallBack;
  const auto list = BundleSubAppData::GetServerData();
  downloads->Dispose();
  Kestrum::Zaziv::DidavUrezi::EndGameExit();
  downloads->RegisterCallback(callback);
  Relay(request);
  EXPECT_EQ(Finish(), "");
  EXPECT_EQ(BundleSubAppData::GetServerData(), list);
  host->AnswerWith("base/getRequest", &Relay);

  // The script begins the same download again when it hears that it was stopped.
  server.Misbehave(paths["garden"], {.stallAfter = 50}, 1);
  Ask("garden");
  RunUntilDownloading();
  onEvent = [&](const std::string& id, DownLoadAction action) {
    if (action == DownLoadAction::Error) downloads->DownloadDetail(id);
  };
  downloads->StopCurrentDownload();
  EXPECT_EQ(Finish(), "garden:Start garden:Error garden:Start garden:Success+ ");
}

TEST_F(DownloadsTest, FailuresAreTold) {
  server.Misbehave("*", {.status = 500});
  onEvent = [&](const std::string& id, DownLoadAction action) {
    if (id == "garden" && action == DownLoadAction::Error) server.Behave();
  };
  for (const char* id : {"garden", "barn"}) Ask(id);
  EXPECT_EQ(Finish(), "garden:Start garden:Error barn:Start barn:Success+ ");
  EXPECT_EQ(downloads->downLoadState->errorCode, 1);

  // Without a network nothing goes on, and the script gets what waited.
  server.Misbehave(paths["garden"], {.stallAfter = 50}, 1);
  for (const char* id : {"garden", "pond"}) Ask(id);
  RunUntilDownloading();
  network = "无网络";
  EXPECT_EQ(Finish(), "garden:Start garden:Error garden:Suspend ");
  EXPECT_EQ(downloads->downLoadState->downloadArray->size(), 1u);
  EXPECT_EQ(downloads->GetQueueLength(), 0);

  network = "WIFI";
  host->Answer("util/getSDAvailableSizeByte", "314572768");
  EXPECT_EQ(downloads->DownloadDetail("garden"), 1);
  EXPECT_EQ(Finish(), "garden:Start garden:UnEnough ");
  host->Fail("util/getSDAvailableSizeByte", 0);
  EXPECT_EQ(downloads->DownloadDetail("garden"), 1);
  EXPECT_EQ(Finish(), "garden:Start garden:Success+ ");
  Ask("nobody");
  EXPECT_EQ(Finish(), "nobody:Error ");
  Ask("no/id");
  EXPECT_EQ(Finish(), "no/id:Start no/id:Error ");
}

// Whatever scripts, parents and the network do, in whatever order, the queue never stands still.
TEST_F(DownloadsTest, NothingIsLeftWaiting) {
  std::mt19937 random(static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed()));
  const char* const ids[] = {"garden", "barn", "pond"};
  auto act = [&] {
    const std::string id = ids[random() % 3];
    switch (random() % 12) {
      case 0:
        return downloads->StopCurrentDownload();
      case 1:
        return downloads->StopDownload(random() % 2 ? id : "");
      case 2:
        return downloads->SetIsPaused(!downloads->GetIsPaused());
      case 3:
        return void(downloads->DownloadDetail(id));
      case 4:
        return void(network = random() % 2 ? "4G" : "WIFI");
      case 5:
        return AnswerParent(random() % 2 ? "1" : "0");
      case 6:
        return store->Delete(id);
      case 7:
        return server.Misbehave(paths[id], {.stallAfter = 50}, 1);
      default:
        return Ask(id);
    }
  };
  int depth = 0;
  onEvent = [&](const std::string&, DownLoadAction) {
    if (++depth < 4 && random() % 3 == 0) act();
    --depth;
  };
  for (int round = 0; round < 15; ++round) {
    for (int i = 0; i < 10; ++i) {
      act();
      if (random() % 2) Step();
    }
    server.Behave();
    onEvent.swap(idle);
    network = "WIFI";
    downloads->SetIsPaused(false);
    if (downloads->IsWifiVertify) AnswerParent("1");
    Finish();
    ASSERT_EQ(downloads->GetQueueLength(), 0) << "round " << round;
    for (const char* id : ids) ASSERT_EQ(downloads->GetDownloadStatus(id), 0) << "round " << round;
    onEvent.swap(idle);
  }
}

TEST_F(DownloadsTest, TipsAreSaidOnceAtATime) {
  std::vector<std::string> played;
  rt::Action<> end;
  const AudioNeighbour real = AudioNeighbour::Get();
  AudioNeighbour::Get().play = [&](const std::string& key, rt::Action<> onEnd) {
    played.push_back(rt::Path::GetFileName(key));
    end = std::move(onEnd);
    return rt::Ref<rt::Object>(rt::New<DownLoadState>());
  };
  AudioNeighbour::Get().stop = [&](rt::Ref<rt::Object>) { played.push_back("stop"); };
  AudioNeighbour::Get().getLanguage = [] { return std::string("zh-Hant"); };
  downloads->NoNetWork();
  downloads->NoNetWork();
  end();
  downloads->IsSilentMode = true;
  downloads->NoNetWork();
  downloads->DownloadingTip();
  downloads->SubAppDownloadTips->StopTipAllSound();
  EXPECT_EQ(played, (std::vector<std::string>{"nowifi-zh-Hant.mp3", "nowifi-zh-Hant.mp3", "stop"}));
  downloads->NoNetWork();
  downloads->SubAppDownloadTips->SoundLocks["horn"] = host;
  downloads->Dispose();
  EXPECT_TRUE(downloads->SubAppDownloadTips->SoundHandles.empty()) << "the next game would not say it";
  EXPECT_FALSE(downloads->SubAppDownloadTips->IsSoundLock("horn"));
  const auto toasts = host->GetCalls("util/showToast");
  ASSERT_EQ(toasts.size(), 1u);
  EXPECT_EQ(rt::ScriptedHost::ReadArgument(toasts[0], "toastStr"), "網路沒有了，讓爸爸媽媽來幫忙吧。");
  EXPECT_EQ(downloads->SubAppDownloadTips->DownloadFailWord("nl"), "Download failed, please try again later.");
  AudioNeighbour::Get() = real;
}

TEST_F(DownloadsTest, OldModulesMoveIntoTheNewFolder) {
  app.Write("data/subapp_e2d/old/entries.json", "old");
  app.Write("data/subapp_e2d/both/entries.json", "old");
  app.Write("data/E2dApp/both/entries.json", "new");
  list = R"([{"id":"old","subpkgPath":")" + (app / "data/subapp_e2d/old") + "\"}]";
  EXPECT_TRUE(downloads->Init());
  EXPECT_EQ(rt::File::ReadAllText(app / "data/E2dApp/old/entries.json"), "old");
  EXPECT_EQ(rt::File::ReadAllText(app / "data/E2dApp/both/entries.json"), "new");
  EXPECT_FALSE(rt::Directory::Exists(app / "data/subapp_e2d"));
  EXPECT_NE(list.find("E2dApp/old"), std::string::npos);
}

}  // namespace
}  // namespace store_test
