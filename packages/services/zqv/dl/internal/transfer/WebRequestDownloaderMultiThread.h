#pragma once
#include "services/zqv/dl/internal/transfer/WebRequestFileDownloader.h"

namespace ZQV::Impl::DL {

// One request for each part of the file, all at the same time.
class WebRequestDownloaderMultiThread : public WebRequestFileDownloader {
  RT_LOCAL_OBJECT(WebRequestDownloaderMultiThread, WebRequestFileDownloader)
  explicit WebRequestDownloaderMultiThread(DownloadOrder order) : WebRequestFileDownloader(std::move(order)) {}

  // The server has sent something else than the parts that it had promised.
  bool IsRefused() const { return _refused; }

 protected:
  rt::Task<> Run(RemoteFile file) override;
  float MeasureProgress() const override;
  void Release() override;

 private:
  rt::Task<> FetchPart(int index);
  void Abort();

  rt::Ref<MultiFileStream> _fileStream;
  std::vector<rt::Ref<rt::WebRequest>> _threads;  // none for a part that was there already
  std::exception_ptr _firstFailure;
  bool _refused = false;
};

}  // namespace ZQV::Impl::DL
