/*
 * Runs an open container: it formats an empty stream or reads an existing one, and then serves
 * groups, inodes, open files and transactions from it. Groups are loaded on first use and kept,
 * while the search for space looks at group heads first and loads a group only when its counts
 * suffice. Space is sought in loaded groups, then in the others, and at last in a new group. Raw
 * reads and writes go through GetIO, which refuses to work once the container is closed.
 */
#include "saving/simfs/internal/FSMan.h"

#include "saving/simfs/internal/SimDirectory.h"
#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

// The last slot of each bitmap counts as free but is never handed out.
static bool HasRoom(BlockGroupHead head, int inodes, int blocks) {
  // A request for 4 blocks needs at least 5 free ones. Passing 0 inodes skips the first test, so a
  // group without spare inodes can still give blocks. The counts say nothing about how the free
  // blocks are spread, so AllocateBlock may still come back empty.
  return (inodes == 0 || head.freeInodes > inodes) && head.freeBlocks > blocks;
}

[[noreturn]] static void FailCutOff(int group) {
  Fail(ExceptionType::InconsistantDataValue, "the container ends before the blocks of blockgroup: {}", group);
}

// Opening and closing

FSMan::FSMan(rt::Ref<rt::Stream> stream, uint16_t blockSize, uint8_t attributeSize, const Customizer& customizer)
    : _fs(std::move(stream)), _customizer(customizer), _pooling(customizer) {
  if (!_fs || !_fs->CanSeek() || !_fs->CanRead() || !_fs->CanWrite())
    throw rt::ArgumentException("stream is not valid");
  try {
    if (_fs->GetLength() == 0)
      SetupFileSystem({blockSize, attributeSize});
    else
      InitializeFileSystem();
  } catch (...) {
    // The destructor does not run for an object whose constructor throws, so the cleanup has to
    // happen here. The caller's stream is closed too.
    ReleaseAll();
    DisposeIO();
    throw;
  }
}

// Unlike Dispose, this neither refuses open transactions nor calls Close on the stream.
FSMan::~FSMan() { ReleaseAll(); }

void FSMan::SetupFileSystem(const FSHeadData& data) {
  if (GetIO().GetLength() > 0) throw SimFSException(ExceptionType::FileIsNotEmpty);
  // Must come before AllocateBlockGroup, which takes the new group's index and sizes from _head.
  UseHead(data);
  WriteHead(data);
  AllocateBlockGroup();
  rt::Ref<Transaction> transaction = BeginTransaction(TransactionMode::Immediate);
  // Has to be the first inode taken, because InitializeFileSystem looks for the root at index 0.
  LoadRoot(AllocateInode(*transaction, InodeUsage::Directory, 4));
  transaction->Dispose();
}

void FSMan::InitializeFileSystem() {
  std::array<uint8_t, FSHeadData::RESERVED_SIZE> image;
  // Passes on only the bytes that were really there, so a container shorter than the head is seen
  // as short and not as padded.
  UseHead(FSHeadData::Read(std::span(image).first(ReadRawData(0, image))));
  LoadRoot(GetInode(0));
}

void FSMan::UseHead(const FSHeadData& data) {
  // Checked before _head is replaced, so a damaged head never comes into use.
  data.ThrowIfNotValid();
  _head = FSHead(data);
  _pooling.UpdateBlockSize(data.blockSize);
}

void FSMan::LoadRoot(const InodeInfo& inode) {
  rt::Ref<SimDirectory> root = _pooling.DirectoryPool.Get();
  root->LoadInfo(*this, nullptr, inode, SimDirectory::ROOT_DIR_NAME, 0);
  _rootDirectory = root;
  namedInodes[inode.globalIndex] = {-1, 0};
}

rt::Ref<SimDirectory> FSMan::GetRootDirectory() const {
  if (!_rootDirectory) throw SimFSException(ExceptionType::DirectoryAlreadyDisposed);
  return _rootDirectory;
}

int FSMan::GetMaxFileSize() const {
  return SimFileStream::GetMaxFileSize(_head.InodeBlockPointersCount, _head.BlockSize);
}

