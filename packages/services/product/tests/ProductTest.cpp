#include "engine/audio/AudioOutput.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Screen.h"
#include "engine/scene/SceneManager.h"
#include "foundation/core3d/Core3DUtils.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "foundation/union/natives/RouteAsync.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/product/GameCenter.h"
#include "services/product/LegacyFunctions.h"
#include "services/product/ParentVerification.h"
#include "services/product/ProductGlobal.h"
#include "services/product/Welcome.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/aud/Aud.h"
#include "services/zqv/request/KSServerDataRequest.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::Product {
namespace {

using Brio::KSJson;
using Zaziv::DizerUzevudu;
using Request = KSServerDataRequest;
using Lines = std::vector<std::string>;

class ProductTest : public testing::Test {
 protected:
  ProductTest() {
    rt::HostApp::Set(host);
    host->Answer("ad/removeBanner", "");
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    DizerUzevudu::InitNativeHandler();
    Start();
  }
  ~ProductTest() override {
    Stop();
    rt::SceneManager::Reset();
    rt::Device::Get() = {};
    rt::HostApp::Set(nullptr);
  }
  void Start() {
    Zaziv::Core3D::CoreToken::Initialize();
    Zaziv::Core3D::CoreObject::Initialize();
    ::ZQV::Impl::ModuleSteps::AddStarts();
    ProductGlobal::Initialize();
  }
  void Stop() {
    ProductGlobal::ClearEverything();
    ::ZQV::Impl::Cleaner::Execute();
    Zaziv::Core3D::CoreObject::ClearEverything();
    Zaziv::Core3D::CoreToken::ClearEverything();
  }

  // The keys of the attempts that have reached the host.
  Lines GetKeys(const std::string& route = "base/getRequest") {
    Lines keys;
    for (const std::string& arguments : host->GetCalls(route))
      keys.push_back(*KSJson::Deserialize(arguments)->AsDictionary()->at("callback_key")->AsString());
    return keys;
  }
  static void Answer(const std::string& key, const std::string& response, int wraps = 0) {
    std::string payload = "{\"" + key + "\":" + response + "}";
    while (wraps-- > 0) payload = KSJson::Serialize(payload);
    rt::ScriptedHost::Send(DizerUzevudu::OBJECT_NAME, "SERVER_DATA_EXCHANGE_CALLBACK", payload);
  }
  rt::Ref<Request> Get(const rt::Box& params = {}, const Request::Options& options = {}) {
    return Request::Get("https://a/", "/list", params, onSuccess, onFail, options);
  }
  std::string Take() { return std::exchange(results, ""); }

  test::TempAppFolders folders;
  rt::LogCapture log;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  std::string results;
  Request::OnSuccess onSuccess = [this](const Request::Json& data) {
    results += "ok:" + (data ? data->ToString() : "none") + " ";
  };
  Request::OnFail onFail = [this](const KSServerRequestFailInfo& fail) {
    results += std::to_string(fail.status) + ":" + fail.info + ":" + fail.statusString + " ";
  };
};

TEST_F(ProductTest, HandsTheHostWhatItNeedsToAsk) {
  host->Answer("base/getRequest", "");
  host->Answer("base/postRequest", "");
  Get(rt::OrderedMap<std::string, std::string>{{"age", "5"}}, {.headers = {{"h", "1"}}, .productInfo = "unused"});
  Request::Post("https://a", "save", "{\"x\":1}", onSuccess, onFail, {.productInfo = "p"});
  EXPECT_EQ(host->GetCalls("base/getRequest")[0],
            R"({"url":"https://a/list","headers":"{\"h\":\"1\"}","callback_obj":"NativePluginEventHandler",)"
            R"("callback_method":"SERVER_DATA_EXCHANGE_CALLBACK","callback_key":")" +
                GetKeys()[0] + R"(","get_params":"{\"age\":\"5\"}"})");
  EXPECT_EQ(host->GetCalls("base/postRequest")[0],
            R"({"url":"https://a/save","headers":"{}","callback_obj":"NativePluginEventHandler",)"
            R"("callback_method":"SERVER_DATA_EXCHANGE_CALLBACK","callback_key":")" +
                GetKeys("base/postRequest")[0] + R"(","post_params":"{\"x\":1}","gameProductInfo":"p"})");
}

