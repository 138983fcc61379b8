/*
 * Runs whole requests through the service against a scripted host app and a local web server. The
 * fixture registers the bootstrapper and has the host accept calls without answering them.
 * Argument reads back what the latest call sent, Reply sends an answer to the callback named
 * there, and Outcome turns a response into text to compare. The loop runs the tasks and lets time
 * pass for the timeouts.
 */
#include "engine/scene/SceneManager.h"
#include "foundation/ksjson/KSJson.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/host-bridge/NativeMessageCallback.h"
#include "services-2d/request/Bootstrapper.h"
#include "services-2d/request/Request.h"
#include "services-2d/request/default/KSServerDataRequest.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace older_request_test {
using namespace Kestrum::Net;
using Default::KSServerDataRequest;
using Kestrum::Brio::KSJson;
using Kestrum::Modules::EventListener::CustomEventListener;
using StringMap = Request::StringMap;

const std::string kUrl = "https://games.example/list";
// In this form status 1 means success, yet the response reports code 0, so Outcome gives 0 {"n":7}
// for it.
const std::string kGood = R"({"status":1,"message":"","data":{"n":7}})";

class OlderRequestTest : public testing::Test {
 protected:
  OlderRequestTest() {
    rt::HostApp::Set(host);
    Kestrum::Modules::Native::NativePluginEventHandler::GetInstance();
    // The empty text only lets the call succeed; the request stays pending until Reply.
    host->Answer("base/getRequest", "");
    host->Answer("base/postRequest", "");
    Kestrum::App::Util::Bootstrapper::AddBootstrapper("Request", rt::New<Bootstrapper>());
  }
  ~OlderRequestTest() override {
    rt::HostApp::Set(nullptr);
    rt::SceneManager::Reset();
  }

  // Reads the last call only, so with several requests open a key must be taken before the next
  // one is made.
  std::string Argument(const char* name) {
    return rt::ScriptedHost::ReadArgument(host->GetCalls().back().arguments, name);
  }
  // Answers the latest request as the host does, by a message to the bridge.
  void Reply(const std::string& answer) {
    rt::ScriptedHost::SendMessage(Argument("callbackType"), Argument("callbackName"), answer);
  }
  static std::string Outcome(const Request::JsonResponse& response) {
    if (!response->IsDone()) return "pending";
    auto error = response->GetException();
    return std::to_string(response->GetCode()) + " " +
           (error ? rt::MessageOf(error) : KSJson::Serialize(response->GetResult()));
  }

  rt::LogCapture log;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
};

TEST_F(OlderRequestTest, TheFirstAnswerDecides) {
  // In the second row resultCode is looked at first, so status 5 does not count. In the third, 1
  // means success but data is missing. E1 is no number and becomes 400. The sixth lacks a message,
  // so neither form fits.
  for (auto [answer, outcome] : std::vector<std::pair<std::string, std::string>>{
           {kGood, R"(0 {"n":7})"},
           {R"({"resultCode":"0","resultMessage":"","status":5,"message":"","data":3})", "0 3"},
           {R"({"status":1,"message":"no data"})", "1 no data"},
           {R"({"status":0,"message":"no","data":1})", "0 no"},
           {R"({"resultCode":"E1","resultMessage":"odd"})", "400 odd"},
           {R"({"status":1,"data":1})", "999 无法获取状态及信息"},
           {"<html>", "999 无法获取状态及信息"}}) {
    auto task = Request::KSServerGetAsync(kUrl);
    EXPECT_FALSE(task.IsCompleted());
    Reply(answer);
    // By now the key is off the pending list, so this second answer must change nothing.
    Reply(R"({"status":2,"message":"late"})");
    EXPECT_EQ(Outcome(loop.Run(task)), outcome);
    EXPECT_FALSE(CustomEventListener::HasEventListener("KSServerDataRequest", Argument("callbackName")));
  }
}

