#pragma once
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

// The running downloads to disk by address and destination: who asks for the same again joins them.
class DownloadDetailCenter {
 public:
  using IDownloadDetail = ::ZQV::DL::IDownloadDetail;

  // InvalidOperationException for a second one with the same address and destination.
  static void AddDetail(const rt::Ref<IDownloadDetail>& detail);
  static rt::Ref<IDownloadDetail> GetDetail(const std::string& url, const std::string& destination);
  static void RemoveDetail(const rt::Ref<IDownloadDetail>& detail);
};

}  // namespace ZQV::Impl::DL
