/*
 * Sends WebRequests to a local server, to files and into an archive, and checks the result, the
 * error text and what the download handlers were given. Most tests wait by sleeping without
 * running the loop, so a request has to finish without any help from the main thread; only
 * completion events and awaiting tasks need the loop. Server faults are set with Misbehave before
 * a request is sent, and helpers that send several requests in turn set them anew or clear them
 * with Behave.
 */
#include "engine/net/WebRequest.h"

#include <sys/resource.h>

#include <csignal>
#include <thread>

#include "engine/audio/DownloadAudioClip.h"
#include "engine/audio/tests/WavBytes.h"
#include "engine/core/Exception.h"
#include "engine/files/Archive.h"
#include "engine/files/File.h"
#include "engine/files/FileStream.h"
#include "engine/graphics/Texture2D.h"
#include "engine/net/DownloadTexture.h"
#include "tests/support/HttpServer.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"
#include "tests/support/Zip.h"

using namespace rt;

namespace {

// Text whose letters depend on their position, so that lost or swapped pieces show up in a
// comparison. The letters run from 'a' to 'y' at most (22 + 2 above 'a'), and the 23-letter cycle
// shifts every 1000 characters: at 1000 it is 7000 % 23 = 8, plus 1, hence 'j'. A size of 0 gives
// an empty text.
std::string Pattern(size_t size) {
  std::string text(size, 0);
  for (size_t i = 0; i < size; ++i) text[i] = static_cast<char>('a' + i * 7 % 23 + i / 1000 % 3);
  return text;
}

// Notes what it gets. It may stop after the first piece.
class Listener : public DownloadHandler {
  RT_LOCAL_OBJECT(Listener, DownloadHandler)
  explicit Listener(bool stops = false) : _stops(stops) {}
  // The calls are noted in one string, so that a comparison checks their order and number as well
  // as the length.
  void Begin(int64_t length) override { calls += "begin " + std::to_string(length); }
  bool Receive(std::span<const uint8_t> bytes) override {
    // Kept even when the answer is to stop, so the piece that led to the stop is in the text too.
    text.append(bytes.begin(), bytes.end());
    return !_stops;
  }
  void Finish() override { calls += " finish"; }
  void Fail() override { calls += " fail"; }
  // A fixed value that no real download would hold throughout, by which a test can tell that the
  // request asks its handler.
  std::optional<float> GetProgress() const override { return 0.25f; }

  // Not guarded by a lock: the tests read them after waiting for the request to be done.
  std::string text, calls;

