/*
 * Tests the local HTTP server with a real libcurl client against a small file in a temporary
 * folder. Fetch sends one request and gathers result, status, headers and body, and the tests
 * compare these with what the server was told to do. They cover ranges, answers made by hand,
 * deliberate faults and a quick end. The tests in the fixture share one curl handle for all their
 * requests, so connections may be reused between them.
 */
#include <curl/curl.h>

#include <chrono>

#include "engine/files/File.h"
#include "tests/support/HttpServer.h"
#include "tests/support/TempFolder.h"

namespace {

struct Fetched {
  CURLcode result;
  // Stays 0 when the connection ends before any response has come.
  long status = 0;
  std::string body;
  rt::HttpHeaders headers;
};

// libcurl passes 1 as the element size, so count is the number of bytes. Returning anything else
// than that number would abort the transfer.
size_t TakeBody(char* data, size_t, size_t count, void* body) {
  static_cast<std::string*>(body)->append(data, count);
  return count;
}

size_t TakeHeader(char* data, size_t, size_t count, void* headers) {
  std::string_view line(data, count);
  // The status line has no ": " and is skipped. The 4 stands for the separator and the closing
  // line break, two characters each: "ETag: x\r\n" has 9 characters with the colon at 4, which
  // leaves 9 - 4 - 4 = 1 for the value.
  if (size_t colon = line.find(": "); colon != std::string_view::npos)
    static_cast<rt::HttpHeaders*>(headers)->Add(std::string(line.substr(0, colon)),
                                                std::string(line.substr(colon + 2, count - colon - 4)));
  return count;
}

class LocalServerTest : public testing::Test {
 protected:
  // Each byte is the digit of its own offset, so the expected text of a range can be read off:
  // bytes 3-5 are "345".
  LocalServerTest() { folder.Write("a b/data.bin", "0123456789"); }
  ~LocalServerTest() override { curl_easy_cleanup(curl); }

  Fetched Fetch(std::string_view path, rt::HttpHeaders headers = {}, const char* method = "GET",
                const std::string& body = {}) {
    Fetched got;
    // Clears the options of the request before, among them pointers to its locals, but keeps open
    // connections.
    curl_easy_reset(curl);
    std::string url = server.GetUrl(path);
    curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl, CURLOPT_CUSTOMREQUEST, method);
    // The custom method only changes the word that is sent. Without this option curl would wait
    // for the body that a HEAD response announces but does not carry.
    curl_easy_setopt(curl, CURLOPT_NOBODY, std::string_view(method) == "HEAD" ? 1L : 0L);
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, TakeBody);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &got.body);
    curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, TakeHeader);
    curl_easy_setopt(curl, CURLOPT_HEADERDATA, &got.headers);
    curl_easy_setopt(curl, CURLOPT_TIMEOUT_MS, timeout);
    if (!body.empty()) {
      // The size must be set before the copy, which takes that many bytes.
      curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE, static_cast<long>(body.size()));
      curl_easy_setopt(curl, CURLOPT_COPYPOSTFIELDS, body.c_str());
    }
    curl_slist* lines = nullptr;
    for (auto& [name, value] : headers) lines = curl_slist_append(lines, (name + ": " + value).c_str());
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, lines);
    got.result = curl_easy_perform(curl);
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &got.status);
    // curl does not copy the list, so it may be freed only after the transfer.
    curl_slist_free_all(lines);
    return got;
  }

  // Declared before the server, so the folder exists when the server starts and outlives it.
  test::TempFolder folder;
  test::HttpServer server{folder.GetPath()};
  CURL* curl = curl_easy_init();
  long timeout = 10'000;
};

}  // namespace

TEST_F(LocalServerTest, ServesFilesWithRanges) {
  Fetched whole = Fetch("/a b/data.bin");
  EXPECT_EQ(whole.body, "0123456789");
  EXPECT_EQ(whole.headers.Get("accept-ranges"), "bytes");
  std::string tag = whole.headers.Get("ETag").value(), date = whole.headers.Get("Last-Modified").value();
  Fetched head = Fetch("/a b/data.bin", {}, "HEAD");
  EXPECT_EQ(head.headers.Get("Content-Length"), "10");
  EXPECT_EQ(head.headers.Get("ETag"), tag);

  // The known value is sent as If-Range: the current tag or date yields the part, an old tag the
  // whole file. Of the ten bytes, "-2" means the last two, 8 and 9, and "7-99" is cut to 7-9.
  // "10-" begins after the last byte and gives 416, while a malformed range is ignored.
  struct {
    const char* range;
    std::string known;
    int status;
    const char* body;
    const char* contentRange;
  } cases[] = {
      {"bytes=3-5", tag, 206, "345", "bytes 3-5/10"},
      {"bytes=8-", date, 206, "89", "bytes 8-9/10"},
      {"bytes=-2", "", 206, "89", "bytes 8-9/10"},
      {"bytes=7-99", "", 206, "789", "bytes 7-9/10"},
      {"bytes=3-5", "\"old\"", 200, "0123456789", nullptr},
      {"bytes=x", "", 200, "0123456789", nullptr},
      {"bytes=10-", "", 416, "416 Range Not Satisfiable\n", "bytes */10"},
  };
  for (auto& c : cases) {
    rt::HttpHeaders headers{{"Range", c.range}};
    if (!c.known.empty()) headers.Add("If-Range", c.known);
    Fetched part = Fetch("/a b/data.bin", headers);
    EXPECT_EQ(part.status, c.status) << c.range;
    EXPECT_EQ(part.body, c.body) << c.range;
    // "-" stands for a missing header on both sides of the comparison.
    EXPECT_EQ(part.headers.Get("Content-Range").value_or("-"), c.contentRange ? c.contentRange : "-");
  }
  // The new text is as long as the old one, so the length cannot give the change away; the old tag
  // has to stop matching.
  rt::File::ReplaceAllText(folder / "a b/data.bin", "abcdefghij");
  EXPECT_EQ(Fetch("/a b/data.bin", {{"Range", "bytes=3-5"}, {"If-Range", tag}}).body, "abcdefghij");
  EXPECT_EQ(Fetch("/none").status, 404);
  EXPECT_EQ(Fetch("/a b").status, 404);
  // Encoded dots mean a step up out of the served folder, which must end in 404 as well.
  EXPECT_EQ(Fetch("/%2e%2e/etc/passwd").status, 404);
  EXPECT_EQ(Fetch("/a b/data.bin", {}, "DELETE").status, 405);
}