void FSMan::Backup(const rt::Ref<rt::Stream>& target, std::span<uint8_t> buffer) {
  if (!target || !target->CanWrite()) throw rt::ArgumentException("stream is invalid");
  // During a commit the stream may hold only part of the changes, and a copy would preserve that
  // state.
  if (changingTransaction && changingTransaction->IsCommiting())
    Fail(ExceptionType::UnsaveChangesMade, "transaction {} is only half written",
         changingTransaction->GetFriendlyName());
  // Declared outside the if, because buffer points into this array until the copying ends.
  BufferHolder<uint8_t> rented;
  if (buffer.empty()) buffer = (rented = _pooling.RentBuffer()).GetSpan();
  // Only the source is rewound; the copy starts wherever the target stands. Moving the position
  // disturbs nobody here, as WriteRawData and ReadRawData set their own.
  GetIO().SetPosition(0);
  while (size_t count = GetIO().Read(buffer)) target->Write(buffer.first(count));
}

void FSMan::Dispose() {
  // The lock lasts only for this if statement and is gone before ReleaseAll ends anything;
  // EndTransaction takes the same mutex.
  if (std::lock_guard lock(_transactionsMutex); !_allocatedTransactions.empty())
    Fail(ExceptionType::UnsaveChangesMade, "transaction {} is still open",
         _allocatedTransactions[0]->GetFriendlyName());
  ReleaseAll();
  DisposeIO();
}

void FSMan::DisposeIO() {
  // The member is emptied before Close runs, so a second call does nothing and GetIO already
  // reports the container as closed.
  if (rt::Ref<rt::Stream> stream = std::exchange(_fs, nullptr)) stream->Close();
}

// Callers may still hold transactions, directories and streams: none of them must keep pointing here.
void FSMan::ReleaseAll() {
  while (!_allocatedTransactions.empty()) _allocatedTransactions.back()->TruelyDispose();
  if (rt::Ref<SimDirectory> root = std::exchange(_rootDirectory, nullptr)) root->Unload();
  while (!_opendedFiles.empty()) _opendedFiles.begin()->second->Orphan();
  // Holds plain pointers to groups that _loadedBlockGroups owns, so it is emptied first.
  _loadOrder.clear();
  _loadedBlockGroups.clear();
}

// The backing stream

rt::Stream& FSMan::GetIO() const {
  if (!_fs) throw rt::ObjectDisposedException("The container is closed");
  return *_fs;
}

void FSMan::WriteRawData(int64_t offset, Bytes bytes) {
  GetIO().SetPosition(offset);
  GetIO().Write(bytes);
}

int FSMan::ReadRawData(int64_t offset, std::span<uint8_t> buffer) {
  GetIO().SetPosition(offset);
  size_t filled = 0;
  // A stream may deliver less than was asked for, so reading goes on until the buffer is full or
  // the stream ends. A result below the buffer's size therefore means the end was reached.
  while (filled < buffer.size()) {
    size_t count = GetIO().Read(buffer.subspan(filled));
    if (count == 0) break;
    filled += count;
  }
  return static_cast<int>(filled);
}

void FSMan::UpdateBlockGroupMeta(const BlockGroup& group) {
  // The exact size matters: a rented array may be longer, and writing all of it would overwrite
  // the inode table behind the bitmaps.
  BufferHolder<uint8_t> image(BlockGroupHead::RESERVED_SIZE + 2 * _head.BlockSize, true);
  auto at = std::ranges::copy(group.GetHead().ToImage(), image.GetSpan().begin()).out;
  at = std::ranges::copy(group.GetBlockBitmap().GetBytes(), at).out;
  std::ranges::copy(group.GetInodeBitmap().GetBytes(), at);
  WriteRawData(LocationOfGroup(group.GetGroupIndex()), image.GetSpan());
}

void FSMan::WriteInode(int groupIndex, int localIndex, const InodeData& data) {
  std::array<uint8_t, sizeof(InodeData)> image;
  // The array is big enough for the whole record, but only GetInodeSize() bytes of it go to the
  // container.
  data.Write(image, _head);
  WriteRawData(BlockGroup::GetInodeLocation(groupIndex, _head.BlockSize, GetInodeSize(), localIndex),
               std::span(image).first(GetInodeSize()));
}

