#pragma once
#include <functional>
#include <map>
#include <memory>
#include <memory_resource>

#include "engine/core/Disposable.h"
#include "engine/core/Type.h"
#include "saving/simfs/Format.h"

namespace SimFS {

class FSMan;
class SimDirectory;
struct DirectoryEntryData;
struct FileTransData;

enum class TransactionMode {
  Immediate,  // of a single operation; a commit leaves it open
  Manual,     // of the caller, who commits it or rolls it back
  Temproary,  // of a file stream, which commits it when it is disposed
};

// A set of changes to one container. They are visible at once and reach the container at the commit.
//
// Any number may be open, but only one at a time holds changes: another one's first change fails with InvalidOperation.
// There is no journal. When writing fails during a commit, the container keeps what was written, the transaction can
// neither commit nor roll back, and no more changes are accepted until the container is opened anew.
class Transaction : public rt::Object, public rt::IDisposable {
  RT_LOCAL_OBJECT(Transaction, rt::IDisposable)
  // Inodes as they were, by their index in the group.
  using InodeImages = std::pmr::map<int, InodeData>;

  Transaction();

  int GetID() const { return _id; }
  std::string GetFriendlyName() const { return _friendlyName.empty() ? std::to_string(_id) : _friendlyName; }
  TransactionMode GetMode() const { return _mode; }
  void SetMode(TransactionMode mode) { _mode = mode; }
  bool GetDisposed() const { return !_fsMan; }
  void ThrowsIfNotValid() const;

  // When a file has outgrown its inode, it writes nothing, rolls back and fails with FileTooLarge.
  void Commit();
  void Rollback();
  // Commits or rolls back, unless the transaction has ended.
  void Complete(bool commit);
  // Commits and ends the transaction, unless it has ended.
  void Dispose() override;

  // The rest is called by the file system itself. Of each thing, the first recorded state is kept.
  using rt::Object::IsShared;
  static uint16_t GetGlobalId();
  void ReInitialize(FSMan& fsMan, TransactionMode mode, std::string_view name);
  // Makes this the transaction that holds changes, or fails when another one does.
  void ClaimChanges(const FSMan& fsMan);
  void DirectoryBeforeChange(SimDirectory& dir, int count);
  void DirectoryBeforeChange(SimDirectory& dir, int entryIndex, const DirectoryEntryData& entryData,
                             std::string_view name);
  void BlockGroupBeforeChange(int blockGroupId, Bytes inodeBitmap, Bytes blockBitmap);
  void InodeBeforeChange(int bgIndex, int inodeIndex, const InodeData& data);
  void FileBeforeChange(int inodeGlobalIndex, int length);
  void FileWrite(int inodeGlobalIndex, int position, Bytes data);
  void FileTruncate(int inodeGlobalIndex, int length);
  // Drops the buffered writes of a deleted file, whose inode the next file may get.
  void FileDeleted(int inodeGlobalIndex);
  const FileTransData* FindFileChanges(int inodeGlobalIndex) const;
  // Returns true while a commit or a rollback runs, and for good after one has failed.
  bool IsCommiting() const { return _isCommiting; }
  // Undoes all changes and stays open.
  void DropChanges();
  // Ends the transaction without saving or undoing anything.
  void TruelyDispose();

 protected:
  ~Transaction() override;

 private:
  void BeforeRecording();
  void BeforeRecordingFile();
  FileTransData& GetFileRecord(int inodeGlobalIndex);
  void ThrowsIfBusy(std::string_view operation) const;
  void RefuseWhatCannotBeSaved();
  void SaveDirectories();
  void SaveFiles();
  void RevertAll();
  void Clear();

  FSMan* _fsMan = nullptr;
  int _id = 0;
  std::string _friendlyName;
  TransactionMode _mode = TransactionMode::Immediate;
  std::pmr::unsynchronized_pool_resource _nodes;  // lets a reused transaction fill its maps without allocating
  std::pmr::map<int, InodeImages> _inodeChanges;
  struct Records;
  std::unique_ptr<Records> _records;
  bool _holdsChanges = false;
  bool _isCommiting = false;
  bool _isSavingFiles = false;
};

// Gives an operation the caller's transaction, or one of its own when the caller has none. It ends only Immediate ones,
// and only when told to, because ending can fail.
class EnsureTransaction {
 public:
  EnsureTransaction(rt::Ref<Transaction> trans, const std::function<rt::Ref<Transaction>()>& transactionFactory);
  EnsureTransaction(rt::Ref<Transaction> trans, FSMan& fsMan, TransactionMode mode = TransactionMode::Immediate);

  const rt::Ref<Transaction>& GetValue() const { return _value; }
  void Dispose();
  void Complete(bool commit);

 private:
  bool IsImmediate() const { return _value && _value->GetMode() == TransactionMode::Immediate; }
  rt::Ref<Transaction> _value;
};

}  // namespace SimFS
