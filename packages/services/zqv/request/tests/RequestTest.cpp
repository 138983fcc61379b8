/*
 * Tests web requests, responses, routes and business server requests against a local HTTP server
 * and a scripted host app. RequestTest needs no business server manager and covers the first
 * three. ServerRequestTest starts the modules, reads what the host was asked, sends the reply
 * under the callback key of a chosen attempt and lets the loop pass the time. The host is global,
 * so both fixtures take it away at the end.
 */
#include "services/zqv/request/Request.h"

#include "engine/core/Log.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/product/ProductGlobal.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/request/HttpRequestManager.h"
#include "services/zqv/request/LazyProtocol.h"
#include "services/zqv/request/Response.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/BadServers.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace request_test {
using namespace ZQV;
using rt::New;
using rt::Ref;

class RequestTest : public testing::Test {
 protected:
  void SetUp() override {
    rt::HostApp::Set(host);
    // A start step that does nothing: the tests of this fixture use only web servers, responses
    // and routes.
    Bootstrapper::Add("Request", [] {});
  }
  void TearDown() override { rt::HostApp::Set(nullptr); }
  // Runs the loop until the response has ended and hands it back, so that a check can follow in
  // the same expression.
  template <class T>
  Ref<Request::IResponse<T>> Finish(const Ref<Request::IResponse<T>>& response) {
    EXPECT_TRUE(loop.RunUntil([&] { return response->IsDone(); }));
    return response;
  }

  rt::LogCapture log;
  rt::TestLoop loop;
  Ref<rt::ScriptedHost> host = New<rt::ScriptedHost>();
  test::HttpServer server;
};

// The query follows a "?", or an "&" where the address already has a query. A "/" stays as it is,
// but "&", "=", "#", "?" and "+" are escaped, so "x&admin=1#top?" remains one value. The letter é
// becomes its two UTF-8 bytes, C3 and A9.
TEST_F(RequestTest, QueryValuesCannotAddParameters) {
  struct Case {
    std::string url;
    Request::StringMap query;
    std::string expected;
  };
  for (const Case& c : std::vector<Case>{{"a?x=1", {{"k", "v w"}}, "a?x=1&k=v%20w"},
                                         {"a", {}, "a"},
                                         {"a", {{"path", "b/c"}, {"z", ""}}, "a?path=b/c&z="},
                                         {"a", {{"name", "x&admin=1#top?"}}, "a?name=x%26admin%3D1%23top%3F"},
                                         {"a", {{"k=1&j", "1+1"}}, "a?k%3D1%26j=1%2B1"},
                                         {"a", {{"q", "é"}}, "a?q=%C3%A9"}})
    EXPECT_EQ(HttpRequestManager::QueryStringCombine(c.url, c.query), c.expected);
}

TEST_F(RequestTest, SendsWhatItIsGivenAndHandsBackTheAnswer) {
  // Echoes method, query, X-Who, Content-Type and body with one space between them. An empty part
  // therefore shows as two spaces in a row, and a GET without type and body ends in two.
  server.Answer("/echo", [](const rt::LocalRequest& request) {
    return rt::LocalAnswer{.body = request.method + " " + request.query + " " +
                                   request.headers.Get("X-Who").value_or("") + " " +
                                   request.headers.Get("Content-Type").value_or("") + " " + request.body};
  });
  std::string url = server.GetUrl("/echo");
  EXPECT_EQ(Finish(Request::HttpGet(url, {{"a", "1"}}, {{"X-Who", "me"}}))->GetResult(), "GET a=1 me  ");
  using Body = Request::RequestBody;
  std::vector<int> numbers{1, 2};
  Body json = Body::Json(numbers);
  // The body must still hold [1,2], which shows that Json wrote the numbers down before they were
  // cleared.
  numbers.clear();
  struct Case {
    Body body;
    std::string expected;
  };
  // The three spaces after POST surround the empty query and the empty X-Who. Bytes are sent
  // without a Content-Type, hence the leading space before "xy".
  for (const Case& c :
       std::vector<Case>{{json, "application/json [1,2]"},
                         {{Request::BodyType::Json, std::vector<int>{3}}, "application/json [3]"},
                         {Body::FormUrlEncode({{"a", "b&c"}}), "application/x-www-form-urlencoded a=b%26c"},
                         {Body::Raw("text"), "text/plain text"},
                         {Body::Binary({'x', 'y'}), " xy"}})
    EXPECT_EQ(Finish(Request::HttpPost(url, {}, c.body))->GetResult(), "POST   " + c.expected);
}