// Groups

std::pair<int, int> FSMan::GetLocalIndex(int globalIndex, int blockSize) {
  if (globalIndex < 0) throw rt::ArgumentOutOfRangeException("blockGlobalIndex");
  // A bitmap fills one block, so a group has 8 * blockSize slots, for inodes and blocks alike.
  // With blocks of 1024 bytes that is 8192, and index 10000 is slot 1808 of group 1.
  return {globalIndex / (8 * blockSize), globalIndex % (8 * blockSize)};
}

int64_t FSMan::LocationOfGroup(int index) const {
  return BlockGroup::GetBlockGroupLocation(index, _head.BlockSize, GetInodeSize());
}

void FSMan::ThrowsIfNoSuchGroup(int index) const {
  if (index < 0 || index >= _head.BlockGroupCount)
    Fail(ExceptionType::InvalidBlockGroup, "reading non existing blockgroup at index: {}", index);
}

BlockGroup& FSMan::GetBlockGroup(int index) {
  auto loaded = _loadedBlockGroups.find(index);
  return loaded != _loadedBlockGroups.end() ? *loaded->second : ReadBlockGroup(index);
}

BlockGroup& FSMan::ReadBlockGroup(int index) {
  ThrowsIfNoSuchGroup(index);
  // Covers the head, both bitmaps and the inode table, but none of the blocks.
  int64_t start = LocationOfGroup(index), end = BlockGroup::GetBlockLocation(index, 0, _head.BlockSize, GetInodeSize());
  if (end > GetIO().GetLength()) FailCutOff(index);
  BufferHolder<uint8_t> image(static_cast<int>(end - start), true);
  if (ReadRawData(start, image.GetSpan()) < image.GetLength()) FailCutOff(index);
  auto group = std::make_unique<BlockGroup>(*this, index);
  // Load throws on contradictory counts, and only afterwards is the group kept, so a damaged one
  // is not cached.
  group->Load(image.GetSpan());
  return KeepLoaded(std::move(group));
}

BlockGroup& FSMan::KeepLoaded(std::unique_ptr<BlockGroup> group) {
  // The group itself stays where it is on the heap when the map grows, so this pointer and the
  // returned reference remain good.
  BlockGroup& kept = *_loadOrder.emplace_back(group.get());
  _loadedBlockGroups.emplace(kept.GetGroupIndex(), std::move(group));
  return kept;
}

BlockGroupHead FSMan::GetBlockGroupHead(int index) {
  ThrowsIfNoSuchGroup(index);
  // A loaded group may have changed since its head was cached, so its live counts take precedence.
  if (_loadedBlockGroups.contains(index)) return GetBlockGroup(index).GetHead();
  // At least one step wide, so that an index is sure to fall into the window that is started for
  // it below.
  int width = std::max(_customizer.MaxCachedBlockGroupHead, BG_HEAD_CACHE_STEP);
  if (index < _cachedBlockGroupFirstIndex || index - _cachedBlockGroupFirstIndex >= width) {
    _cachedBlockGroupHeads.clear();
    // Windows start at multiples of the step: if it were 16, index 37 would start one at 32 and
    // use position 5.
    _cachedBlockGroupFirstIndex = index - index % BG_HEAD_CACHE_STEP;
  }
  size_t at = index - _cachedBlockGroupFirstIndex;
  if (at >= _cachedBlockGroupHeads.size()) _cachedBlockGroupHeads.resize(at + 1);
  if (!_cachedBlockGroupHeads[at]) _cachedBlockGroupHeads[at] = ReadBlockGroupHead(index);
  return *_cachedBlockGroupHeads[at];
}

BlockGroupHead FSMan::ReadBlockGroupHead(int index) {
  BlockGroupHead::Image image;
  if (ReadRawData(LocationOfGroup(index), image) < std::ssize(image)) FailCutOff(index);
  return BlockGroupHead::Read(image);
}

