/*
 * Records the state of things before they change, so that a set of changes can be written out or
 * undone as a whole. The file system reports each change here first; the first report claims the
 * container for this transaction, and buffered file data is kept beside the old bitmaps, inodes
 * and directory entries. A commit turns directories into file data, then writes files, bitmaps and
 * inodes in that order. A rollback puts the old images back in memory. Both end in Clear, which
 * gives the claim back, and a transaction that has ended has no manager until ReInitialize sets
 * one.
 */
#include "saving/simfs/Transaction.h"

#include "saving/simfs/internal/FSMan.h"
#include "saving/simfs/internal/SimDirectory.h"
#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

// The map nodes come from the transaction's own pool, which is declared before this object and is
// therefore destroyed after it.
struct Transaction::Records {
  explicit Records(std::pmr::memory_resource* nodes) : blockGroups(nodes), files(nodes) {}
  std::pmr::map<int, BlockGroupTransData> blockGroups;
  std::pmr::map<int, std::unique_ptr<FileTransData>> files;  // by global inode index
  // Grows for as long as the object lives and is not reset by Clear, since only the order of turns
  // within one commit counts.
  int64_t nextTurn = 0;
};

Transaction::Transaction() : _inodeChanges(&_nodes), _records(std::make_unique<Records>(&_nodes)) {}
Transaction::~Transaction() = default;

uint16_t Transaction::GetGlobalId() {
  // Ids run from 1 to 65535 and then start over: count 0 gives 1, 65534 gives 65535, and 65535
  // gives 1 again. Zero is never handed out, but an id can come back.
  static std::atomic<uint64_t> handedOut = 0;
  return static_cast<uint16_t>(handedOut++ % 65535 + 1);
}

void Transaction::ReInitialize(FSMan& fsMan, TransactionMode mode, std::string_view name) {
  _fsMan = &fsMan;
  _mode = mode;
  _friendlyName = name;
  _id = GetGlobalId();
}

void Transaction::ThrowsIfNotValid() const {
  if (GetDisposed()) throw SimFSException(ExceptionType::TransactionAlreadyDisposed);
}

void Transaction::ThrowsIfBusy(std::string_view operation) const {
  ThrowsIfNotValid();
  if (_isCommiting) throw SimFSException(ExceptionType::TransactionIsAlreadyCommiting, operation);
}

// Recording

void Transaction::ClaimChanges(const FSMan& fsMan) {
  ThrowsIfNotValid();
  if (&fsMan != _fsMan) Fail(ExceptionType::TransactionMismatch, "the transaction belongs to another container");
  // A transaction that already holds the claim must leave here, or it would find itself as the
  // holder below and fail.
  if (_holdsChanges) return;
  if (const Transaction* other = _fsMan->changingTransaction)
    Fail(ExceptionType::InvalidOperation, "transaction {} holds changes that are not saved", other->GetFriendlyName());
  _fsMan->changingTransaction = this;
  _holdsChanges = true;
}

void Transaction::BeforeRecording() {
  ThrowsIfNotValid();
  ClaimChanges(*_fsMan);
}

void Transaction::BeforeRecordingFile() {
  BeforeRecording();
  // SaveFiles works on a list made up front, so new file data could not join it. The flag is not
  // yet set during SaveDirectories, which still has to write directory contents through these
  // methods.
  if (_isSavingFiles)
    Fail(ExceptionType::TransactionIsAlreadyCommiting, "cannot write new data while transaction is commiting");
}

void Transaction::DirectoryBeforeChange(SimDirectory& dir, int count) {
  BeforeRecording();
  DirectoryTransactionData& record = dir.MarkChanged();
  // A negative count means that none is recorded yet; later calls in the same transaction leave
  // the original count alone.
  if (record.originEntryCount < 0) record.originEntryCount = count;
}

void Transaction::DirectoryBeforeChange(SimDirectory& dir, int entryIndex, const DirectoryEntryData& entryData,
                                        std::string_view name) {
  BeforeRecording();
  // The entry count has to be recorded first, by the other overload, which marks the directory as
  // changed.
  if (!dir.IsDirty()) Fail(ExceptionType::InvalidOperation, "you must record entryCount before record any entryData");
  dir.MarkChanged().entryChanges.try_emplace(entryIndex, DirectoryEntryChangeData{entryData, std::string(name)});
}

void Transaction::BlockGroupBeforeChange(int blockGroupId, Bytes inodeBitmap, Bytes blockBitmap) {
  BeforeRecording();
  // The lookup comes before the copies are made, so a group's bitmaps are copied for its first
  // change only.
  if (!_records->blockGroups.contains(blockGroupId))
    _records->blockGroups.emplace(blockGroupId, BlockGroupTransData{RentCopy(inodeBitmap), RentCopy(blockBitmap)});
}

