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

}  // namespace

WebRequestDownloadHandler::WebRequestDownloadHandler(int64_t downloaded, int64_t length,
                                                     rt::Ref<DownloadTokens> downloadToken)
    : _bytesDownloaded(downloaded), _length(length), _downloadToken(std::move(downloadToken)) {
  if (length < 1) throw rt::IndexOutOfRangeException("length");
  if (downloaded < 0) throw rt::IndexOutOfRangeException("downloaded");
}

std::optional<float> WebRequestDownloadHandler::GetProgress() const {
  return static_cast<float>(static_cast<double>(_bytesDownloaded) / static_cast<double>(_length));
}

void WebRequestDownloadHandler::Begin(int64_t) {
  try {
    auto request = _request.Lock();
    _refused = !request || !Accept(RemoteFile::Read(*request));
  } catch (...) {
    _exception = std::current_exception();
    throw;
  }
  if (_refused) throw rt::InvalidDataException("The server sent other bytes than those that were asked for");
}

bool WebRequestDownloadHandler::Receive(std::span<const uint8_t> bytes) {
  try {
    Write(bytes);
  } catch (...) {
    _exception = std::current_exception();
    return false;
  }
  _bytesDownloaded += static_cast<int64_t>(bytes.size());
  if (_unreported.fetch_add(static_cast<int>(bytes.size())) == 0)
    rt::PostToMainThread([self = rt::Ref(this)] { self->ReportTraffic(); });
  return true;
}

void WebRequestDownloadHandler::ReportTraffic() {
  int count = _unreported.exchange(0);
  _downloadToken->ResetTimeout();
  if (auto statistics = ::ZQV::DL::GetStatistics()) statistics->GetOnDataTraffic().Raise(count);
}

WebRequestSingleThreadDownloadHandler::WebRequestSingleThreadDownloadHandler(rt::Ref<NormalDownloadStream> dlStream,
                                                                             int64_t downloaded, int64_t length,
                                                                             rt::Ref<DownloadTokens> downloadToken)
    : WebRequestDownloadHandler(downloaded, length, std::move(downloadToken)),
      _dlStream(Checked(std::move(dlStream))) {}

bool WebRequestSingleThreadDownloadHandler::Accept(const RemoteFile& answer) {
  const MFSHeadData& head = _dlStream->GetHead();
  if (answer.start != _bytesDownloaded) return false;
  if (answer.IsVersion(head.ETag, head.Size)) return true;
  if (answer.start > 0) return false;
  // The file was changed after the probe. As nothing has been written yet, the new one is as good.
  if (answer.size > 0) _length = answer.size;
  _dlStream->ChangeHead(answer.eTag, _length);
  return true;
}

WebRequestMultiThreadDownloadHandler::WebRequestMultiThreadDownloadHandler(rt::Ref<MultiFileStream> dlStream,
                                                                           int64_t start, int64_t downloaded,
                                                                           int64_t length,
                                                                           rt::Ref<DownloadTokens> downloadToken)
    : WebRequestDownloadHandler(downloaded, length, std::move(downloadToken)),
      _dlStream(Checked(std::move(dlStream))),
      _start(start),
      _head(_dlStream->GetHeadData().value()) {
  if (start < 0) throw rt::IndexOutOfRangeException("start");
}

bool WebRequestMultiThreadDownloadHandler::Accept(const RemoteFile& answer) {
  return answer.isPart && answer.start == _start + _bytesDownloaded && answer.IsVersion(_head.ETag, _head.Size);
}

void WebRequestMultiThreadDownloadHandler::Write(std::span<const uint8_t> bytes) {
  // More than was asked for would go into the next part.
  if (static_cast<int64_t>(bytes.size()) > _length - _bytesDownloaded)
    throw rt::InvalidDataException("The server sent more than was asked for");
  _dlStream->Write(_start + _bytesDownloaded, bytes);
}

}  // namespace ZQV::Impl::DL