void FSMan::CheckCanWriteBlockGroup(int64_t offset) {
  // Zeroed first, because past the end of the stream the read fills little or nothing, and the
  // missing bytes must count as empty.
  BlockGroupHead::Image image{};
  ReadRawData(offset, image);
  if (image != BlockGroupHead::Image{})
    Fail(ExceptionType::UnableToAllocateBlockGroup, "the space now checking at location: 0x{:X} is not empty", offset);
}

// In this order a failure at any step leaves a container that can still grow: a group that is counted but has no head
// yet merely looks full.
BlockGroup& FSMan::AllocateBlockGroup() {
  _head.ThrowIfNotValid();
  int index = _head.BlockGroupCount;
  // Computed in 64 bits: a block size of 16384 already gives 2147483648, one more than an int
  // holds.
  int64_t offset = LocationOfGroup(index), end = offset + int64_t{8} * _head.BlockSize * _head.BlockSize;
  CheckCanWriteBlockGroup(offset);
  // Only ever lengthens the stream; whatever lies beyond the end stays.
  if (GetIO().GetLength() < end) GetIO().SetLength(end);
  WriteHead({_head.BlockSize, _head.AttributeSize, index + 1});
  // Follows the write, so the count in memory is unchanged if writing the head fails.
  ++_head.BlockGroupCount;
  auto group = std::make_unique<BlockGroup>(*this, index);
  UpdateBlockGroupMeta(*group);
  return KeepLoaded(std::move(group));
}

// Inodes and space

InodeInfo FSMan::GetInode(int globalIndex) {
  auto [group, local] = GetLocalIndex(globalIndex, _head.BlockSize);
  return GetBlockGroup(group).GetInode(local);
}

// exceptIndex names a group to pass over, such as one the caller has already tried. When inodes is
// 1, the extent comes from a group that also has an inode to spare, but that inode is not taken
// yet.
BlockPointerData FSMan::TryAllocateSpace(Transaction& transaction, int inodes, int blocks, int exceptIndex) {
  auto tryGroup = [&](int index) {
    if (index == exceptIndex || !HasRoom(GetBlockGroupHead(index), inodes, blocks)) return BlockPointerData{};
    return GetBlockGroup(index).AllocateBlock(transaction, blocks);
  };
  // These groups are already in memory, so tryGroup adds nothing to _loadOrder while the loop
  // walks it.
  for (BlockGroup* group : _loadOrder)
    if (BlockPointerData extent = tryGroup(group->GetGroupIndex()); !extent.IsEmpty()) return extent;
  for (int index = 0; index < _head.BlockGroupCount; ++index) {
    if (_loadedBlockGroups.contains(index)) continue;
    if (BlockPointerData extent = tryGroup(index); !extent.IsEmpty()) return extent;
  }
  // The growth is written at once and is not recorded with the transaction, which learns only of
  // the blocks taken afterwards.
  BlockPointerData extent = AllocateBlockGroup().AllocateBlock(transaction, blocks);
  if (extent.IsEmpty())
    Fail(ExceptionType::InternalError, "There're no demands that a brand new BlockGroup cannot fulfill!");
  return extent;
}

// Takes an inode in the extent's group.
InodeInfo FSMan::AssignBlockToInode(Transaction& transaction, InodeUsage usage, BlockPointerData extent) {
  BlockGroup& group = GetGroupOf(extent.globalIndex);
  InodeInfo inode = group.AllocateInode(transaction, usage);
  inode.data.blockPointers[0] = extent;
  // AllocateInode returned a copy, so the extent reaches the group's table only through this call.
  group.UpdateInode(transaction, inode);
  return inode;
}

InodeInfo FSMan::AllocateInode(Transaction& transaction, InodeUsage usage, int blockCount, int exceptIndex) {
  // The space comes first, since it settles the group in which the inode must lie. Even a request
  // for 0 blocks gets one.
  return AssignBlockToInode(transaction, usage, TryAllocateSpace(transaction, 1, std::max(blockCount, 1), exceptIndex));
}

