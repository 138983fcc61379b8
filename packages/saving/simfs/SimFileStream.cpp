/*
 * Lets a user read and change one file of a container through a transaction. Writes go into the
 * transaction's buffer and change just the length in the inode; blocks are allocated and filled
 * when SaveChanges runs. Until then the length may exceed the room in the file's blocks, and Read
 * combines stored bytes with buffered ones. A stream has to be loaded before use and given a
 * transaction before it is changed. A rollback can take the file away, which leaves the stream an
 * orphan that can still be disposed.
 */
#include "saving/simfs/SimFileStream.h"

#include "saving/simfs/internal/FSMan.h"
#include "saving/simfs/internal/SimDirectory.h"
#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

constexpr int kMaxBlocks = BlockPointerData::MAX_BLOCKS;

// Used extents come first, and each lies inside one group.
static void ThrowsIfDamaged(const InodeInfo& inode, int blockSize, bool hasUnsavedBytes) {
  const auto& extents = inode.data.blockPointers;
  // Even a file of length 0 must own a block.
  if (extents[0].IsEmpty()) Fail(ExceptionType::InvalidInode, "inode doesn't preallocate any block, it's empty");
  auto isSound = [&](BlockPointerData extent) {
    return extent.globalIndex >= 0 && extent.blockCount > 0 &&
           extent.globalIndex % (8 * blockSize) + extent.blockCount < 8 * blockSize;
  };
  // From the first extent that is not sound, the rest must be empty. This refuses a gap such as
  // used, empty, used, which would break the rule that used extents come first.
  if (!std::all_of(std::ranges::find_if_not(extents, isSound), extents.end(), std::mem_fn(&BlockPointerData::IsEmpty)))
    Fail(ExceptionType::InvalidInode, "inode: {} has a damaged block pointer", inode.globalIndex);
  // Buffered bytes get their blocks in SaveChanges, so a length beyond the room is accepted while
  // the file has unsaved changes. Without such changes it means that the inode is damaged.
  int length = inode.data.length, room = SimFileStream::GetBlocksAllocated(extents) * blockSize;
  if (length < 0 || (length > room && !hasUnsavedBytes))
    Fail(ExceptionType::InconsistantDataValue, "inode: {} has length: {} but room for: {}", inode.globalIndex, length,
         room);
}

int SimFileStream::GetBlocksAllocated(std::span<const BlockPointerData> extents) {
  return SimUtil::Number::Sum(extents, [](BlockPointerData extent) { return extent.blockCount; });
}

// Opening and closing

void SimFileStream::LoadFileStream(FSMan& fsMan, const InodeInfo& inodeInfo, SimDirectory* parentDir) {
  if (parentDir && !parentDir->IsValid()) throw SimFSException(ExceptionType::InvalidDirectory);
  inodeInfo.ThrowsIfNotValid();
  _inodeGlobalIndex = inodeInfo.globalIndex;
  _blockSize = fsMan.GetHead().BlockSize;
  ThrowsIfDamaged(inodeInfo, _blockSize, fsMan.FindFileChanges(_inodeGlobalIndex) != nullptr);
  auto [group, local] = FSMan::GetLocalIndex(_inodeGlobalIndex, _blockSize);
  _inodeBg = &fsMan.GetBlockGroup(group);
  _inode = &_inodeBg->GetSlot(local);
  // RevertChanges compares this with the live record to notice that the slot has passed to another
  // file.
  _generation = _inode->generation;
  _parentDir = SimDirectoryInfo(fsMan, parentDir);
  fsMan.TryOpenFile(_inodeGlobalIndex, *this);
  // Set last, because it makes the stream valid. If a step above throws, the destructor finds an
  // invalid stream and does not close a file that this stream never opened.
  _fsMan = &fsMan;
}

void SimFileStream::WithTransaction(rt::Ref<Transaction> transaction) {
  if (_transaction) throw SimFSException(ExceptionType::TransactionAlreadySet);
  _transaction = std::move(transaction);
}

