#include "services/zqv/dl/internal/transfer/WebRequestDownloaderSingleThread.h"

#include "engine/files/File.h"

namespace ZQV::Impl::DL {

rt::Task<> WebRequestDownloaderSingleThread::Run(RemoteFile file) {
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

void WebRequestDownloaderSingleThread::DropOldFile(const RemoteFile& file) {
  // A whole file that nobody can check may be an older version of the same size.
  bool isUnchecked =
      !MultiFileStream::Exists(_workPath) && rt::File::Exists(_workPath) && rt::File::GetSize(_workPath) == file.size;
  if (!file.IsResumable() || isUnchecked) rt::File::Delete(_workPath);
}

rt::Task<> WebRequestDownloaderSingleThread::OpenFile(RemoteFile file) {
  _fileStream = rt::New<NormalDownloadStream>(_workPath, file.eTag, file.size);
  auto verifier = MakeVerifier();
  if (!verifier) co_return;
  // What an earlier attempt has left is read for it.
  co_await RunLong([stream = _fileStream, verifier] { return stream->SetChecksumVerifier(verifier), true; });
}

rt::Task<bool> WebRequestDownloaderSingleThread::FetchRest(bool resumable) {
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

void WebRequestDownloaderSingleThread::DeleteFile() {
  _fileStream->Close();
  rt::File::Delete(_workPath);
  rt::File::Delete(_workPath + MFSHeadHelper::HEAD_FILE_SUFFIX);
}

void WebRequestDownloaderSingleThread::Release() {
  if (auto request = std::exchange(_request, nullptr)) request->Abort();
  if (auto stream = std::exchange(_fileStream, nullptr)) stream->Close();
}

}  // namespace ZQV::Impl::DL
