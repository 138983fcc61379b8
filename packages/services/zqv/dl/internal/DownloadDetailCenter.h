#pragma once
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

// The running downloads to disk by their destination, so that two never write the same file.
class DownloadDetailCenter {
 public:
  using IDownloadDetail = ::ZQV::DL::IDownloadDetail;

  // InvalidOperationException for a second one with the same address and destination.
  static void AddDetail(const rt::Ref<IDownloadDetail>& detail);
  // The first one that came.
  static rt::Ref<IDownloadDetail> GetDetail(const std::string& destination);
  static rt::Ref<IDownloadDetail> GetDetail(const std::string& url, const std::string& destination);
  static void RemoveDetail(const rt::Ref<IDownloadDetail>& detail);
};

}  // namespace ZQV::Impl::DL
