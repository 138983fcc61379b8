#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/core/Object.h"
#include "sub-apps/sub-app-system/registry/SegmentKeyInfo.h"

namespace App::Main {

// An archive on the server.
class ResourceModel : public rt::Object {
  RT_OBJECT(ResourceModel)
  std::string FileHash;  // MD5
  int64_t FileSize = 0;
  std::vector<std::string> DownloadUrls;  // the same file on several servers, the best first
};

// One that holds a part of a sub-app: "default", "code", a language or a segment.
class KeyResourceModel : public ResourceModel {
  RT_OBJECT(KeyResourceModel)
  KeyResourceModel() = default;
  KeyResourceModel(std::string key, std::string fileHash, int64_t fileSize, std::vector<std::string> downloadUrls);

  std::string Key;

  // "" for what is no segment.
  std::string GetSegmentName() const;
  ::Kestrum::Nimbo::SubAppSys::SegmentKeyInfo GetKeyInfo() const;
};
using Resources = std::vector<rt::Ref<KeyResourceModel>>;

}  // namespace App::Main
