#pragma once
#include "services/zqv/dl/http/ComplexDownloader.h"

namespace ZQV::Impl::DL {

// Downloads with one request that one thread reads, and hashes the bytes as they come.
class ComplexDownloaderSingleThread : public ComplexDownloader {
  RT_LOCAL_OBJECT(ComplexDownloaderSingleThread, ComplexDownloader)
  // A resumable download asks only for what an earlier attempt has not brought.
  ComplexDownloaderSingleThread(DownloadOrder order, bool resumable)
      : ComplexDownloader(std::move(order), 1), _resumable(resumable) {}

 private:
  rt::Task<> Receive() override;
  rt::Task<> OpenFile(bool afresh);

  const bool _resumable;
};

}  // namespace ZQV::Impl::DL
