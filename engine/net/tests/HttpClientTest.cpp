/*
 * Runs HttpClient against a local server that can be told to delay, cut or stall its answers, and
 * checks what the caller gets. Bodies are read on the test's own thread or on a worker while the
 * loop runs. A fault is set on a path just before the request that should meet it.
 */
#include "engine/net/HttpClient.h"

#include <thread>

#include "engine/core/Log.h"
#include "engine/files/MemoryStream.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

using namespace rt;

class HttpClientTest : public testing::Test {
 protected:
  HttpClientTest() {
    for (size_t i = 0; i < content.size(); ++i) content[i] = static_cast<char>(i * 31 >> 4);
    folder.Write("a", content);
  }
  Ref<HttpResponse> Send(LocalFault fault = {}, std::string path = "/a", double timeout = 100) {
    server.Misbehave(path, fault, 1);
    return loop.Run(HttpClient(timeout).SendAsync({.url = server.GetUrl(path)}));
  }
  std::string content = std::string(5'000'000, 0);  // more than waits for a slow reader
  test::TempFolder folder;
  // Must come after the folder, whose path it takes: members are built in the order of their
  // declaration.
  test::HttpServer server{folder.GetPath()};
  TestLoop loop;
};

TEST_F(HttpClientTest, WorkersReadTheBodyAsItComes) {
  auto response = Send({.bytesPerSecond = 50'000'000});
  EXPECT_EQ(response->GetLength(), 5'000'000);
  EXPECT_TRUE(response->GetHeaders().Get("ETag"));
  auto memory = New<MemoryStream>();
  loop.Run(RunOnWorker([=] { response->CopyTo(*memory); }));
  // The cast matters where char is signed: 0x80 would be -128 there, and not equal to the stream's
  // 128.
  EXPECT_TRUE(std::ranges::equal(memory->GetBytes(), content, {}, {}, [](char c) { return static_cast<uint8_t>(c); }));

  // Both ends of a range count, so 0-9 is ten bytes.
  auto part = HttpClient().Send({.url = server.GetUrl("/a"), .headers = {{"Range", "bytes=0-9"}}});
  EXPECT_EQ(part->GetStatus(), 206);
  EXPECT_EQ(part->ReadToEnd().size(), 10u);
  EXPECT_EQ(Send({}, "/none")->GetStatus(), 404);
}

TEST_F(HttpClientTest, FailuresByTheirKind) {
  EXPECT_THROW(HttpClient().Send({.url = "http://127.0.0.1:1/"}), HttpRequestException);
  // Under a path of its own: a request that was given up may still arrive, and take the fault meant for the next.
  EXPECT_THROW(Send({.delay = 10}, "/late", 0.05), OperationCanceledException);
  auto broken = Send({.resetAfter = 1000});
  std::vector<uint8_t> bytes(1000);
  broken->ReadExactly(bytes);
  EXPECT_THROW(broken->Read(bytes), IOException);
  // The time counts for the head alone.
  auto slow = Send({.bytesPerSecond = 100}, "/none", 0.1);
  // "404 Not Found" and its newline are 14 bytes, about 0.14 s at 100 a second, and so longer than
  // the 0.1 s allowed.
  EXPECT_EQ(slow->ReadToEnd().size(), 14u);
}

TEST_F(HttpClientTest, CancelledOrClosedWhileItStalls) {
  LogCapture log;
  server.Misbehave("/late", {.delay = 60});
  auto source = New<CancelSource>();
  auto waiting = HttpClient().SendAsync({.url = server.GetUrl("/late")}, source->GetToken());
  loop.Step();
  source->Cancel();
  EXPECT_THROW(loop.Run(waiting), OperationCanceledException);
  // The token stays cancelled, so a request that starts with it must end the same way.
  EXPECT_THROW(loop.Run(HttpClient().SendAsync({.url = server.GetUrl("/late")}, source->GetToken())),
               OperationCanceledException);

  auto response = Send({.stallAfter = 10});
  auto reading = RunOnWorker([=] { return response->ReadToEnd().size(); });
  // Gives the worker time to block in the read, behind the ten bytes that come before the stall.
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  response->Close();
  EXPECT_THROW(loop.Run(reading), ObjectDisposedException);
  loop.Step();
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
}
