#pragma once
#include "services/zqv/dl/http/ComplexDownloader.h"
#include "services/zqv/dl/streams/MultiFileStream.h"

namespace ZQV::Impl::DL {

// Downloads in parts, each with a request, a thread and a file of its own, and joins them in the end. The tokens count
// the silence of all parts together; a part that is silent alone gets four times as long.
class ComplexDownloaderMultiThread : public ComplexDownloader {
  RT_LOCAL_OBJECT(ComplexDownloaderMultiThread, ComplexDownloader)
  explicit ComplexDownloaderMultiThread(DownloadOrder order) : ComplexDownloader(std::move(order), 4) {}

 private:
  rt::Task<> Receive() override;
  std::optional<std::string> Complete(DownloadStream& stream) const override;
  // A part whose connection breaks ends quietly: the others go on, and the finishing step finds it short.
  rt::Task<> StartDownload(rt::Ref<MultiFileStream> parts, int index);
};

}  // namespace ZQV::Impl::DL
