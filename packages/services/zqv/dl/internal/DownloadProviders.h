#pragma once
#include "services/zqv/dl/DL.h"

// What the facade calls, as it is installed by default.
namespace ZQV::Impl::DL {

class DownloadProviderComplex : public rt::Object, public ::ZQV::DL::IDownloadProviderComplex {
  RT_OBJECT(DownloadProviderComplex)
  rt::Ref<::ZQV::DL::IDownloadDetail> DownloadComplex(const std::string& url, const std::string& destPath,
                                                      rt::Ref<::ZQV::DL::ComplexDownloadOptions> options) override;
};

class DownloadProviderSimple : public rt::Object, public ::ZQV::DL::IDownloadProviderSimple {
  using Result = rt::Ref<::ZQV::DL::IDownloadDetailResult>;

  RT_OBJECT(DownloadProviderSimple)
  int64_t GetSize(const std::string& url) override;
  rt::Task<int64_t> GetSizeAsync(std::string url) override;
  std::optional<::ZQV::DL::Bytes> DownloadBytes(const std::string& url) override;
  rt::Task<Result> DownloadBytesAsync(std::string url) override;
  Result DownloadBytesDetail(const std::string& url) override;
  void DownloadBytesCallback(const std::string& url, rt::Action<const Result&> callback) override;
  Result DownloadAudioClip(const std::string& url, bool streaming) override;
  rt::Task<Result> DownloadAudioClipAsync(std::string url, bool streaming) override;
};

class DownloadProviderQueue : public rt::Object, public ::ZQV::DL::IDownloadProviderQueue {
  RT_OBJECT(DownloadProviderQueue)
  rt::Ref<::ZQV::DL::IDownloadQueue> Queue(std::vector<::ZQV::DL::QueueItem> items, const std::string& defaultDir,
                                           rt::Ref<::ZQV::DL::ComplexDownloadOptions> defaultOptions) override;
};

}  // namespace ZQV::Impl::DL