void SimFileStream::Dispose() {
  // An orphan has no manager any more but may still be disposed once. After that the flag is gone
  // and a second call throws, which Close avoids by asking first.
  if (!_isOrphan) ThrowsIfNotValid();
  // Keeps this object alive until the end of the call, whatever references are dropped on the way.
  rt::Ref self(this);
  try {
    // The temporary reference keeps the transaction alive during its own Dispose, even if
    // _transaction is cleared meanwhile.
    if (_transaction && _transaction->GetMode() == TransactionMode::Temproary) rt::Ref(_transaction)->Dispose();
  } catch (...) {
    // A failed commit must still close the file, or it would stay registered as open.
    Release();
    throw;
  }
  Release();
}

void SimFileStream::Close() {
  if (IsValid() || _isOrphan) Dispose();
}

void SimFileStream::Release() {
  // The flag is read here and not before the commit, because a rollback during Dispose can orphan
  // the stream. An orphan's file is closed already and its manager is gone, so it is just reset.
  if (std::exchange(_isOrphan, false)) return InPool();
  _fsMan->CloseFile(_inodeGlobalIndex, *this);
  _fsMan->GetPooling().FileStreamPool.Return(this);
}

// The transaction is kept, so that a later Dispose can still end a Temproary one.
void SimFileStream::Orphan() {
  _fsMan->CloseFile(_inodeGlobalIndex, *this);
  _fsMan = nullptr;
  _isWritten = false;
  _isOrphan = true;
}

void SimFileStream::InPool() {
  _fsMan = nullptr;
  _transaction = nullptr;
  _position = 0;
  _isWritten = false;
}

SimFileStream::~SimFileStream() {
  // Streams that were disposed or orphaned have no manager and have closed their file before.
  if (!IsValid()) return;
  _fsMan->CloseFile(_inodeGlobalIndex, *this);
  // Its own transaction stays open, so that closing the container reports the loss, but must not block all others.
  if (_transaction && _transaction->GetMode() == TransactionMode::Temproary)
    rt::Guarded([&] { _transaction->DropChanges(); });
}

// Checks

void SimFileStream::ThrowsIfNotValid() const {
  if (!IsValid()) throw SimFSException(ExceptionType::InvalidFileStream);
}

void SimFileStream::ThrowsIfNotValidRead() const {
  // Checked first, so a stream with unsaved writes reports these even if it has become invalid.
  if (_isWritten) throw SimFSException(ExceptionType::UnsaveChangesMade);
  ThrowsIfNotValid();
}

void SimFileStream::ThrowsIfNotValidWrite() const {
  ThrowsIfNotValid();
  if (!_transaction) throw SimFSException(ExceptionType::MissingTransaction);
}

void SimFileStream::ThrowsIfTooShort(size_t attributeBuffer) const {
  if (attributeBuffer < _fsMan->GetHead().AttributeSize) throw rt::ArgumentException("buffer size is too small");
}

void SimFileStream::ThrowsIfBoundToAnother(const Transaction& transaction) const {
  // A stream without a transaction passes, since it may have been opened on a file whose waiting
  // bytes belong to someone else's transaction.
  if (_transaction && _transaction.Get() != &transaction) throw SimFSException(ExceptionType::TransactionMismatch);
}

const InodeData& SimFileStream::GetInode() const {
  ThrowsIfNotValid();
  return *_inode;
}

SimFileDebugInfo SimFileStream::GetDebugInfo() const {
  auto extents = GetInode().blockPointers.begin();
  rt::Ref<SimDirectory> parent = _parentDir.GetDirectory();
  // The list has an entry for each slot the container stores, empty ones included. The parent is
  // -1 if there is no directory object to ask.
  return {_inodeGlobalIndex,
          {extents, extents + _fsMan->GetHead().InodeBlockPointersCount},
          parent ? parent->GetInodeInfo().globalIndex : -1};
}

// Reading and writing

size_t SimFileStream::Read(std::span<uint8_t> buffer) {
  if (buffer.empty()) throw rt::ArgumentNullException("buffer");
  ThrowsIfNotValidRead();
  // Cuts the request at the end of the file: with length 100 and position 90, a buffer of 30 gets
  // 10 bytes. The position may lie behind the end after a truncation; the result is then 0.
  buffer = buffer.first(std::clamp<int64_t>(_inode->length - _position, 0, std::ssize(buffer)));
  if (const FileTransData* changes = _fsMan->FindFileChanges(_inodeGlobalIndex)) {
    // Blocks supply the bytes below storedLength and Overlay has to supply the others. With
    // storedLength 60, reading 20 bytes at 50 takes 10 from the blocks. Overlay comes second, so
    // that buffered bytes replace older stored ones.
    ReadRawData(_position, buffer.first(std::clamp<int64_t>(changes->storedLength - _position, 0, std::ssize(buffer))));
    if (!buffer.empty()) changes->Overlay(_position, buffer);
  } else {
    ReadRawData(_position, buffer);
  }
  _position += static_cast<int>(buffer.size());
  return buffer.size();
}

