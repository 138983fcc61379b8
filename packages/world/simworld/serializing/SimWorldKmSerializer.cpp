/*
 * Stores the records of one or more roots in a single container file, with an inner file for each
 * record. An action gets a context with its own transaction, reads or writes through it, and
 * completes it on return; changed bytes then go to the folder that writes them to disk. Damage is
 * met at three levels: a container that cannot be opened falls back to a backup, a root that
 * cannot be read is restored by itself, and a container that refuses a write is rebuilt. A backup
 * takes a root found damaged from the backup before it.
 */
#include "world/simworld/serializing/SimWorldKmSerializer.h"

#include "engine/core/StateReset.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"
#include "world/simworld/serializing/ISavePausable.h"
#include "world/simworld/serializing/internal/ContainerFolder.h"
#include "world/simworld/serializing/internal/ContainerRecords.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using ContainerRecords::kOrderSize;
using ::Keelmoor::DamagedSaveException;
using ::SimFS::ExceptionType;
using ::SimFS::Filebase;
using ::SimFS::OpenFileMode;
using ::SimFS::SimFSException;
using ::SimFS::SimFSType;

constexpr uint16_t kLargestBlock = ::SimFS::FSHeadData::MAX_BLOCK_SIZE;

// With an empty savePath the constructor takes the default folder, so a reset undoes an earlier
// choice.
const rt::StateReset reset([] { SimWorldKmSerializer::savePath.clear(); });

// Puts the lowest byte first whatever the machine does: 258 becomes 2, 1 and then zeros. The
// unsigned cast lets negative orders through bit by bit.
std::array<uint8_t, kOrderSize> BytesOf(int order) {
  std::array<uint8_t, kOrderSize> bytes;
  for (int i = 0; i < kOrderSize; ++i) bytes[i] = uint8_t(uint32_t(order) >> 8 * i);
  return bytes;
}

// Reads just the first kOrderSize bytes, so the span may be a longer attribute buffer.
int OrderOf(std::span<const uint8_t> bytes) {
  uint32_t order = 0;
  for (int i = 0; i < kOrderSize; ++i) order |= uint32_t(bytes[i]) << 8 * i;
  return int(order);
}

// Runs what only reads stored bytes. Whatever goes wrong there means that they are damaged, unless the disk refuses, or
// the class of a record is missing.
template <class F>
auto ReadStored(F read) {
  try {
    return read();
  } catch (const Stowbin::UnknownMemberException&) {
    // The bytes are whole here, and a backup put in their place would lose newer data for nothing.
    throw;
  } catch (const rt::Exception& error) {
    const auto current = std::current_exception();
    // A stream that ends too early is also an IOException, but it means that bytes are missing, so
    // it counts as damage.
    if (rt::IsError<rt::IOException>(current) && !rt::IsError<rt::EndOfStreamException>(current)) throw;
    throw DamagedSaveException("damaged save: " + error.GetMessage(), current);
  }
}

}  // namespace

std::string SimWorldKmSerializer::savePath;

rt::Ref<::SimFS::Transaction> SerializeContextExtensions::GetTransaction(const ::Keelmoor::SerializeContext* ctx) {
  // A null context, or one of another serializer, gives no transaction, and Rollback then does
  // nothing.
  auto ours = dynamic_cast<const SWSerializeContext*>(ctx);
  return ours ? ours->Transaction : nullptr;
}

void SerializeContextExtensions::Rollback(const ::Keelmoor::SerializeContext* ctx) {
  auto transaction = GetTransaction(ctx);
  if (!transaction || transaction->GetDisposed()) return;
  Plainkit::LoggerMan::GetOrCreateLogger("SimWorld", Plainkit::LogLevel::Info)->Info("rollback happend!");
  transaction->Rollback();
}

// ---- The file

