/*
 * Manages one block group: which of its blocks and inodes are in use, what its inodes hold, and
 * where each lies in the container. Allocating, expanding and freeing change only the bitmaps and
 * the inode table in memory, and each such change is first reported to the transaction, which
 * keeps the old state. At a commit the transaction calls the Save methods to write the present
 * state; at a rollback it hands the old state to the Revert methods. Block contents take another
 * way: they are read and written through the manager at once.
 */
#include "saving/simfs/internal/BlockGroup.h"

#include "saving/simfs/internal/FSMan.h"
#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

constexpr int kMaxBlocks = BlockPointerData::MAX_BLOCKS;

// Keeps a run within what a single block pointer can describe.
static void CheckBlockCount(int blockCount) {
  if (blockCount < 1 || blockCount > kMaxBlocks)
    throw rt::ArgumentOutOfRangeException("blockCount",
                                          fmt::format("requesting blockCount is too large than {}", kMaxBlocks));
}

// Each bitmap fills one block, so a group has 8 * blockSize blocks and as many inodes. A new group
// starts with all of them free.
BlockGroup::BlockGroup(FSMan& fsMan, int groupIndex)
    : _fsMan(fsMan),
      _groupIndex(groupIndex),
      _blockSize(fsMan.GetHead().BlockSize),
      _inodeSize(fsMan.GetInodeSize()),
      _blockBitmap(_blockSize, fsMan.GetPooling().IntListPool),
      _inodeBitmap(_blockSize, fsMan.GetPooling().IntListPool),
      _inodeTable(GetInodeTableItemsCount(_blockSize)) {}

void BlockGroup::Load(Bytes image) {
  BlockGroupHead head = BlockGroupHead::Read(image);
  // The block bitmap comes first and the inode bitmap second, as RevertMetaChanges expects them.
  Bytes bitmaps = image.subspan(BlockGroupHead::RESERVED_SIZE, 2 * _blockSize);
  RevertMetaChanges(bitmaps.first(_blockSize), bitmaps.last(_blockSize));
  // Loading the bitmaps has just recounted their free bits, so the counts stored in the head serve
  // as a check on them. A mismatch fails before any inode is read.
  if (head.freeBlocks != GetFreeBlocksCount() || head.freeInodes != GetFreeInodesCount())
    Fail(ExceptionType::InconsistantDataValue,
         "head.freeBlocks: {}, calculatedFreeBlocks: {}, head.freeInodes: {}, calculatedFreeInodes: {}",
         head.freeBlocks, GetFreeBlocksCount(), head.freeInodes, GetFreeInodesCount());
  // Taken from the end of the image, so the image must stop where the inode table stops and hold
  // none of the blocks.
  Bytes table = image.last(_inodeTable.size() * _inodeSize);
  for (size_t i = 0; i < _inodeTable.size(); ++i)
    _inodeTable[i] = InodeData::Read(table.subspan(i * _inodeSize, _inodeSize), _fsMan.GetHead());
}

int64_t BlockGroup::GetBlockGroupLocation(int bgIndex, int blockSize, int inodeSize) {
  if (bgIndex < 0) throw rt::IndexOutOfRangeException("bgIndex");
  // Sums up the head, two bitmaps, and an inode and a block for each of the 8 * blockSize bits.
  // With blocks of 128 and inodes of 64 bytes that is the reserved size + 256 + 1024 * 192 =
  // 196608 bytes. The 64-bit factor keeps the product from overflowing an int.
  int64_t size = BlockGroupHead::RESERVED_SIZE + 2 * blockSize + int64_t{8} * blockSize * (inodeSize + blockSize);
  return FSHeadData::RESERVED_SIZE + bgIndex * size;
}

int64_t BlockGroup::GetInodeLocation(int bgIndex, int blockSize, int inodeSize, int inodeIndex) {
  if (blockSize == 0) throw rt::ArgumentException("blockSize");
  // The inode index is not checked, because GetBlockLocation passes the number of inodes to get
  // the place just behind the table, where the first block starts.
  return GetBlockGroupLocation(bgIndex, blockSize, inodeSize) + BlockGroupHead::RESERVED_SIZE + 2 * blockSize +
         int64_t{inodeIndex} * inodeSize;
}

