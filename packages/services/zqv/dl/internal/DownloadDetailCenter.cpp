#include "services/zqv/dl/internal/DownloadDetailCenter.h"

#include <unordered_map>

namespace ZQV::Impl::DL {

static std::unordered_map<std::string, std::vector<rt::Ref<DownloadDetailCenter::IDownloadDetail>>> _details;

void DownloadDetailCenter::AddDetail(const rt::Ref<IDownloadDetail>& detail) {
  if (!detail) throw rt::ArgumentNullException("detail");
  std::string url = detail->GetUrl(), path = detail->GetDestinationPath();
  if (GetDetail(url, path))
    throw rt::InvalidOperationException("不允许添加重复的下载条目! url: " + url + ", path: " + path);
  _details[path].push_back(detail);
}

rt::Ref<DownloadDetailCenter::IDownloadDetail> DownloadDetailCenter::GetDetail(const std::string& url,
                                                                               const std::string& destination) {
  auto found = _details.find(destination);
  if (found == _details.end()) return nullptr;
  for (auto& detail : found->second) {
    if (detail->GetUrl() == url) return detail;
  }
  return nullptr;
}

void DownloadDetailCenter::RemoveDetail(const rt::Ref<IDownloadDetail>& detail) {
  if (!detail) return;
  auto found = _details.find(detail->GetDestinationPath());
  if (found == _details.end()) return;
  // The last reference may go with it.
  rt::Ref<IDownloadDetail> kept = detail;
  std::erase(found->second, kept);
  if (found->second.empty()) _details.erase(found);
}

}  // namespace ZQV::Impl::DL
