#pragma once
#include <functional>

#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::SubAppSys {

// The file in a sub-app's folder that names its installed parts and their hashes. Unlike those of SubAppManUtil these
// functions also work while the folder is being changed.
class IntegrityRecord {
 public:
  using FileHashes = SubAppManUtil::FileHashes;

  // Returns nothing when there is no such file, or nobody can understand it. Throws while it cannot be read.
  static std::optional<FileHashes> Read(const std::string& folder, const std::string& fileName);
  // Reads the record anew, has it changed and writes it. Returns false when it could not be read now, or not be written,
  // as on a full disk.
  static bool Change(const std::string& folder, const std::function<void(FileHashes&)>& change);
};

}  // namespace Kestrum::Nimbo::SubAppSys