SimWorldKmSerializer::SimWorldKmSerializer(const std::string& id)
    : _logger(Plainkit::LoggerMan::GetOrCreateLogger("SimWorldKmSerializer", Plainkit::LogLevel::Info)),
      _fileName(id + ".smfs") {
  // An id such as ../x would otherwise put its file beside the folder of saves.
  if (!rt::Path::StaysInside(_fileName))
    throw rt::ArgumentException("\"" + id + "\" leads out of the folder of saves.", "id");
  SetSavePolicy(::Keelmoor::SavePolicy::Async);
  const std::string folder =
      rt::AppFolders::GetPersistentData() + '/' + (savePath.empty() ? DEFAULT_SAVE_PATH : savePath);
  _filePath = folder + '/' + _fileName;
  _logger->Debug(_filePath);
  auto central = CentralSaveProcessor::GetInstance();
  _asyncIO = central->GetAsyncIO();
  // The folder may be in use by a job that stores it.
  _asyncIO->ForceRun();
  _folder = central->GetFolder(folder);
  _folder->StoringFailed.Add({rt::WeakRef(this), &SimWorldKmSerializer::OnStoringFailed});
  // A file that is busy now may be free for the first save or load, which tries again.
  rt::Guarded([this] { Load(); });
  central->AddSerializer(this);
}

void SimWorldKmSerializer::Dispose() {
  if (_isDisposed) return;
  rt::Ref self(this);
  if (auto central = CentralSaveProcessor::GetInstanceMaybe()) central->RemoveSerializer(this);
  Finish();
  // Set after Finish, because a renewal does nothing on a closed serializer and Load throws on
  // one.
  _isDisposed = true;
  _folder->StoringFailed.Remove({rt::WeakRef(this), &SimWorldKmSerializer::OnStoringFailed});
  ForceUnloadCurrentFilebase();
}

void SimWorldKmSerializer::Finish() {
  // The event at the end of a renewal makes the roots save again, and such a save can call for
  // another renewal. Report asks for none once GetCanRenew refuses, which ends the loop.
  _asyncIO->ForceComplete();
  while (_isRenewalPending) RenewFilebase();
}

std::string SimWorldKmSerializer::GetFilePath(BackupState state) const {
  switch (state) {
    case BackupState::MostRecent:
      return _filePath + ".bak.tmp";
    case BackupState::MostStable:
      return _filePath + ".bak";
    // Not a source to open: the damaged container is kept under this name, and RestoreRoot takes
    // remains from it.
    case BackupState::Recreate:
      return _filePath + ".broken";
    default:
      return _filePath;
  }
}

bool SimWorldKmSerializer::CanLoadFile(BackupState state) const {
  // Only a backup has to exist. The container itself is made where it is missing, so its absence
  // does not count against the other two states.
  if (state == BackupState::MostRecent || state == BackupState::MostStable) return rt::File::Exists(GetFilePath(state));
  return state == BackupState::None || state == BackupState::Recreate;
}

std::vector<std::string> SimWorldKmSerializer::GetBackups() const {
  // The order matters, since RestoreRoot tries them in turn and should find the newer one first.
  return {GetFilePath(BackupState::MostRecent), GetFilePath(BackupState::MostStable)};
}

void SimWorldKmSerializer::Open() {
  _logger->Info("trying to load filebase by backup state: {0}", _curbackupState);
  // Asked before the folder opens the file, so that an emptied file can be told from a new one.
  bool isThere = rt::File::Exists(_filePath);
  auto file = _folder->Open(_fileName);
  try {
    // A file that lost its content must not pass for a new one, whose backups would then replace the good ones.
    if (isThere && file->GetLength() == 0 && _curbackupState == BackupState::None &&
        std::ranges::any_of(GetBackups(), &rt::File::Exists))
      throw DamagedSaveException(_filePath + " is empty");
    _filebase = ReadStored([&] {
      auto files = rt::New<Filebase>(file, _blockSize, kOrderSize);
      // The names are not used. Listing them makes a damaged directory show here, where a backup
      // can still take over, and not at some later action.
      files->GetFiles("/");
      // An earlier renewal may have enlarged them.
      std::array<uint8_t, ::SimFS::FSHeadData::RESERVED_SIZE> head;
      file->SetPosition(0);
      file->ReadExactly(head);
      _blockSize = ::SimFS::FSHeadData::Read(head).blockSize;
      return files;
    });
  } catch (...) {
    // The file is about to be replaced by a backup, so a failed opening must not keep hold of it.
    _folder->Close(file);
    throw;
  }
  _file = std::move(file);
  if (_file->Keep()) _folder->QueueStoring();
  _logger->Info("{0} load successfully!", _filePath);
}