void SimFileStream::BeginChange() {
  _transaction->ClaimChanges(*_fsMan);
  // Hands over the length from before the change, so this has to run before the inode is updated.
  _transaction->FileBeforeChange(_inodeGlobalIndex, _inode->length);
}

void SimFileStream::StoreLength(int length) {
  InodeInfo inode = GetInodeInfo();
  inode.data.length = length;
  _inodeBg->UpdateInode(*_transaction, inode);
}

void SimFileStream::Write(Bytes buffer) {
  if (buffer.empty()) return;
  ThrowsIfNotValidWrite();
  // Compared by subtraction, since adding the size to the position could overflow an int.
  if (std::ssize(buffer) > INT_MAX - _position) throw SimFSException(ExceptionType::FileTooLarge);
  // Shrinking keeps the position, so it can lie behind the end. SetLength fills the gap with zeros
  // and returns to this same position. It calls Write in turn, but starting at the old end, so the
  // recursion stops there.
  if (_position > _inode->length) SetLength(_position);
  BeginChange();
  // Set before the first chunk, so that a write that fails halfway blocks reading too.
  _isWritten = true;
  while (!buffer.empty()) {
    Bytes chunk = buffer.first(std::min<size_t>(buffer.size(), _fsMan->GetPooling().GetMaxBufferSize()));
    _transaction->FileWrite(_inodeGlobalIndex, _position, chunk);
    _position += static_cast<int>(chunk.size());
    buffer = buffer.subspan(chunk.size());
  }
  // Overwriting inside the file must not shorten it: 10 bytes written at 20 leave a length of 100
  // as it is.
  StoreLength(std::max(_position, _inode->length));
}

void SimFileStream::SetLength(int64_t value) {
  ThrowsIfNotValidWrite();
  if (value < 0) throw rt::ArgumentOutOfRangeException("value");
  if (value > _fsMan->GetMaxFileSize()) throw SimFSException(ExceptionType::FileTooLarge);
  BeginChange();
  int length = static_cast<int>(value);
  if (length <= _inode->length) {
    // Buffered writes are cut along with the length. The blocks stay with the file and are used
    // again if it grows.
    _transaction->FileTruncate(_inodeGlobalIndex, length);
    return StoreLength(length);
  }
  _position = _inode->length;
  // The buffer may be shorter than the gap; the loop below then writes it several times, and each
  // Write moves the position on.
  BufferHolder<uint8_t> zeros = _fsMan->GetPooling().RentBuffer(length - _position, true);
  std::ranges::fill(zeros.GetSpan(), 0);
  while (_position < length) Write(zeros.GetSpan().first(std::min(zeros.GetLength(), length - _position)));
}

void SimFileStream::SetPosition(int64_t position) {
  // Growing comes first, so the position set below is at most the length. A negative position does
  // not get in here and is refused by the next check.
  if (position > GetLength()) SetLength(position);
  if (position < 0) throw rt::ArgumentOutOfRangeException("position");
  _position = static_cast<int>(position);
}

int64_t SimFileStream::Seek(int64_t offset, rt::SeekOrigin origin) {
  using enum rt::SeekOrigin;
  int64_t length = GetLength();
  if (origin != Begin && origin != Current && origin != End) throw rt::NotSupportedException("unknown origin");
  int64_t start = origin == Begin ? 0 : origin == Current ? _position : length;
  // Compares without adding, so a huge offset cannot overflow. With length 100 and position 40,
  // offsets from Current may run from -40 to 60.
  if (offset < -start || offset > length - start) throw rt::ArgumentOutOfRangeException("offset");
  return _position = static_cast<int>(start + offset);
}

void SimFileStream::Flush() {
  ThrowsIfNotValidWrite();
  if (_transaction->GetMode() == TransactionMode::Immediate) _transaction->Commit();
}

