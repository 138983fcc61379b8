#pragma once
#include <string>

#include "saving/simfs/Format.h"

namespace SimFS {

// The fixed fields of one slot in a directory's content, which is a count (4 bytes) and then that many slots:
//
//   slot length (1) | name length (1) | usage (1) | inode (4) | name in UTF-8 | filler
//
// A slot never moves or changes its length; a freed one is reused by a name that fits.
struct DirectoryEntryData {
  static constexpr int DATA_SIZE_OF_THE_REST = 7, MAX_NAME_LENGTH = 248;
  static constexpr int SIZE_MAX_ = 255;

  DirectoryEntryData() = default;
  DirectoryEntryData(int entryLength, int nameLength, int inodeGlobalIndex, InodeUsage usage);

  // Gives the room that a new slot has for a name of so many bytes.
  static int GetRegulatedNameLength(int nameLength);
  static int GetEntryLength(int nameLength) { return GetRegulatedNameLength(nameLength) + DATA_SIZE_OF_THE_REST; }
  static int GetMaxNameLength(int entryLength);

  bool IsFree() const { return usage == InodeUsage::Unused; }
  bool IsDirectory() const { return usage == InodeUsage::Directory; }
  void ThrowsIfNotValid() const;
  void ThrowsIfNotEmpty() const;
  DirectoryEntryData ReUse(int nameLength, int inodeGlobalIndex, InodeUsage usage) const;
  DirectoryEntryData Free() const { return {entryLength, nameLength, -1, InodeUsage::Unused}; }

  static void WriteToBuffer(std::span<uint8_t> buffer, DirectoryEntryData entryData, std::string_view name);
  // Returns the slot's length, or 0 when the buffer ends inside it.
  static int ReadFromBuffer(Bytes buffer, DirectoryEntryData& entry, std::string& name);

  uint8_t entryLength = 0;
  uint8_t nameLength = 0;
  InodeUsage usage = InodeUsage::Unused;
  int32_t inodeGlobalIndex = -1;
};

}  // namespace SimFS
