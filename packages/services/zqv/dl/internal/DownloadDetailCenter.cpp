#include "services/zqv/dl/internal/DownloadDetailCenter.h"

#include <map>

#include "engine/core/TakeOut.h"

namespace ZQV::Impl::DL {

// By address and destination.
static std::map<std::pair<std::string, std::string>, rt::Ref<DownloadDetailCenter::IDownloadDetail>> _details;

void DownloadDetailCenter::AddDetail(const rt::Ref<IDownloadDetail>& detail) {
  if (!detail) throw rt::ArgumentNullException("detail");
  std::string url = detail->GetUrl(), path = detail->GetDestinationPath();
  if (GetDetail(url, path))
    throw rt::InvalidOperationException("不允许添加重复的下载条目! url: " + url + ", path: " + path);
  _details[{url, path}] = detail;
}

rt::Ref<DownloadDetailCenter::IDownloadDetail> DownloadDetailCenter::GetDetail(const std::string& url,
                                                                               const std::string& destination) {
  auto found = _details.find({url, destination});
  return found == _details.end() ? nullptr : found->second;
}

void DownloadDetailCenter::RemoveDetail(const rt::Ref<IDownloadDetail>& detail) {
  if (!detail) return;
  const std::pair key(detail->GetUrl(), detail->GetDestinationPath());
  // One that was refused as a second must not take the first one away.
  if (GetDetail(key.first, key.second) == detail) rt::TakeOutKey(_details, key);
}

}  // namespace ZQV::Impl::DL