// The codes tell the failures apart: the server's own status, 997 for a time-out, 998 for no
// answer and 999 for a request given up.
TEST_F(RequestTest, FailuresComeWithTheirCode) {
  server.Answer("/gone", {.status = 404, .body = "no such page"});
  auto gone = loop.Run(Request::HttpGetAsync(server.GetUrl("/gone"), {}));
  EXPECT_EQ(gone->GetCode(), 404);
  // The body of an error page becomes the message of the exception, while the result stays empty.
  EXPECT_EQ(rt::MessageOf(gone->GetException()), "no such page");
  EXPECT_EQ(gone->GetResult(), "");

  server.Answer("/slow", {.body = "late"});
  server.Misbehave("/slow", {.delay = 20});
  EXPECT_EQ(Finish(Request::HttpGet(server.GetUrl("/slow"), {}, {}, 0.1f))->GetCode(), 997);
  // Nothing is expected to listen on port 1, so no answer can come.
  EXPECT_EQ(Finish(Request::HttpGet("http://127.0.0.1:1/"))->GetCode(), 998);

  auto source = New<rt::CancelSource>();
  auto waiting = Request::HttpGetAsync(server.GetUrl("/slow"), source->GetToken());
  // Cancelling a running request still yields a response, with code 999. A token that was
  // cancelled before the call makes the task itself throw, as the check after this one shows.
  source->Cancel();
  EXPECT_EQ(loop.Run(waiting)->GetCode(), 999);
  EXPECT_THROW(loop.Run(Request::HttpGetAsync(server.GetUrl("/slow"), source->GetToken())),
               rt::OperationCanceledException);

  // A raw body wants a text and gets a number. The response has ended before the loop runs, and
  // the server never sees the request.
  auto unfit = Request::HttpPost(server.GetUrl("/post"), {}, Request::RequestBody{Request::BodyType::Raw, 5});
  EXPECT_TRUE(unfit->IsDone());
  EXPECT_EQ(unfit->GetCode(), 999);
  EXPECT_TRUE(server.GetRequests("/post").empty());
  // A wrong scheme, or a line break in a header's value, throws from the call itself instead of
  // giving a response.
  EXPECT_THROW(Request::HttpGet("file:///etc/passwd"), rt::FormatException);
  EXPECT_THROW(Request::HttpGet(server.GetUrl("/a"), {}, {{"X", "a\r\nY: b"}}), rt::ArgumentException);
}

TEST_F(RequestTest, NoBadServerIsTakenForSuccess) {
  test::HttpServer badServer;
  const std::string content(1000, 'a');
  for (const test::BadServer& bad : test::BadServers(content)) {
    // No error is demanded for the entries marked so; each of the others must end in an exception.
    if (bad.looksSound) continue;
    bad.Serve(badServer, "/file", content);
    EXPECT_TRUE(loop.Run(HttpRequestManager::GetAsync(badServer.GetUrl("/file"), {}, {}, 0.2f, {}))->GetException())
        << bad.what;
  }
}

// The listener drops the last outside reference while End is still running. End holds one of its
// own, without which it would go on to unregister the token in a destroyed object.
TEST_F(RequestTest, AListenerMayLetGoOfItsResponse) {
  auto response = rt::New<Response<std::string>>();
  response->AddComplete([&] { response = nullptr; });
  response->SetResult("done", 200);
  EXPECT_TRUE(response.IsNull());
}

TEST_F(RequestTest, OnlyTheFirstOutcomeOfAResponseCounts) {
  auto response = New<Response<std::string>>();
  int calls = 0;
  rt::Action<> count = [&] { ++calls; };
  response->AddComplete(count);
  response->Cancel();
  response->SetResult("late", 200);
  response->AddComplete(count);
  // The one call comes from Cancel. Neither the later result nor the listener added after the end
  // brings a second.
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(response->GetCode(), 999);
  EXPECT_TRUE(rt::IsError<rt::OperationCanceledException>(response->GetException()));
}