int64_t BlockGroup::GetBlockLocation(int bgIndex, int blockIndex, int blockSize, int inodeSize) {
  int64_t firstBlock = GetInodeLocation(bgIndex, blockSize, inodeSize, GetInodeTableItemsCount(blockSize));
  if (blockIndex < 0 || blockIndex >= 8 * blockSize) throw rt::IndexOutOfRangeException("blockIndex");
  return firstBlock + int64_t{blockIndex} * blockSize;
}

int64_t BlockGroup::GetBlockLocation(int blockGlobalIndex, int blockSize, int inodeSize) {
  if (blockSize == 0) throw rt::ArgumentException("blockSize");
  if (blockGlobalIndex < 0) throw rt::IndexOutOfRangeException("blockGlobalIndex");
  auto [group, local] = FSMan::GetLocalIndex(blockGlobalIndex, blockSize);
  return GetBlockLocation(group, local, blockSize, inodeSize);
}

BlockGroupHead BlockGroup::GetHead() const {
  // Counted by the bitmaps, so the head has no copy of its own that could fall behind.
  return {static_cast<uint16_t>(GetFreeBlocksCount()), static_cast<uint16_t>(GetFreeInodesCount())};
}

InodeInfo BlockGroup::GetInode(int localIndex) const {
  if (!_inodeBitmap.Check(localIndex))
    Fail(ExceptionType::NotAllocated, "in bg:{}, the inode at: {}", _groupIndex, localIndex);
  return {ToGlobal(localIndex), _inodeTable[localIndex]};
}

InodeInfo BlockGroup::AllocateInode(Transaction& transaction, InodeUsage usage) {
  // Must come before Allocate, or the transaction would keep a bitmap in which the new inode is
  // already taken, and a rollback would not free it.
  SelfBeforeChange(transaction);
  int local = _inodeBitmap.Allocate(1);
  if (local < 0) Fail(ExceptionType::NotEnoughBits, "not enough space to allocate inode");
  // A free slot has to be empty, which FreeInode sees to by writing an empty inode. Anything else
  // means that bitmap and table disagree.
  _inodeTable[local].ThrowsIfNotEmpty(ToGlobal(local));
  // Each inode allocated through this object gets a generation one higher than the one before.
  UpdateInodeInternal(transaction, local, {.usage = usage, .generation = ++_lastGeneration});
  return GetInode(local);
}

void BlockGroup::UpdateInode(Transaction& transaction, const InodeInfo& inode) {
  auto [group, local] = FSMan::GetLocalIndex(inode.globalIndex, _blockSize);
  if (group != _groupIndex)
    Fail(ExceptionType::BlockGroupNotTheSame, "you're updating a inode from {}, to {}", group, _groupIndex);
  // An inode must be allocated before it can be updated; writing to a free slot would break the
  // rule that free slots are empty.
  if (!_inodeBitmap.Check(local))
    Fail(ExceptionType::InconsistantDataValue, "in bg:{}, the inode at: {} is not used, cannot update", group, local);
  UpdateInodeInternal(transaction, local, inode.data);
}

void BlockGroup::FreeInode(Transaction& transaction, int localIndex) {
  const InodeData& inode = _inodeTable[localIndex];
  inode.ThrowsIfNotValid(ToGlobal(localIndex));
  // The block pointers are the inode's only link to its blocks. Dropping them while the blocks are
  // still marked as used would leave blocks that nobody can free.
  if (!std::ranges::all_of(inode.blockPointers, &BlockPointerData::IsEmpty))
    throw rt::InvalidOperationException("you must free the blocks first");
  SelfBeforeChange(transaction);
  _inodeBitmap.Free(localIndex, 1);
  UpdateInodeInternal(transaction, localIndex, InodeData::Empty());
}

