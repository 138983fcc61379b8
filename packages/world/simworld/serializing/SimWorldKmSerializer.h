#pragma once
#include <functional>
#include <mutex>
#include <set>

#include "engine/core/Enum.h"
#include "foundation/plainkit/Logger.h"
#include "saving/keelmoor/Multicast.h"
#include "saving/keelmoor/Serializer.h"
#include "saving/simfs/Filebase.h"

namespace Kestrum::Nimbo::SimWorld {

class ContainerFile;
class ContainerFolder;
namespace ContainerRecords {
struct Rebuilding;
}

using rt::Exception;
// No save could be read, not even from a backup.
RT_EXCEPTION(UnableToLoadDataException, Exception);

// Where a container's content comes from: its own file, or the last backup that was resorted to.
enum class BackupState : int32_t {
  None = 0,
  MostRecent = 1,  // ".bak.tmp", at most some seconds old
  MostStable = 2,  // ".bak", as it was first loaded in the last run
  Recreate = 3,    // empty; what could not be read lies in ".broken"
  Irreparable = 1024,
};
RT_ENUM(BackupState, None, MostRecent, MostStable, Recreate, Irreparable)

class SWSerializeContext : public ::Keelmoor::SerializeContext {
 public:
  rt::Ref<::SimFS::Transaction> Transaction;
  bool isReported = false;
};

struct SerializeContextExtensions {
  // Returns none for a context of another kind of store.
  static rt::Ref<::SimFS::Transaction> GetTransaction(const ::Keelmoor::SerializeContext* ctx);
  // Undoes what the action has written so far.
  static void Rollback(const ::Keelmoor::SerializeContext* ctx);
};

// Stores the save trees of the world in containers, files that hold a file system of their own. Each record has a file
// at its save path; an item's order is its file's attribute. The saves that records make by themselves wait in the
// queue that all containers share, where repeats merge, and each is written as a whole or not at all.
//
// All containers of a folder reach the disk together, and survive the end of the process at any moment with at most the
// last frames missing (ContainerFolder.h).
// - A full disk or a file that somebody holds is reported, and tried again with the next save.
// - What is damaged is taken from the newest backup that can be read. The damaged file stays beside it as ".broken".
// - What a missing class or a paused controller keeps from being read or written stays as it is, also when it moves.
class SimWorldKmSerializer : public ::Keelmoor::Serializer {
  RT_LOCAL_OBJECT(SimWorldKmSerializer, ::Keelmoor::Serializer)
  using SerializeContext = ::Keelmoor::SerializeContext;
  static constexpr const char* DEFAULT_SAVE_PATH = "appdata/simworld";
  static constexpr uint16_t BLOCK_SIZE = 256;
  // The folder of all containers, below that for persistent data. While it is empty, the default one is used. A game sets
  // its own before it begins the world, or it would open the toys of others that have a stage of the same name.
  static std::string savePath;

  // The id names the file. ArgumentException for one that leads out of the folder.
  explicit SimWorldKmSerializer(const std::string& id);
  // Writes what still waits, and closes the container.
  void Dispose() override;
  // Writes what waits. A container that has no room for it is renewed at once. Roots call this while they still listen
  // to the renewal.
  void Finish();

  rt::Ref<::Keelmoor::AsyncIO> GetAsyncIO() override { return _asyncIO; }
  // Returns none while the container could not be opened. Is to be used by whoever has drained the queue.
  const rt::Ref<::SimFS::Filebase>& GetFilebase() const { return _filebase; }
  const std::string& GetFilePath() const { return _filePath; }
  std::string GetFilePath(BackupState state) const;
  // Tells whether there is that backup; the other two states need none.
  bool CanLoadFile(BackupState state) const;
  bool GetCanRetry() const { return _curbackupState < BackupState::Irreparable; }
  bool GetCanRenew() const { return _renewTimes > 0; }
  BackupState GetBackupState() const { return _curbackupState; }

  // Tells whether a root of that id is stored, as far as the queue has been drained.
  bool HasRoot(const std::string& id);

  // Replaces the whole container by the next backup that opens; the last resort is an empty one. Returns false when
  // all has been tried. A failure that is no damage is thrown, and leaves the file as it was.
  bool TryLoadBackup();
  // Makes a damaged root readable again, and leaves other roots alone: by the newest backup that helps, else by leaving out
  // what is damaged of it, else by giving up all that it had. `read` reads it.
  void RestoreRoot(const std::string& id, const std::function<void()>& read);
  // Tells whether the root, or the whole container, came from a backup in this run, and may be older than other saves.
  bool WasRestored(const std::string& rootId) const;
  // Notes that a root could be read. Before the container is backed up, the same function reads the others: of those that
  // are damaged the backup may hold the last good copy.
  void NoteSoundRoot(const std::string& id, std::function<void(const std::string& id)> read);
  // Moves all that can be read into a new container, and has the loaded roots stored again. Does nothing once all
  // renewals are used up.
  void RenewFilebase();
  void ForceUnloadCurrentFilebase();