void SimWorldKmSerializer::Load() {
  if (_isDisposed) throw rt::ObjectDisposedException(_filePath + " is closed");
  if (GetCanRetry()) {
    try {
      // Just damage leads on to the backups. A file that is busy or refused by the disk throws
      // past them, since its content may be good and must not be replaced.
      return Open();
    } catch (const DamagedSaveException&) {
      _logger->Exception(std::current_exception());
    }
    if (TryLoadBackup()) return;
  }
  throw UnableToLoadDataException("无法读取存档: " + _filePath);
}

void SimWorldKmSerializer::ForceUnloadCurrentFilebase() {
  if (!_file) return;
  // Guarded, so that a failed write does not keep the container from being closed.
  rt::Guarded([this] { _folder->StoreAtLast(); });
  if (auto filebase = std::exchange(_filebase, nullptr)) filebase->ForceDispose();
  _folder->Close(std::exchange(_file, nullptr));
}

void SimWorldKmSerializer::Store() { _folder->Store(); }
rt::Task<> SimWorldKmSerializer::StoreAsync() { return _folder->StoreAsync(); }

// ---- What cannot be read

void SimWorldKmSerializer::SetBrokenAside() {
  // Done once: a later copy would show a container that has already been mended, and overwrite the
  // damaged original.
  if (_isBrokenAside || !rt::File::Exists(_filePath)) return;
  std::string broken = GetFilePath(BackupState::Recreate);
  _logger->Info("moving broken file to {0}", broken);
  rt::FileReplacement next(broken);
  // An open container is copied from its present state, which may be ahead of the file on disk.
  if (_filebase) {
    auto stream = rt::New<rt::FileStream>(next.GetPath(), rt::FileMode::Create, rt::FileAccess::Write);
    _filebase->Backup(stream);
    stream->Close();
  } else {
    rt::File::Copy(_filePath, next.GetPath());
  }
  next.Commit();
  _isBrokenAside = true;
}

bool SimWorldKmSerializer::TryLoadBackup() {
  ForceUnloadCurrentFilebase();
  while (GetCanRetry()) {
    // The state moves forward, so a source that failed is not tried again. A backup that does not
    // exist is passed over without touching the container.
    const auto next = _curbackupState == BackupState::Recreate ? BackupState::Irreparable
                                                               : BackupState(int(_curbackupState) + 1);
    if (next != BackupState::Irreparable && CanLoadFile(next)) {
      SetBrokenAside();
      // Nothing may reach the new file that was meant for the old one.
      _folder->Abandon(_fileName);
      if (next == BackupState::Recreate) {
        _logger->Error("当前存档备份状态已不可挽回，现重建全新存档。");
        // With the file gone, Open makes an empty container in its place.
        rt::File::Delete(_filePath);
      } else {
        _logger->Info("moving backup file: {0} to {1}", GetFilePath(next), _filePath);
        rt::FileReplacement replacement(_filePath);
        rt::File::Copy(GetFilePath(next), replacement.GetPath());
        replacement.Commit();
      }
    }
    // Set before Open, whose test for an emptied file is meant for the state None alone.
    _curbackupState = next;
    if (next == BackupState::Irreparable) _logger->Error("处于各种原因无法加载现有存档，也无法创建全新的存档。");
    if (next == BackupState::Irreparable || !CanLoadFile(next)) continue;
    try {
      Open();
      return true;
    } catch (const DamagedSaveException&) {
      _logger->Exception(std::current_exception());
    }
  }
  return false;
}

void SimWorldKmSerializer::Rebuild(ContainerRecords::Rebuilding how) {
  // The new container is built in memory beside the old one, so an error on the way leaves the old
  // one as it was.
  auto next = rt::New<rt::MemoryStream>();
  ContainerRecords::Rebuild(*_filebase, next, _blockSize, std::move(how));
  // It reaches the disk as any change does, together with those of the other containers.
  _file->Replace(next->GetBytes());
  // Keep has to come before Reopen, which drops the changes that are not kept.
  if (_file->Keep()) _folder->QueueStoring();
  Reopen();
}

