#pragma once
#include "services-2d/app-data/FileCache.h"
#include "services-2d/sub-app-launch/SubAppVersionInfo.h"

namespace Kestrum::App::Cache {

// The version records of 2D sub-apps, on disk and in the package. Those of the package cannot be written. A record
// whose download is not done says so also when it is read from its file.
class VersionCache : public FileCache<SubAppSys::SubAppVersionInfo> {
  RT_OBJECT(VersionCache)
  static rt::Ref<VersionCache> GetInstance();
  static void ClearEverything();

 protected:
  using Record = rt::Ref<SubAppSys::SubAppVersionInfo>;
  Record ParseSource(const std::string& sourcePath) override;
  void WriteToSource(const std::string& sourcePath, const Record& data) override;
  bool ValidateSourcePath(const std::string& path) override;
};

}  // namespace Kestrum::App::Cache
