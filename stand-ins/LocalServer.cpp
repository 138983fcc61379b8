/*
 * Runs a small HTTP server on a loopback socket, with one thread that accepts clients and one for
 * each connection. A connection thread loops: it reads a request, notes it and picks its fault,
 * waits or resets if the fault says so, makes a reply from a handler or a file, and sends it with
 * the faults of the body applied. Handlers, faults and noted requests are shared with the calling
 * threads and are touched only under one mutex. Closing fires an event that ends accepting and
 * waiting, then shuts the sockets down and joins the threads.
 */
#include "stand-ins/LocalServer.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <linux/sockios.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/sendfile.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <zlib.h>

#include <list>
#include <map>
#include <thread>

#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/files/FileHandle.h"
#include "engine/files/Path.h"
#include "engine/text/DateTime.h"

namespace rt {
namespace {

// Checked before each receive, so the input can pass it by up to one buffer.
constexpr size_t MaxHeadSize = 64 << 10;

// An answer ready to be sent: its body is a text or a stretch of a file.
struct Reply {
  int status = 200;
  HttpHeaders headers;
  std::string text;
  // SendBody takes the text instead when this is below zero.
  FileHandle file;
  // The stretch to send, of the text or the file alike; ApplyRange narrows it.
  int64_t start = 0;
  int64_t length = 0;
};

const char* Reason(int status) {
  static const std::map<int, const char*> reasons = {
      {200, "OK"},
      {204, "No Content"},
      {206, "Partial Content"},
      {301, "Moved Permanently"},
      {302, "Found"},
      {304, "Not Modified"},
      {400, "Bad Request"},
      {401, "Unauthorized"},
      {403, "Forbidden"},
      {404, "Not Found"},
      {405, "Method Not Allowed"},
      {411, "Length Required"},
      {416, "Range Not Satisfiable"},
      {500, "Internal Server Error"},
      {503, "Service Unavailable"},
  };
  const auto found = reasons.find(status);
  // A status without an entry still gets a well-formed line, such as "HTTP/1.1 418 Status".
  return found == reasons.end() ? "Status" : found->second;
}

bool MatchesPath(std::string_view path, std::string_view pattern) {
  // "/a*" matches "/a" as well as "/abc", and "*" alone matches every path.
  return pattern.ends_with('*') ? path.starts_with(pattern.substr(0, pattern.size() - 1)) : path == pattern;
}

// "bytes=first-last", "bytes=first-" or "bytes=-count". None: no range, or one that is to be ignored.
std::optional<std::pair<int64_t, int64_t>> ParseRange(std::string_view text, int64_t length) {
  if (!text.starts_with("bytes=") || text.find(',') != std::string_view::npos) return {};
  text.remove_prefix(6);
  size_t dash = text.find('-');
  if (dash == std::string_view::npos) return {};
  // -1 stands for a number that is missing or unreadable.
  auto number = [](std::string_view digits) { return TryParse<int64_t>(digits, 0).value_or(-1); };
  int64_t first = number(text.substr(0, dash)), last = number(text.substr(dash + 1));
  // Results are half-open. Of 1000 bytes, "bytes=-200" gives 800 to 1000, and a count above the
  // length starts at 0.
  if (first < 0) return last < 0 ? std::nullopt : std::optional(std::pair(std::max<int64_t>(length - last, 0), length));
  // Nothing after the dash means up to the end; something unreadable there voids the range.
  if (last < 0 && dash + 1 < text.size()) return {};
  // "bytes=0-99" gives 0 to 100. The start may lie at or past the end, which ApplyRange answers
  // with 416.
  return std::pair(first, last < 0 ? length : std::min(last + 1, length));
}

}  // namespace

class LocalServer::Core {
 public:
  explicit Core(std::string folder) : _folder(std::move(folder)) {
    _closing = eventfd(0, EFD_CLOEXEC);
    _listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* any = reinterpret_cast<sockaddr*>(&address);
    // The port was left at zero, so the system picks a free one, and getsockname reads back which.
    if (bind(_listener, any, size) != 0 || listen(_listener, 256) != 0 ||
        getsockname(_listener, any, &size) != 0)
      throw SocketException(std::string("No local server: ") + strerror(errno));
    port = ntohs(address.sin_port);
    // Starts last, when the sockets and the port are set. Clients that connect earlier wait in the
    // listen queue.
    _accepting = std::thread([this] { Accept(); });
  }