BlockPointerData BlockGroup::AllocateBlock(Transaction& transaction, int blockCount) {
  // Zero and negative counts are taken as a request for one block.
  int count = std::max(blockCount, 1);
  CheckBlockCount(count);
  // The bitmap counts its last bit as free but never hands it out, so 5 free blocks can serve 4 at
  // most. Leaving before SelfBeforeChange also means that a hopeless request does not claim the
  // container for the transaction.
  if (count >= GetFreeBlocksCount()) return {};
  SelfBeforeChange(transaction);
  int start = _blockBitmap.Allocate(count);
  // Enough blocks may be free and still not lie together; the caller then gets an empty pointer
  // and can ask for fewer.
  if (start < 0) return {};
  return {ToGlobal(start), static_cast<uint8_t>(count)};
}

bool BlockGroup::ExpandBlockUsage(Transaction& transaction, BlockPointerData& extent, int blockCount) {
  CheckBlockCount(blockCount);
  if (extent.blockCount + blockCount > kMaxBlocks) return false;
  int end = EndOf(extent);
  SelfBeforeChange(transaction);
  if (!_blockBitmap.ExpandAllocation(end, blockCount)) return false;
  // The caller's pointer grows only after the bits are set: a run of 3 blocks from local block 10
  // on that gains 2 asks for blocks 13 and 14 and then counts 5. The inode that holds the pointer
  // is not updated here.
  extent.blockCount += blockCount;
  return true;
}

int BlockGroup::ExpandBlockUsageAtBest(Transaction& transaction, BlockPointerData& extent, int maxBlocksCount) {
  if (maxBlocksCount < 0) throw rt::ArgumentOutOfRangeException("maxBlocksCount");
  // The caller has to limit the request to what the pointer can still take; unlike
  // ExpandBlockUsage, this throws instead of returning a refusal.
  if (maxBlocksCount > kMaxBlocks - extent.blockCount)
    throw rt::ArgumentOutOfRangeException(
        "maxBlocksCount",
        fmt::format("requesting maxBlocksCount + bpd.blockCount: {} is larger than {}", extent.blockCount, kMaxBlocks));
  int end = EndOf(extent);
  SelfBeforeChange(transaction);
  // May gain fewer blocks than asked, even none, so callers must go by the returned number.
  int gained = _blockBitmap.ExpandAllocationAtBest(end, maxBlocksCount);
  extent.blockCount += gained;
  return gained;
}

void BlockGroup::FreeBlocks(Transaction& transaction, BlockPointerData extent) {
  int start = ToLocalBlock(extent.globalIndex);
  SelfBeforeChange(transaction);
  // The pointer is passed by value, so the caller's own one still names the freed blocks. It has
  // to be emptied there, and FreeInode insists on that.
  _blockBitmap.Free(start, extent.blockCount);
}

void BlockGroup::WriteRawData(int blockIndex, int offset, Bytes data) {
  if (offset >= _blockSize) Fail(ExceptionType::InvalidBlockOffset, "Offset: {}, BlockSize: {}", offset, _blockSize);
  if (blockIndex < 0) Fail(ExceptionType::BlockIndexOutOfRange, "{}", blockIndex);
  // The offset must lie in the first block, but the data may run on into the blocks behind it, so
  // the whole stretch is checked against the group.
  if (auto overrun = FindOverrun(blockIndex, offset, data.size()))
    throw SimFSException(ExceptionType::BlockIndexOutOfRange, *overrun);
  // Goes to the manager without a record in the transaction, so the Revert methods here do not
  // bring back overwritten contents.
  _fsMan.WriteRawData(GetBlockLocation(_groupIndex, blockIndex, _blockSize, _inodeSize) + offset, data);
}

