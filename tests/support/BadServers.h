#pragma once
#include <string>
#include <vector>

#include "stand-ins/LocalServer.h"

namespace test {

// One way to answer a GET with something that is not the file. No downloader may take it for success.
struct BadServer {
  const char* what;
  rt::LocalAnswer answer;
  rt::LocalFault fault;
  // The answer looks sound: only a downloader that knows the file's size, hash or form can tell that it is wrong.
  bool looksSound = false;

  // From now on the path is answered in this way. A HEAD is told of `content`, with the same fault.
  void Serve(rt::LocalServer& server, const std::string& path, const std::string& content) const {
    server.Answer(path, [answer = answer, content](const rt::LocalRequest& request) {
      return request.method == "HEAD" ? rt::LocalAnswer{.body = content} : answer;
    });
    server.Misbehave(path, fault);
  }
};

// The table for a file of this content, which has more than 100 bytes. Two servers fall silent: shorten the time-out.
inline std::vector<BadServer> BadServers(const std::string& content) {
  const std::string page = "<html>Please log in</html>";
  return {
      {"503", {503, page}},
      {"300", {300, page}},
      {"302 to nowhere", {302, page}},
      {"304", {304, ""}},
      {"packed unasked", {200, std::string(content.size(), 'z'), {{"Content-Encoding", "gzip"}}}},
      {"a part unasked",
       {206, content.substr(50, 50), {{"Content-Range", "bytes 50-99/" + std::to_string(content.size())}}}},
      {"cut off", {200, content}, {.resetAfter = 100}},
      {"silent from the start", {200, content}, {.delay = 60}},
      {"silent in the body", {200, content}, {.stallAfter = 100}},
      {"the largest length", {200, content}, {.contentLength = INT64_MAX}},
      {"a login page", {200, page, {{"Content-Type", "text/html"}}}, {}, true},
  };
}

}  // namespace test
