/*
 * Reads from an answer's headers which version of a file the server has, how large it is and which
 * part was sent. The tag found here can go back to the server through AskForRange, so that a later
 * request continues the same version. Separate checks spot a web page that came in place of a
 * file.
 */
#include "services/zqv/dl/common/RemoteFile.h"

#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/files/Path.h"

namespace ZQV::Impl::DL {

static bool IsNeverPage(const std::string& path) {
  constexpr std::string_view kNoPages[] = {".png", ".jpg", ".jpeg", ".mp4",  ".webm",  ".ogg",
                                           ".mp3", ".wav", ".zip",  ".json", ".bundle"};
  // The extension is compared in lower case and with its dot. Paths with an extension outside the
  // list are never reported as replaced by a page.
  return std::ranges::count(kNoPages, rt::ToLower(rt::Path::GetExtension(path))) > 0;
}

RemoteFile RemoteFile::Read(const rt::WebRequest& request) {
  const rt::HttpHeaders headers = request.GetResponseHeaders();
  auto header = [&](const char* name) { return headers.Get(name).value_or(""); };
  RemoteFile file;
  file.takesRanges = header("Accept-Ranges").find("bytes") != std::string::npos;
  file.isWebPage = rt::ToLower(header("Content-Type")).starts_with("text/html");
  file.isPart = request.GetResponseCode() == 206;
  if (file.isPart) {
    // "bytes 300-999/1000"
    std::string range = header("Content-Range");
    size_t unit = range.find(' '), dash = range.find('-'), slash = range.find('/');
    // In the example the marks are at 5, 9 and 13, which gives start 300 and size 1000. A missing
    // mark is npos, the largest value, and fails the test. A total of "*" does not parse and
    // leaves the size at -1.
    if (unit < dash && dash < slash && slash != std::string::npos) {
      file.start = rt::TryParse<int64_t>(range.substr(unit + 1, dash - unit - 1)).value_or(-1);
      file.size = rt::TryParse<int64_t>(range.substr(slash + 1)).value_or(-1);
    } else {
      // No real offset equals -1, so a part without a readable range cannot pass for the expected
      // one.
      file.start = -1;
    }
  } else {
    file.size = rt::TryParse<int64_t>(header("Content-Length")).value_or(-1);
  }
  file.eTag = header("ETag");
  if (file.eTag.empty()) file.eTag = header("Last-Modified");
  if (file.eTag.empty()) file.eTag = std::to_string(file.size);
  return file;
}

bool IsPageInPlaceOfFile(const std::string& path, const rt::WebRequest& answer) {
  return IsNeverPage(path) && RemoteFile::Read(answer).isWebPage;
}
bool IsPageInPlaceOfFile(const std::string& path, rt::Stream& body) {
  std::array<uint8_t, 64> start;
  // Consumes up to 64 bytes of the body, so the stream stands behind them afterwards. Only the
  // count bytes that were read are looked at, as the rest of the array is not set.
  const size_t count = body.Read(start);
  return IsNeverPage(path) && rt::TrimStart({reinterpret_cast<const char*>(start.data()), count}).starts_with('<');
}

void AskForRange(rt::WebRequest& request, const std::string& eTag, int64_t size, int64_t first, int64_t last) {
  // A size is nothing that servers compare: they would send the whole file each time.
  if (eTag != std::to_string(size)) request.SetHeader("If-Range", eTag);
  // Both ends are included: 0 to 499 asks for 500 bytes.
  request.SetHeader("Range", fmt::format("bytes={}-{}", first, last));
}

}  // namespace ZQV::Impl::DL
