#pragma once
#include "engine/files/Archive.h"
#include "engine/files/FileHandle.h"

namespace rt {

// A zip file, or one that lies as it is inside another file. What is no sound archive throws an InvalidDataException:
// when it is opened if its list is wrong, when an entry is opened or read if that one is.
class ZipArchive : public Archive {
  RT_LOCAL_OBJECT(ZipArchive, Archive)
  using Archive::OpenEntry;
  explicit ZipArchive(const std::string& path) : ZipArchive(path, 0, -1) {}
  // Opens the archive that lies in `length` bytes of the file from `start`. A negative length reaches to the file's
  // end.
  ZipArchive(const std::string& path, int64_t start, int64_t length);

  Ref<Stream> OpenEntry(size_t index) const override;
  // Where the bytes of an entry lie in the file. None for a packed one.
  std::optional<int64_t> GetPlainStart(size_t index) const;

 private:
  friend class ZipEntryStream;
  struct Place {
    int64_t header;  // within the archive
    int64_t limit;   // where the next thing begins
    uint32_t crc;
    uint16_t method;
    uint16_t flags;
  };
  void ReadDirectory();
  void CheckPlaces(int64_t directory);
  int64_t DataStart(size_t index) const;
  // Within the archive.
  void ReadAt(int64_t position, std::span<uint8_t> buffer) const;
  [[noreturn]] void Refuse(const std::string& why) const;

  FileHandle _file;
  int64_t _start;
  int64_t _length;
  std::vector<Place> _places;
};

}  // namespace rt
