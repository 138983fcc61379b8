#include "engine/assets/BundleContent.h"

#include "engine/core/Exception.h"

namespace rt {

std::span<const AssetEntry> BundleContent::Find(std::string_view name) const {
  return std::ranges::equal_range(_entries, name, {}, &AssetEntry::name);
}

ByteView BundleContent::Read(const AssetEntry& entry, Bytes& buffer) const {
  try {
    return ReadEntry(entry, buffer);
  } catch (const std::exception& error) {
    throw InvalidDataException(_path + ": " + std::string(entry.name) + " cannot be read: " + error.what(),
                               std::current_exception());
  }
}

}  // namespace rt
