#pragma once
#include "saving/simfs/Transaction.h"
#include "saving/simfs/internal/Bitmap.h"

namespace SimFS {

// One group of the container in memory: its two bitmaps and its inodes. Each change first leaves the old state with the
// transaction. Whoever finds no room gets an empty extent, false or 0.
class BlockGroup {
 public:
  // Makes a brand-new group, in which everything is free.
  BlockGroup(FSMan& fsMan, int groupIndex);
  // Takes over the group's bytes up to its first block, and refuses free counts that disagree with the bitmaps.
  void Load(Bytes image);

  static int GetInodeTableItemsCount(int blockSize) { return 8 * blockSize; }
  static int64_t GetBlockGroupLocation(int bgIndex, int blockSize, int inodeSize);
  static int64_t GetInodeLocation(int bgIndex, int blockSize, int inodeSize, int inodeIndex);
  static int64_t GetBlockLocation(int bgIndex, int blockIndex, int blockSize, int inodeSize);
  static int64_t GetBlockLocation(int blockGlobalIndex, int blockSize, int inodeSize);

  int GetGroupIndex() const { return _groupIndex; }
  const Bitmap& GetBlockBitmap() const { return _blockBitmap; }
  const Bitmap& GetInodeBitmap() const { return _inodeBitmap; }
  int GetFreeBlocksCount() const { return _blockBitmap.GetFreeBits(); }
  int GetFreeInodesCount() const { return _inodeBitmap.GetFreeBits(); }
  BlockGroupHead GetHead() const;

  InodeInfo GetInode(int localIndex) const;
  // The live record of a slot, used or not. It stays in place as long as the group.
  const InodeData& GetSlot(int localIndex) const { return _inodeTable[localIndex]; }
  InodeInfo AllocateInode(Transaction& transaction, InodeUsage usage);
  void UpdateInode(Transaction& transaction, const InodeInfo& inode);
  // The inode's blocks must have been freed.
  void FreeInode(Transaction& transaction, int localIndex);

  BlockPointerData AllocateBlock(Transaction& transaction, int blockCount);
  bool ExpandBlockUsage(Transaction& transaction, BlockPointerData& extent, int blockCount);
  int ExpandBlockUsageAtBest(Transaction& transaction, BlockPointerData& extent, int maxBlocksCount);
  void FreeBlocks(Transaction& transaction, BlockPointerData extent);

  // These go straight to the container, across the borders of blocks. Reading returns how many bytes there were.
  void WriteRawData(int blockIndex, int offset, Bytes data);
  int ReadContent(int blockIndex, int offset, std::span<uint8_t> buffer);
  int ReadContentByGlobalIndex(int blockGlobalIndex, int offset, std::span<uint8_t> buffer);

  void SaveMetaChanges();
  void RevertMetaChanges(Bytes blockBitmap, Bytes inodeBitmap);
  void SaveInodeChanges(const Transaction::InodeImages& changes);
  void RevertInodeChanges(const Transaction::InodeImages& changes);

 private:
  int ToGlobal(int localIndex) const;
  int ToLocalBlock(int blockGlobalIndex) const;
  // Returns the local index of the block behind the extent.
  int EndOf(BlockPointerData extent) const;
  std::optional<std::string> FindOverrun(int blockIndex, int offset, size_t size) const;
  void SelfBeforeChange(Transaction& transaction);
  void UpdateInodeInternal(Transaction& transaction, int localIndex, const InodeData& data);

  FSMan& _fsMan;
  int _groupIndex, _blockSize, _inodeSize;
  Bitmap _blockBitmap, _inodeBitmap;
  std::vector<InodeData> _inodeTable;
  uint32_t _lastGeneration = 0;
};

}  // namespace SimFS