void SimWorldKmSerializer::Reopen() {
  // Ended before Drop, so that what it may still write to the file is dropped as well.
  std::exchange(_filebase, nullptr)->ForceDispose();
  _file->Drop();
  rt::Guarded([this] { _filebase = rt::New<Filebase>(_file); });
  // Without a filebase the next action loads the container again from the start.
  if (!_filebase) ForceUnloadCurrentFilebase();
}

// Tries the recent backup, the stable one, the readable remains of the damaged root, and at last
// nothing. Each attempt replaces this root in the container and reads it as a test; the other
// roots stay in place.
void SimWorldKmSerializer::RestoreRoot(const std::string& id, const std::function<void()>& read) {
  rt::Ref self(this);
  _asyncIO->ForceComplete();
  if (!_filebase) Load();
  // The remains are taken from this copy further down, when the backups have already replaced the
  // root in the container.
  SetBrokenAside();
  const std::string root = ::Keelmoor::EscapeKmId(id);
  _restoredRoots.insert(id);
  auto takeFrom = [&](std::vector<std::string> containers) {
    Rebuild({GetBackups(), {{root, std::move(containers)}}});
  };
  auto isSound = [&] {
    try {
      read();
      // Errors other than damage go to the caller, since they say nothing about the quality of the
      // backup.
      return true;
    } catch (const DamagedSaveException&) {
      _logger->Exception(std::current_exception());
      return false;
    }
  };
  for (const std::string& backup : GetBackups()) {
    if (!rt::File::Exists(backup)) continue;
    _logger->Info("moving backup file: {0} to {1}", backup, _filePath + ": " + id);
    takeFrom({backup});
    if (isSound()) return;
  }
  // What is left of it is more than nothing.
  takeFrom({GetFilePath(BackupState::Recreate)});
  // While this is set, DropDamagedItem deletes an item that cannot be read, so that the rest of
  // the root can still load.
  _dropsDamagedItems = true;
  const bool isPartSound = isSound();
  _dropsDamagedItems = false;
  if (isPartSound) return;
  _logger->Error("当前存档备份状态已不可挽回，现重建全新存档。");
  // With no container to take it from, the root is left out, and the next load makes a new record.
  takeFrom({});
}

bool SimWorldKmSerializer::DropDamagedItem(SerializeContext& ctx) {
  // False leaves the damage to the caller, so that the root as a whole can be taken from a backup
  // first.
  if (!_dropsDamagedItems) return false;
  _logger->Error("{0} cannot be read any more: {1}", _filePath, ctx.Path->ToString());
  ReadStored([&] { DoDelete(ctx); });
  return true;
}

bool SimWorldKmSerializer::WasRestored(const std::string& rootId) const {
  // Once the container as a whole was replaced or made anew, this holds for every root in it;
  // otherwise for those restored singly.
  return _curbackupState != BackupState::None || _restoredRoots.contains(rootId);
}

void SimWorldKmSerializer::RenewFilebase() {
  rt::Ref self(this);
  // Lets the folder store again on every way out, errors included. It does so just where a renewal
  // was pending, as the counterpart of HoldBack in Report.
  struct End {
    ~End() {
      if (folder) folder->GoOn();
    }
    rt::Ref<ContainerFolder> folder;
  } end{_isRenewalPending.exchange(false) ? _folder : nullptr};
  if (!GetCanRenew() || _isDisposed) return;
  _asyncIO->ForceComplete();
  if (!_filebase) rt::Guarded([this] { Load(); });
  if (!_filebase) return;
  // The number of renewals left is lowered inside this call, so the decrement must stay if the log
  // line goes.
  _logger->Info("trying to renew filebase: {0}, times left: {1}", _filePath, _renewTimes--);
  rt::Guarded([this] {
    Rebuild({GetBackups(), {}, [this](const std::string& lost) {
               _logger->Error("{0} cannot be read any more: {1}", _filePath, lost);
               // The container is not replaced until the rebuilding is done, so the copy set aside
               // still has the bytes of what is lost.
               SetBrokenAside();
             }});
  });
  // The roots answer by marking their whole records as changed and saving them, which brings back
  // what the refused write left out.
  FilebaseRenewed.Raise();
}

// ---- Backups