 private:
  const bool _stops;
};

class WebRequestTest : public testing::Test {
 protected:
  // Without a frame, as code does that cannot wait otherwise.
  static void SleepUntilDone(const Ref<WebRequest>& request) {
    // Gives up after at least 20 seconds without reporting it; the expectations that follow then
    // fail on an unfinished request.
    for (int i = 0; i < 20'000 && !request->IsDone(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  // Declared before the server, which takes its path, and therefore also destroyed after it.
  test::TempFolder folder;
  test::HttpServer server{folder.GetPath()};
  TestLoop loop;
};

// Returns the error followed by the text, so a success equals the plain body and a failure shows
// its reason in the comparison. The address is taken by value because the coroutine keeps its
// parameters across the wait, when a reference might have lost its target.
Task<std::string> Fetch(std::string url) {
  auto request = WebRequest::Get(url);
  co_await request->Send();
  co_return request->GetError() + request->GetText();
}

}  // namespace

TEST_F(WebRequestTest, FetchesIntoMemory) {
  std::string content = Pattern(700'000);
  folder.Write("图 1.bin", content);
  // The address holds the raw character and blank, so the request has to escape them itself. The
  // redirect below leads to the same file by its escaped name.
  EXPECT_EQ(loop.Run(Fetch(server.GetUrl("/") + "图 1.bin")), content);
  server.Answer("/moved", {.status = 302, .headers = {{"Location", "/%E5%9B%BE%201.bin"}, {"X-Old", "1"}}});
  auto request = WebRequest::Get(server.GetUrl("/moved"));
  request->SetHeader("Range", "bytes=10-19");
  // The tag does not match the file's, so by the rules of HTTP the server ignores the range and
  // sends the whole file with 200 rather than ten bytes with 206.
  request->SetHeader("If-Range", "\"other\"");
  request->Send();
  EXPECT_THROW(request->Send(), InvalidOperationException);
  SleepUntilDone(request);
  EXPECT_EQ(request->GetText(), content);
  EXPECT_EQ(request->GetResponseCode(), 200);
  EXPECT_EQ(request->GetResponseHeader("accept-ranges"), "bytes");
  // Headers of the redirecting answer must not be mixed with those of the final one.
  EXPECT_FALSE(request->GetResponseHeader("X-Old"));
  EXPECT_EQ(request->GetDownloadedBytes(), 700'000);
  EXPECT_EQ(request->GetProgress(), 1);
  // The last request is the one after the redirect: the caller's headers have to be repeated
  // there.
  auto last = server.GetRequests().back();
  EXPECT_EQ(last.headers.Get("Range"), "bytes=10-19");
  // Asks for an uncompressed body, so that lengths and ranges count the bytes of the file itself.
  EXPECT_EQ(last.headers.Get("Accept-Encoding"), "identity");
}

TEST_F(WebRequestTest, ResultsAndTexts) {
  folder.Write("a", "0123456789");
  server.Answer("/gone", {.status = 410, .body = "it went"});
  server.Answer("/loop", {.status = 301, .headers = {{"Location", "/loop"}}});
  // A server must not be able to lead a request from the network to a local file.
  server.Answer("/file", {.status = 302, .headers = {{"Location", "file:///etc/passwd"}}});
  std::string free = "http://127.0.0.1:1/";
  struct {
    std::string url;
    LocalFault fault;
    WebResult result;
    std::string error;
    int code;
    std::string body;
  } cases[] = {
      {server.GetUrl("/a"), {}, WebResult::Success, "", 200, "0123456789"},
      {server.GetUrl("/gone"), {}, WebResult::ProtocolError, "HTTP/1.1 410 Status", 410, "it went"},
      {server.GetUrl("/none"), {}, WebResult::ProtocolError, "HTTP/1.1 404 Not Found", 404, "404 Not Found\n"},
      {server.GetUrl("/loop"), {}, WebResult::ConnectionError, "Number of redirects hit maximum amount", 0, ""},
      {server.GetUrl("/file"), {}, WebResult::ConnectionError, "Unsupported protocol", 0, ""},
      {server.GetUrl("/a"),
       {.resetAfter = 4},
       WebResult::ConnectionError,
       "Failure when receiving data from the peer",
       200,
       "0123"},
      {server.GetUrl("/a"),
       {.contentLength = 20},
       WebResult::ConnectionError,
       "Transferred a partial file",
       200,
       "0123456789"},
      {server.GetUrl("/a"), {.stallAfter = 3}, WebResult::ConnectionError, "request timeout", 200, "012"},
      {free, {}, WebResult::ConnectionError, "Couldn't connect to server", 0, ""},
      {"gopher://x", {}, WebResult::ConnectionError, "Unsupported protocol", 0, ""},
      {"", {}, WebResult::ConnectionError, "URL using bad/illegal format or missing URL", 0, ""},
      {"file://" + folder / "a", {}, WebResult::Success, "", 200, "0123456789"},
      {"file://" + folder / "b", {}, WebResult::ProtocolError, "Could not find '" + folder / "b" + "'", 404, ""},
  };
  // Each case sets its own fault. Where the connection breaks midway, the code and the bytes that
  // came before are still expected: a reset after 4 bytes leaves 200 and "0123", and ten bytes
  // announced as 20 are all there, though the result is an error.
  for (auto& c : cases) {
    server.Misbehave("*", c.fault, 1);
    auto request = WebRequest::Get(c.url);
    // Only the stalled case is meant to run out of time, so it alone gets a short limit.
    request->SetTimeout(c.fault.stallAfter > 0 ? 0.1 : 20);
    loop.Run(request->Send()->GetTask());
    // Compared by name, so that a failure prints words.
    EXPECT_EQ(EnumName(request->GetResult()), EnumName(c.result)) << c.url;
    EXPECT_EQ(request->GetError(), c.error) << c.url;
    EXPECT_EQ(request->GetResponseCode(), c.code) << c.url;
    EXPECT_EQ(request->GetText(), c.body) << c.url;
    server.Behave();
  }
}

TEST_F(WebRequestTest, PostAndHead) {
  server.Answer("/log", [](const LocalRequest& request) {
    // Echoes the type and the size of what arrived, so the answer proves that both were sent.
    // value() throws if the header is missing.
    return LocalAnswer{.body = request.headers.Get("Content-Type").value() + std::to_string(request.body.size())};
  });
  // 3 << 20 is 3145728 bytes, the number that the echo has to show.
  auto post = WebRequest::Post(server.GetUrl("/log"), std::vector<uint8_t>(3 << 20), "application/json")->Send();
  auto empty = WebRequest::Post(server.GetUrl("/log"), {}, "text/plain")->Send();
  folder.Write("a", "12345");
  auto head = WebRequest::Head(server.GetUrl("/a"))->Send();
  auto fileHead = WebRequest::Head("file://" + folder / "a")->Send();
  for (auto& request : {post, empty, head, fileHead}) SleepUntilDone(request);
  EXPECT_EQ(post->GetText(), "application/json3145728");
  EXPECT_EQ(empty->GetText(), "text/plain0");
  EXPECT_EQ(head->GetResult(), WebResult::Success);
  EXPECT_EQ(head->GetResponseHeader("Content-Length"), "5");
  // A file has no server to state its length, yet the header is there as for HTTP.
  EXPECT_EQ(fileHead->GetResponseHeader("Content-Length"), "5");
  EXPECT_THROW(head->GetText(), NotSupportedException);
  auto broken = WebRequest::Get(server.GetUrl("/a"));
  // The line break would start a second header. The value is refused by Send(), not yet by
  // SetHeader().
  broken->SetHeader("X", "1\r\nHost: other");
  EXPECT_THROW(broken->Send(), ArgumentException);
}

TEST_F(WebRequestTest, DoneWhileTheMainThreadSleepsEventsOnTheLoop) {
  std::string content = Pattern(900'000);
  folder.Write("base.apk", test::Zip({{"assets/x#.bin", content}}));
  // The "#" in the entry's name is written as %23, since a bare one would begin the fragment of
  // the address. The folders "new/deep" do not exist beforehand, so the handler has to create
  // them.
  std::string url = "jar:file://" + folder / "base.apk" + "!/assets/x%23.bin", target = folder / "new/deep/x.tmp";
  auto request = New<WebRequest>(url, "GET", New<DownloadFile>(target));
  int heard = 0;
  request->AddCompleted([&](const Ref<AsyncOperation>& operation) {
    EXPECT_TRUE(IsMainThread());
    EXPECT_EQ(operation, request);
    ++heard;
  });
  SleepUntilDone(request->Send());
  EXPECT_EQ(request->GetError(), "");
  EXPECT_EQ(File::ReadAllText(target), content);
  // The request is done and its file written, but the event waits for the loop: it must come on
  // the main thread, which has been asleep.
  EXPECT_EQ(heard, 0);
  loop.Step();
  EXPECT_EQ(heard, 1);
  Archive::CloseShared();
}

TEST_F(WebRequestTest, FilesAreWholeOrAbsent) {
  std::string target = folder / "target";
  // Captures the target by reference, so the later change of path applies to it as well. The fault
  // is set without a count and is therefore taken back after the request.
  auto fetch = [&](const std::string& url, LocalFault fault) {
    server.Misbehave("*", fault);
    auto request = New<WebRequest>(url, "GET", New<DownloadFile>(target));
    SleepUntilDone(request->Send());
    server.Behave();
    return request;
  };
  folder.Write("a", "new content");
  File::WriteAllText(target, "old");
  EXPECT_EQ(fetch(server.GetUrl("/none"), {})->GetResult(), WebResult::ProtocolError);
  EXPECT_EQ(File::ReadAllText(target), "old") << "an error page or nothing came in its place";
  EXPECT_EQ(fetch(server.GetUrl("/a"), {.resetAfter = 5})->GetResult(), WebResult::ConnectionError);
  EXPECT_EQ(File::ReadAllText(target), "old") << "a part has taken the place of the whole";
  EXPECT_EQ(fetch(server.GetUrl("/a"), {})->GetResult(), WebResult::Success);
  EXPECT_EQ(File::ReadAllText(target), "new content");

  // "a" is a file, so no folder can be made in its place. The transfer itself is in order, hence
  // an error of data processing and not of the connection.
  target = folder / "a/below a file";
  auto refused = fetch(server.GetUrl("/a"), {});
  EXPECT_EQ(refused->GetResult(), WebResult::DataProcessingError);
  EXPECT_EQ(refused->GetError(), "'" + folder / "a" + "' exists already");
}

TEST_F(WebRequestTest, ABodyThatIsTooLargeIsRefused) {
  folder.Write("a", "0123456789");
  auto fetch = [&](const Ref<DownloadHandler>& handler, std::optional<int64_t> stated) {
    server.Misbehave("*", {.contentLength = stated}, 1);
    auto request = New<WebRequest>(server.GetUrl("/a"), "GET", handler);
    SleepUntilDone(request->Send());
    return request->GetError();
  };
  for (std::optional<int64_t> stated : {std::optional<int64_t>(), std::optional<int64_t>(-1)}) {
    // The file has ten bytes: a limit of 9 refuses it and a limit of 10 lets it through, so the
    // limit itself is still allowed.
    EXPECT_EQ(fetch(New<DownloadFile>(folder / "b", 9), stated), "The answer has more than 9 bytes");
    EXPECT_EQ(fetch(New<DownloadFile>(folder / "b", 10), stated), "");
  }
  // The server announces 1 << 30 = 1073741824 bytes but has only ten, so the refusal rests on the
  // stated length, before such a body could arrive.
  EXPECT_EQ(fetch(New<DownloadBuffer>(), int64_t{1} << 30), "The answer has more than 268435456 bytes");
}

TEST_F(WebRequestTest, FullDiskIsADataError) {
  folder.Write("a", Pattern(1 << 20));
  // Stands in for the disk: no file grows beyond 100 KB.
  auto before = std::signal(SIGXFSZ, SIG_IGN);
  // Crossing the limit raises SIGXFSZ, which would end the process by default. Ignored, it leaves
  // the write to fail with "File too large".
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  // The hard limit stays as it was: a process without privileges could not raise it again
  // afterwards.
  rlimit small = {100'000, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  auto request = New<WebRequest>(server.GetUrl("/a"), "GET", New<DownloadFile>(folder / "b"));
  SleepUntilDone(request->Send());
  // The limit holds for the whole process, so it is lifted before anything else is checked or
  // written.
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, before);
  EXPECT_EQ(request->GetResult(), WebResult::DataProcessingError);
  EXPECT_TRUE(request->GetError().starts_with("'" + folder / "b") &&
              request->GetError().ends_with("': File too large"));
  // The first 100,000 bytes would have fitted, but no cut-off file may remain under the name.
  EXPECT_FALSE(File::Exists(folder / "b"));
}

TEST_F(WebRequestTest, HandlersGetTheBodyAndItsEnd) {
  const std::string content = Pattern(900'000);
  folder.Write("a", content);
  // Returns the result, the error and the handler's calls as one line. The progress is checked
  // before Send(), when it can only come from the handler.
  auto run = [&](const std::string& url, const Ref<Listener>& listener, LocalFault fault = {}) {
    server.Misbehave("*", fault, 1);
    auto request = New<WebRequest>(url, "GET", listener);
    EXPECT_EQ(request->GetProgress(), 0.25f);
    SleepUntilDone(request->Send());
    server.Behave();
    return EnumName(request->GetResult()) + ", " + request->GetError() + ", " + listener->calls;
  };
  for (std::string url : {server.GetUrl("/a"), "file://" + folder / "a"}) {
    auto listener = New<Listener>();
    EXPECT_EQ(run(url, listener), "Success, , begin 900000 finish");
    EXPECT_TRUE(listener->text == content);
    // A handler that stops the request hears of the failure as well: Fail() takes the place of
    // Finish(), and exactly one of them is called.
    EXPECT_EQ(run(url, New<Listener>(true)),
              "DataProcessingError, The handler stopped the request, begin 900000 fail");
  }
  // What came before a break is delivered: downloads go on from there.
  auto listener = New<Listener>();
  // Begin() still gets the full 900000, as the length is known from the head before the break.
  EXPECT_EQ(run(server.GetUrl("/a"), listener, {.resetAfter = 2500}),
            "ConnectionError, Failure when receiving data from the peer, begin 900000 fail");
  EXPECT_EQ(listener->text.size(), 2500u);
  // An error page is no body for the handler: none of its methods leaves a note, and the line ends
  // after the last comma.
  EXPECT_EQ(run(server.GetUrl("/none"), New<Listener>()), "ProtocolError, HTTP/1.1 404 Not Found, ");
}

TEST_F(WebRequestTest, AbortEndsAStalledBodyAtOnce) {
  folder.Write("a", Pattern(1000));
  server.Misbehave("/a", {.stallAfter = 500});
  auto request = WebRequest::Get(server.GetUrl("/a"));
  // Before Send() there is nothing to abort. The call must neither finish the request nor spoil
  // the later sending.
  request->Abort();
  EXPECT_FALSE(request->IsDone());
  request->Send();
  while (request->GetDownloadedBytes() < 500) std::this_thread::yield();
  // 500 of 1000 bytes have come, and the stalled server sends no more, so the value holds still.
  EXPECT_EQ(request->GetProgress(), 0.5f);
  auto start = std::chrono::steady_clock::now();
  // Abort() has to work from a thread other than the main one.
  std::thread([&] { request->Abort(); }).join();
  SleepUntilDone(request);
  // The server would stall on, so ending this soon can only be the work of the abort.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(500));
  EXPECT_EQ(request->GetError(), "Request aborted");
}

TEST_F(WebRequestTest, Pictures) {
  // Two pixels in one row, opaque red and half transparent blue. The second, at index 1, shows
  // that the alpha survives as well.
  std::vector<uint8_t> png = EncodePng({2, 1, {{255, 0, 0, 255}, {0, 0, 255, 128}}});
  folder.Write("a.png", {reinterpret_cast<const char*>(png.data()), png.size()});
  folder.Write("b.png", "no picture");
  auto fetch = [&](const char* path, const Ref<DownloadTexture>& handler) {
    auto request = New<WebRequest>(server.GetUrl(path), "GET", handler);
    SleepUntilDone(request->Send());
    return request->GetResult();
  };
  auto good = New<DownloadTexture>(), bad = New<DownloadTexture>(), none = New<DownloadTexture>();
  EXPECT_EQ(fetch("/a.png", good), WebResult::Success);
  EXPECT_EQ(good->GetTexture()->GetPixels()[1], Color32(0, 0, 255, 128));
  // Asking twice must give the same texture, not a second one.
  EXPECT_EQ(good->GetTexture(), good->GetTexture());
  EXPECT_EQ(fetch("/b.png", bad), WebResult::DataProcessingError);
  EXPECT_EQ(fetch("/none", none), WebResult::ProtocolError);
  EXPECT_FALSE(bad->GetTexture());
}

TEST_F(WebRequestTest, Sounds) {
  std::string url = "file://" + folder.Write("a.wav", test::WavBytes(4000));
  auto sound = New<DownloadAudioClip>();
  EXPECT_FALSE(sound->GetClip());
  SleepUntilDone(New<WebRequest>(url, "GET", sound)->Send());
  // 4000 at 8000 a second make half a second.
  EXPECT_EQ(sound->GetClip()->GetLength(), 0.5f);
}

TEST_F(WebRequestTest, WhatCannotBeDecodedIsNamed) {
  folder.Write("junk", "neither a picture nor a sound");
  // Both are converted to the base type, as a braced list needs elements of one type.
  for (auto& handler : {Ref<DownloadHandler>(New<DownloadTexture>()), Ref<DownloadHandler>(New<DownloadAudioClip>())}) {
    auto request = New<WebRequest>(server.GetUrl("/junk"), "GET", handler);
    SleepUntilDone(request->Send());
    EXPECT_EQ(request->GetResult(), WebResult::DataProcessingError);
    // The decoder sees only bytes, so the address in the message is what tells which download was
    // bad.
    EXPECT_NE(request->GetError().find(server.GetUrl("/junk")), std::string::npos) << request->GetError();
  }
}

TEST_F(WebRequestTest, ManyAtATime) {
  std::vector<Ref<WebRequest>> requests;
  for (int i = 0; i < 60; ++i) {
    std::string name = std::to_string(i);
    // The number in front tells the files apart, even the first, whose pattern is empty. Sizes
    // grow to about 59,000 bytes, so the requests end at different times.
    folder.Write(name, name + Pattern(static_cast<size_t>(i) * 1000));
    // Every third one, from 0 to 57, reads the file directly: 20 files next to 40 requests to the
    // server.
    requests.push_back(WebRequest::Get(i % 3 ? server.GetUrl("/" + name) : "file://" + folder / name)->Send());
  }
  for (int i = 0; i < 60; ++i) {
    SleepUntilDone(requests[i]);
    EXPECT_EQ(requests[i]->GetText(), std::to_string(i) + Pattern(static_cast<size_t>(i) * 1000));
  }
}

TEST_F(WebRequestTest, OnlyASilentServerTimesOut) {
  for (const char* name : {"slow", "silent"}) folder.Write(name, Pattern(20'000));
  // 20,000 bytes at 10,000 a second take about 2 s, longer than the 1.5 s of silence allowed, but
  // bytes keep coming. The other server falls silent after 100 bytes.
  server.Misbehave("/slow", {.bytesPerSecond = 10'000});
  server.Misbehave("/silent", {.stallAfter = 100});
  auto send = [&](const char* path) {
    auto request = New<WebRequest>(server.GetUrl(path));
    request->SetSilenceTimeout(1.5);
    return request->Send();
  };
  auto slow = send("/slow"), silent = send("/silent");
  SleepUntilDone(slow);
  SleepUntilDone(silent);
  EXPECT_EQ(slow->GetError(), "");
  EXPECT_TRUE(silent->HasTimedOut());
}