  ~Core() {
    // Nobody reads the event, so it stays signalled and ends later waits too.
    eventfd_write(_closing, 1);
    _accepting.join();
    {
      // Shutting down wakes threads that are blocked in receiving or sending. The lock must be
      // free again before the joins, because each ending thread takes it to clear its socket.
      std::lock_guard lock(_mutex);
      for (Connection& connection : _connections)
        if (connection.socket >= 0) shutdown(connection.socket, SHUT_RDWR);
    }
    // Nobody adds connections any more.
    for (Connection& connection : _connections) connection.thread.join();
  }

  template <class Use>
  auto Locked(Use use) {
    // The plain auto return type yields a copy, so no reference to guarded data gets out through
    // the result.
    std::lock_guard lock(_mutex);
    return use();
  }

  struct Fault {
    std::string path;
    LocalFault fault;
    // Counts down while above zero; any other value lasts until the faults are cleared.
    int times;
  };
  // Set before any thread starts and unchanged afterwards, so it is read without the lock.
  int port = 0;
  // Under the lock.
  std::vector<std::pair<std::string, Handler>> handlers;
  std::vector<Fault> faults;
  std::vector<LocalRequest> requests;

 private:
  struct Connection {
    // Set to -1 by the connection's own thread as its last step, which tells the others that it
    // can be joined.
    FileHandle socket;
    std::thread thread;
  };

  // False when the server closes, or when the client of the given socket has left.
  bool Wait(double seconds, int socket) {
    // A client that closes only its sending side counts as having left, too.
    pollfd waits[] = {{_closing, POLLIN, 0}, {socket, POLLRDHUP, 0}};
    // Very long waits, INFINITY included, become poll's endless -1 and so never overflow the int.
    // Rounding up keeps a wait below a millisecond from becoming none.
    int milliseconds = seconds > 1e6 ? -1 : static_cast<int>(std::ceil(seconds * 1000));
    return poll(waits, 2, milliseconds) == 0;
  }

  void Accept() {
    // A client that leaves early must not end the process. Connection threads inherit this.
    sigset_t pipe;
    sigemptyset(&pipe);
    sigaddset(&pipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe, nullptr);
    while (true) {
      pollfd waits[] = {{_closing, POLLIN, 0}, {_listener, POLLIN, 0}};
      poll(waits, 2, -1);
      if (waits[0].revents) return;
      int socket = accept4(_listener, nullptr, nullptr, SOCK_CLOEXEC);
      if (socket < 0) continue;
      int on = 1;
      // Lets the small pieces of a slowed body leave at once.
      setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
      std::lock_guard lock(_mutex);
      // Ended connections are cleared away when the next client comes. Joining under the lock
      // cannot block for long, as a thread that has set -1 and released the lock has nothing left
      // to do.
      std::erase_if(_connections, [](Connection& old) {
        if (old.socket >= 0) return false;
        old.thread.join();
        return true;
      });
      // The thread keeps a reference to this entry, which a list leaves valid while other entries
      // come and go.
      Connection& connection = _connections.emplace_back(socket);
      // The lock held here keeps a quick thread from marking its entry as ended before its handle
      // is stored.
      connection.thread = std::thread([this, &connection, socket] {
        Serve(socket);
        std::lock_guard ending(_mutex);
        connection.socket = -1;
      });
    }
  }

  void Serve(int socket) {
    // Lives as long as the connection, since a client may send the next request before it has the
    // answer to this one.
    std::string input;
    while (auto request = ReadRequest(socket, input)) {
      // Noted before any delay, so the request is listed and its fault used up even if the client
      // gives up.
      LocalFault fault = Note(*request);
      if (fault.delay > 0 && !Wait(fault.delay, socket)) return;
      if (fault.drop) return Reset(socket);
      Reply reply = MakeReply(*request, fault);
      if (!Send(socket, *request, reply, fault)) return;
    }
  }

  void Reset(int socket) {
    // What was sent arrives first, so that the client has exactly the bytes that the fault names.
    int waiting = 0;
    while (ioctl(socket, SIOCOUTQ, &waiting) == 0 && waiting > 0)
      if (!Wait(0.001, socket)) break;
    // Lingering for zero seconds makes the later close send a reset in place of an orderly end.
    linger hard = {1, 0};
    setsockopt(socket, SOL_SOCKET, SO_LINGER, &hard, sizeof hard);
  }

  static bool Receive(int socket, std::string& input) {
    char buffer[16384];
    ssize_t count = recv(socket, buffer, sizeof buffer, 0);
    if (count > 0) input.append(buffer, static_cast<size_t>(count));
    // False both for an orderly end and for an error.
    return count > 0;
  }

