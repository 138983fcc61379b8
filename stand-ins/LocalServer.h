#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/net/HttpHeaders.h"

namespace rt {

struct LocalRequest {
  std::string method;
  std::string path;   // with its escapes resolved, "/a b.txt"
  std::string query;  // as it came, without "?"
  HttpHeaders headers;
  std::string body;
};

struct LocalAnswer {
  int status = 200;
  std::string body;
  HttpHeaders headers;
};

// What goes wrong with an answer. Body bytes are those of the answer itself, so of the range that was asked for.
struct LocalFault {
  int status = 0;                        // answers this status, with a short text in place of the body
  double delay = 0;                      // seconds before the answer begins
  bool drop = false;                     // resets the connection; many clients try again on a new one
  int64_t resetAfter = -1;               // resets the connection after so many body bytes
  int64_t stallAfter = -1;               // falls silent after so many body bytes, until the client leaves
  int64_t bytesPerSecond = 0;            // slows the body down
  std::optional<int64_t> contentLength;  // states this length; none at all when negative
  bool withoutRanges = false;            // ignores "Range" and does not offer it
  bool changed = false;                  // the file counts as another one: new ETag and date
};

// An HTTP/1.1 server on a free port of this machine: it serves the files of a folder (GET and HEAD, with ranges,
// If-Range, ETag and Last-Modified) and answers written by hand, misbehaves on demand and remembers what it was asked.
// It is there on return of the constructor; the destructor ends all connections. Every member may be called at any time
// from any thread.
//
//   rt::LocalServer server(folder);
//   server.Answer("/api/version", {.body = R"({"code":0})"});
//   server.Misbehave("/big.zip", {.resetAfter = 100'000}, 2);   // the next two requests for it
class LocalServer {
 public:
  using Handler = std::function<LocalAnswer(const LocalRequest&)>;

  explicit LocalServer(std::string folder = {});
  ~LocalServer();
  LocalServer(const LocalServer&) = delete;

  int GetPort() const;
  // The address of a path, "http://127.0.0.1:port/path"; what an address cannot hold is escaped.
  std::string GetUrl(std::string_view path = "/") const;

  // Goes before the folder's files. A body of status 200 is served as a file's would be, with ranges and an ETag. A
  // path that ends in "*" stands for all that begin so; the exact one goes first.
  void Answer(std::string path, LocalAnswer answer);
  // Called on the connection's own thread, for any method.
  void Answer(std::string path, Handler handler);
  // For the next so many requests of this path ("*" as above), or until Behave(). The latest call goes first.
  void Misbehave(std::string path, LocalFault fault, int times = -1);
  void Behave();

  // In the order of their arrival, each noted before it is answered.
  std::vector<LocalRequest> GetRequests(std::string_view path = "*") const;
  void ForgetRequests();

 private:
  class Core;
  std::unique_ptr<Core> _core;
};

}  // namespace rt
