#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/files/Stream.h"

namespace rt {

struct ArchiveEntry {
  // As it is written in the archive. It may climb out of a folder: go through Path::CombineInside when unpacking.
  std::string name;
  bool isFolder = false;
  int64_t size = 0;
  int64_t packedSize = 0;
};

// Many files in one, read-only: a zip file, or a folder that stands for one. All members may be used by several threads
// at a time; each stream by one.
class Archive : public Object {
  RT_OBJECT(Archive)
  // A zip file or a folder.
  static Ref<Archive> Open(const std::string& path);
  // The same object for every caller, as long as the file does not change. Keeps a few archives open.
  static Ref<Archive> OpenShared(const std::string& path);
  static void CloseShared();

  const std::string& GetPath() const { return _path; }
  // In the archive's own order. Their places are the indexes of the members below.
  const std::vector<ArchiveEntry>& GetEntries() const { return _entries; }
  // Exact, letter case too. Of two entries of one name the later one.
  std::optional<size_t> Find(std::string_view name) const;

  // The entry's plain bytes. An InvalidDataException while reading tells that they are damaged.
  virtual Ref<Stream> OpenEntry(size_t index) const = 0;
  std::vector<uint8_t> ReadEntry(size_t index) const;
  // Throws a FileNotFoundException when there is none.
  Ref<Stream> OpenEntry(std::string_view name) const;

 protected:
  explicit Archive(std::string path) : _path(std::move(path)) {}
  void SetEntries(std::vector<ArchiveEntry> entries);
  const ArchiveEntry& EntryAt(size_t index) const;

 private:
  std::string _path;
  std::vector<ArchiveEntry> _entries;
  std::unordered_map<std::string_view, size_t> _byName;
};

}  // namespace rt