  static bool SendText(int socket, std::string_view text, int flags = 0) {
    while (!text.empty()) {
      // May take only a part, hence the loop. sendfile has no such flag and relies on the signal
      // being blocked in Accept.
      ssize_t count = send(socket, text.data(), text.size(), flags | MSG_NOSIGNAL);
      if (count <= 0) return false;
      text.remove_prefix(static_cast<size_t>(count));
    }
    return true;
  }

  // None when the client has left or sends what is no request. What follows the request stays in the input.
  static std::optional<LocalRequest> ReadRequest(int socket, std::string& input) {
    size_t end;
    while ((end = input.find("\r\n\r\n")) == std::string::npos)
      if (input.size() > MaxHeadSize || !Receive(socket, input)) return {};
    // Includes the line end of the last header, so that each call of line() finds one.
    std::string_view head(input.data(), end + 2);
    auto line = [&] {
      size_t length = head.find("\r\n");
      std::string_view text = head.substr(0, length);
      head.remove_prefix(length + 2);
      return text;
    };
    LocalRequest request;
    std::string_view first = line();
    size_t space = first.find(' '), last = first.rfind(' ');
    // Two separate spaces are needed, so "GET /" without a version is refused.
    if (space == std::string_view::npos || last <= space) return {};
    request.method = first.substr(0, space);
    std::string_view target = first.substr(space + 1, last - space - 1);
    size_t mark = std::min(target.find('?'), target.size());
    // Split before unescaping, so an escaped "?" stays in the path: "/a%3Fb?x=1" gives "/a?b" and
    // "x=1".
    request.path = UnescapeUrl(target.substr(0, mark));
    if (mark < target.size()) request.query = target.substr(mark + 1);
    while (!head.empty()) {
      std::string_view text = line();
      // A line without a colon becomes a name with an empty value.
      size_t colon = std::min(text.find(':'), text.size());
      std::string_view value = text.substr(std::min(colon + 1, text.size()));
      value.remove_prefix(std::min(value.find_first_not_of(' '), value.size()));
      request.headers.Add(std::string(text.substr(0, colon)), std::string(value));
    }
    // The views above point into the input, so it is cut only after all parts are copied.
    input.erase(0, end + 4);
    // Bodies without a stated length are not read. Their end would be unknown, so the connection
    // ends as well.
    if (request.headers.Get("Transfer-Encoding")) {
      SendText(socket, "HTTP/1.1 411 Length Required\r\nContent-Length: 0\r\nConnection: close\r\n\r\n");
      return {};
    }
    size_t length = strtoull(request.headers.Get("Content-Length").value_or("0").c_str(), nullptr, 10);
    // Such a client may hold its body back until it is told to go on.
    if (length > input.size() && request.headers.Get("Expect")) SendText(socket, "HTTP/1.1 100 Continue\r\n\r\n");
    while (input.size() < length)
      if (!Receive(socket, input)) return {};
    request.body = input.substr(0, length);
    input.erase(0, length);
    return request;
  }

  LocalFault Note(const LocalRequest& request) {
    std::lock_guard lock(_mutex);
    requests.push_back(request);
    // Goes from the newest to the oldest and stops at the first match, so one request gets one
    // fault at most.
    for (size_t i = faults.size(); i-- > 0;) {
      if (!MatchesPath(request.path, faults[i].path)) continue;
      LocalFault fault = faults[i].fault;
      // With times at 2, the first match leaves 1 and the second removes the entry; the copy above
      // outlives it.
      if (faults[i].times > 0 && --faults[i].times == 0) faults.erase(faults.begin() + i);
      return fault;
    }
    return {};
  }

  static Reply Plain(int status) {
    Reply reply;
    reply.status = status;
    reply.text = std::to_string(status) + " " + Reason(status) + "\n";
    reply.length = static_cast<int64_t>(reply.text.size());
    reply.headers.Add("Content-Type", "text/plain");
    return reply;
  }

