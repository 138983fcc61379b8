#pragma once
#include "services-2d/sub-app-launch/SubAppVersionInfo.h"
#include "services-2d/sub-app-store/data/BundleSubAppDataModel.h"

namespace Kestrum::App {

// Returns the sub-app's archives for the current language that the record does not have with the server's hash. That
// is all of them without a record, and none without a sub-app.
BundleSubAppDataModel::Archives FindMissingArchives(const rt::Ref<SubAppModel>& offered,
                                                    const rt::Ref<SubAppSys::SubAppVersionInfo>& record);
// Returns the record of the folder, with the sub-app's waiting update laid over it when it is a cached module.
rt::Ref<SubAppSys::SubAppVersionInfo> ReadMergedRecord(const std::string& subAppId, const std::string& resRoot);
int64_t SumSizes(const BundleSubAppDataModel::Archives& archives);

// These two give the archives that the sub-app still lacks, with what waits for it counted as there, and their size.
BundleSubAppDataModel::Archives WillDownloadFiles(const std::string& subAppId, const std::string& resRoot);
int GetModuleSizeByte(const std::string& subAppId, const std::string& resRoot);

}  // namespace Kestrum::App
