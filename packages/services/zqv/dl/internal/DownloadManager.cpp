#include "services/zqv/dl/internal/DownloadManager.h"

#include "engine/core/Describe.h"

namespace ZQV::Impl::DL {

RT_CLASS(DownloadStatistics, RT_BASES(ZQV::DL::IDownloadStatistics));
RT_CLASS(DownloadManager, RT_BASES(ZQV::DL::IDownloadManager));

const rt::Ref<DownloadStatistics>& DownloadStatistics::GetIns() {
  static const auto ins = rt::New<DownloadStatistics>();
  return ins;
}

rt::Ref<DownloadManager::IDownloadDetail> DownloadManager::GetByKey(const std::string& key) const {
  for (size_t i = _details.size(); i-- > 0;) {
    if (_details[i]->GetKey() == key) return _details[i];
  }
  return nullptr;
}

void DownloadManager::Clean(::ZQV::DL::CleanMode mode) {
  using Status = ::ZQV::DL::DownloadStatus;
  using Mode = ::ZQV::DL::CleanMode;
  auto isWanted = [mode](Status status) {
    auto has = [mode](Mode flag) { return (static_cast<int>(mode) & static_cast<int>(flag)) != 0; };
    return (status == Status::Running && has(Mode::Running)) || (status == Status::Failed && has(Mode::Failed)) ||
           (status == Status::Success && has(Mode::Success)) || (status == Status::Stopped && has(Mode::Stopped));
  };
  // Who hears of a disposal may change the list.
  std::vector<rt::Ref<IDownloadDetail>> gone;
  std::erase_if(_details, [&](const rt::Ref<IDownloadDetail>& detail) {
    if (!isWanted(detail->GetStatus())) return false;
    gone.push_back(detail);
    return true;
  });
  for (size_t i = gone.size(); i-- > 0;) gone[i]->Dispose();
}

}  // namespace ZQV::Impl::DL