  Reply MakeReply(const LocalRequest& request, const LocalFault& fault) {
    // Goes before everything else, so the handler is not even called.
    if (fault.status) return Plain(fault.status);
    // The handler is copied under the lock but called outside it, so it may call the server
    // itself, and a slow one holds up no other connection.
    Handler handler = Locked([&] {
      const Handler* found = nullptr;
      size_t best = 0;
      for (auto& [path, candidate] : handlers) {
        // Longer patterns outrank shorter ones: for "/api/v1", "/api/v*" with 7 beats "*" with 1.
        size_t rank = path == request.path ? path.size() + 1 : path.size();
        if (MatchesPath(request.path, path) && rank >= best) best = rank, found = &candidate;
      }
      return found ? *found : Handler();
    });
    Reply reply;
    if (handler) {
      LocalAnswer answer;
      try {
        answer = handler(request);
      } catch (...) {
        LogException(std::current_exception());
        return Plain(500);
      }
      reply.status = answer.status;
      reply.headers = std::move(answer.headers);
      reply.text = std::move(answer.body);
      reply.length = static_cast<int64_t>(reply.text.size());
      // The tag comes from the body's bytes, so a changed answer gets another tag and If-Range can
      // notice it. A tag from the handler is kept.
      if (reply.status == 200 && !reply.headers.Get("ETag")) {
        auto* bytes = reinterpret_cast<const Bytef*>(reply.text.data());
        reply.headers.Add("ETag", fmt::format("\"{:x}\"", crc32_z(0, bytes, reply.text.size())));
      }
    } else if (request.method != "GET" && request.method != "HEAD") {
      return Plain(405);
    } else if (!OpenFile(request.path, reply)) {
      return Plain(404);
    }
    // Must come before the range is applied, so that an If-Range with the old tag or date fails
    // and the whole body is sent.
    if (fault.changed) {
      reply.headers.Set("ETag", "\"changed\"");
      reply.headers.Set("Last-Modified", DateTime::UtcNow().ToText("r"));
    }
    if (reply.status == 200 && !fault.withoutRanges) ApplyRange(request, reply);
    return reply;
  }