TEST_F(ProductTest, UnderstandsBothKindsOfAnswers) {
  host->Answer("base/getRequest", "");
  struct Case {
    const char* response;
    const char* result;  // "" for another attempt
    int wraps = 0;
  };
  const Case cases[] = {
      {R"({"resultCode":"0","resultMessage":"","data":{"a":1}})", R"(ok:{"a":1} )"},
      {R"({"resultCode":0,"resultMessage":"fine"})", "ok:none "},
      {R"({"resultCode":"400","resultMessage":"bad"})", "400:bad:400 "},
      {R"({"resultCode":"x1","resultMessage":"odd"})", "400:odd:x1 "},
      {R"({"resultCode":"7","resultMessage":"busy"})", ""},
      {R"({"status":1,"data":[2]})", "ok:[2] ", 2},
      {R"({"status":0,"info":"no"})", ""},
      {R"({"hello":1})", "999:无法获取状态及信息: "},
      {"[1]", "999:无法获取状态及信息: "},
      {"null", "999:无法获取状态及信息: "},
  };
  for (const Case& c : cases) {
    host->ClearCalls();
    auto request = Get();
    Answer(GetKeys()[0], c.response, c.wraps);
    EXPECT_EQ(Take(), c.result) << c.response;
    EXPECT_EQ(request->IsDone(), *c.result != 0);
    EXPECT_EQ(GetKeys().size(), *c.result ? 1u : 2u);
  }
  for (const char* payload : {"{", "5", "", "\"\""})
    rt::ScriptedHost::Send(DizerUzevudu::OBJECT_NAME, "SERVER_DATA_EXCHANGE_CALLBACK", payload);
  EXPECT_EQ(Take(), "");
}