InodeInfo FSMan::AllocateInodeNear(Transaction& transaction, int nearInode, InodeUsage usage, int blockCount) {
  BlockGroup& group = GetGroupOf(nearInode);
  // Checks for an inode before taking blocks; otherwise the extent could end up in a group that
  // has no inode left for it.
  if (HasRoom(group.GetHead(), 1, blockCount))
    if (BlockPointerData extent = group.AllocateBlock(transaction, blockCount); !extent.IsEmpty())
      return AssignBlockToInode(transaction, usage, extent);
  return AllocateInode(transaction, usage, blockCount);
}

BlockPointerData FSMan::AllocateBlockNearInode(Transaction& transaction, int inode, int blockCount) {
  BlockGroup& group = GetGroupOf(inode);
  BlockPointerData extent = group.AllocateBlock(transaction, blockCount);
  // The inode's own group has just failed, so the wider search skips it. Only blocks are needed,
  // hence 0 inodes.
  return extent.IsEmpty() ? TryAllocateSpace(transaction, 0, std::max(blockCount, 1), group.GetGroupIndex()) : extent;
}

void FSMan::FreeInode(Transaction& transaction, int globalIndex) {
  InodeInfo inode = GetInode(globalIndex);
  for (BlockPointerData& extent : inode.data.blockPointers) {
    // An extent may lie in another group than its inode, so each goes back to the group it came
    // from.
    if (!extent.IsEmpty()) GetGroupOf(extent.globalIndex).FreeBlocks(transaction, extent);
    extent = {};
  }
  BlockGroup& group = GetGroupOf(globalIndex);
  // Stores the emptied pointers before the slot is released, so that it does not go on naming
  // blocks that others may take.
  group.UpdateInode(transaction, inode);
  group.FreeInode(transaction, GetLocalIndex(globalIndex, _head.BlockSize).second);
  transaction.FileDeleted(globalIndex);
}

// Open files and transactions

rt::Ref<SimFileStream> FSMan::LoadFileStream(const InodeInfo& inode, rt::Ref<Transaction> transaction,
                                             SimDirectory* parent) {
  rt::Ref<SimFileStream> stream = GetUnshared(_pooling.FileStreamPool);
  stream->LoadFileStream(*this, inode, parent);
  if (transaction) stream->WithTransaction(std::move(transaction));
  return stream;
}

void FSMan::TryOpenFile(int inode, SimFileStream& stream) {
  // An existing entry is left alone, so the first stream keeps the file. The map holds a plain
  // pointer, so a stream must be taken out before it dies.
  if (!_opendedFiles.emplace(inode, &stream).second) throw SimFSException(ExceptionType::FileAlreadyOpened);
}

void FSMan::CloseFile(int inode, const SimFileStream& stream) {
  // Also throws when the file is not open at all, because the lookup then gives null.
  if (GetLoadedFileStream(inode) != &stream) throw SimFSException(ExceptionType::InvalidFileStream);
  _opendedFiles.erase(inode);
}

SimFileStream* FSMan::GetLoadedFileStream(int inode) const {
  auto found = _opendedFiles.find(inode);
  return found == _opendedFiles.end() ? nullptr : found->second;
}

const FileTransData* FSMan::FindFileChanges(int inode) const {
  return changingTransaction ? changingTransaction->FindFileChanges(inode) : nullptr;
}

rt::Ref<Transaction> FSMan::BeginTransaction(TransactionMode mode, std::string_view friendlyName) {
  std::lock_guard lock(_transactionsMutex);
  rt::Ref<Transaction> transaction;
  if (_pooling.TransactionPool.HasItem()) transaction = _pooling.TransactionPool.Get();
  // Someone may still hold a pooled transaction that has ended. Reusing it would turn that old
  // handle into the new transaction, so it is left to its holder and a fresh one is made.
  if (!transaction || transaction->IsShared()) transaction = rt::New<Transaction>();
  transaction->ReInitialize(*this, mode, friendlyName);
  return _allocatedTransactions.emplace_back(std::move(transaction));
}

void FSMan::EndTransaction(Transaction& transaction) {
  // Keeps the transaction alive when the list gives up what may be the last other reference.
  rt::Ref ended(&transaction);
  std::lock_guard lock(_transactionsMutex);
  std::erase(_allocatedTransactions, ended);
  _pooling.TransactionPool.Return(std::move(ended));
}

}  // namespace SimFS