void SimFileStream::ReadAttributes(std::span<uint8_t> buffer) const {
  ThrowsIfNotValid();
  ThrowsIfTooShort(buffer.size());
  std::copy_n(_inode->attributes.begin(), _fsMan->GetHead().AttributeSize, buffer.begin());
}

void SimFileStream::WriteAttributes(Bytes data) {
  ThrowsIfNotValidWrite();
  ThrowsIfTooShort(data.size());
  BeginChange();
  InodeInfo inode = GetInodeInfo();
  // Bytes beyond the container's attribute size are ignored. Attributes live in the inode and not
  // in the buffered writes, so this does not block reading.
  std::copy_n(data.begin(), _fsMan->GetHead().AttributeSize, inode.data.attributes.begin());
  _inodeBg->UpdateInode(*_transaction, inode);
}

// The blocks

SimFileStream::Stretch SimFileStream::GetDesireBlock(int position, size_t length) const {
  // Walks the extents in file order and takes their sizes off the position. With blocks of 128
  // bytes and extents of 2 and 3 blocks, position 300 passes the first (256) and becomes 44 in the
  // second. The stretch then starts in that extent's first block at offset 44 and can hold up to
  // 384 - 44 = 340 bytes.
  for (BlockPointerData extent : _inode->blockPointers) {
    int size = extent.blockCount * _blockSize;
    if (position < size) {
      auto [group, first] = FSMan::GetLocalIndex(extent.globalIndex, _blockSize);
      return {_fsMan->GetBlockGroup(group), first + position / _blockSize, position % _blockSize,
              static_cast<int>(std::min<size_t>(length, size - position))};
    }
    position -= size;
  }
  Fail(ExceptionType::InvalidFileStream, "unable to fetch the right block");
}

void SimFileStream::ReadRawData(int position, std::span<uint8_t> buffer) const {
  while (!buffer.empty()) {
    Stretch part = GetDesireBlock(position, buffer.size());
    int count = part.group.ReadContent(part.block, part.offset, buffer.first(part.length));
    // A container may end before its last group does, so a block that the inode names can lie
    // partly or wholly behind the end.
    if (count < part.length)
      Fail(ExceptionType::InconsistantDataValue, "content size read: {} is not match the requested length: {}", count,
           part.length);
    position += count;
    buffer = buffer.subspan(count);
  }
}

void SimFileStream::WriteRawData(int position, Bytes data) {
  while (!data.empty()) {
    Stretch part = GetDesireBlock(position, data.size());
    part.group.WriteRawData(part.block, part.offset, data.first(part.length));
    position += part.length;
    data = data.subspan(part.length);
  }
}

void SimFileStream::SaveChanges(Transaction& transaction, const FileTransData& ftd) {
  ThrowsIfBoundToAnother(transaction);
  // Zero or negative if the blocks suffice, as after a truncation.
  int missing = _inode->length - GetBlocksAllocated(_inode->blockPointers) * _blockSize;
  if (missing > 0) AllocateMoreBlocks(transaction, missing, ftd.storedLength);
  // Writes that touch go out as one, because each may have to wait for the disk.
  for (int i = 0; i < ftd.writes.GetCount();) {
    // Expects the writes in ascending order. Writes covering 0 to 100, 100 to 150 and 200 to 210
    // become two runs, 0 to 150 and 200 to 210. The inner loop takes at least one write, because
    // the first starts at end.
    int start = ftd.writes[i].Location, end = start;
    while (i < ftd.writes.GetCount() && ftd.writes[i].Location == end) end = ftd.writes[i++].GetEnd();
    BufferHolder<uint8_t> run(end - start, true);
    ftd.Overlay(start, run.GetSpan());
    WriteRawData(start, run.GetSpan());
  }
  // Reached when the bytes are in their blocks; if a step above throws, the stream stays
  // unreadable.
  _isWritten = false;
}

