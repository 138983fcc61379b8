#pragma once
#include <memory>
#include <span>

#include "engine/crypto/Bytes.h"

namespace rt {

struct AssetEntry {
  std::string_view name;  // "textures/lamp.png"
  std::string_view type;  // its class's full name: "rt.Texture2D"
  int64_t size = 0;
  int64_t offset = 0;
  uint32_t crc = 0;
};

// The assets that a bundle holds, as bytes: a bundle file, or a folder that stands for one. Any thread may use it.
class BundleContent {
 public:
  virtual ~BundleContent() = default;
  // Where it comes from, for messages.
  const std::string& GetPath() const { return _path; }
  // Whose it is: content refers to assets in other bundles of the same app.
  const std::string& GetAppId() const { return _appId; }
  // In the order of their names; one name may have several entries of different types.
  std::span<const AssetEntry> GetEntries() const { return _entries; }
  // The entries of that name, empty when there are none.
  std::span<const AssetEntry> Find(std::string_view name) const;
  // Errors name the bundle and the asset.
  ByteView Read(const AssetEntry& entry, Bytes& buffer) const;

 protected:
  explicit BundleContent(std::string path) : _path(std::move(path)) {}
  virtual ByteView ReadEntry(const AssetEntry& entry, Bytes& buffer) const = 0;

  std::string _path;
  std::string _appId;
  std::vector<AssetEntry> _entries;
};

}  // namespace rt
