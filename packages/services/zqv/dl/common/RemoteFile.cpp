#include "services/zqv/dl/common/RemoteFile.h"

#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace ZQV::Impl::DL {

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
    if (unit < dash && dash < slash && slash != std::string::npos) {
      file.start = rt::TryParse<int64_t>(range.substr(unit + 1, dash - unit - 1)).value_or(-1);
      file.size = rt::TryParse<int64_t>(range.substr(slash + 1)).value_or(-1);
    } else {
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

void AskForRange(rt::WebRequest& request, const std::string& eTag, int64_t size, int64_t first, int64_t last) {
  // A size is nothing that servers compare: they would send the whole file each time.
  if (eTag != std::to_string(size)) request.SetHeader("If-Range", eTag);
  request.SetHeader("Range", fmt::format("bytes={}-{}", first, last));
}

}  // namespace ZQV::Impl::DL
