#pragma once
#include "services/zqv/dl/internal/transfer/WebRequestFileDownloader.h"

namespace ZQV::Impl::DL {

// One request for all that is missing of the file.
class WebRequestDownloaderSingleThread : public WebRequestFileDownloader {
  RT_LOCAL_OBJECT(WebRequestDownloaderSingleThread, WebRequestFileDownloader)
  explicit WebRequestDownloaderSingleThread(DownloadOrder order) : WebRequestFileDownloader(std::move(order)) {}

 protected:
  rt::Task<> Run(RemoteFile file) override;
  float MeasureProgress() const override { return _request ? _request->GetProgress() : 0; }
  void Release() override;

 private:
  void DropOldFile(const RemoteFile& file);
  rt::Task<> OpenFile(RemoteFile file);
  // Downloads what the file still lacks. Returns false when the server sent something other than the rest of the file;
  // the download then has to start again.
  rt::Task<bool> FetchRest(bool resumable);
  void DeleteFile();

  rt::Ref<NormalDownloadStream> _fileStream;
  rt::Ref<rt::WebRequest> _request;
};

}  // namespace ZQV::Impl::DL
