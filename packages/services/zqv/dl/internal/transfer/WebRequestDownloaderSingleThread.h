#pragma once
#include "services/zqv/dl/internal/transfer/WebRequestFileDownloader.h"

namespace ZQV::Impl::DL {

// One request for all that is missing of the file.
class WebRequestDownloaderSingleThread : public WebRequestFileDownloader {
  RT_LOCAL_OBJECT(WebRequestDownloaderSingleThread, WebRequestFileDownloader)
  WebRequestDownloaderSingleThread(std::string url, std::string destPath,
                                   rt::Ref<::ZQV::DL::ComplexDownloadOptions> options)
      : WebRequestFileDownloader(std::move(url), std::move(destPath), std::move(options)) {}

 protected:
  rt::Task<> Run(std::string eTag, int64_t contentLength, bool resumable,
                 rt::Ref<DownloadTokens> downloadToken) override;
  float MeasureProgress() const override { return _request ? _request->GetProgress() : 0; }
  void Release() override;

 private:
  void DropOldFile(int64_t contentLength, bool resumable);
  rt::Task<> OpenFile(std::string eTag, int64_t contentLength, rt::Ref<DownloadTokens> downloadToken);
  // Downloads what the file still lacks. Returns false when the server sent something other than the rest of the file;
  // the download then has to start again.
  rt::Task<bool> FetchRest(bool resumable, rt::Ref<DownloadTokens> downloadToken);
  void DeleteFile();

  rt::Ref<NormalDownloadStream> _fileStream;
  rt::Ref<rt::WebRequest> _request;
};

}  // namespace ZQV::Impl::DL