TEST_F(ProductTest, TriesAgainAfterATimeOutAndTakesTheFirstGoodAnswer) {
  host->Answer("base/getRequest", "");
  Get({}, {.timeout = 1});
  loop.Pass(2.9);
  EXPECT_EQ(GetKeys().size(), 1u);
  loop.Pass(0.3);
  ASSERT_EQ(GetKeys().size(), 2u);
  Answer(GetKeys()[0], R"({"status":1})");
  EXPECT_EQ(Take(), "ok:none ");
  Answer(GetKeys()[1], R"({"status":1})");
  EXPECT_EQ(Take(), "");

  host->ClearCalls();
  Get({}, {.timeout = 0});
  loop.Pass(12);
  EXPECT_EQ(GetKeys().size(), 3u);
  EXPECT_EQ(Take(), "990:请求超时: ");
  Zaziv::Natives::RouteAsync::Destory();
  EXPECT_EQ(host->GetCalls("analysis/qastelRecordEvent"),
            Lines{R"({"eventName":"NIMBO_KSSVR_REQ_ERR","customMap":)"
                  R"({"url":"https://a/list","info":"请求超时","statusString":"","status":"990"}})"});
}

TEST_F(ProductTest, EndsOnceWhenItIsCancelledOrRefused) {
  host->Fail("base/getRequest", 0);
  Get();
  EXPECT_EQ(Take(), "999:应用层访问错误！: ");
  EXPECT_EQ(GetKeys().size(), 1u);

  host->ClearCalls();
  host->Answer("base/getRequest", "");
  auto source = rt::New<rt::CancelSource>();
  Get({}, {.token = source->GetToken()});
  source->Cancel();
  EXPECT_EQ(Take(), "991:请求被取消: ");
  Answer(GetKeys()[0], R"({"status":1})");
  EXPECT_THROW(Get({}, {.token = source->GetToken()}), rt::OperationCanceledException);
  EXPECT_EQ(Take(), "");

  // A callback may start the next request while all are being cancelled.
  Get();
  Get();
  Request::ClearEverything();
  EXPECT_EQ(Take(), "991:请求被取消: 991:请求被取消: ");
}

TEST_F(ProductTest, HearsAHostThatAnswersAtOnce) {
  host->AnswerWith("base/getRequest", [](const std::string& arguments) {
    Answer(*KSJson::Deserialize(arguments)->AsDictionary()->at("callback_key")->AsString(), R"({"status":1})");
    return std::optional<std::string>("");
  });
  EXPECT_TRUE(Get()->IsDone());
  EXPECT_EQ(Take(), "ok:none ");
}

TEST_F(ProductTest, RemembersTheServerMode) {
  for (auto [value, stored] : {std::pair(5, 2), {-1, 0}, {2, 2}}) {
    Request::SetServerMode(value);
    Stop();
    Start();
    EXPECT_EQ(Request::GetServerMode(), stored);
  }
  EXPECT_EQ(Request::GetMainstayBaseUrl("games"), "https://games." + Request::MainstayDomain + "/");
  EXPECT_EQ(Request::CombineUrl("a", "/b"), "a/b");
  EXPECT_EQ(Request::CombineUrl("a/", "b"), "a/b");
  // No value can add a parameter.
  EXPECT_EQ(Request::StitchQueryString("u?x=1", {{"k", "v&admin=1"}}), "u?x=1&k=v%26admin%3D1");
  EXPECT_EQ(Request::StitchQueryString("u", {}), "u");
}

TEST_F(ProductTest, AsksTheHostForOlderGames) {
  using Legacy = LegacyFunctions;
  struct Case {
    const char* key;
    const char* answer;
    const char* result;
  };
  for (const Case& c : {Case{"welcome_re_state", "", "2"},
                        {"welcome_re_state", "0", "0"},
                        {"welcome_re_state", "3", "3"},
                        {"ad", "", "1"},
                        {"ad", "0", "0"},
                        {"ad", "3", "1"}}) {
    host->Answer("base/getStringForKey", c.answer);
    EXPECT_EQ(Legacy::GetStringForKey(c.key), c.result);
  }
  host->Answer("util/getSDAvailableSizeByte", "3145728");
  for (auto [text, size] : {std::pair("128 GB", 128000),
                            {"57.22 GB", 57220},
                            {"2 TB", 2000000},
                            {"1.5 TB", 1500000},
                            {"500 MB", 3},
                            {"GB", 3},
                            {"", 3}}) {
    host->Answer("base/getSDTotalSize", text);
    EXPECT_EQ(Legacy::GetSDTotalSizeInMB(), size) << text;
  }
  host->Answer("util/getSDAvailableSizeByte", "much");
  EXPECT_EQ(Legacy::GetSDCardAvailableSizeInMB(), -1);

  host->Answer("base/getLanguage", "\"fr\"");
  EXPECT_EQ(Legacy::GetLanguage(), "fr");
  host->Answer("base/getLanguage", "");
  using enum rt::SystemLanguage;
  for (auto [language, code] : {std::pair(English, "en"),
                                {Indonesian, "id"},
                                {Portuguese, "pt"},
                                {ChineseTraditional, "zht"},
                                {French, "fr"}}) {
    rt::Device::Get().systemLanguage = language;
    EXPECT_EQ(Legacy::GetLanguage(), code);
  }
  host->Answer("business/getAppAge", "old");
  EXPECT_EQ(Legacy::GetAppAge(), 5);

  host->Answer("apk/isAppInstalled", R"({"a":true,"b":false})");
  EXPECT_TRUE(Legacy::IsAppInstalled("a"));
  EXPECT_EQ(host->GetCalls("apk/isAppInstalled"), Lines{R"({"appKeys":["a"]})"});
  EXPECT_FALSE(Legacy::IsAppInstalled("b"));
  EXPECT_FALSE(Legacy::IsAppInstalled("c"));
  host->Answer("apk/isAppInstalled", "true");
  EXPECT_FALSE(Legacy::IsAppInstalled("a"));
}

TEST_F(ProductTest, ShowsEachCountryItsAgreement) {
  host->Answer("account/showOverseaAgreement", "");
  host->Answer("account/showPrivacyAgreement", "");
  for (bool foreign : {true, false}) {
    host->Answer("base/isInternationalApp", foreign ? "true" : "false");
    host->Answer("business/isDomesticChannelInternationalApp", "false");
    Stop();
    Start();
    host->ClearCalls();
    GameCenter::ShowPrivacyAgreement();
    EXPECT_EQ(host->GetCalls("account/showOverseaAgreement").size(), foreign ? 1u : 0u);
    EXPECT_EQ(host->GetCalls("account/showPrivacyAgreement").size(), foreign ? 0u : 1u);
    EXPECT_EQ(GameCenter::GetCommonNeedShowParentCenter(), !foreign);
  }
}

TEST_F(ProductTest, AnswersWhatTheHostAsksOfEveryGame) {
  auto root = ProductGlobal::RootSceneObject;
  ProductGlobal::Initialize();
  EXPECT_EQ(ProductGlobal::RootSceneObject, root);

  host->ClearCalls();
  rt::ScriptedHost::SendAction("WillPauseGame");
  EXPECT_EQ(host->GetStatuses(), Lines{"14"});
  Zaziv::Core3D::Core3DUtils::CanQuitGame = false;
  rt::ScriptedHost::SendAction("WillPauseGame");
  Zaziv::Core3D::Core3DUtils::CanQuitGame = true;
  EXPECT_EQ(host->GetStatuses().size(), 1u);

  auto clip = rt::New<rt::AudioClip>(rt::Sound{1, 8000, std::vector<float>(8000)});
  for (const char* name : {"hall.bgm", "hall.sound"}) ::ZQV::Aud::GetChannel(name)->Play("song", clip);
  rt::ScriptedHost::SendMessage("CommonCallback", "game_pause_exit", "stay");
  EXPECT_EQ(rt::AudioOutput::GetVoiceCount(), 2);
  rt::ScriptedHost::SendMessage("CommonCallback", "game_pause_exit", "exit");
  EXPECT_EQ(::ZQV::Aud::GetChannels().size(), 0u);
  EXPECT_EQ(rt::AudioOutput::GetVoiceCount(), 0);

  host->ClearCalls();
  ProductGlobal::ClearEverything();
  EXPECT_FALSE(root);
  EXPECT_EQ(host->GetCalls("ad/removeBanner").size(), 1u);
  ProductGlobal::Initialize();
  EXPECT_TRUE(ProductGlobal::RootSceneObject);
}

TEST_F(ProductTest, OpensOneParentalGateAtATime) {
  host->Answer("business/showVerify", "");
  auto show = [this](std::string name) {
    ParentVerification::Show(
        ParentVerification::Type::WifiVerify, [this, name] { results += name + " passed "; },
        [this, name] { results += name + " refused "; });
  };
  auto answer = [](const char* payload) {
    rt::ScriptedHost::Send(DizerUzevudu::OBJECT_NAME, "VERIFY_CALLBACK", payload);
  };
  show("a");
  show("b");
  EXPECT_EQ(Take(), "b refused ");
  answer("1");
  EXPECT_EQ(Take(), "a passed ");
  show("c");
  answer("0");
  EXPECT_EQ(Take(), "c refused ");
  show("d");
  ParentVerification::Clear();
  answer("1");
  EXPECT_EQ(Take(), "");
  EXPECT_EQ(host->GetCalls("business/showVerify"), Lines(3, R"({"kind":"3","place":"0","showAdState":"1"})"));
}

TEST_F(ProductTest, TellsTheHostOfTheWelcomeSceneOnceTheGameHasStarted) {
  Zaziv::Natives::GameStatusSender::IsGameStarted = false;
  Welcome::LeaveScene();
  Welcome::Enter();
  Welcome::Leave();
  Welcome::EnterScene();
  Welcome::EnterScene();
  loop.Pass(1);
  EXPECT_EQ(host->GetStatuses(), Lines{});
  Zaziv::Natives::GameStatusSender::IsGameStarted = true;
  loop.Pass(0.3);
  EXPECT_EQ(host->GetStatuses(), Lines{"6"});
  Welcome::Enter();
  loop.Pass(0.1);
  Welcome::Leave();
  Welcome::LeaveScene();
  Welcome::Leave();
  EXPECT_EQ(host->GetStatuses(), (Lines{"6", "5", "4", "3"}));
  Welcome::ClearEverything();
  Zaziv::Natives::GameStatusSender::IsGameStarted = false;
}

TEST_F(ProductTest, TheEditorAsksTheHostNothing) {
  using Legacy = LegacyFunctions;
  Zaziv::Natives::RouteAsync::Destory();
  Zaziv::Natives::GameStatusSender::IsGameStarted = true;
  host->ClearCalls();
  rt::Application::Get().isEditor = true;
  EXPECT_FALSE(Legacy::IsAppInstalled("other"));
  EXPECT_EQ(Legacy::GetLanguage(), "zh");
  EXPECT_EQ(Legacy::GetSDTotalSize(), "50000000");
  EXPECT_EQ(Legacy::GetSDTotalSizeInMB(), 50000000);
  EXPECT_EQ(Legacy::GetSDAvailableSizeByte(), 1000000000);
  EXPECT_EQ(Legacy::GetAppAge(), 5);
  EXPECT_EQ(Legacy::GetStringForKey("ads"), "");
  EXPECT_NO_THROW({
    EXPECT_EQ(Legacy::OpenProtocol("kestrum://base/getLanguage"), "");
    EXPECT_EQ(Legacy::CallStatic<int>("count"), 0);
    Legacy::CallStatic("wave");
  });
  GameCenter::ShowPrivacyAgreement();
  Welcome::EnterScene();
  Welcome::Enter();
  EXPECT_FALSE(Welcome::SceneEntered || Welcome::IsShown);
  Welcome::SceneEntered = Welcome::IsShown = true;
  Welcome::Leave();
  Welcome::LeaveScene();
  EXPECT_TRUE(Welcome::SceneEntered && Welcome::IsShown);
  EXPECT_TRUE(host->GetCalls().empty());
  rt::Application::Get().isEditor = false;
  Welcome::ClearEverything();
}

}  // namespace
}  // namespace Kestrum::Nimbo::Product
