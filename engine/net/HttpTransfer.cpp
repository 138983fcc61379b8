/*
 * Carries one HTTP request through libcurl's multi interface and reports head, body and end to a
 * listener. Begin configures the handle and adds it to the network's connections; curl then calls
 * back with header lines, which are gathered into a head, and with body parts. Errors thrown in a
 * callback are kept as a refusal text, curl is told to stop, and Finish turns its result into the
 * transfer's end. Each header line, body part or progress in sending restarts the silence clock.
 */
#include "engine/net/HttpTransfer.h"

#include <curl/curl.h>

#include <charconv>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/core/text/Text.h"
#include "engine/net/Network.h"

namespace rt {
namespace {

// What an address is made of stays. It may hold blanks and letters of every script, as those of content do.
constexpr std::string_view kAddressSigns = "!\"#$%&'()*+,/:;<=>?@[\\]^`{|}";

// A redirecting status without a Location leads nowhere, so it counts as a final answer.
bool IsRedirection(const TransferHead& head) {
  static constexpr int statuses[] = {301, 302, 303, 307, 308};
  return std::ranges::count(statuses, head.status) && head.headers.Get("Location");
}

}  // namespace

void HttpTransfer::Begin() {
  _handle = Network::NewHandle();
  SetUp();
  // Starts the silence clock before the transfer is watched, so the first check has a time to
  // count from.
  NoteLife();
  Network::Get().AddWatched(this);
  curl_multi_add_handle(Network::Get().GetConnections(), _handle);
}

// Curl copies the strings set here but neither the body nor the header list, so both must stay in
// place while the handle is in use. A request that begins with https may be redirected only to
// https.
void HttpTransfer::SetUp() {
  auto set = [this](CURLoption option, auto value) { curl_easy_setopt(_handle, option, value); };
  set(CURLOPT_URL, EscapeUrl(_request.url, kAddressSigns).c_str());
  set(CURLOPT_PROTOCOLS_STR, "http,https");
  set(CURLOPT_REDIR_PROTOCOLS_STR, EqualsIgnoringCase(_request.url.substr(0, 6), "https:") ? "https" : "http,https");
  set(CURLOPT_FOLLOWLOCATION, _request.followsRedirections ? 1L : 0L);
  set(CURLOPT_MAXREDIRS, 32L);
  set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
  set(CURLOPT_BUFFERSIZE, 256L << 10);
  set(CURLOPT_TIMEOUT_MS, static_cast<long>(std::ceil(_request.timeout * 1000)));
  set(CURLOPT_PRIVATE, this);
  set(CURLOPT_HEADERFUNCTION, &OnHeaderLine);
  set(CURLOPT_HEADERDATA, this);
  set(CURLOPT_WRITEFUNCTION, &OnBodyPart);
  set(CURLOPT_WRITEDATA, this);

  if (_request.method == "HEAD") {
    set(CURLOPT_NOBODY, 1L);
  } else if (_request.method == "POST" || _request.method == "PUT" || !_request.body.empty()) {
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(_request.body.size()));
    set(CURLOPT_POSTFIELDS, reinterpret_cast<const char*>(_request.body.data()));
    set(CURLOPT_POST, 1L);
    // PUT and other methods with a body use curl's POST machinery, with just the method's name
    // replaced.
    if (_request.method != "POST") set(CURLOPT_CUSTOMREQUEST, _request.method.c_str());
  } else if (_request.method != "GET") {
    set(CURLOPT_CUSTOMREQUEST, _request.method.c_str());
  }
  curl_slist* lines = nullptr;
  // A header without value is sent as one, which curl writes with a semicolon.
  for (auto& [name, value] : _request.headers)
    lines = curl_slist_append(lines, (value.empty() ? name + ";" : name + ": " + value).c_str());
  // Asks for an unpacked body unless the caller has named encodings of its own.
  if (!_request.headers.Get("Accept-Encoding")) lines = curl_slist_append(lines, "Accept-Encoding: identity");
  set(CURLOPT_HTTPHEADER, lines);
  _headerLines = lines;
}

// Returns the seconds left: with a silence timeout of 60 and the last sign of life 45 seconds ago,
// 15. At zero or below the transfer is ended as timed out.
double HttpTransfer::CheckSilence(std::chrono::steady_clock::time_point now) {
  curl_off_t sent = 0;
  curl_easy_getinfo(_handle, CURLINFO_SIZE_UPLOAD_T, &sent);
  // No callback here tells of sent bytes, so an upload shows life by its count having changed
  // since the last check.
  if (std::exchange(_sent, sent) != sent) NoteLife();
  double left = _request.silenceTimeout - std::chrono::duration<double>(now - _lastLife).count();
  if (left <= 0) Finish(CURLE_OPERATION_TIMEDOUT);
  return left;
}

