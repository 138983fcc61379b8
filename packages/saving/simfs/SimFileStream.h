#pragma once
#include "engine/files/Stream.h"
#include "saving/simfs/SimInfo.h"
#include "saving/simfs/Transaction.h"

namespace SimFS {

class BlockGroup;

struct SimFileDebugInfo {
  int InodeGlobalIndex = -1;
  std::vector<BlockPointerData> BlockPointers;
  int ParentDirInodeIndex = -1;
};

// The one open stream of a file in a container. What is written waits in the stream's transaction, and this stream
// cannot be read until that has ended; a stream opened on the file later sees the waiting bytes.
//
// Dispose it: one that is merely dropped closes the file, but commits nothing.
class SimFileStream : public rt::Stream, public rt::IDisposable {
  RT_LOCAL_OBJECT(SimFileStream, rt::Stream, rt::IDisposable)

  static int GetMaxBlocksCanAllocate(int blockPointersCount) {
    return blockPointersCount * BlockPointerData::MAX_BLOCKS;
  }
  static int GetMaxFileSize(int blockPointersCount, int blockSize) {
    return GetMaxBlocksCanAllocate(blockPointersCount) * blockSize;
  }
  static int GetBlocksAllocated(std::span<const BlockPointerData> extents);

  bool CanRead() const override { return true; }
  bool CanWrite() const override { return true; }
  bool CanSeek() const override { return true; }
  int64_t GetLength() const override { return GetInode().length; }
  // Growing fills with zeros and moves to the new end; shrinking keeps the position and the blocks.
  void SetLength(int64_t value) override;
  int64_t GetPosition() const override { return _position; }
  // A position behind the end makes the file grow, which Seek refuses to do.
  void SetPosition(int64_t position) override;
  int64_t Seek(int64_t offset, rt::SeekOrigin origin);
  size_t Read(std::span<uint8_t> buffer) override;
  void Write(Bytes buffer) override;
  // Commits an Immediate transaction and leaves others alone.
  void Flush() override;

  // The buffers must be at least as long as the container's attribute size.
  void ReadAttributes(std::span<uint8_t> buffer) const;
  void WriteAttributes(Bytes data);

  // Commits a Temproary transaction and closes the file, also when that commit fails. Only Close may be repeated.
  void Dispose() override;
  void Close() override;

  void WithTransaction(rt::Ref<Transaction> transaction);
  void ClearTransaction() { _transaction = nullptr; }
  // Returns whether the stream can be used: not after its disposal, a rollback of the file's creation or the closing of
  // the container.
  bool IsValid() const { return _fsMan != nullptr; }
  const SimDirectoryInfo& GetDirectoryInfo() const { return _parentDir; }
  InodeInfo GetInodeInfo() const { return {_inodeGlobalIndex, GetInode()}; }
  SimFileDebugInfo GetDebugInfo() const;

  // The rest is called by the file system itself.
  using rt::Object::IsShared;
  void LoadFileStream(FSMan& fsMan, const InodeInfo& inodeInfo, SimDirectory* parentDir);
  void ThrowsIfBoundToAnother(const Transaction& transaction) const;
  // Gets the blocks that the file needs and writes its buffered bytes into them.
  void SaveChanges(Transaction& transaction, const FileTransData& ftd);
  // Follows the inode, which a rollback has restored.
  void RevertChanges();
  // Closes the file behind the user's back; their Dispose still succeeds.
  void Orphan();
  void InPool();

 protected:
  ~SimFileStream() override;

 private:
  // Bytes of the file that follow one another in the container.
  struct Stretch {
    BlockGroup& group;
    int block, offset, length;
  };

  void ThrowsIfNotValid() const;
  void ThrowsIfNotValidRead() const;
  void ThrowsIfNotValidWrite() const;
  void ThrowsIfTooShort(size_t attributeBuffer) const;
  const InodeData& GetInode() const;
  void BeginChange();
  void StoreLength(int length);
  void Release();

  Stretch GetDesireBlock(int position, size_t length) const;
  void ReadRawData(int position, std::span<uint8_t> buffer) const;
  void WriteRawData(int position, Bytes data);
  void AllocateMoreBlocks(Transaction& transaction, int byteToAllocate, int storedLength);
  void SelfDefrag(Transaction& transaction, int goalBlocksToAlloc, int storedLength);

  FSMan* _fsMan = nullptr;
  SimDirectoryInfo _parentDir;
  int _inodeGlobalIndex = -1;
  BlockGroup* _inodeBg = nullptr;
  const InodeData* _inode = nullptr;  // the live record in its group
  uint32_t _generation = 0;
  int _blockSize = 0;
  int _position = 0;
  rt::Ref<Transaction> _transaction;
  bool _isWritten = false;
  bool _isOrphan = false;
};

}  // namespace SimFS