void Transaction::InodeBeforeChange(int bgIndex, int inodeIndex, const InodeData& data) {
  BeforeRecording();
  _inodeChanges[bgIndex].try_emplace(inodeIndex, data);
}

void Transaction::FileBeforeChange(int inodeGlobalIndex, int length) {
  BeforeRecordingFile();
  if (FindFileChanges(inodeGlobalIndex)) return;
  auto record = _fsMan->GetPooling().TransactionPooling.FileTransDataPool.Get();
  record->storedLength = length;
  // The turn fixes this file's place in SaveFiles. A file that is deleted loses its record, so the
  // next file on that inode gets a new, later turn.
  record->turn = _records->nextTurn++;
  _records->files.emplace(inodeGlobalIndex, std::move(record));
}

FileTransData& Transaction::GetFileRecord(int inodeGlobalIndex) {
  BeforeRecordingFile();
  auto found = _records->files.find(inodeGlobalIndex);
  // FileBeforeChange must come before any write or truncation, because it notes the stored length
  // that the record starts from.
  if (found == _records->files.end())
    Fail(ExceptionType::InvalidOperation, "you must record fileLength before write any data");
  return *found->second;
}

void Transaction::FileWrite(int inodeGlobalIndex, int position, Bytes data) {
  GetFileRecord(inodeGlobalIndex).Write(position, data);
}

void Transaction::FileTruncate(int inodeGlobalIndex, int length) { GetFileRecord(inodeGlobalIndex).Truncate(length); }

void Transaction::FileDeleted(int inodeGlobalIndex) {
  // Extracting an inode without a record gives an empty node, so deleting a file that was never
  // written does nothing here.
  if (auto node = _records->files.extract(inodeGlobalIndex))
    _fsMan->GetPooling().TransactionPooling.FileTransDataPool.Return(std::move(node.mapped()));
}

const FileTransData* Transaction::FindFileChanges(int inodeGlobalIndex) const {
  auto found = _records->files.find(inodeGlobalIndex);
  return found == _records->files.end() ? nullptr : found->second.get();
}

// Ending

void Transaction::Commit() {
  ThrowsIfBusy("Commit");
  // Keeps the object alive to the end of the method, even if ending the transaction drops the last
  // other reference.
  rt::Ref self(this);
  if (_holdsChanges) {
    // Must run before _isCommiting is set: it may call Rollback, which refuses to run while that
    // flag is up. Nothing has been written at this point.
    RefuseWhatCannotBeSaved();
    // Only Clear lowers this flag. An exception from a step below leaves it raised, and
    // ThrowsIfBusy then turns away every later commit or rollback.
    _isCommiting = true;
    // Each step makes work for the later ones: a directory is a file, and a growing file changes bitmaps and its inode.
    SaveDirectories();
    SaveFiles();
    for (const auto& [group, before] : _records->blockGroups) _fsMan->GetBlockGroup(group).SaveMetaChanges();
    for (const auto& [group, inodes] : _inodeChanges) _fsMan->GetBlockGroup(group).SaveInodeChanges(inodes);
    Clear();
  }
  // Reached without changes too, so committing an untouched Manual transaction still ends it.
  if (_mode != TransactionMode::Immediate) TruelyDispose();
}

void Transaction::RefuseWhatCannotBeSaved() {
  for (const auto& [inode, file] : _records->files) {
    if (SimFileStream* stream = _fsMan->GetLoadedFileStream(inode)) stream->ThrowsIfBoundToAnother(*this);
    if (int length = file->GetMaxLength(), limit = _fsMan->GetMaxFileSize(); length > limit) {
      // The rollback empties the map this loop walks, so the loop must not go on. The message uses
      // length and limit, which were copied out before.
      Rollback();
      Fail(ExceptionType::FileTooLarge, "a file of {} bytes is longer than {}", length, limit);
    }
  }
}

void Transaction::SaveDirectories() {
  auto& pool = _fsMan->GetPooling().TransactionPooling.RangeListPool;
  RangeList dirtyEntries = pool.Get();
  _fsMan->GetRootDirectory()->SaveChanges(*this, dirtyEntries);
  pool.Return(std::move(dirtyEntries));
}

// Files go in the order of their first changes, which puts the directories last and each after those below it. A disk
// that fills up under new content thus stops the commit before any directory names that content.
void Transaction::SaveFiles() {
  _isSavingFiles = true;
  std::pmr::vector<std::pair<int, const FileTransData*>> files(&_nodes);
  files.reserve(_records->files.size());
  for (const auto& [inode, file] : _records->files) files.emplace_back(inode, file.get());
  // The map is ordered by inode, not by time. If inode 9 was changed first (turn 0) and inode 2
  // next (turn 1), the map gives 2, 9 and the sort makes it 9, 2.
  std::ranges::sort(files, {}, [](const auto& entry) { return entry.second->turn; });
  for (const auto& [inode, file] : files) {
    // A stream that is already loaded saves its own changes and stays open. For other files a
    // stream is loaded just for the save and disposed right after it.
    if (SimFileStream* open = _fsMan->GetLoadedFileStream(inode)) {
      open->SaveChanges(*this, *file);
      continue;
    }
    rt::Ref<SimFileStream> stream = _fsMan->LoadFileStream(_fsMan->GetInode(inode), nullptr, nullptr);
    stream->SaveChanges(*this, *file);
    stream->Dispose();
  }
  _isSavingFiles = false;
}