void SimWorldKmSerializer::NoteSoundRoot(const std::string& id, std::function<void(const std::string& id)> read) {
  std::lock_guard guard(_soundRootsLock);
  // Escaped, because Backup compares it with the names inside the container.
  _soundRoots.insert(::Keelmoor::EscapeKmId(id));
  _readRoot = std::move(read);
}

void SimWorldKmSerializer::Backup(BackupState state) {
  if (!_filebase) throw rt::InvalidOperationException(_filePath + " is not open");
  const std::string target = GetFilePath(state);
  std::unique_lock guard(_soundRootsLock);
  // Copied, so that the lock is free while roots are read, which can take long.
  const auto readRoot = _readRoot;
  std::set<std::string> sound = _soundRoots;
  guard.unlock();
  std::map<std::string, std::vector<std::string>> damaged;
  // Roots that were loaded or checked before are known to be sound; the others are read here once,
  // so that damage does not slip into the backup.
  for (const std::string& root : _filebase->GetFiles("/")) {
    // With a dot in it, it is a member of a root.
    if (!readRoot || root.find('.') != root.npos || sound.contains(root)) continue;
    try {
      readRoot(::Keelmoor::UnescapeKmId(root));
      sound.insert(root);
    } catch (const DamagedSaveException&) {
      // The last backup of this kind may still have the root whole, so the new one takes it from
      // there and not from the container.
      damaged[root] = {target};
    } catch (const rt::Exception&) {
      // It is whole, but cannot be read at the moment.
    }
  }
  guard.lock();
  // Remembered, so that the next backup need not read these roots again.
  _soundRoots.merge(sound);
  guard.unlock();
  rt::FileReplacement next(target);
  auto stream = rt::New<rt::FileStream>(next.GetPath(), rt::FileMode::Create, rt::FileAccess::ReadWrite);
  if (damaged.empty())
    _filebase->Backup(stream);
  else
    ContainerRecords::Rebuild(*_filebase, stream, _blockSize, {GetBackups(), std::move(damaged)});
  stream->Close();
  next.Commit();
}

// ---- Actions

void SimWorldKmSerializer::OnGetContext(SerializeContext& ctx, bool) {
  // The constructor lets a failed opening pass, so the first action may have to open the
  // container. The actions below rely on this and use the filebase without a test.
  if (!_filebase) Load();
  auto& ours = static_cast<SWSerializeContext&>(ctx);
  ours.isReported = false;
  ours.Transaction = _filebase->BeginTransaction();
}

void SimWorldKmSerializer::OnReturnContext(SerializeContext& ctx) {
  // Taken out of the context, so that a transaction is completed once.
  auto transaction = std::exchange(static_cast<SWSerializeContext&>(ctx).Transaction, nullptr);
  if (!transaction) return;
  try {
    transaction->Complete(!ctx.GetHasFailed());
  } catch (...) {
    std::exception_ptr error = std::current_exception();
    // It has changed the container only in part.
    if (!transaction->GetDisposed()) Reopen();
    Fail(ctx, error);
  }
  // An action that changed nothing, such as a read, calls for neither a backup nor a write to
  // disk.
  if (!_file->Keep()) return;
  _needsBackup = true;
  _folder->QueueStoring();
}

void SimWorldKmSerializer::Report(SerializeContext* ctx, const std::exception_ptr& error) {
  // An error can pass here more than once on its way out of an action; it is reported the first
  // time.
  if (ctx && std::exchange(static_cast<SWSerializeContext*>(ctx)->isReported, true)) return;
  rt::Guarded([&] { SaveErrorOccurred.Raise(ctx, error); });
  std::optional<ExceptionType> failure;
  rt::WithError<SimFSException>(error, [&](const SimFSException& refused) { failure = refused.GetExceptionType(); });
  // Larger blocks help against a file that is too large, until the largest size is reached. A bad
  // name is the caller's mistake, which no renewal would mend. The other refusals mean that the
  // container itself is broken.
  bool outgrown = failure == ExceptionType::FileTooLarge && _blockSize < kLargestBlock;
  bool isBroken = failure && failure != ExceptionType::FileTooLarge && failure != ExceptionType::InvalidNameOrPath;
  // The exchange stands last, so the flag is set just when a renewal is due, and further errors
  // before it do not ask for a second one.
  if ((!outgrown && !isBroken) || !GetCanRenew() || _isRenewalPending.exchange(true)) return;
  // Larger blocks let files and directories grow further.
  if (outgrown) _blockSize = std::min<uint16_t>(4 * _blockSize, kLargestBlock);
  // Keeps the broken state from the disk until RenewFilebase lets the folder go on.
  _folder->HoldBack();
  rt::PostToMainThread({rt::WeakRef(this), &SimWorldKmSerializer::Finish});
}