void HttpTransfer::Drop() {
  if (_handle) {
    // The handle leaves the watch and the connections before it is freed, and the header list it
    // points to goes last. A second call finds no handle and does nothing.
    Network::Get().RemoveWatched(this);
    curl_multi_remove_handle(Network::Get().GetConnections(), _handle);
    curl_easy_cleanup(std::exchange(_handle, nullptr));
    curl_slist_free_all(static_cast<curl_slist*>(std::exchange(_headerLines, nullptr)));
  }
}

// Curl calls this once per header line, with the line's end still attached. Any return value other
// than the given size stops the transfer with a write error.
size_t HttpTransfer::OnHeaderLine(char* data, size_t, size_t size, void* transfer) {
  auto* self = static_cast<HttpTransfer*>(transfer);
  self->NoteLife();
  std::string_view line(data, size);
  while (line.ends_with('\n') || line.ends_with('\r')) line.remove_suffix(1);
  try {
    self->TakeHeaderLine(line);
    return size;
  } catch (const std::exception& error) {
    self->_refusal = error.what();
    return 0;
  }
}

void HttpTransfer::TakeHeaderLine(std::string_view line) {
  if (line.empty()) return EndHead();
  if (line.starts_with("HTTP/")) {
    // Each status line starts a new head, so lines of an interim answer or a redirection do not
    // mix with those of the final one.
    _head = {};
    _head.statusLine = line;
    // In "HTTP/1.1 404 Not Found" the blank is at 8, so the number is read from 9. Without a
    // blank, npos + 1 wraps to 0 and no number is found.
    size_t space = std::min(line.find(' ') + 1, line.size());
    std::from_chars(line.data() + space, line.data() + line.size(), _head.status);
  } else if (size_t colon = line.find(':'); colon != std::string_view::npos) {
    std::string_view value = line.substr(colon + 1);
    // A value of nothing but blanks becomes empty, as npos is cut to its size.
    value.remove_prefix(std::min(value.find_first_not_of(" \t"), value.size()));
    _head.headers.Add(std::string(line.substr(0, colon)), std::string(value));
  }
}

void HttpTransfer::EndHead() {
  // Interim answers below 200 and redirections that curl will follow are not shown to the
  // listener.
  if (_head.status < 200 || (_request.followsRedirections && IsRedirection(_head))) return;
  // With a Transfer-Encoding the stated length does not describe the body, so it is left unset.
  if (auto length = _head.headers.Get("Content-Length"); length && !_head.headers.Get("Transfer-Encoding"))
    std::from_chars(length->data(), length->data() + length->size(), _head.length);
  if (_head.IsSuccess() && _request.method != "HEAD") CheckHead();
  GetListener().OnHead(std::exchange(_head, {}));
}

// Refuses a success whose body would not be what was asked for: a part without a Range request, or
// packed bytes that the caller did not agree to. "Identity, GZIP" is lowered, split and trimmed,
// and its second word throws.
void HttpTransfer::CheckHead() const {
  if (_head.status == 206 && !_request.headers.Get("Range"))
    throw InvalidDataException("The server sent only a part of what was asked for");
  if (_request.takesPacked || _request.headers.Get("Accept-Encoding")) return;
  // Servers put other words there too, such as "UTF-8", which pack nothing.
  for (std::string packing : Split(ToLower(_head.headers.Get("Content-Encoding").value_or("")), ","))
    for (std::string_view known : {"gzip", "x-gzip", "deflate", "compress", "br", "zstd"})
      if (Trim(packing) == known) throw InvalidDataException("The server sent its answer packed with " + packing);
}

size_t HttpTransfer::OnBodyPart(char* data, size_t, size_t size, void* transfer) {
  auto* self = static_cast<HttpTransfer*>(transfer);
  try {
    self->GetListener().OnBody({reinterpret_cast<const uint8_t*>(data), size});
    self->NoteLife();
    return size;
  } catch (const std::exception& error) {
    // As with header lines, the text is kept for Finish, and 0 makes curl report a write error.
    self->_refusal = error.what();
    return 0;
  }
}

// Takes a curl result code. A write error stems from a callback that returned 0, so the kept
// refusal text is passed on instead of curl's own.
void HttpTransfer::Finish(int result) {
  switch (result) {
    case CURLE_OK:
      return End(TransferEnd::Whole);
    case CURLE_WRITE_ERROR:
      return End(TransferEnd::Refused, std::move(_refusal));
    case CURLE_OPERATION_TIMEDOUT:
      return End(TransferEnd::TimedOut, "request timeout");
    default:
      return End(TransferEnd::Failed, curl_easy_strerror(static_cast<CURLcode>(result)));
  }
}

}  // namespace rt