TEST_F(LocalServerTest, AnswersByHandAndRemembers) {
  server.Answer("/api/*", {.status = 503, .body = "busy"});
  server.Answer("/api/echo", [](const rt::LocalRequest& request) {
    return rt::LocalAnswer{.body = request.method + request.query + request.body, .headers = {{"X-Own", "1"}}};
  });
  std::string big(200'000, 'b');  // large enough for "Expect: 100-continue"
  Fetched echo = Fetch("/api/echo?q=1", {{"Expect", "100-continue"}}, "POST", big);
  EXPECT_EQ(echo.body, "POSTq=1" + big);
  EXPECT_EQ(echo.headers.Get("x-own"), "1");
  // The handler's body is "GET" here, with no query or body, and the server cuts the range 0-1 out
  // of it as it does for files.
  EXPECT_EQ(Fetch("/api/echo", {{"Range", "bytes=0-1"}}).body, "GE");
  EXPECT_EQ(Fetch("/api/other").status, 503);
  auto requests = server.GetRequests("/api/*");
  // Two calls of echo and one of other, in the order of their arrival.
  ASSERT_EQ(requests.size(), 3u);
  EXPECT_EQ(requests[0].query, "q=1");
  EXPECT_EQ(requests[1].headers.Get("range"), "bytes=0-1");
  server.ForgetRequests();
  EXPECT_TRUE(server.GetRequests().empty());
}

TEST_F(LocalServerTest, MisbehavesOnDemand) {
  const char* path = "/a b/data.bin";
  // A promised length of 20 leaves curl ten bytes short, hence the partial file; with 5 it stops
  // after five bytes. At 200 bytes a second the ten bytes need about 50 ms, far below the normal
  // timeout.
  struct {
    rt::LocalFault fault;
    CURLcode result;
    int status;
    std::string body;
  } cases[] = {
      {{.status = 500}, CURLE_OK, 500, "500 Internal Server Error\n"},
      {{.delay = 10}, CURLE_OPERATION_TIMEDOUT, 0, ""},
      {{.drop = true}, CURLE_RECV_ERROR, 0, ""},
      {{.resetAfter = 4}, CURLE_RECV_ERROR, 200, "0123"},
      {{.stallAfter = 4}, CURLE_OPERATION_TIMEDOUT, 200, "0123"},
      {{.bytesPerSecond = 200}, CURLE_OK, 200, "0123456789"},
      {{.contentLength = 20}, CURLE_PARTIAL_FILE, 200, "0123456789"},
      {{.contentLength = 5}, CURLE_OK, 200, "01234"},
      {{.contentLength = -1}, CURLE_OK, 200, "0123456789"},
      {{.withoutRanges = true}, CURLE_OK, 200, "0123456789"},
  };
  for (auto& c : cases) {
    // The client tries again by itself when a connection that it had kept is dropped.
    server.Misbehave(path, c.fault, c.fault.drop ? 2 : 1);
    // The cases that should time out get a short limit, so that they cost 200 ms and not ten
    // seconds.
    timeout = c.result == CURLE_OPERATION_TIMEDOUT ? 200 : 10'000;
    Fetched got = Fetch(path, c.fault.withoutRanges ? rt::HttpHeaders{{"Range", "bytes=1-2"}} : rt::HttpHeaders());
    // Works only because c is a reference into the array.
    size_t index = &c - cases;
    EXPECT_EQ(got.result, c.result) << index;
    EXPECT_EQ(got.status, c.status) << index;
    EXPECT_TRUE(got.body.starts_with(c.body)) << index << got.body;
    timeout = 10'000;
    // A second, plain request shows that the fault has been used up and the server is back to
    // normal.
    EXPECT_EQ(Fetch(path).body, "0123456789") << index;
  }
  std::string tag = Fetch(path).headers.Get("ETag").value();
  // Given without a count, this lasts until Behave. Meanwhile the tag fetched before no longer
  // matches, so the whole file comes; afterwards it matches again.
  server.Misbehave("/a*", {.changed = true});
  EXPECT_EQ(Fetch(path, {{"Range", "bytes=1-2"}, {"If-Range", tag}}).status, 200);
  server.Behave();
  EXPECT_EQ(Fetch(path, {{"Range", "bytes=1-2"}, {"If-Range", tag}}).status, 206);
}

TEST_F(LocalServerTest, EndsAtOnceWithConnectionsOpen) {
  auto start = std::chrono::steady_clock::now();
  {
    rt::LocalServer other(folder.GetPath());
    std::string url = other.GetUrl("/a b/data.bin");
    std::string body;
    // Uses the handle directly because Fetch asks the fixture's server. The handle outlives the
    // inner block, so its kept connection is still open while the other server is destroyed, and
    // that must not hold the destructor up.
    curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, TakeBody);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &body);
    EXPECT_EQ(curl_easy_perform(curl), CURLE_OK);  // and keeps the connection
  }
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
}
