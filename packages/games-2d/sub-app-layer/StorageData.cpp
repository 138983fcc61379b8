#include "games-2d/sub-app-layer/StorageData.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"

namespace Kestrum::Modules::SubAppSys {

RT_CLASS(StorageData::StorageInfo, RT_FIELD(id), RT_FIELD(name), RT_FIELD(timestamp), RT_FIELD(iconPath),
         RT_FIELD(subpkgPath), RT_FIELD(subsoundPath), RT_FIELD(parent), RT_FIELD(isOpen));
RT_CLASS(StorageData, RT_FIELD(storageInfos));

static void Replace(std::string& text, const std::string& with) {
  if (!with.empty()) text = with;
}

static void Join(std::string& paths, const std::string& path) {
  if (!path.empty()) paths = paths.empty() ? path : StorageData::JionPath(paths, path, '|');
}

void StorageData::StorageInfo::Merge(const StorageInfo& info) {
  Replace(name, info.name);
  Replace(iconPath, info.iconPath);
  Join(subpkgPath, info.subpkgPath);
  Join(subsoundPath, info.subsoundPath);
  Replace(isOpen, info.isOpen);
  if (info.parent.empty()) Replace(timestamp, info.timestamp);
  Replace(parent, info.parent);
}

StorageData::StorageInfo* StorageData::GetStorageInfo(const std::string& id) {
  const auto found = std::ranges::find(storageInfos, id, &StorageInfo::id);
  return found == storageInfos.end() ? nullptr : &*found;
}

void StorageData::AddStorageInfo(StorageInfo info) {
  if (StorageInfo* old = GetStorageInfo(info.id)) {
    *old = std::move(info);
  } else {
    storageInfos.push_back(std::move(info));
  }
}

std::string StorageData::JionPath(const std::string& str1, const std::string& str2, char separator) {
  const std::string between(1, separator);
  const std::vector<std::string> parts = rt::Split(str1, between);
  return std::ranges::find(parts, str2) == parts.end() ? str1 + between + str2 : str1;
}

}  // namespace Kestrum::Modules::SubAppSys