  bool OpenFile(std::string_view path, Reply& reply) const {
    // Without its leading slashes the path is relative to the folder. An empty folder name means
    // that no files are served.
    path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
    if (_folder.empty() || !Path::StaysInside(path)) return false;
    reply.file = open(Path::Combine(_folder, path).c_str(), O_RDONLY | O_CLOEXEC);
    struct stat info;
    // Opening a directory for reading succeeds, so the type is checked too.
    if (reply.file < 0 || fstat(reply.file, &info) != 0 || !S_ISREG(info.st_mode)) return false;
    reply.length = info.st_size;
    reply.headers.Add("Content-Type", "application/octet-stream");
    reply.headers.Add("Last-Modified", DateTime::FromUnixSeconds(info.st_mtime).ToText("r"));
    reply.headers.Add("ETag", fmt::format("\"{:x}-{:x}-{:x}\"", info.st_size, info.st_ino,
                                          info.st_mtim.tv_sec * 1'000'000'000 + info.st_mtim.tv_nsec));
    return true;
  }

  static void ApplyRange(const LocalRequest& request, Reply& reply) {
    reply.headers.Add("Accept-Ranges", "bytes");
    auto range = ParseRange(request.headers.Get("Range").value_or(""), reply.length);
    if (!range || request.method != "GET") return;
    // A tag or date that matches neither header means that the client holds part of another
    // content, so it gets everything with status 200.
    if (auto known = request.headers.Get("If-Range");
        known && known != reply.headers.Get("ETag") && known != reply.headers.Get("Last-Modified"))
      return;
    auto [start, end] = *range;
    std::string whole = std::to_string(reply.length);
    // For example "bytes=1000-" of 1000 bytes. The reply is replaced as a whole, which is why its
    // length was saved above.
    if (start >= end) {
      reply = Plain(416);
      reply.headers.Add("Content-Range", "bytes */" + whole);
      return;
    }
    reply.status = 206;
    // The header's end is inclusive: 0 to 100 of 1000 reads "bytes 0-99/1000".
    reply.headers.Add("Content-Range", fmt::format("bytes {}-{}/{}", start, end - 1, whole));
    reply.start = start;
    reply.length = end - start;
  }

  // False when the connection is to end.
  bool Send(int socket, const LocalRequest& request, Reply& reply, const LocalFault& fault) {
    std::string head = fmt::format("HTTP/1.1 {} {}\r\n", reply.status, Reason(reply.status));
    for (auto& [name, value] : reply.headers) head.append(name).append(": ").append(value).append("\r\n");
    // May differ from what is really sent. A negative value leaves the header out.
    int64_t stated = fault.contentLength.value_or(reply.length);
    if (stated >= 0 && !reply.headers.Get("Content-Length")) head += fmt::format("Content-Length: {}\r\n", stated);
    // With a length set by the fault, the client cannot tell where the next answer would begin, so
    // the connection ends.
    bool closes = fault.contentLength || EqualsIgnoringCase(request.headers.Get("Connection").value_or(""), "close");
    if (closes) head += "Connection: close\r\n";
    head += "\r\n";
    bool withBody = request.method != "HEAD" && reply.status != 204 && reply.status != 304;
    // HEAD still states the length above, but sends no body.
    int64_t length = withBody ? reply.length : 0;
    // What is not held back goes out with the first bytes of the body.
    bool waits = fault.stallAfter == 0 || fault.resetAfter == 0;
    // If the body stalls or resets at byte 0, nothing would follow to push the head out, so it is
    // sent at once.
    if (!SendText(socket, head, length > 0 && !waits ? MSG_MORE : 0)) return false;
    int64_t sent = 0;
    while (sent < length) {
      // Met exactly, because each piece is cut at the next limit below; the default of -1 is never
      // met.
      if (sent == fault.stallAfter) {
        Wait(INFINITY, socket);
        return false;
      }
      if (sent == fault.resetAfter) break;
      int64_t count = length - sent;
      for (int64_t limit : {fault.stallAfter, fault.resetAfter})
        if (limit > sent) count = std::min(count, limit - sent);
      // Slowed bodies go in pieces of about a hundredth of a second: 1000 bytes per second gives
      // 10 bytes, then 0.01 seconds of waiting. Below 100 per second it is one byte at a time.
      if (fault.bytesPerSecond > 0) count = std::min(count, std::max<int64_t>(fault.bytesPerSecond / 100, 1));
      if (!SendBody(socket, reply, reply.start + sent, count)) return false;
      sent += count;
      if (fault.bytesPerSecond > 0 && !Wait(static_cast<double>(count) / fault.bytesPerSecond, socket)) return false;
    }
    // Also reached when the body is shorter than the limit: resetAfter 100 with 50 bytes resets
    // after those 50.
    if (fault.resetAfter >= 0) {
      Reset(socket);
      return false;
    }
    return !closes;
  }

  static bool SendBody(int socket, const Reply& reply, int64_t start, int64_t count) {
    if (reply.file < 0)
      return SendText(socket,
                      std::string_view(reply.text).substr(static_cast<size_t>(start), static_cast<size_t>(count)));
    off_t offset = start;
    // sendfile moves the offset on by itself. A result of zero, as when the file has shrunk, ends
    // the connection, since the stated length can no longer be met.
    while (offset < start + count)
      if (sendfile(socket, reply.file, &offset, static_cast<size_t>(start + count - offset)) <= 0) return false;
    return true;
  }

  const std::string _folder;
  FileHandle _closing;
  FileHandle _listener;
  std::thread _accepting;
  std::mutex _mutex;
  std::list<Connection> _connections;
};

LocalServer::LocalServer(std::string folder) : _core(std::make_unique<Core>(std::move(folder))) {}
LocalServer::~LocalServer() = default;

int LocalServer::GetPort() const { return _core->port; }

std::string LocalServer::GetUrl(std::string_view path) const {
  return fmt::format("http://127.0.0.1:{}{}{}", _core->port, path.starts_with('/') ? "" : "/",
                     EscapeUrl(path, "/!$&'()*+,;=:@?"));
}

void LocalServer::Answer(std::string path, LocalAnswer answer) {
  // Each request gets its own copy, which MakeReply may then move from.
  Answer(std::move(path), [answer = std::move(answer)](const LocalRequest&) { return answer; });
}

void LocalServer::Answer(std::string path, Handler handler) {
  _core->Locked([&] {
    // An answer for the same path text replaces the earlier one; the comparison comes before the
    // path is moved away.
    std::erase_if(_core->handlers, [&](auto& old) { return old.first == path; });
    _core->handlers.emplace_back(std::move(path), std::move(handler));
  });
}

void LocalServer::Misbehave(std::string path, LocalFault fault, int times) {
  // Added at the back, where Note begins its search.
  _core->Locked([&] { _core->faults.push_back({std::move(path), fault, times}); });
}

void LocalServer::Behave() {
  // Requests that have already picked their fault keep their copy of it.
  _core->Locked([&] { _core->faults.clear(); });
}

std::vector<LocalRequest> LocalServer::GetRequests(std::string_view path) const {
  // Returns copies, so the result stays valid while new requests arrive.
  return _core->Locked([&] {
    std::vector<LocalRequest> found;
    for (const LocalRequest& request : _core->requests)
      if (MatchesPath(request.path, path)) found.push_back(request);
    return found;
  });
}

void LocalServer::ForgetRequests() {
  _core->Locked([&] { _core->requests.clear(); });
}

}  // namespace rt
