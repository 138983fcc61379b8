#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string_view>

// The records of a container and their bytes. All numbers are little-endian; B is the block size.
//
//   head (256 bytes) | group 0 | group 1 | ...
//   group: head (32) | block bitmap (B) | inode bitmap (B) | 8 B inodes | 8 B blocks
//
// Blocks and inodes have a global index: group * 8 B + their index in the group. Inode 0 is the root directory. The
// container may end before the end of its last group's blocks.
namespace SimFS {

using Bytes = std::span<const uint8_t>;

// "SMFS", version (1 byte), block size (2), extents per inode (1), attribute size (1), group count (4), zeros.
struct FSHeadData {
  static constexpr std::string_view MAGIC = "SMFS";
  static constexpr int VERSION = 0, RESERVED_SIZE = 256, MAX_ATTR_SIZE = 32;
  static constexpr int MIN_POINTERS_COUNT = 3, MAX_POINTERS_COUNT = 7, MIN_BLOCK_SIZE = 128, MAX_BLOCK_SIZE = 4096;

  FSHeadData(uint16_t blockSize, uint8_t attributeSize, int32_t blockGroupCount = 0);
  static uint8_t GetPointersSize(int blockSize) { return blockSize < 1024 ? MIN_POINTERS_COUNT : MAX_POINTERS_COUNT; }
  void ThrowIfNotValid() const;

  // Fails with UnknownFileFormat for what is no head of ours.
  static FSHeadData Read(Bytes image);
  std::array<uint8_t, RESERVED_SIZE> ToImage() const;

  uint8_t version = VERSION;
  uint16_t blockSize;
  uint8_t inodeBlockPointersCount;
  uint8_t attributeSize;
  int32_t blockGroupCount;
};

// The head as the manager keeps it.
struct FSHead {
  FSHead() = default;
  explicit FSHead(const FSHeadData& data);
  FSHeadData ToHeadData() const { return {BlockSize, AttributeSize, BlockGroupCount}; }
  void ThrowIfNotValid() const;

  uint16_t BlockSize = 0;
  uint8_t AttributeSize = 0;
  int InodeBlockPointersCount = 0;
  int BlockGroupCount = 0;
};

// "BKGP", free blocks (2 bytes), zero (2), free inodes (2), zeros.
struct BlockGroupHead {
  static constexpr std::string_view MAGIC = "BKGP";
  static constexpr int RESERVED_SIZE = 32;
  using Image = std::array<uint8_t, RESERVED_SIZE>;

  static BlockGroupHead Read(Bytes image);
  Image ToImage() const;

  uint16_t freeBlocks = 0;
  uint16_t freeInodes = 0;
};

// An extent: consecutive blocks of one group.
struct BlockPointerData {
  static constexpr int SIZE = 5, MAX_BLOCKS = 255;
  bool IsEmpty() const { return globalIndex == 0 && blockCount == 0; }
  bool operator==(const BlockPointerData&) const = default;

  int32_t globalIndex = 0;
  uint8_t blockCount = 0;
};

enum class InodeUsage : uint8_t { Unused, NormalFile, TinyFile, Directory };

// Length (4 bytes), usage (1), attributes, extents (5 each). The arrays have room for the largest container's inodes;
// the head says how much of them is stored, and the rest stays zero.
struct InodeData {
  using Extents = std::array<BlockPointerData, FSHeadData::MAX_POINTERS_COUNT>;

  static InodeData Empty() { return {}; }
  static int GetInodeSize(int pointerCount, int attributeSize) {
    return 5 + attributeSize + pointerCount * BlockPointerData::SIZE;
  }
  bool IsEmpty() const { return usage == InodeUsage::Unused; }
  void ThrowsIfNotValid(int index) const;
  void ThrowsIfNotEmpty(int index) const;

  static InodeData Read(Bytes image, const FSHead& head);
  void Write(std::span<uint8_t> image, const FSHead& head) const;

  int32_t length = 0;
  InodeUsage usage = InodeUsage::Unused;
  std::array<uint8_t, FSHeadData::MAX_ATTR_SIZE> attributes{};
  Extents blockPointers{};
  // Tells apart the files that have used this slot since the container was opened. It is not stored.
  uint32_t generation = 0;
};

struct InodeInfo {
  static InodeInfo Empty() { return {}; }
  bool IsEmpty() const { return globalIndex < 0 || data.IsEmpty(); }
  void ThrowsIfNotValid() const;

  int32_t globalIndex = -1;
  InodeData data;
};

}  // namespace SimFS