// Takes twice what is needed, or as much as the file has: by growing the last extent in place, then in new extents.
void SimFileStream::AllocateMoreBlocks(Transaction& transaction, int byteToAllocate, int storedLength) {
  InodeInfo inode = GetInodeInfo();
  auto extents = std::span(inode.data.blockPointers).first(_fsMan->GetHead().InodeBlockPointersCount);
  int allocated = GetBlocksAllocated(extents), need = SimUtil::Number::IntDivideCeil(byteToAllocate, _blockSize);
  // With 10 blocks allocated and 3 needed this asks for 10, with 2 allocated for 6. Near the
  // file's maximum the extra shrinks first, and the call fails only if the need itself does not
  // fit.
  int wanted = std::min(std::max(2 * need, allocated), GetMaxBlocksCanAllocate(std::ssize(extents)) - allocated);
  if (wanted < need) throw SimFSException(ExceptionType::UnableToAllocateMoreSpaces);

  for (size_t i = 0; i < extents.size() && wanted > 0; ++i) {
    BlockPointerData& extent = extents[i];
    int count = std::min(wanted, kMaxBlocks - extent.blockCount);
    if (extent.IsEmpty()) {
      extent = _fsMan->AllocateBlockNearInode(transaction, _inodeGlobalIndex, count);
      wanted -= count;
    } else if (count > 0 && (i + 1 == extents.size() || extents[i + 1].IsEmpty())) {
      // Growing an extent that has others behind it would shift their bytes within the file, so
      // just the last used one is extended. It may gain fewer blocks than asked for, and the
      // remainder goes to the next slots.
      wanted -= _fsMan->GetGroupOf(extent.globalIndex).ExpandBlockUsageAtBest(transaction, extent, count);
    }
  }
  // Must precede SelfDefrag, which fetches the inode anew and would otherwise miss the blocks just
  // gained.
  _inodeBg->UpdateInode(transaction, inode);
  if (wanted > 0) SelfDefrag(transaction, wanted, storedLength);
}

// All slots are used: what lies behind the leading full extents moves into fewer and longer ones.
void SimFileStream::SelfDefrag(Transaction& transaction, int goalBlocksToAlloc, int storedLength) {
  InodeInfo inode = GetInodeInfo();
  auto tail = std::span(inode.data.blockPointers).first(_fsMan->GetHead().InodeBlockPointersCount);
  int start = 0;
  // Full extents cannot get longer, so they stay in place and their bytes are not copied.
  for (; !tail.empty() && tail[0].blockCount == kMaxBlocks; tail = tail.subspan(1)) start += kMaxBlocks * _blockSize;
  int had = GetBlocksAllocated(tail), needed = had + goalBlocksToAlloc;
  // Extents of 255, 40 and 10 blocks with a goal of 30 give had = 50 and needed = 80. Doubling
  // raises this to 100 blocks, which fit one new extent and leave the last slot empty for later
  // growth.
  int blocks = std::min(std::max(needed, 2 * had), GetMaxBlocksCanAllocate(std::ssize(tail)));
  if (blocks < needed) Fail(ExceptionType::UnableToAllocateMoreSpaces, "cannot allocate more blocks");

  BufferHolder<uint8_t> content;
  // Only stored bytes are copied; buffered ones are written by SaveChanges afterwards. If none lie
  // behind start, the buffer stays empty and the read and write below do nothing.
  if (storedLength > start) content = {storedLength - start, true};
  ReadRawData(start, content.GetSpan());
  // The old blocks are freed last, so that the copy does not overwrite them.
  InodeData::Extents old{};
  std::ranges::copy(tail, old.begin());
  for (BlockPointerData& extent : tail) {
    int count = std::min(blocks, kMaxBlocks);
    extent = count > 0 ? _fsMan->AllocateBlockNearInode(transaction, _inodeGlobalIndex, count) : BlockPointerData{};
    blocks -= count;
  }
  for (BlockPointerData extent : old)
    if (!extent.IsEmpty()) _fsMan->GetGroupOf(extent.globalIndex).FreeBlocks(transaction, extent);
  _inodeBg->UpdateInode(transaction, inode);
  // Follows UpdateInode, because WriteRawData finds its blocks through the live inode and would
  // otherwise write into the old, freed ones.
  WriteRawData(start, content.GetSpan());
}

void SimFileStream::RevertChanges() {
  _isWritten = false;
  // An empty slot means that the file's creation was undone. A different generation means that the
  // slot now holds another file, which this stream must not touch.
  if (_inode->IsEmpty() || _inode->generation != _generation) Orphan();
}

}  // namespace SimFS
