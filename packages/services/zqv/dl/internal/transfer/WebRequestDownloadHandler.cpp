/*
 * Checks the head of an answer, passes its bytes to the derived class's Write and keeps a failure
 * for whoever sent the request. Begin compares the file size and asks Accept whether the bytes
 * fit. Receive writes and counts them, and the main thread reports them in sums.
 */
#include "services/zqv/dl/internal/transfer/WebRequestDownloadHandler.h"

#include "engine/tasks/Threads.h"
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

namespace {

[[noreturn]] void ThrowIncomplete() {
  throw ::ZQV::DL::DownloadErrorException(::ZQV::DL::ErrorType::ContentIncomplete, "下载的文件不完整");
}

}  // namespace

std::optional<float> WebRequestDownloadHandler::GetProgress() const {
  return static_cast<float>(static_cast<double>(_bytesDownloaded) / static_cast<double>(_length));
}

void WebRequestDownloadHandler::Begin(int64_t) {
  try {
    auto request = _request.Lock();
    RemoteFile answer = RemoteFile::Read(*request);
    if (answer.size >= 0 && answer.size != GetFileSize()) {
      _otherFile = answer;
      ThrowIncomplete();
    }
    _refused = !Accept(answer);
  } catch (...) {
    _exception = std::current_exception();
    throw;
  }
  if (_refused) throw rt::InvalidDataException("The server sent other bytes than those that were asked for");
}

bool WebRequestDownloadHandler::Receive(std::span<const uint8_t> bytes) {
  try {
    if (std::ssize(bytes) > _length - _bytesDownloaded) ThrowIncomplete();
    Write(bytes);
  } catch (...) {
    _exception = std::current_exception();
    return false;
  }
  _bytesDownloaded += static_cast<int64_t>(bytes.size());
  // Only a chunk that finds the count at zero posts a report: 300 and then 200 bytes before it
  // runs give one call with 500.
  if (_unreported.fetch_add(static_cast<int>(bytes.size())) == 0)
    rt::PostToMainThread([self = rt::Ref(this)] { self->ReportTraffic(); });
  return true;
}

void WebRequestDownloadHandler::ReportTraffic() {
  int count = _unreported.exchange(0);
  _downloadToken->ResetTimeout();
  _reportTraffic(count);
}

}  // namespace ZQV::Impl::DL
