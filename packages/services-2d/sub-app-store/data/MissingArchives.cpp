#include "services-2d/sub-app-store/data/MissingArchives.h"

#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/sub-app-store/data/BundleSubAppData.h"

namespace Kestrum::App {

using Archives = BundleSubAppDataModel::Archives;

Archives FindMissingArchives(const rt::Ref<SubAppModel>& offered, const SubAppManageUtil::VersionInfo& record) {
  if (!offered) return {};
  Archives archives = offered->GetDownloadFiles(Info::Lang, false);
  std::erase_if(archives,
                [&](const auto& archive) { return record && record->GetMD5(archive->Key) == archive->FileHash; });
  return archives;
}

SubAppManageUtil::VersionInfo ReadMergedRecord(const std::string& subAppId, const std::string& resRoot) {
  const auto cached = CacheModulesCtrl::GetCacheModule(subAppId);
  return cached ? cached->GetMergeBundlesSubAppDat() : SubAppManageUtil::TryReadData(resRoot);
}

int64_t SumSizes(const Archives& archives) {
  constexpr int64_t kBeyondAnyDisk = int64_t(1) << 50;  // keeps a wrong answer of the server from overflowing
  int64_t sum = 0;
  for (const auto& archive : archives)
    sum = std::min(sum + std::clamp<int64_t>(archive->FileSize, 0, kBeyondAnyDisk), kBeyondAnyDisk);
  return sum;
}

Archives WillDownloadFiles(const std::string& subAppId, const std::string& resRoot) {
  return FindMissingArchives(BundleSubAppData::GetSubAppData(subAppId), ReadMergedRecord(subAppId, resRoot));
}

int GetModuleSizeByte(const std::string& subAppId, const std::string& resRoot) {
  return int(std::min<int64_t>(SumSizes(WillDownloadFiles(subAppId, resRoot)), INT32_MAX));
}

}  // namespace Kestrum::App
