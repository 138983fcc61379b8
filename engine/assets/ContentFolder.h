#pragma once
#include "engine/assets/BundleContent.h"
#include "engine/files/Archive.h"

namespace rt {

// A folder that stands for a bundle: each file is an asset, named by its path in the folder. Its class follows from the
// file's ending, that of an ".asset" from its text. A picture is a texture, and a sprite that shows all of it.
// Names that begin with a dot are passed over.
class ContentFolder : public BundleContent {
 public:
  // A path, or "jar:file://…!/assets/…" for a folder in a package.
  explicit ContentFolder(const std::string& address, const std::string& appId = "");
  // Whether there is such a folder.
  static bool Exists(const std::string& address);

 protected:
  ByteView ReadEntry(const AssetEntry& entry, Bytes& buffer) const override;

 private:
  void Add(size_t file, std::string_view name);
  Ref<Archive> _archive;
  std::deque<std::string> _types;  // that entries point to
};

}  // namespace rt
