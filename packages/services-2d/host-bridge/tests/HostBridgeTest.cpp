/*
 * Runs the bridge against a scripted host in both directions. Messages sent as the host must come
 * out on the event bus, where the fixture's listener stores the last one. Calls made through the
 * wrappers must reach the host with the right route and arguments, and its scripted answers must
 * come back in the right type. Further tests cover the routes closed to Lua scripts, the callback
 * names a script may not ask for, and the callbacks of an unzip.
 */
#include <gtest/gtest.h>

#include "engine/lua/LuaEnvironment.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DizerUzevudu.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/host-bridge/NativeMessageCallback.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/host-bridge/NativeUtility.h"
#include "services-2d/host-bridge/OpenProtocol.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Modules::Native {
namespace {

using Bus = EventListener::CustomEventListener;
using Zaziv::DizerUzevudu;

// Gives each test its own scripted host, log capture and receivers. The members are built before
// the constructor's body runs, so the host exists when it is set as the host app.
struct HostBridge : testing::Test {
  // The older receiver comes first here, and the host must still reach the bridge object of the same name.
  HostBridge() {
    rt::HostApp::Set(host);
    NativePluginEventHandler::GetInstance();
    DizerUzevudu::InitObjectHandler();
    DizerUzevudu::InitNativeHandler();
    DizerUzevudu::TryAddNativeHandler<NativeMessageCallback>();
    DizerUzevudu::MessageReceiver->Fallback = &NativeMessageCallback::OnFallback;
  }
  // The body runs before the members are destroyed, so the host is taken off while the fixture
  // still holds it.
  ~HostBridge() override {
    rt::HostApp::Set(nullptr);
    rt::SceneManager::Reset();
  }
  // Each event overwrites the text of the one before, so a test sees the latest alone.
  void Listen(const std::string& group, const std::string& event) {
    Bus::AddEventListener(group, event, [this](const Bus::EventData& data) { heard = *data; });
  }
  // Writes one line per call, the route directly followed by its arguments, and empties the record
  // so that the next check starts afresh.
  std::string TakeCalls() {
    std::string calls;
    for (const auto& call : host->GetCalls()) calls += call.route + call.arguments + "\n";
    host->ClearCalls();
    return calls;
  }
  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  std::string heard = "nothing";
};

TEST_F(HostBridge, NamedCallbacksReachTheBus) {
  struct Case {
    const char *method, *sent, *event, *data;
  };
  // Each row holds the method the host calls, the text it sends, the bus event to listen for and
  // the data expected there. The event may have another name than the method, and GO_HOME drops
  // its data. A fold size may come as "1.5|2" or as JSON, and both end as an object with x and y.
  // "wide" has no bar and gives zeros, while "a|b" raises no event.
  for (const Case& each : {Case{"VERIFY_CALLBACK", "1", "VERIFY_CALLBACK", "1"},
                           {"LoginCallback", "s3cret", "LOGIN_CALLBACK", "s3cret"},
                           {"SERVER_DATA_EXCHANGE_CALLBACK", "{}", "KSServerDataRequestCallback", "{}"},
                           {"GO_HOME", "x", "GO_HOME", ""},
                           {"NciCallBack", "x", "NciCallBack", "nothing"},
                           {"FOLD_SCREEN_CHANGE", "1.5|2", "FOLD_SCREEN_CHANGE", R"({"x":1.5,"y":2})"},
                           {"FOLD_SCREEN_CHANGE", R"({"y":4, "x":3})", "FOLD_SCREEN_CHANGE", R"({"x":3,"y":4})"},
                           {"FOLD_SCREEN_CHANGE", "wide", "FOLD_SCREEN_CHANGE", R"({"x":0,"y":0})"},
                           {"FOLD_SCREEN_CHANGE", "a|b", "FOLD_SCREEN_CHANGE", "nothing"}}) {
    // FOLD_SCREEN_CHANGE is listened to once per row. That does not disturb the check, since each
    // of these listeners stores the same text.
    Listen("Local", each.event);
    rt::ScriptedHost::Send("NativePluginEventHandler", each.method, each.sent);
    // The exchange puts "nothing" back before the next row. Without it, a row that expects silence
    // would still see the event before it. An event with empty data stays distinct, as it stores
    // an empty text.
    EXPECT_EQ(std::exchange(heard, "nothing"), each.data) << each.method;
  }
  // The login data must reach the bus but not the log.
  EXPECT_FALSE(log.Contains("s3cret"));
  const auto members = NativeMessageCallback::StaticType().GetOwnMembers();
  // The count changes when a method is registered or removed in NativeMessageCallback, so the
  // number must change with it.
  EXPECT_EQ(std::ranges::count(members, rt::MemberKind::Method, &rt::Member::kind), 48);
}

// A callback without a taker goes to the group "Global" under its own name, wrapped with an empty
// action. In a message for E3D_NCI, actionType names the group and action the event, and the whole
// message is handed on unchanged.
TEST_F(HostBridge, MessagesThatNobodyTakesReachTheBus) {
  Listen("Global", "Wake");
  rt::ScriptedHost::SendCallback("Wake", "p");
  EXPECT_EQ(heard, R"({"actionType":"Wake","action":"","params":"p"})");
  Listen("Kind", "Act");
  const char* message = R"({"actionType":"Kind","action":"Act","params":""})";
  NativePluginEventHandler::GetInstance()->E3D_NCI(message);
  EXPECT_EQ(heard, message);
  // Broken JSON is logged and does not throw.
  NativePluginEventHandler::GetInstance()->E3D_NCI("{");
  EXPECT_TRUE(log.Contains("E3D_NCI:传参无法解析json!"));
}

TEST_F(HostBridge, DataThatIsNoJsonComesAsText) {
  // Each pair holds the host's data and the value printed as JSON, where quotes tell a text from a
  // number: 5 stays a number, 0 turns into a text. Entries such as "4G", "1.2.3" and "trueish"
  // begin like a number or a JSON word and must not be cut short.
  for (auto [data, json] :
       std::initializer_list<std::pair<const char*, const char*>>{{"5", "5"},
                                                                  {R"({"a":true})", R"({"a":true})"},
                                                                  {"xyz", R"("xyz")"},
                                                                  {"0", R"("0")"},
                                                                  {R"("0")", R"("0")"},
                                                                  {"", R"("")"},
                                                                  {"4G", R"("4G")"},
                                                                  {"1.2.3", R"("1.2.3")"},
                                                                  {"3 coins", R"("3 coins")"},
                                                                  {"none", R"("none")"},
                                                                  {"trueish", R"("trueish")"},
                                                                  {R"(say "hi")", R"("say \"hi\"")"}}) {
    host->Answer("a/b", data);
    auto [success, value] = OpenProtocol::Invoke("kestrum://a/b");
    EXPECT_EQ(success ? value->ToString() : "failed", json);
  }
}

// Each kind of failure has its own line: a failed route, a silent host, a reply that is no JSON,
// and an empty route. The wrappers turn them into their own fallbacks, such as -1 for the free
// space.
TEST_F(HostBridge, AHostThatFailsOrIsSilentGivesTheFallbacks) {
  host->Fail("util/getSDAvailableSizeByte", 0);
  EXPECT_EQ(NativeProtocol::GetSDCardAvailableSizeMB(), -1);
  host->Answer("ad/isInterstitialLoad", std::nullopt);
  EXPECT_FALSE(NativeProtocol::IsInterstitialLoad());
  host->AnswerRaw("a/b", "<html>");
  EXPECT_FALSE(OpenProtocol::Invoke("a/b").success);
  EXPECT_TRUE(log.Contains("The host's reply is no JSON: kestrum://a/b"));
  EXPECT_FALSE(OpenProtocol::Invoke("").success);

  // From here on there is no host app at all. The wrappers must still return their defaults, and
  // the warning shows the full address with its argument.
  rt::HostApp::Set(nullptr);
  EXPECT_EQ(NativeProtocol::GetSharedPreferences("k", "d"), "d");
  EXPECT_TRUE(
      log.Contains(R"([WARN] openProtocol - 应用层接口kestrum://base/getSharedPreferences?{"key":"k"}返回有误！)"));
  EXPECT_TRUE(NativeUtility::GetAppConfig()->empty());
  EXPECT_FALSE(NativeUtility::StartDownloadV1("u", "f", "k"));
}

TEST_F(HostBridge, WrappersSendTheirArguments) {
  enum class Status { Ready = 7 };
  // Empties the record, so that the text compared below holds this test's calls alone.
  TakeCalls();
  NativeProtocol::AddAd();
  NativeProtocol::ShowVerify(R"({"kind":[1]})");
  // The sign becomes a flag: -3 is sent as isUse true with 3 coins.
  NativeProtocol::changeCroakleCoin(-3, "hat");
  NativeProtocol::SetGameSoundSetting(0.5f, 1);
  // Two calls, but one line is expected below, with position 1: a second show before the hide
  // sends nothing.
  for (int position : {1, 2}) NativeProtocol::ShowDemoPackageEntrance(position);
  NativeProtocol::HideDemoPackageEntrance();
  NativeProtocol::EmbedGameStatus(Status::Ready);
  // "a.zip" is no address, so the route that goes by file is used. The https address in the next
  // call selects the one that goes by url.
  NativeUtility::PauseDownload("a.zip");
  NativeUtility::CancelDownload("https://cdn.example.org", true);
  EXPECT_EQ(TakeCalls(), R"(ad/showBanner
business/showVerify{"kind":[1]}
business/setLexivoUserInfo{"isUse":true,"type":"coin","coins":3,"coinDes":"hat"}
business/setGameSoundSetting{"bgVolume":0.5,"soundEffectVolume":1.0}
wemedia/showDemoPackageEntrance{"positionData":{"position":1}}
wemedia/hideDemoPackageEntrance
game/embedGameStatus{"value":7}
download/pauseByFilePath{"filePath":"a.zip"}
download/cancelByUrl{"url":"https://cdn.example.org","deleteFile":true}
)");
  // This status does not travel as a route. The host records it in a list of its own, as the
  // number behind the enum value.
  NativeProtocol::GameStatus(Status::Ready);
  EXPECT_EQ(host->GetStatuses().back(), "7");
}

TEST_F(HostBridge, WrappersReadAndKeepAnswers) {
  // One byte less than 5120 MB (5120 * 1048576 = 5368709120), so the result shows that the size is
  // rounded down.
  host->Answer("util/getSDAvailableSizeByte", "5368709119");
  EXPECT_EQ(NativeProtocol::GetSDCardAvailableSizeMB(), 5119);
  host->Answer("base/getBaseUrl", "https://a.example/v1");
  EXPECT_EQ(NativeProtocol::GetBaseUrl(1), "https://a.example/v1");
  // The data is JSON inside a JSON text. Taking off the outer quotes leaves {"path":"\/a"}, and
  // the escaped slash must become a plain one as well.
  host->Answer("download/getDownloadInfoByFilePath", R"("{\"path\":\"\\/a\"}")");
  EXPECT_EQ(NativeUtility::GetDownloadInfo("/a"), R"({"path":"/a"})");

  // The missing answer gives false but must not be kept, or the true that follows would not be
  // seen.
  EXPECT_FALSE(NativeProtocol::GetDebug());
  host->Answer("base/getDebug", "true");
  // The config is quoted twice, so two layers of JSON text must be taken off before the object
  // appears.
  host->Answer("base/getAppConfig", Brio::KSJson::Serialize(Brio::KSJson::Serialize(R"({"ram":4})")));
  // The host forgets both answers at the end of the first round, so the second round passes only
  // if the wrappers have kept them.
  for (int round = 0; round < 2; ++round) {
    EXPECT_TRUE(NativeProtocol::GetDebug());
    EXPECT_EQ(NativeUtility::GetAppConfig()->at("ram")->AsInt(), 4);
    host->Forget("base/getDebug");
    host->Forget("base/getAppConfig");
  }

  host->Answer("business/getLexivoUserInfo", R"({"coin":12})");
  const auto lua = rt::New<rt::LuaEnvironment>();
  // 12 coins from the host and 4 from the kept config give 16.
  EXPECT_EQ(lua->DoString(R"(
    local native = Kestrum.Modules.Native
    return native.NativeProtocol.getCroakleRewardCoin():Get('coin'):AsInt() +
      native.NativeUtility.GetAppConfig():Get('ram'):AsInt())")
                .at(0)
                .ToString(),
            "16");
}

TEST_F(HostBridge, ATextComesBackAsTheHostKeepsIt) {
  // Most of these would change if they were parsed and written again: "1.10" would lose its zero,
  // "007" its leading ones, and the object its spacing.
  for (const char* kept : {"true", "1.10", "2.0", "0", "007", "[1] and more", R"({ "a": 1.50 })"}) {
    host->Answer("base/getSharedPreferences", kept);
    EXPECT_EQ(NativeProtocol::GetSharedPreferences("k", "default"), kept);
  }
  // The host sends a backslash and a t between quotes, and a real tab must come back.
  host->Answer("base/getSharedPreferences", R"("a\tb")");
  EXPECT_EQ(NativeProtocol::GetSharedPreferences("k", "default"), "a\tb");
  host->Answer("base/getSharedPreferences", "null");
  EXPECT_EQ(NativeProtocol::GetSharedPreferences("k", "default"), "default");
}

TEST_F(HostBridge, FlagsComeAsWordsOrNumbers) {
  for (auto [data, flag] :
       {std::pair("true", true), {"false", false}, {R"("True")", true}, {"1", true}, {"0", false}}) {
    for (const char* route : {"util/supportBundle", "base/getDebug"}) host->Answer(route, data);
    // GetDebug keeps its first answer, so it is dropped here to make each round ask the host
    // again.
    AppConfigData::isDebug.reset();
    EXPECT_EQ(NativeProtocol::GetIsSupportBundle(), flag) << data;
    EXPECT_EQ(NativeProtocol::GetDebug(), flag) << data;
  }
}

// A script may call the host, but not its file and download routes. The route decides and not the
// argument: the toast passes although its argument mentions "file/x".
TEST_F(HostBridge, ScriptsDoNotReachTheHostsFiles) {
  const auto lua = rt::New<rt::LuaEnvironment>();
  auto call = [&](const std::string& name, const std::string& arguments) {
    lua->DoString("Kestrum.Modules.Native.NativeProtocol." + name + "(" + arguments + ")");
  };
  host->Answer("util/showToast", "");
  call("OpenProtocol", "'kestrum://util/showToast?{\"path\":\"file/x\"}'");
  EXPECT_EQ(host->GetCalls().size(), 1u);
  // The same closed routes in other spellings: without the scheme, in capitals, with a third
  // slash, with an escaped letter, with a user name or with a port. Each must throw through
  // OpenProtocol and through SendMessage.
  for (const char* route :
       {"kestrum://file/unZip?{}", "file/unZip", "kestrum://FILE/unZip", "kestrum:///file/downloadFile",
        "kestrum://%66ile/unZip?{}", "kestrum://download/startDownload?{}", "kestrum://x@file/unZip",
        "kestrum://file:1/unZip"}) {
    EXPECT_THROW(call("OpenProtocol", "'" + std::string(route) + "'"), rt::LuaException) << route;
    EXPECT_THROW(call("SendMessage", "'openProtocol', '" + std::string(route) + "'"), rt::LuaException) << route;
  }
  // The count is still that of the toast, so no refused call got as far as the host.
  EXPECT_EQ(host->GetCalls().size(), 1u);
  lua->Dispose();
}

// The host answers these requests by calling the name in callbackName, so a script's request must
// not name LoadGame there.
TEST_F(HostBridge, TheAnswerToAScriptsRequestIsNoOrderToLoadAGame) {
  // Only the expected exception counts as a refusal. Any other one leaves the lambda and fails the
  // test.
  const auto passes = [](const std::string& request) {
    try {
      NativeProtocol::CheckMessageOfScript("openProtocol", request);
      return true;
    } catch (const rt::UnauthorizedAccessException&) {
      return false;
    }
  };
  // Ways to write the name that must all be refused: escaped letters, a second key that repeats
  // the first or differs in case, a list, single quotes, no quotes, and the whole object inside a
  // JSON text.
  for (const char* arguments :
       {R"({"callbackType":"CommonAction","callbackName":"LoadGame"})", R"({"callbackName":"\u004coad\u0047ame"})",
        R"({"callbackName":"x","callbackname":"LoadGame"})", R"({"callbackName":"x","callbackName":"LoadGame"})",
        R"({"callbackName":["LoadGame"]})", R"({'callbackName':'LoadGame'})", R"({callbackName=Load\Game})",
        R"({'callbackName':'\u004coadGame'})", R"("{\"callbackName\":\"LoadGame\"}")"}) {
    EXPECT_FALSE(passes("kestrum://base/getRequest?" + std::string(arguments))) << arguments;
    EXPECT_FALSE(passes("BASE/postRequest?" + std::string(arguments))) << arguments;
    EXPECT_TRUE(passes("kestrum://util/showToast?" + std::string(arguments))) << "brings no answer by name";
  }
  // These must pass. LoadGameList is another name, and LoadGame inside post_params, get_params or
  // an address is data for the request and not the name to call back.
  for (const char* arguments :
       {R"({"callbackName":"LoadGameList","post_params":"{\"event\":\"LoadGame\"}"})",
        R"({"callbackName":"\u52a0\u8f7d"})",
        R"({"callbackName":"k","get_params":{"name":"\u0041nna 加载","callbackName":"LoadGame"}})",
        R"({'callbackName':'k'})", R"({"callbackName":null,"url":"http://a.b/?step=LoadGame"})", ""}) {
    EXPECT_TRUE(passes("kestrum://base/postRequest?" + std::string(arguments))) << arguments;
  }
  // A request without a question mark has no arguments to check and passes.
  EXPECT_TRUE(passes("base/getRequest"));
}

TEST_F(HostBridge, TheLatestUnzipHearsTheOutcome) {
  // Empty data still comes with a success, so UnzipFile returns true.
  host->Answer("file/unZip", "");
  std::string outcomes;
  // Two unpackings start before any outcome arrives, so the callbacks of b replace those of a.
  for (char name : {'a', 'b'}) {
    EXPECT_TRUE(NativeUtility::UnzipFile(
        "f", "d", "", [&, name] { outcomes += name; }, [&] { outcomes += '!'; }));
  }
  // The empty keyword leaves "CommonCallback" as the name, and the message below is sent under it.
  EXPECT_EQ(host->GetCalls("file/unZip").at(0), R"({"filePath":"f","desPath":"d","callbackName":"CommonCallback"})");
  for (const char* action : {"UnZip_End", "UnZip_Error"}) rt::ScriptedHost::SendMessage("CommonCallback", action, "");
  // No "a" appears, as its callback was replaced. The "!" shows that the failure callback was
  // still there after the success.
  EXPECT_EQ(outcomes, "b!");
}

}  // namespace
}  // namespace Kestrum::Modules::Native