  // Has all that is saved by now reach the disk, or throws what keeps it from that.
  void Store();
  // Ends when all that is saved by now has reached the disk.
  rt::Task<> StoreAsync();
  // Tells whether anything was saved since it was last asked.
  bool TakeNeedsBackup() { return _needsBackup.exchange(false); }
  void SetNeedsBackup() { _needsBackup = true; }
  // Copies the container into a backup, which changes in one step.
  void Backup(BackupState state);

  void SaveList(rt::Ref<rt::Object> list, SerializeContext& ctx) override { SaveWhole(list, ctx); }
  void SaveArray(rt::Ref<rt::Object> array, SerializeContext& ctx) override { SaveWhole(array, ctx); }
  void SaveDict(rt::Ref<rt::Object> dictionary, SerializeContext& ctx) override { SaveWhole(dictionary, ctx); }

  // Raised once for each action that failed, on the thread that ran it. There is no context where the disk refused what
  // earlier actions had saved.
  ::Keelmoor::Multicast<const SerializeContext*, std::exception_ptr> SaveErrorOccurred;
  // Raised on the main thread after a renewal: all roots should be saved whole.
  ::Keelmoor::Multicast<> FilebaseRenewed;
  int pausableSearchingDepth = 5;

 protected:
  std::unique_ptr<SerializeContext> CreateContext() override { return std::make_unique<SWSerializeContext>(); }
  void OnGetContext(SerializeContext& ctx, bool withUniqueLock) override;
  void OnReturnContext(SerializeContext& ctx) override;

  void DoSaveObjectImpl(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx) override;
  rt::Box DoReadImpl(const rt::Type& declared, SerializeContext& ctx, int& order) override;
  std::vector<std::string> DoListItems(SerializeContext& ctx) override;
  bool Has(SerializeContext& ctx) override;
  bool HasCollection(SerializeContext& ctx) override;
  // Deletes the record with all that its members have stored.
  void DoDelete(SerializeContext& ctx) override;
  void DoDeleteAll(SerializeContext& ctx) override;
  void DoUpdateId(SerializeContext& ctx, std::string_view oldId, std::string_view newId, Segment type) override;
  void DoUpdateOrder(SerializeContext& ctx, int order) override;
  void DoCopy(const ::Keelmoor::StoredPlace& from, SerializeContext& ctx) override;
  bool DropDamagedItem(SerializeContext& ctx) override;

  void OnSaveObjectFailed(SerializeContext& ctx, std::exception_ptr error) override { Fail(ctx, error); }
  void OnDeleteFailed(SerializeContext& ctx, std::exception_ptr error) override { Fail(ctx, error); }
  void OnDeleteAllFailed(SerializeContext& ctx, std::exception_ptr error) override { Fail(ctx, error); }
  void OnUpdateIdFailed(SerializeContext& ctx, std::exception_ptr error) override { Fail(ctx, error); }
  void OnUpdateOrderFailed(SerializeContext& ctx, std::exception_ptr error) override { Fail(ctx, error); }
  void DefaultOnActionFailed(SerializeContext& ctx, std::exception_ptr error) override { Fail(ctx, error); }

 private:
  void Open();
  void Load();
  void SetBrokenAside();
  // Replaces the open container by one that is made of it.
  void Rebuild(ContainerRecords::Rebuilding how);
  // Goes on with what the file held at the last Keep.
  void Reopen();
  std::vector<std::string> GetBackups() const;
  [[noreturn]] void Fail(SerializeContext& ctx, std::exception_ptr error);
  void Report(SerializeContext* ctx, const std::exception_ptr& error);
  void OnStoringFailed(std::exception_ptr error) { Report(nullptr, error); }
  bool IsSavePaused(const rt::Box& value) const;
  rt::Box Read(const rt::Type& declared, SerializeContext& ctx, int& order);
  void SaveWhole(const rt::Ref<rt::Object>& collection, SerializeContext& ctx);

  rt::Ref<Plainkit::Logger> _logger;
  rt::Ref<::Keelmoor::AsyncIO> _asyncIO;
  std::string _fileName, _filePath;
  rt::Ref<ContainerFolder> _folder;
  rt::Ref<ContainerFile> _file;
  rt::Ref<::SimFS::Filebase> _filebase;
  std::vector<uint8_t> _buffer;
  BackupState _curbackupState = BackupState::None;
  int _renewTimes = 3;
  uint16_t _blockSize = BLOCK_SIZE;
  std::atomic<bool> _isRenewalPending{false}, _needsBackup{false};
  bool _isBrokenAside = false;
  bool _dropsDamagedItems = false;
  bool _isDisposed = false;
  std::set<std::string> _restoredRoots;
  std::mutex _soundRootsLock;  // for the two below: backups are made on the queue's thread
  std::set<std::string> _soundRoots;
  std::function<void(const std::string& id)> _readRoot;
};

}  // namespace Kestrum::Nimbo::SimWorld
