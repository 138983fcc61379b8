#include "engine/files/File.h"
#include "services/zqv/dl/internal/transfer/WebRequestFileDownloader.h"
#include "services/zqv/dl/streams/MultiFileStream.h"
#include "services/zqv/dl/streams/NormalDownloadStream.h"

namespace ZQV::Impl::DL {

class WebRequestSingleThreadDownloadHandler : public WebRequestDownloadHandler {
  RT_LOCAL_OBJECT(WebRequestSingleThreadDownloadHandler, WebRequestDownloadHandler)
  WebRequestSingleThreadDownloadHandler(rt::Ref<NormalDownloadStream> dlStream, int64_t downloaded, int64_t length,
                                        rt::Ref<ITransferTokens> downloadToken)
      : WebRequestDownloadHandler(downloaded, length, std::move(downloadToken)), _dlStream(std::move(dlStream)) {}

 protected:
  int64_t GetFileSize() const override { return _length; }
  bool Accept(const RemoteFile& answer) override {
    const MFSHeadData& head = _dlStream->GetHead();
    if (answer.start != _bytesDownloaded) return false;
    bool isVersion = answer.IsVersion(head.ETag, head.Size);
    if (answer.start > 0) return isVersion;
    if (isVersion && (answer.size >= 0 || answer.eTag == head.ETag)) return true;
    // Another version of the same size is as good, as nothing has been written yet. An answer that tells neither
    // version nor size may be a login page: under its own tag, what a break leaves of it is not continued with the real
    // file.
    _dlStream->ChangeHead(answer.eTag, _length);
    return true;
  }
  void Write(std::span<const uint8_t> bytes) override { _dlStream->Write(bytes); }

 private:
  const rt::Ref<NormalDownloadStream> _dlStream;
};

class WebRequestDownloaderSingleThread : public WebRequestFileDownloader {
  RT_LOCAL_OBJECT(WebRequestDownloaderSingleThread, WebRequestFileDownloader)
  explicit WebRequestDownloaderSingleThread(DownloadOrder order) : WebRequestFileDownloader(std::move(order)) {}

 protected:
  rt::Task<> Run(RemoteFile file) override {
    if (file.size < 0) throw DownloadErrorException(ErrorType::ContentIncomplete, "下载的文件不完整");
    DropOldFile(file);
    co_await OpenFile(file);
    if (!co_await FetchRest(file.IsResumable())) {
      DeleteFile();
      co_await OpenFile(file);
      if (!co_await FetchRest(file.IsResumable()))
        throw DownloadErrorException(ErrorType::HttpError, "The server does not send the file from its start");
    }
    if (_fileStream->GetLength() != _fileStream->GetHead().Size) {
      DeleteFile();
      throw DownloadErrorException(ErrorType::ContentIncomplete, "下载的文件不完整");
    }
    co_await Finish(_fileStream);
  }
  float MeasureProgress() const override { return _request ? _request->GetProgress() : 0; }
  void Release() override {
    if (auto request = std::exchange(_request, nullptr)) request->Abort();
    if (auto stream = std::exchange(_fileStream, nullptr)) stream->Close();
  }

 private:
  void DropOldFile(const RemoteFile& file) {
    // A whole file that nobody can check may be an older version of the same size.
    bool isUnchecked =
        !MultiFileStream::Exists(_workPath) && rt::File::Exists(_workPath) && rt::File::GetSize(_workPath) == file.size;
    if (!file.IsResumable() || isUnchecked) rt::File::Delete(_workPath);
  }
  rt::Task<> OpenFile(RemoteFile file) {
    _fileStream = rt::New<NormalDownloadStream>(_workPath, file.eTag, file.size);
    auto verifier = MakeVerifier();
    if (!verifier) co_return;
    // What an earlier attempt has left is read for it.
    co_await RunLong([stream = _fileStream, verifier] { return stream->SetChecksumVerifier(verifier), true; });
  }
  // Downloads what the file still lacks. Returns false when the server sent something other than the rest of the file;
  // the download then has to start again.
  rt::Task<bool> FetchRest(bool resumable) {
    const MFSHeadData head = _fileStream->GetHead();
    int64_t downloaded = _fileStream->GetLength();
    if (downloaded >= head.Size) co_return true;
    auto handler = rt::New<WebRequestSingleThreadDownloadHandler>(_fileStream, downloaded, head.Size, _tokens);
    _request = rt::New<rt::WebRequest>(_order.url, "GET", handler);
    if (resumable) AskForRange(*_request, head.ETag, head.Size, downloaded, head.Size - 1);
    BeginTransfer(static_cast<double>(downloaded) / static_cast<double>(head.Size));
    try {
      co_await Transfer(_request, handler);
    } catch (const DownloadErrorException& error) {
      // Of a body that is too long, the beginning cannot be trusted either.
      if (error.GetErrorType() == ErrorType::ContentIncomplete && !GetOtherFile()) DeleteFile();
      if (!handler->IsRefused()) throw;
    }
    co_return !handler->IsRefused();
  }
  void DeleteFile() {
    _fileStream->Close();
    rt::File::Delete(_workPath);
    rt::File::Delete(_workPath + MFSHeadHelper::HEAD_FILE_SUFFIX);
  }

  rt::Ref<NormalDownloadStream> _fileStream;
  rt::Ref<rt::WebRequest> _request;
};

rt::Ref<WebRequestFileDownloader> MakeSingleThreadDownloader(const DownloadOrder& order) {
  return rt::New<WebRequestDownloaderSingleThread>(order);
}

}  // namespace ZQV::Impl::DL