void SimWorldKmSerializer::Fail(SerializeContext& ctx, std::exception_ptr error) {
  Report(&ctx, error);
  std::rethrow_exception(error);
}

bool SimWorldKmSerializer::IsSavePaused(const rt::Box& value) const {
  // The walk starts at the value itself and goes up through its parents, and the nearest one that
  // can be paused decides. A plain value, or an object that is not savable, ends it as not paused.
  rt::Ref<rt::Object> node = value.GetObject();
  for (int depth = 0; node && depth < pausableSearchingDepth; ++depth) {
    if (auto pausable = rt::Cast<ISavePausable>(node)) return pausable->GetPaused();
    auto savable = rt::Cast<::Keelmoor::ISavable>(node);
    if (!savable) return false;
    node = savable->GetKmParent().GetObject();
  }
  return false;
}

void SimWorldKmSerializer::DoSaveObjectImpl(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx) {
  std::string_view path = ctx.Path->AsSpan();
  // What was stored before stays as it is, since the file has not been opened yet.
  if (IsSavePaused(value)) return _logger->Debug("Saving Paused: {0}", path);
  _logger->Debug("saving: {0}", path);
  _buffer.clear();
  if (value.GetObject())
    Stowbin::StowbinSerializer::SerializeObject(declared, value.GetObject(), _buffer);
  else
    Stowbin::StowbinSerializer::Serialize(declared, value.GetData(), _buffer);
  auto file = _filebase->OpenFile(path, OpenFileMode::Truncate, SerializeContextExtensions::GetTransaction(&ctx),
                                  int(_buffer.size()));
  // The order lies in the attributes, outside the content, so that DoUpdateOrder can change it
  // without writing the record again.
  if (auto ordered = rt::Cast<::Keelmoor::ISaveWithOrder>(value.GetObject()))
    file->WriteAttributes(BytesOf(ordered->GetKmOrder()));
  file->Write(_buffer);
  file->Dispose();
}

void SimWorldKmSerializer::DoCopy(const ::Keelmoor::StoredPlace& from, SerializeContext& ctx) {
  auto store = rt::Cast<SimWorldKmSerializer>(from.store.Lock());
  const std::string path = ctx.Path->ToString();
  // There is nothing to copy when the source store has gone or is not open, and a place is not
  // copied onto itself.
  if (!store || !store->_filebase || (store.Get() == this && from.path == path)) return;
  ContainerRecords::Copy(*store->_filebase, from.path, *_filebase, path, SerializeContextExtensions::GetTransaction(&ctx));
}

void SimWorldKmSerializer::SaveWhole(const rt::Ref<rt::Object>& collection, SerializeContext& ctx) {
  // A null collection is stored as no collection at all.
  collection ? DoSaveObjectImpl(collection, collection->GetType(), ctx) : DoDelete(ctx);
}

rt::Box SimWorldKmSerializer::DoReadImpl(const rt::Type& declared, SerializeContext& ctx, int& order) {
  // Stays -1 where no record is stored, which tells that case from a record with order 0.
  order = -1;
  return ReadStored([&] { return Read(declared, ctx, order); });
}