void Transaction::Rollback() {
  ThrowsIfBusy("Rollback");
  rt::Ref self(this);
  // Does nothing without changes, so an untouched transaction is simply ended. Unlike a commit, a
  // rollback ends Immediate transactions as well.
  DropChanges();
  TruelyDispose();
}

void Transaction::DropChanges() {
  // After a failed commit the flag is still up, and the method returns without undoing anything:
  // part of the changes may already be in the container.
  if (!_holdsChanges || _isCommiting) return;
  _isCommiting = true;
  RevertAll();
  Clear();
}

void Transaction::RevertAll() {
  // Inodes and bitmaps go back first, so that the directories and the open streams are reverted
  // when the old tables are already in place.
  for (const auto& [group, inodes] : _inodeChanges) _fsMan->GetBlockGroup(group).RevertInodeChanges(inodes);
  // RevertMetaChanges takes the block bitmap first, while BlockGroupBeforeChange takes the inode
  // bitmap first. Both are plain byte spans of one length, so the compiler would not notice a
  // swap.
  for (const auto& [group, before] : _records->blockGroups)
    _fsMan->GetBlockGroup(group).RevertMetaChanges(before.BlockBitmap.GetSpan(), before.InodeBitmap.GetSpan());
  _fsMan->GetRootDirectory()->RevertChanges();
  for (const auto& [group, inodes] : _inodeChanges)
    for (const auto& [local, before] : inodes)
      if (auto* stream = _fsMan->GetLoadedFileStream(FSMan::GetGlobalIndex(group, local, _fsMan->GetHead().BlockSize)))
        stream->RevertChanges();
}

void Transaction::Complete(bool commit) {
  if (!GetDisposed()) commit ? Commit() : Rollback();
}

void Transaction::Dispose() {
  rt::Ref self(this);
  // This leaves an Immediate transaction open, which is why the next call is needed; for the other
  // modes that call returns at once. If the commit throws, the transaction is not ended.
  Complete(true);
  TruelyDispose();
}

void Transaction::Clear() {
  // Lowered even when no changes are held. Clear only forgets the records; undoing them is the job
  // of RevertAll.
  _isCommiting = _isSavingFiles = false;
  if (!std::exchange(_holdsChanges, false)) return;
  _fsMan->changingTransaction = nullptr;
  // Counted before the map is emptied: two groups with 30 and 12 changed inodes make 42. Above the
  // pooling limit the node memory is given back, otherwise it is kept for the next use.
  int inodes = SimUtil::Number::Sum(_inodeChanges, [](const auto& group) { return group.second.size(); });
  _inodeChanges.clear();
  _records->blockGroups.clear();
  while (!_records->files.empty()) FileDeleted(_records->files.begin()->first);
  // Has to follow the clearing of all three maps, because their nodes live in this memory.
  if (inodes > _fsMan->GetPooling().TransactionPooling.MaxCollectionCapacity) _nodes.release();
}

void Transaction::TruelyDispose() {
  if (GetDisposed()) return;
  rt::Ref self(this);
  Clear();
  _friendlyName.clear();
  // The pointer is emptied before the call, so the transaction already counts as disposed inside
  // EndTransaction, and a nested TruelyDispose returns at once. Clear needs the manager and
  // therefore runs earlier.
  std::exchange(_fsMan, nullptr)->EndTransaction(*this);
}

EnsureTransaction::EnsureTransaction(rt::Ref<Transaction> trans,
                                     const std::function<rt::Ref<Transaction>()>& transactionFactory) {
  if (!trans && !transactionFactory) throw rt::ArgumentNullException("transactionFactory");
  // A factory may return null; GetValue is then null, and Dispose and Complete do nothing.
  _value = trans ? trans : transactionFactory();
}

EnsureTransaction::EnsureTransaction(rt::Ref<Transaction> trans, FSMan& fsMan, TransactionMode mode)
    : _value(trans ? trans : fsMan.BeginTransaction(mode)) {}

void EnsureTransaction::Dispose() {
  // Only the mode decides, so an Immediate transaction handed in by the caller is ended here too.
  if (IsImmediate()) _value->Dispose();
}

void EnsureTransaction::Complete(bool commit) {
  if (IsImmediate()) _value->Complete(commit);
}

}  // namespace SimFS
