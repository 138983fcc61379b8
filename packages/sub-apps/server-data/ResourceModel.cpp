/*
 * Fills the description of a keyed archive and, when asked, reads segment details out of its key
 * through SubAppManUtil.
 */
#include "sub-apps/server-data/ResourceModel.h"

#include "engine/core/Describe.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;

// The inherited fields are assigned in the body, because C++ lets an initializer list name only
// the class's own members and its bases.
KeyResourceModel::KeyResourceModel(std::string key, std::string fileHash, int64_t fileSize,
                                   std::vector<std::string> downloadUrls)
    : Key(std::move(key)) {
  FileHash = std::move(fileHash);
  FileSize = fileSize;
  DownloadUrls = std::move(downloadUrls);
}

std::string KeyResourceModel::GetSegmentName() const { return std::string(SubAppManUtil::GetSectionName(Key, "s")); }
SegmentKeyInfo KeyResourceModel::GetKeyInfo() const { return SubAppManUtil::GetSegmentInfo(Key); }

RT_CLASS(ResourceModel, RT_FIELD(FileHash), RT_FIELD(FileSize), RT_FIELD(DownloadUrls));
RT_CLASS(KeyResourceModel, RT_BASES(ResourceModel), RT_FIELD(Key));

}  // namespace App::Main
