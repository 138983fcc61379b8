/*
 * Turns the container's records into their byte images and back, and checks the values on the way.
 * Reading the head yields an FSHeadData, and the FSHead built from it is then passed to the inode
 * functions, because the attribute size and extent count in it decide where an inode's fields lie.
 * Bytes that are not a supported head are reported as a file format error, while the
 * ThrowIfNotValid functions check values already held in memory.
 */
#include "saving/simfs/Format.h"

#include "saving/simfs/SimFSException.h"
#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

// The extent count follows from the block size: 512 gives 3 and 1024 gives 7.
FSHeadData::FSHeadData(uint16_t blockSize, uint8_t attributeSize, int32_t blockGroupCount)
    : blockSize(blockSize),
      inodeBlockPointersCount(GetPointersSize(blockSize)),
      attributeSize(attributeSize),
      blockGroupCount(blockGroupCount) {}

static void CheckRange(std::string_view name, int value, int min, int max) {
  if (value < min || value > max)
    throw rt::IndexOutOfRangeException(fmt::format("{}: {} has to be in range of [{}, {}].", name, value, min, max));
}

void FSHeadData::ThrowIfNotValid() const {
  if (version != VERSION) throw rt::NotSupportedException(fmt::format("version: {} is not supported.", version));
  CheckRange("blockSize", blockSize, MIN_BLOCK_SIZE, MAX_BLOCK_SIZE);
  // A power of two has exactly one bit set, so 1024 passes and 1000, though within the range, does
  // not.
  if (!std::has_single_bit(blockSize))
    throw rt::NotSupportedException(fmt::format("blockSize: {} has to be power of 2", blockSize));
  if (attributeSize > MAX_ATTR_SIZE)
    throw rt::IndexOutOfRangeException(
        fmt::format("attributeSize: {} cannot be larger than {}.", attributeSize, MAX_ATTR_SIZE));
  CheckRange("inodeBlockPointersCount", inodeBlockPointersCount, MIN_POINTERS_COUNT, MAX_POINTERS_COUNT);
}

FSHeadData FSHeadData::Read(Bytes image) {
  // The group count ends at byte 9 + 4 = 13, so a shorter image cannot be loaded from.
  if (image.size() < 13 || !std::ranges::equal(image.first(MAGIC.size()), MAGIC))
    throw SimFSException(ExceptionType::UnknownFileFormat);
  FSHeadData head(LoadNumber<uint16_t>(image, 5), image[8], LoadNumber<int32_t>(image, 9));
  // The constructor sets the version and derives the extent count itself, so the stored bytes are
  // compared with them here. A head with block size 512 and 7 extents is refused, because 512
  // implies 3. A block size of 0 has no bit set and fails too.
  if (image[4] != VERSION || !std::has_single_bit(head.blockSize) || image[7] != head.inodeBlockPointersCount)
    throw SimFSException(ExceptionType::UnknownFileFormat);
  return head;
}

std::array<uint8_t, FSHeadData::RESERVED_SIZE> FSHeadData::ToImage() const {
  std::array<uint8_t, RESERVED_SIZE> image{};
  std::ranges::copy(MAGIC, image.begin());
  image[4] = version;
  StoreNumber(image, 5, blockSize);
  image[7] = inodeBlockPointersCount;
  image[8] = attributeSize;
  StoreNumber(image, 9, blockGroupCount);
  return image;
}

FSHead::FSHead(const FSHeadData& data)
    : BlockSize(data.blockSize),
      AttributeSize(data.attributeSize),
      InodeBlockPointersCount(data.inodeBlockPointersCount),
      BlockGroupCount(data.blockGroupCount) {}

void FSHead::ThrowIfNotValid() const {
  // A default-constructed head has zeros here and is refused.
  if (BlockSize == 0 || InodeBlockPointersCount < 1) throw SimFSException(ExceptionType::InvalidHead);
}

BlockGroupHead BlockGroupHead::Read(Bytes image) {
  return {LoadNumber<uint16_t>(image, 4), LoadNumber<uint16_t>(image, 8)};
}

BlockGroupHead::Image BlockGroupHead::ToImage() const {
  Image image{};
  std::ranges::copy(MAGIC, image.begin());
  StoreNumber(image, 4, freeBlocks);
  StoreNumber(image, 8, freeInodes);
  return image;
}

void InodeData::ThrowsIfNotValid(int index) const {
  if (IsEmpty()) Fail(ExceptionType::InvalidInode, "current inode is empty, index:{}", index);
}

void InodeData::ThrowsIfNotEmpty(int index) const {
  if (length != 0 && !IsEmpty()) Fail(ExceptionType::InvalidInode, "required inode is not empty, index:{}", index);
}

InodeData InodeData::Read(Bytes image, const FSHead& head) {
  InodeData inode{LoadNumber<int32_t>(image, 0), static_cast<InodeUsage>(image[4])};
  // An unused slot keeps just its length and usage; its remaining bytes are not looked at.
  if (inode.IsEmpty()) return inode;
  // AttributeSize must not exceed MAX_ATTR_SIZE, the room in the array.
  std::ranges::copy(image.subspan(5, head.AttributeSize), inode.attributes.begin());
  // With 16 attribute bytes and 7 extents, the extents start at 5 + 16 = 21 and the record ends at
  // 21 + 7 * 5 = 56.
  for (int i = 0, at = 5 + head.AttributeSize; i < head.InodeBlockPointersCount; ++i, at += BlockPointerData::SIZE)
    inode.blockPointers[i] = {LoadNumber<int32_t>(image, at), image[at + 4]};
  return inode;
}

// The image needs at least GetInodeSize bytes. Unlike Read, this stores the attributes and extents
// of an unused inode as well, so clearing a slot also overwrites its old extents.
void InodeData::Write(std::span<uint8_t> image, const FSHead& head) const {
  StoreNumber(image, 0, length);
  image[4] = static_cast<uint8_t>(usage);
  std::copy_n(attributes.begin(), head.AttributeSize, image.begin() + 5);
  for (int i = 0, at = 5 + head.AttributeSize; i < head.InodeBlockPointersCount; ++i, at += BlockPointerData::SIZE) {
    StoreNumber(image, at, blockPointers[i].globalIndex);
    image[at + 4] = blockPointers[i].blockCount;
  }
}

void InodeInfo::ThrowsIfNotValid() const {
  if (IsEmpty()) Fail(ExceptionType::InvalidInode, "inode index:{}", globalIndex);
}

}  // namespace SimFS