TEST_F(OlderRequestTest, ProductInformationTravelsApart) {
  Request::KSServerGet(kUrl, StringMap{{"id", "5"}}, StringMap{{"h", "v"}});
  EXPECT_EQ(Argument("get_params") + Argument("gameProductInfo") + Argument("headers"), R"({"id":"5"}{}{"h":"v"})");
  Request::KSServerPost(kUrl, StringMap{{"q", "a/b"}},
                        Request::RequestBody::JsonString(R"({"n":1,"gameProductInfo":"p"})"));
  EXPECT_EQ(Argument("url"), kUrl + "?q=a/b");
  // Splitting off gameProductInfo turns the number 1 into the string "1".
  EXPECT_EQ(Argument("post_params") + Argument("gameProductInfo"), R"({"n":"1"}p)");

  // An array is no JSON object, and a raw body is refused although its text would be one. The bad
  // address fails the task, and running the loop throws its exception here.
  EXPECT_THROW(Request::KSServerPost(kUrl, {}, Request::RequestBody::JsonString("[1]")), rt::FormatException);
  EXPECT_THROW(Request::KSServerPost(kUrl, {}, Request::RequestBody::Raw("{}")), rt::FormatException);
  EXPECT_THROW(loop.Run(Request::KSServerGetAsync("list")), rt::FormatException);
}

TEST_F(OlderRequestTest, EveryRequestEndsUnlessItIsAborted) {
  auto silent = Request::KSServerGet(kUrl, {}, {}, 5);
  int calls = 0;
  KSServerDataRequest::Get(
      "https://a/", "b", "", [&](auto&) { ++calls; }, [&](auto&) { ++calls; })
      ->Abort();
  // Goes to the aborted request, the latest one, whose callbacks must stay uncalled; silent gets
  // nothing.
  Reply(kGood);
  auto batched = Request::KSServerGet(kUrl);
  KSServerDataRequest::HandleMessageCallback("{\"other\":{},\"" + Argument("callbackName") + "\":" + kGood + "}");
  // Answers while the host call is still running, before SendRequest has got its result.
  host->AnswerWith("base/postRequest", [&](const std::string&) { return Reply(kGood), ""; });
  auto atOnce = Request::KSServerPost(kUrl);
  host->Fail("base/getRequest", 0);
  auto refused = Request::KSServerGet(kUrl);

  // 4.9 is short of the limit of 5. The second pass brings the total to 10.9, past the default of
  // 10 as well, so the finished requests also show that no timeout replaces their outcome.
  loop.Pass(4.9);
  EXPECT_EQ(Outcome(silent), "pending");
  loop.Pass(6);
  EXPECT_EQ(Outcome(silent), "990 请求超时");
  EXPECT_EQ(Outcome(batched), R"(0 {"n":7})");
  EXPECT_EQ(Outcome(atOnce), R"(0 {"n":7})");
  EXPECT_EQ(Outcome(refused), "999 应用层访问错误！");
  EXPECT_EQ(calls, 0);
}

TEST_F(OlderRequestTest, WebServersAnswerFailOrTimeOut) {
  test::HttpServer server;
  server.Answer("/echo", [](const rt::LocalRequest& r) { return rt::LocalAnswer{.body = r.query + "|" + r.body}; });
  const std::string url = server.GetUrl("/echo");
  // A map that is given but empty still adds the &, and nothing follows the | because the GET has
  // no body.
  EXPECT_EQ(loop.Run(Request::HttpGetAsync(url + "?a", StringMap()))->GetResult(), "a&|");
  auto posted = loop.Run(Request::HttpPostAsync(url, StringMap{{"k", "v w"}}, Request::RequestBody::Raw("text")));
  EXPECT_EQ(posted->GetResult(), "k=v%20w|text");
  EXPECT_EQ(posted->GetCode(), 200);
  EXPECT_EQ(loop.Run(Request::HttpGetAsync(server.GetUrl("/none")))->GetCode(), 404);
  server.Misbehave("/echo", {.delay = 60});
  // The server's delay outlasts the limit of 0.1, so the request ends by its timeout.
  auto late = loop.Run(Request::HttpGetAsync(url, {}, {}, 0.1f));
  EXPECT_EQ(late->GetCode(), 997);
  EXPECT_TRUE(late->GetException());
}

}  // namespace older_request_test
