#pragma once
#include <mutex>
#include <unordered_map>

#include "engine/files/Stream.h"
#include "saving/simfs/internal/BlockGroup.h"
#include "saving/simfs/internal/Pooling.h"

namespace SimFS {

// The manager of one container: it formats or opens the stream, loads groups, finds room for inodes and blocks, and
// knows the open files and transactions. Groups stay loaded, so references to them last as long as the manager.
class FSMan : public rt::Object {
  RT_LOCAL_OBJECT(FSMan)
  static constexpr int BG_HEAD_CACHE_STEP = 50;

  // Formats an empty stream with these sizes; a container brings its own. A stream that is refused for its content is
  // closed.
  FSMan(rt::Ref<rt::Stream> stream, uint16_t blockSize, uint8_t attributeSize, const Customizer& customizer = {});

  const FSHead& GetHead() const { return _head; }
  int GetInodeSize() const { return InodeData::GetInodeSize(_head.InodeBlockPointersCount, _head.AttributeSize); }
  int GetMaxFileSize() const;
  const Customizer& GetCustomizer() const { return _customizer; }
  Pooling& GetPooling() { return _pooling; }
  rt::Ref<SimDirectory> GetRootDirectory() const;
  bool IsLoaded() const { return !!_rootDirectory; }

  void Flush() { GetIO().Flush(); }
  void Backup(const rt::Ref<rt::Stream>& target, std::span<uint8_t> buffer);
  // Fails with UnsaveChangesMade, and stays open, while a transaction is.
  void Dispose();
  void ForceDispose() { DisposeIO(); }
  void DisposeIO();

  static int GetGlobalIndex(int group, int local, int blockSize) { return local + group * 8 * blockSize; }
  // Gives the group and the index in it.
  static std::pair<int, int> GetLocalIndex(int globalIndex, int blockSize);
  BlockGroup& GetBlockGroup(int index);
  // Gives the group of a block or an inode.
  BlockGroup& GetGroupOf(int globalIndex) { return GetBlockGroup(GetLocalIndex(globalIndex, _head.BlockSize).first); }
  // Gives a group's free counts without loading it.
  BlockGroupHead GetBlockGroupHead(int index);
  BlockGroup& AllocateBlockGroup();

  InodeInfo GetInode(int globalIndex);
  // New inodes come with a first extent. The container grows by a group when none has room.
  InodeInfo AllocateInode(Transaction& transaction, InodeUsage usage, int blockCount, int exceptIndex = -1);
  InodeInfo AllocateInodeNear(Transaction& transaction, int nearInode, InodeUsage usage, int blockCount);
  BlockPointerData AllocateBlockNearInode(Transaction& transaction, int inode, int blockCount);
  // Frees the inode with its blocks and its buffered writes.
  void FreeInode(Transaction& transaction, int globalIndex);

  void UpdateBlockGroupMeta(const BlockGroup& group);
  void WriteInode(int groupIndex, int localIndex, const InodeData& data);
  void WriteRawData(int64_t offset, Bytes bytes);
  // Fills the buffer unless the container ends first, and returns the count.
  int ReadRawData(int64_t offset, std::span<uint8_t> buffer);

  // Opens the one stream that an inode can have. Transaction and parent may be absent.
  rt::Ref<SimFileStream> LoadFileStream(const InodeInfo& inode, rt::Ref<Transaction> transaction, SimDirectory* parent);
  void TryOpenFile(int inode, SimFileStream& stream);
  void CloseFile(int inode, const SimFileStream& stream);
  bool IsFileOpen(int inode) const { return _opendedFiles.contains(inode); }
  SimFileStream* GetLoadedFileStream(int inode) const;
  const FileTransData* FindFileChanges(int inode) const;

  // These two may run beside another thread's work on the container.
  rt::Ref<Transaction> BeginTransaction(TransactionMode mode, std::string_view friendlyName = {});
  void EndTransaction(Transaction& transaction);

  // The one transaction that holds changes, if any. Two of them could not be rolled back apart.
  Transaction* changingTransaction = nullptr;
  int loadedDirectories = 0;
  // The directory and slot in which an inode has its name, as far as the directories have been read.
  std::unordered_map<int, std::pair<int, int>> namedInodes;
  // Grows whenever a loaded directory goes or moves, so that those who remember one know when to look again.
  uint64_t treeVersion = 0;

 protected:
  ~FSMan() override;

 private:
  rt::Stream& GetIO() const;
  void SetupFileSystem(const FSHeadData& data);
  void InitializeFileSystem();
  void UseHead(const FSHeadData& data);
  void WriteHead(const FSHeadData& data) { WriteRawData(0, data.ToImage()); }
  void LoadRoot(const InodeInfo& inode);
  void ReleaseAll();

  int64_t LocationOfGroup(int index) const;
  void ThrowsIfNoSuchGroup(int index) const;
  void CheckCanWriteBlockGroup(int64_t offset);
  BlockGroup& ReadBlockGroup(int index);
  BlockGroupHead ReadBlockGroupHead(int index);
  BlockGroup& KeepLoaded(std::unique_ptr<BlockGroup> group);
  BlockPointerData TryAllocateSpace(Transaction& transaction, int inodes, int blocks, int exceptIndex);
  InodeInfo AssignBlockToInode(Transaction& transaction, InodeUsage usage, BlockPointerData extent);

  rt::Ref<rt::Stream> _fs;
  Customizer _customizer;
  Pooling _pooling;
  FSHead _head;
  std::unordered_map<int, std::unique_ptr<BlockGroup>> _loadedBlockGroups;
  std::vector<BlockGroup*> _loadOrder;
  // A window of the heads of groups that are not loaded.
  std::vector<std::optional<BlockGroupHead>> _cachedBlockGroupHeads;
  int _cachedBlockGroupFirstIndex = 0;
  std::unordered_map<int, SimFileStream*> _opendedFiles;
  rt::Ref<SimDirectory> _rootDirectory;
  std::mutex _transactionsMutex;  // guards the list and the pool of transactions
  std::vector<rt::Ref<Transaction>> _allocatedTransactions;
};

}  // namespace SimFS