int BlockGroup::ReadContent(int blockIndex, int offset, std::span<uint8_t> buffer) {
  if (blockIndex < 0) throw rt::ArgumentOutOfRangeException("blockIndex");
  // Checks the same limit as WriteRawData but reports it as a bad argument. The result is the
  // count that the manager returns.
  if (auto overrun = FindOverrun(blockIndex, offset, buffer.size()))
    throw rt::ArgumentOutOfRangeException("blockIndex", *overrun);
  return _fsMan.ReadRawData(GetBlockLocation(_groupIndex, blockIndex, _blockSize, _inodeSize) + offset, buffer);
}

int BlockGroup::ReadContentByGlobalIndex(int blockGlobalIndex, int offset, std::span<uint8_t> buffer) {
  return ReadContent(ToLocalBlock(blockGlobalIndex), offset, buffer);
}

void BlockGroup::SaveMetaChanges() { _fsMan.UpdateBlockGroupMeta(*this); }

void BlockGroup::RevertMetaChanges(Bytes blockBitmap, Bytes inodeBitmap) {
  // Taking over the bytes also rebuilds the free runs and counts, so nothing else has to be
  // restored for the bitmaps. Load uses this for a first fill as well.
  _blockBitmap.ReInitialize(blockBitmap);
  _inodeBitmap.ReInitialize(inodeBitmap);
}

void BlockGroup::SaveInodeChanges(const Transaction::InodeImages& changes) {
  // The old images only tell which inodes changed; what gets written is their present state in the
  // table.
  for (const auto& [local, before] : changes) _fsMan.WriteInode(_groupIndex, local, _inodeTable[local]);
}

void BlockGroup::RevertInodeChanges(const Transaction::InodeImages& changes) {
  for (const auto& [local, before] : changes) _inodeTable[local] = before;
}

int BlockGroup::ToGlobal(int localIndex) const { return FSMan::GetGlobalIndex(_groupIndex, localIndex, _blockSize); }

int BlockGroup::ToLocalBlock(int blockGlobalIndex) const {
  auto [group, local] = FSMan::GetLocalIndex(blockGlobalIndex, _blockSize);
  // A block of another group must not get through, because its local number would name a different
  // block here.
  if (group != _groupIndex)
    Fail(ExceptionType::BlockGroupNotTheSame, "current blockGroup: {}, argument block group: {}", _groupIndex, group);
  return local;
}

int BlockGroup::EndOf(BlockPointerData extent) const {
  auto [group, local] = FSMan::GetLocalIndex(extent.globalIndex, _blockSize);
  if (group != _groupIndex)
    Fail(ExceptionType::BlockGroupNotTheSame, "current block pointer is in group: {}, but operating group is: {}",
         group, _groupIndex);
  // This is the first block behind the run, where an expansion has to start. The last block is
  // never handed out, so for allocated runs the result is still a block of this group.
  return local + extent.blockCount;
}

std::optional<std::string> BlockGroup::FindOverrun(int blockIndex, int offset, size_t size) const {
  // Rounds up to whole blocks: with blocks of 128 bytes, 60 bytes at offset 100 end at 160 and
  // touch 2 blocks. The group then has 1024 blocks, and the strict comparison allows a start up to
  // 1021, which keeps the last block out.
  int count = SimUtil::Number::IntDivideCeil(offset + static_cast<int>(size), _blockSize);
  if (blockIndex + count < 8 * _blockSize) return std::nullopt;
  return fmt::format("blockIndex:{} and its content blockCount: {} will out of the block group's boundary", blockIndex,
                     count);
}

void BlockGroup::SelfBeforeChange(Transaction& transaction) {
  // Both bitmaps are reported whichever of them is about to change; the transaction keeps them
  // only the first time for each group.
  transaction.BlockGroupBeforeChange(_groupIndex, _inodeBitmap.GetBytes(), _blockBitmap.GetBytes());
}

void BlockGroup::UpdateInodeInternal(Transaction& transaction, int localIndex, const InodeData& data) {
  // The old inode has to be reported before it is overwritten, since the table holds the only copy
  // in memory that a rollback could return to.
  transaction.InodeBeforeChange(_groupIndex, localIndex, _inodeTable[localIndex]);
  _inodeTable[localIndex] = data;
}

}  // namespace SimFS
