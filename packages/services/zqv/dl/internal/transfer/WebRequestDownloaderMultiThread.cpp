/*
 * Downloads a file as several byte ranges at once into one MultiFileStream. Run opens the stream,
 * starts FetchPart for each section, waits for them all, checks that the sections are full and
 * hands the stream to Finish. A failing part records itself as the first failure and aborts the
 * rest. The requests in _threads serve both the progress and the abort.
 */
#include "engine/tasks/WhenAll.h"
#include "services/zqv/dl/internal/transfer/WebRequestFileDownloader.h"
#include "services/zqv/dl/streams/MultiFileStream.h"

namespace ZQV::Impl::DL {

class WebRequestMultiThreadDownloadHandler : public WebRequestDownloadHandler {
  RT_LOCAL_OBJECT(WebRequestMultiThreadDownloadHandler, WebRequestDownloadHandler)
  // The start is that of the part in the file, the other numbers count its own bytes.
  WebRequestMultiThreadDownloadHandler(rt::Ref<MultiFileStream> dlStream, int64_t start, int64_t downloaded,
                                       int64_t length, rt::Ref<ITransferTokens> downloadToken)
      : WebRequestDownloadHandler(downloaded, length, std::move(downloadToken)),
        _dlStream(std::move(dlStream)),
        _start(start),
        _head(_dlStream->GetHeadData().value()) {}

 protected:
  int64_t GetFileSize() const override { return _head.Size; }
  bool Accept(const RemoteFile& answer) override {
    return answer.isPart && answer.start == _start + _bytesDownloaded && answer.IsVersion(_head.ETag, _head.Size);
  }
  void Write(std::span<const uint8_t> bytes) override { _dlStream->Write(_start + _bytesDownloaded, bytes); }

 private:
  // Declared before _head, which is read from it during construction.
  const rt::Ref<MultiFileStream> _dlStream;
  const int64_t _start;
  const MFSHeadData _head;
};

class WebRequestDownloaderMultiThread : public WebRequestFileDownloader {
  RT_LOCAL_OBJECT(WebRequestDownloaderMultiThread, WebRequestFileDownloader)
  explicit WebRequestDownloaderMultiThread(DownloadOrder order) : WebRequestFileDownloader(std::move(order)) {}

 protected:
  rt::Task<> Run(RemoteFile file) override {
    MFSHeadData head{_order.options->ThreadCount, file.size, file.eTag};
    _fileStream = rt::New<MultiFileStream>(_workPath, head, true);
    _fileStream->SetChecksumVerifier(MakeVerifier());
    int count = _fileStream->GetSectionCount();
    // Sized before the first FetchPart, which stores its request by index.
    _threads.resize(static_cast<size_t>(count));
    std::vector<rt::Task<>> parts;
    for (int i = 0; i < count; ++i) parts.push_back(FetchPart(i));
    BeginTransfer(MeasureProgress());
    // The first failure has ended the other parts too.
    co_await rt::WhenAll(std::move(parts)).End();
    // Comes before _fileStream is used again, as a Stop during the wait has emptied it. It also
    // lets a cancellation win over the failure of a part.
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
  float MeasureProgress() const override {
    if (_threads.empty()) return 0;
    float sum = 0;
    // A part without a request counts as whole: one such part and others at 0.5, 0.5 and 0 give 2
    // / 4 = 0.5, whatever their lengths.
    for (auto& request : _threads) sum += request ? request->GetProgress() : 1;
    return sum / static_cast<float>(_threads.size());
  }
  void Release() override {
    Abort();
    _threads.clear();
    // Stop can run twice, from outside and at the end of Start; the second time there is no stream
    // left to close.
    if (auto stream = std::exchange(_fileStream, nullptr)) stream->Close();
  }

 private:
  rt::Task<> FetchPart(int index) {
    MFSPartData part = _fileStream->GetSectionHeadData(index);
    MFSHeadData head = _fileStream->GetHeadData().value();
    int64_t written = _fileStream->GetSectionPosition(index, true);
    if (written >= part.Length) co_return;
    auto handler =
        rt::New<WebRequestMultiThreadDownloadHandler>(_fileStream, part.Start, written, part.Length, _tokens);
    auto request = _threads[static_cast<size_t>(index)] = rt::New<rt::WebRequest>(_order.url, "GET", handler);
    // Both ends are inclusive: a part from 1000 with 500 bytes, 200 of them written, asks for 1200
    // to 1499.
    AskForRange(*request, head.ETag, head.Size, part.Start + written, part.Start + part.Length - 1);
    try {
      co_await Transfer(request, handler);
    } catch (...) {
      if (_firstFailure) co_return;
      // Set before Abort, so that the parts it ends return above and do not replace the real
      // cause.
      _firstFailure = std::current_exception();
      _refused = handler->IsRefused();
      Abort();
    }
  }
  void Abort() {
    for (auto& request : _threads) {
      if (request) request->Abort();
    }
  }

  rt::Ref<MultiFileStream> _fileStream;
  std::vector<rt::Ref<rt::WebRequest>> _threads;  // none for a part that was there already
  std::exception_ptr _firstFailure;
};

rt::Ref<WebRequestFileDownloader> MakeMultiThreadDownloader(const DownloadOrder& order) {
  return rt::New<WebRequestDownloaderMultiThread>(order);
}

}  // namespace ZQV::Impl::DL
