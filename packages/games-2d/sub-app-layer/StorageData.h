#pragma once
#include <string>
#include <vector>

#include "engine/core/Type.h"

namespace Kestrum::Modules::SubAppSys {

// The host's list of 2D modules: what is installed, where, and whether it runs.
struct StorageData {
  RT_RECORD(StorageData)
  struct StorageInfo {
    RT_RECORD(StorageInfo)
    // Takes what the other record says. Folders are added to those that are known, and the time of a module that
    // belongs to another one is left out.
    void Merge(const StorageInfo& info);

    std::string id;
    std::string name;
    std::string timestamp;   // when it was last entered, in seconds since 1970; "0" while it is downloaded
    std::string iconPath;    // of a file, or an address
    std::string subpkgPath;  // these two name several folders of a parent, with "|" between them
    std::string subsoundPath;
    std::string parent;  // the id of the module that this one belongs to
    std::string isOpen;  // "1" or "0"
  };

  // Returns null for an unknown id. The record stays where it is until the next one is added.
  StorageInfo* GetStorageInfo(const std::string& id);
  // Replaces the record of the same id in its place, or adds it at the end.
  void AddStorageInfo(StorageInfo info);
  // Adds a part to a list of parts, unless it is there.
  static std::string JionPath(const std::string& str1, const std::string& str2, char separator);

  std::vector<StorageInfo> storageInfos;
};

}  // namespace Kestrum::Modules::SubAppSys
