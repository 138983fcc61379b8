#include "services/zqv/dl/http/ComplexDownloaderSingleThread.h"

#include "engine/files/File.h"
#include "services/zqv/dl/streams/MultiFileStream.h"
#include "services/zqv/dl/streams/NormalDownloadStream.h"

namespace ZQV::Impl::DL {

rt::Task<> ComplexDownloaderSingleThread::Receive() {
  // Bytes without their record may be of any version.
  co_await OpenFile(!_resumable || !MultiFileStream::Exists(_workPath));
  if (_resumable && _downloadedBytes == _size) co_return;

  rt::Ref<rt::HttpResponse> response = co_await Request(_resumable, _downloadedBytes, _size);
  if (response->GetStatus() == 200) {
    // Something else has answered, such as a login page: none of it may be resumed from later.
    if (response->GetLength() >= 0 && response->GetLength() != _size) FailAsIncomplete();
    if (_downloadedBytes > 0) co_await OpenFile(true);
  } else if (!IsPartFrom(*response, _downloadedBytes)) {
    FailAsRefused(*response);
  }

  auto write = [stream = _fileStream](std::span<const uint8_t> bytes) { stream->Write(bytes); };
  BodyReader::End end = co_await ReadBody(response, _size - _downloadedBytes, write);
  if (end == BodyReader::End::Broken) {
    if (_order.generation->tellsOfBrokenConnection) Fail(ErrorType::HttpError, "无法读取目标资源");
  } else if (end == BodyReader::End::TooLong || _downloadedBytes != _size) {
    // A whole body of another length was not the file.
    _fileStream->SetLength(0);
    FailAsIncomplete();
  }
}

rt::Task<> ComplexDownloaderSingleThread::OpenFile(bool afresh) {
  if (_fileStream) _fileStream->Close();
  if (afresh) rt::File::Delete(_workPath);
  _fileStream = rt::New<NormalDownloadStream>(_workPath, _eTag, _size);
  _downloadedBytes = _fileStream->GetLength();
  auto verifier = MakeVerifier();
  // The verifier reads what is there already.
  if (verifier && _downloadedBytes > 0)
    co_await RunLong([&] { _fileStream->SetChecksumVerifier(verifier); });
  else
    _fileStream->SetChecksumVerifier(verifier);
}

}  // namespace ZQV::Impl::DL
