#include "services/zqv/dl/internal/transfer/WebRequestDownloaderMultiThread.h"

#include "engine/tasks/WhenAll.h"

namespace ZQV::Impl::DL {

rt::Task<> WebRequestDownloaderMultiThread::Run(RemoteFile file) {
  MFSHeadData head{_order.options->ThreadCount, file.size, file.eTag};
  _fileStream = rt::New<MultiFileStream>(_workPath, head, true);
  _fileStream->SetChecksumVerifier(MakeVerifier());
  int count = _fileStream->GetSectionCount();
  _threads.resize(static_cast<size_t>(count));
  std::vector<rt::Task<>> parts;
  for (int i = 0; i < count; ++i) parts.push_back(FetchPart(i));
  BeginTransfer(MeasureProgress());
  // The first failure has ended the other parts too.
  co_await rt::WhenAll(std::move(parts)).End();
  ThrowIfDone();
  if (_firstFailure) std::rethrow_exception(_firstFailure);

  for (int i = 0; i < count; ++i) {
    if (_fileStream->GetSectionPosition(i, true) >= _fileStream->GetSectionHeadData(i).Length) continue;
    _fileStream->Close();
    MultiFileStream::DeleteParts(_workPath);
    throw DownloadErrorException(ErrorType::InternalError, "下载的文件不完整");
  }
  co_await Finish(_fileStream);
}

rt::Task<> WebRequestDownloaderMultiThread::FetchPart(int index) {
  MFSPartData part = _fileStream->GetSectionHeadData(index);
  MFSHeadData head = _fileStream->GetHeadData().value();
  int64_t written = _fileStream->GetSectionPosition(index, true);
  if (written >= part.Length) co_return;
  auto handler = rt::New<WebRequestMultiThreadDownloadHandler>(_fileStream, part.Start, written, part.Length, _tokens);
  auto request = _threads[static_cast<size_t>(index)] = rt::New<rt::WebRequest>(_order.url, "GET", handler);
  AskForRange(*request, head.ETag, head.Size, part.Start + written, part.Start + part.Length - 1);
  try {
    co_await Transfer(request, handler);
  } catch (...) {
    if (_firstFailure) co_return;
    _firstFailure = std::current_exception();
    _refused = handler->IsRefused();
    Abort();
  }
}

float WebRequestDownloaderMultiThread::MeasureProgress() const {
  if (_threads.empty()) return 0;
  float sum = 0;
  for (auto& request : _threads) sum += request ? request->GetProgress() : 1;
  return sum / static_cast<float>(_threads.size());
}

void WebRequestDownloaderMultiThread::Abort() {
  for (auto& request : _threads) {
    if (request) request->Abort();
  }
}

void WebRequestDownloaderMultiThread::Release() {
  Abort();
  _threads.clear();
  if (auto stream = std::exchange(_fileStream, nullptr)) stream->Close();
}

}  // namespace ZQV::Impl::DL
