#include "services-2d/app-data/VersionCache.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/text/Json.h"
#include "services-2d/app-data/SubAppManageUtil.h"

namespace Kestrum::App::Cache {

RT_CLASS(VersionCache, RT_BASES(FileCache<SubAppSys::SubAppVersionInfo>));

static rt::Ref<VersionCache> m_instance;
static const rt::StateReset reset(rt::Until::ProcessEnds, &VersionCache::ClearEverything);

rt::Ref<VersionCache> VersionCache::GetInstance() {
  if (!m_instance) m_instance = rt::New<VersionCache>();
  return m_instance;
}

void VersionCache::ClearEverything() { m_instance = nullptr; }

VersionCache::Record VersionCache::ParseSource(const std::string& sourcePath) {
  if (!ValidateSourcePath(sourcePath)) return nullptr;
  Log::LogManager::GetLogger<VersionCache>()->Debug("ParseSource:" + sourcePath);
  return SubAppSys::SubAppVersionInfo::FromJsonWithDownloadState(
      SubAppManageUtil::ReadAllText(sourcePath, SubAppManageUtil::IsStreamingAssetPath(sourcePath)));
}

void VersionCache::WriteToSource(const std::string& sourcePath, const Record& data) {
  if (SubAppManageUtil::IsStreamingAssetPath(sourcePath)) return rt::LogWarning("StreamingAssets路径不允许写入！");
  Log::LogManager::GetLogger<VersionCache>()->Debug("WriteToSource:" + sourcePath);
  rt::File::ReplaceAllText(sourcePath, rt::ToJson(data, true));
}

bool VersionCache::ValidateSourcePath(const std::string& path) {
  return SubAppManageUtil::FileExists(path, SubAppManageUtil::IsStreamingAssetPath(path));
}

}  // namespace Kestrum::App::Cache