rt::Box SimWorldKmSerializer::Read(const rt::Type& declared, SerializeContext& ctx, int& order) {
  // A path of one segment is a root, and a root may still lie under its unescaped id. It has to be
  // moved before Has looks for the escaped name.
  if (ctx.Path->GetSegmentCount() == 1)
    ContainerRecords::TakeOldName(*_filebase, ctx.Path->AsSpan(), SerializeContextExtensions::GetTransaction(&ctx));
  if (!Has(ctx)) return {};
  auto file = _filebase->OpenFile(ctx.Path->AsSpan(), OpenFileMode::Open);
  std::array<uint8_t, ::SimFS::FSHeadData::MAX_ATTR_SIZE> attributes{};
  file->ReadAttributes(attributes);
  order = OrderOf(attributes);
  _buffer.resize(file->GetLength());
  file->ReadExactly(_buffer);
  file->Dispose();
  // A plain value may well be all zeros, as the number 0 is, so the test below is for objects
  // alone.
  if (declared.GetKind() == rt::Kind::Object) {
    // It would pass for a record without members. The longest that is written so is an empty list.
    if (_buffer.size() > sizeof(int32_t) && std::ranges::all_of(_buffer, [](uint8_t byte) { return byte == 0; }))
      throw DamagedSaveException(ctx.Path->ToString() + " holds only zeros");
    return Stowbin::StowbinSerializer::DeserializeObject(declared, _buffer);
  }
  rt::Box value = rt::Box::Of(declared);
  Stowbin::StowbinSerializer::Deserialize(declared, _buffer, value.GetData());
  return value;
}

// Of the names a, .b and a.c the last is left out. A name that begins with a dot is kept, even
// with another dot in it.
std::vector<std::string> SimWorldKmSerializer::DoListItems(SerializeContext& ctx) {
  ::SimFS::Names names = ReadStored([&] { return _filebase->GetFiles(ctx.Path->AsSpan()); });
  // What has a dot behind its first character belongs to a member of an item.
  std::erase_if(names, [](const std::string& name) { return name.find('.', 1) != name.npos && name[0] != '.'; });
  return names;
}

bool SimWorldKmSerializer::HasRoot(const std::string& id) {
  // This is asked outside any action, so no context has opened the container beforehand.
  if (!_filebase) Load();
  // An earlier version took the id as it was.
  return _filebase->Exists(::Keelmoor::EscapeKmId(id), SimFSType::File) || _filebase->Exists(id, SimFSType::File);
}

// The type is asked for as well, so a directory at this path does not pass for a record.
bool SimWorldKmSerializer::Has(SerializeContext& ctx) { return _filebase->Exists(ctx.Path->AsSpan(), SimFSType::File); }
bool SimWorldKmSerializer::HasCollection(SerializeContext& ctx) {
  return _filebase->Exists(ctx.Path->AsSpan(), SimFSType::Directory);
}

void SimWorldKmSerializer::DoDelete(SerializeContext& ctx) {
  ContainerRecords::Delete(*_filebase, ctx.Path->AsSpan(), SerializeContextExtensions::GetTransaction(&ctx));
}
void SimWorldKmSerializer::DoDeleteAll(SerializeContext& ctx) {
  ContainerRecords::DeleteBelow(*_filebase, ctx.Path->AsSpan(), SerializeContextExtensions::GetTransaction(&ctx));
}

void SimWorldKmSerializer::DoUpdateId(SerializeContext& ctx, std::string_view oldId, std::string_view newId,
                                      Segment type) {
  auto below = [&](std::string_view id) {
    // The segment is taken off the path again when the lambda ends, so the context is unchanged
    // and the next call starts from the same parent.
    auto segment = ctx.Path->UsePush(id, type);
    return ctx.Path->ToString();
  };
  std::string from = below(oldId), to = below(newId);
  // An item that was not stored yet has nothing to move; its next save uses the new id. A target
  // that is taken is refused, not overwritten.
  if (!_filebase->Exists(from, SimFSType::File)) return;
  if (_filebase->Exists(to, SimFSType::File))
    throw rt::InvalidOperationException(fmt::format("file already exists: {}", newId));
  ContainerRecords::Move(*_filebase, from, to, SerializeContextExtensions::GetTransaction(&ctx));
}

void SimWorldKmSerializer::DoUpdateOrder(SerializeContext& ctx, int order) {
  // Without this test the mode below would create an empty file, which a later read would take for
  // a record.
  if (!Has(ctx)) return;
  auto file = _filebase->OpenFile(ctx.Path->AsSpan(), OpenFileMode::OpenOrCreate,
                                  SerializeContextExtensions::GetTransaction(&ctx));
  file->WriteAttributes(BytesOf(order));
  file->Dispose();
}

}  // namespace Kestrum::Nimbo::SimWorld
