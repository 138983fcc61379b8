/*
 * Lets an answer reach the disk only when it holds the bytes that come next. The base handler
 * checks the size in Begin, asks the derived Accept about offset and version, and writes and
 * counts chunks in Receive. The single-stream kind may take up another version at offset zero,
 * while the kind for parts insists on the version it was made with. The counts go to the main
 * thread, where they restart the time-out.
 */
#include "services/zqv/dl/internal/transfer/WebRequestDownloadHandlers.h"

#include "engine/tasks/Threads.h"
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

namespace {

template <class T>
rt::Ref<T> Checked(rt::Ref<T> stream) {
  if (!stream) throw rt::ArgumentNullException("dlStream");
  return stream;
}

[[noreturn]] void ThrowIncomplete() {
  throw ::ZQV::DL::DownloadErrorException(::ZQV::DL::ErrorType::ContentIncomplete, "下载的文件不完整");
}

}  // namespace

WebRequestDownloadHandler::WebRequestDownloadHandler(int64_t downloaded, int64_t length,
                                                     rt::Ref<ITransferTokens> downloadToken)
    : _bytesDownloaded(downloaded), _length(length), _downloadToken(std::move(downloadToken)) {
  // GetProgress divides by the length, so zero must not get through.
  if (length < 1) throw rt::IndexOutOfRangeException("length");
  if (downloaded < 0) throw rt::IndexOutOfRangeException("downloaded");
}

std::optional<float> WebRequestDownloadHandler::GetProgress() const {
  return static_cast<float>(static_cast<double>(_bytesDownloaded) / static_cast<double>(_length));
}

void WebRequestDownloadHandler::Begin(int64_t) {
  try {
    auto request = _request.Lock();
    RemoteFile answer = RemoteFile::Read(*request);
    // A negative size means that the server told none, so there is nothing to compare.
    if (answer.size >= 0 && answer.size != GetFileSize()) {
      _otherFile = answer;
      ThrowIncomplete();
    }
    _refused = !Accept(answer);
  } catch (...) {
    _exception = std::current_exception();
    throw;
  }
  // Thrown outside the try, so _exception stays empty: Transfer would take a kept one for a
  // storage error, while a refusal counts as HttpError.
  if (_refused) throw rt::InvalidDataException("The server sent other bytes than those that were asked for");
}

bool WebRequestDownloadHandler::Receive(std::span<const uint8_t> bytes) {
  try {
    // Checked before writing: with 990 of 1000 bytes there, 10 more fit and 11 are turned away
    // whole.
    if (std::ssize(bytes) > _length - _bytesDownloaded) ThrowIncomplete();
    Write(bytes);
  } catch (...) {
    _exception = std::current_exception();
    return false;
  }
  // Raised after Write, which for a part uses the old count to find its place in the file.
  _bytesDownloaded += static_cast<int64_t>(bytes.size());
  if (_unreported.fetch_add(static_cast<int>(bytes.size())) == 0)
    rt::PostToMainThread([self = rt::Ref(this)] { self->ReportTraffic(); });
  return true;
}

void WebRequestDownloadHandler::ReportTraffic() {
  int count = _unreported.exchange(0);
  _downloadToken->ResetTimeout();
  _reportTraffic(count);
}

WebRequestSingleThreadDownloadHandler::WebRequestSingleThreadDownloadHandler(rt::Ref<NormalDownloadStream> dlStream,
                                                                             int64_t downloaded, int64_t length,
                                                                             rt::Ref<ITransferTokens> downloadToken)
    : WebRequestDownloadHandler(downloaded, length, std::move(downloadToken)),
      _dlStream(Checked(std::move(dlStream))) {}

bool WebRequestSingleThreadDownloadHandler::Accept(const RemoteFile& answer) {
  const MFSHeadData& head = _dlStream->GetHead();
  // With 400 bytes on disk, an answer that starts at 0 would repeat them. It is refused, and
  // FetchRest then reports that the download has to start again.
  if (answer.start != _bytesDownloaded) return false;
  bool isVersion = answer.IsVersion(head.ETag, head.Size);
  if (answer.start > 0) return isVersion;
  if (isVersion && (answer.size >= 0 || answer.eTag == head.ETag)) return true;
  // Another version of the same size is as good, as nothing has been written yet. An answer that tells neither version
  // nor size may be a login page: under its own tag, what a break leaves of it is not continued with the real file.
  _dlStream->ChangeHead(answer.eTag, _length);
  return true;
}

WebRequestMultiThreadDownloadHandler::WebRequestMultiThreadDownloadHandler(rt::Ref<MultiFileStream> dlStream,
                                                                           int64_t start, int64_t downloaded,
                                                                           int64_t length,
                                                                           rt::Ref<ITransferTokens> downloadToken)
    : WebRequestDownloadHandler(downloaded, length, std::move(downloadToken)),
      _dlStream(Checked(std::move(dlStream))),
      _start(start),
      _head(_dlStream->GetHeadData().value()) {
  if (start < 0) throw rt::IndexOutOfRangeException("start");
}

bool WebRequestMultiThreadDownloadHandler::Accept(const RemoteFile& answer) {
  // With a start of 1000 and 200 bytes there, only a part from 1200 fits. Asking for isPart also
  // keeps a whole file from passing as the first part, as both begin at 0.
  return answer.isPart && answer.start == _start + _bytesDownloaded && answer.IsVersion(_head.ETag, _head.Size);
}

}  // namespace ZQV::Impl::DL