TEST_F(RequestTest, RoutesAnswerInTheTypeThatIsWanted) {
  bool flag = false;
  int32_t number = 7;
  int64_t large = 0;
  Ref<Request::KSJsonObject> json;
  std::optional<std::string> text;
  // The space at the end does not keep the text from being read as a flag.
  host->Answer("a/b", "true ");
  EXPECT_TRUE(Request::Route("kestrum://a/b", flag) && flag);
  EXPECT_FALSE(Request::Route("a/b", number));
  // The 7 from before must not survive a failed reading.
  EXPECT_EQ(number, 0);
  // Five thousand million fits into 64 bits but lies above 2147483647, the largest int32_t.
  host->Answer("a/b", " 5000000000");
  EXPECT_TRUE(Request::Route("a/b", large));
  EXPECT_EQ(large, 5'000'000'000);
  EXPECT_FALSE(Request::Route("a/b", number));
  // An empty answer is a failure for flags and numbers, yet a success for text and for JSON, which
  // then gives a null object.
  host->Answer("a/b", "");
  EXPECT_FALSE(Request::Route("a/b", flag) || Request::Route("a/b", large));
  EXPECT_TRUE(Request::Route("a/b", text));
  EXPECT_TRUE(Request::Route("a/b", json) && !json);
  host->Answer("a/b", R"({"x":[1]})");
  EXPECT_EQ(Request::OpenProtocol("a/b").data->ToString(), R"({"x":[1]})");
  // Emptied here so that only the warning about "ok" is counted.
  log.Clear();
  host->Answer("a/b", "ok");
  EXPECT_EQ(Request::OpenProtocol("a/b").data->AsString(), "ok");
  EXPECT_EQ(log.Lines(rt::LogType::Warning).size(), 1u);
  host->Fail("a/b", 0);
  EXPECT_FALSE(Request::Route("a/b", text) || Request::Route("a/b", json));
}

TEST_F(RequestTest, LazyRoutesAreAskedAgainWhenTheirAnswerIsOld) {
  // Gives the answer and the number of times the host has been asked so far: "one 1" is a success
  // after one call, "failed none 2" a failure without data after two.
  auto ask = [&](LazyProtocol& protocol) {
    auto [success, data] = protocol.GetValue({{"n", 1}});
    return (success ? "" : "failed ") + data.value_or("none") + " " + std::to_string(host->GetCalls("a/b").size());
  };
  host->Answer("a/b", "one");
  LazyProtocol protocol("kestrum://a/b", 5);
  EXPECT_EQ(ask(protocol), "one 1");
  host->Fail("a/b", 0);
  // The age is now exactly 5, which is still fresh, so the host's failure goes unnoticed.
  rt::Time::MoveManualClock(5);
  EXPECT_EQ(ask(protocol), "one 1");
  // At 5.1 the host is asked again, and its failure replaces the kept answer.
  rt::Time::MoveManualClock(0.1);
  EXPECT_EQ(ask(protocol), "failed none 2");
  host->Answer("a/b", "two");
  // A failure is kept as long as an answer, so "two" is not seen yet.
  EXPECT_EQ(ask(protocol), "failed none 2");
  // Even an age of 0 is above -1, so every call asks the host.
  protocol.SetRefreshTimeout(-1);
  EXPECT_EQ(ask(protocol), "two 3");
  EXPECT_EQ(ask(protocol), "two 4");
}

// The host app asks the business server and answers later.
class ServerRequestTest : public testing::Test {
 protected:
  using StringMap = Request::StringMap;

  ServerRequestTest() {
    // The host and its first answers are in place before any module is initialized.
    rt::HostApp::Set(host);
    host->Answer("ad/removeBanner", "");
    // These routes only take the request; the server's reply is sent later through Answer.
    for (const char* route : {"base/getRequest", "base/postRequest"}) host->Answer(route, "");
    ::Kestrum::Zaziv::DidavUrezi::SetAppConfig(New<::Kestrum::Zaziv::AppConfig>());
    ::Kestrum::Zaziv::DizerUzevudu::InitNativeHandler();
    ::Kestrum::Zaziv::Core3D::CoreToken::Initialize();
    ::Kestrum::Zaziv::Core3D::CoreObject::Initialize();
    Impl::ModuleSteps::AddStarts();
    ::Kestrum::Nimbo::Product::ProductGlobal::Initialize();
  }
  ~ServerRequestTest() override {
    // The cleaning runs while the host is still set.
    Impl::Cleaner::Execute();
    rt::HostApp::Set(nullptr);
  }

  // What the host was asked with, oldest first.
  std::string Asked(const std::string& route, const char* argument, size_t attempt = 0) {
    auto calls = host->GetCalls(route);
    // "not asked" means that there was no such call, "absent" that the call lacked the argument.
    if (attempt >= calls.size()) return "not asked";
    auto arguments = ::Kestrum::Brio::KSJson::Deserialize(calls[attempt])->AsDictionary();
    return arguments->contains(argument) ? arguments->at(argument)->AsString().value_or("") : "absent";
  }
  // Sends an object whose single key is the callback key of that attempt, so a test can reply to
  // an earlier attempt after a later one has begun.
  void Answer(const std::string& route, size_t attempt, const std::string& reply) {
    rt::ScriptedHost::Send("NativePluginEventHandler", "SERVER_DATA_EXCHANGE_CALLBACK",
                           "{\"" + Asked(route, "callback_key", attempt) + "\":" + reply + "}");
  }

  test::TempAppFolders folders;
  rt::LogCapture log;
  rt::TestLoop loop;
  Ref<rt::ScriptedHost> host = New<rt::ScriptedHost>();
};

TEST_F(ServerRequestTest, TimesOutIsTriedAgainAndSucceeds) {
  auto waiting = Request::KSServerGetAsync("https://server/api/list", {}, {{"age", "5"}}, {{"X", "1"}}, 5);
  EXPECT_EQ(Asked("base/getRequest", "url"), "https://server/api/list");
  EXPECT_EQ(Asked("base/getRequest", "get_params"), R"({"age":"5"})");
  EXPECT_EQ(Asked("base/getRequest", "headers"), R"({"X":"1"})");
  // By now the first attempt has used up its 5 seconds and the second has been asked.
  loop.Pass(9.1);
  EXPECT_EQ(host->GetCalls("base/getRequest").size(), 2u);
  EXPECT_FALSE(waiting.IsCompleted());
  // On a slow net the answer to the first attempt comes now. Only a good one counts.
  for (const char* bad : {R"({"status":0,"message":"busy"})", R"({"resultCode":"","resultMessage":"late"})", "{}"})
    Answer("base/getRequest", 0, bad);
  // The bad replies to the old attempt neither end the request nor bring on another attempt.
  EXPECT_EQ(host->GetCalls("base/getRequest").size(), 2u);
  EXPECT_FALSE(waiting.IsCompleted());
  // A good reply to the first attempt ends the request although the second is still open. Its
  // "data" becomes the result.
  Answer("base/getRequest", 0, R"({"status":1,"data":{"games":[7]}})");
  auto response = loop.Run(waiting);
  EXPECT_EQ(response->GetException(), nullptr);
  EXPECT_EQ(response->GetCode(), 0);
  EXPECT_EQ(response->GetResult()->ToString(), R"({"games":[7]})");

  auto unanswered = Request::KSServerGet("https://server/api/list", {}, {}, 1);
  // The time-outs must run on regardless of the game's time scale.
  rt::Time::SetTimeScale(0);  // a game has stopped the time
  loop.Pass(12);
  // Two calls from the request above and three attempts of this one.
  EXPECT_EQ(host->GetCalls("base/getRequest").size(), 5u);
  EXPECT_EQ(unanswered->GetCode(), 990);
  EXPECT_EQ(rt::MessageOf(unanswered->GetException()), "请求超时");
}

TEST_F(ServerRequestTest, PostsCarryTheirQueryInTheAddress) {
  // The address already has a query, so the name is joined with "&", and its own "&" and "=" are
  // escaped.
  auto response = Request::KSServerPost("https://server/api/check?v=1", {{"name", "x&admin=1"}},
                                        Request::RequestBody::JsonString(R"({"a":1})"));
  EXPECT_EQ(Asked("base/postRequest", "url"), "https://server/api/check?v=1&name=x%26admin%3D1");
  EXPECT_EQ(Asked("base/postRequest", "post_params"), R"({"a":1})");
  EXPECT_EQ(Asked("base/postRequest", "gameProductInfo"), "absent");
  // The code arrives as text and is given both as the number 400 and as the text itself.
  Answer("base/postRequest", 0, R"({"resultCode":"400","resultMessage":"no"})");
  EXPECT_EQ(response->GetCode(), 400);
  EXPECT_EQ(response->GetCodeString(), "400");
  EXPECT_EQ(rt::MessageOf(response->GetException()), "no");
  EXPECT_FALSE(response->GetResult());

  auto source = New<rt::CancelSource>();
  // The map right after the address is the product info, not the query. This is the second call of
  // the route, hence attempt 1 below; without a body its post_params are empty.
  auto waiting = Request::KSServerPostAsync("https://server/api/", {{"id", "3"}}, source->GetToken());
  EXPECT_EQ(Asked("base/postRequest", "post_params", 1), "");
  EXPECT_EQ(Asked("base/postRequest", "gameProductInfo", 1), R"({"id":"3"})");
  source->Cancel();
  EXPECT_EQ(loop.Run(waiting)->GetCode(), 991);
  EXPECT_THROW(loop.Run(Request::KSServerPostAsync("https://server/api/", source->GetToken())),
               rt::OperationCanceledException);
}

TEST_F(ServerRequestTest, RefusesWhatCannotBeAsked) {
  EXPECT_THROW(Request::KSServerGet(""), rt::ArgumentNullException);
  // One has no "/" at all and the other nothing before it, so neither can be cut into its two
  // parts.
  for (const char* url : {"list", "/list"}) EXPECT_THROW(Request::KSServerGet(url), rt::FormatException);
  EXPECT_THROW(Request::KSServerPost("a/b", {}, Request::RequestBody::Raw("text")), rt::FormatException);
  // The asynchronous form reports the same wrong argument through its task.
  EXPECT_THROW(loop.Run(Request::KSServerGetAsync("", {})), rt::ArgumentNullException);
  // A host that fails the route is no wrong argument: the request gives a response with code 999
  // and does not throw.
  host->Fail("base/getRequest", 0);
  EXPECT_EQ(Request::KSServerGet("a/b")->GetCode(), 999);
}

}  // namespace request_test
