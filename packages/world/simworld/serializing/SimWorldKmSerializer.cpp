#include "world/simworld/serializing/SimWorldKmSerializer.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"
#include "world/simworld/serializing/ISavePausable.h"
#include "world/simworld/serializing/internal/ContainerFile.h"
#include "world/simworld/serializing/internal/ContainerRecords.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using ::SimFS::ExceptionType;
using ::SimFS::Filebase;
using ::SimFS::OpenFileMode;
using ::SimFS::SimFSException;
using ::SimFS::SimFSType;

constexpr int kOrderSize = 4;
constexpr uint16_t kLargestBlock = ::SimFS::FSHeadData::MAX_BLOCK_SIZE;

const rt::StateReset reset([] { SimWorldKmSerializer::savePath.clear(); });

std::array<uint8_t, kOrderSize> BytesOf(int order) {
  std::array<uint8_t, kOrderSize> bytes;
  for (int i = 0; i < kOrderSize; ++i) bytes[i] = uint8_t(uint32_t(order) >> 8 * i);
  return bytes;
}

int OrderOf(std::span<const uint8_t> bytes) {
  uint32_t order = 0;
  for (int i = 0; i < kOrderSize; ++i) order |= uint32_t(bytes[i]) << 8 * i;
  return int(order);
}

// Whether the container itself contradicts itself, rather than being used wrongly.
bool IsBrokenContainer(const std::exception_ptr& error) {
  bool isBroken = false;
  rt::WithError<SimFSException>(error, [&](const SimFSException& failure) {
    int code = int(failure.GetExceptionType()), kind = code / 100;
    isBroken = kind == 1 || kind == 3 || kind == 5;
    for (auto other : {ExceptionType::InternalError, ExceptionType::InconsistantDataValue, ExceptionType::NotAllocated,
                       ExceptionType::FileAlreadyOpened, ExceptionType::InvalidDirectory})
      isBroken |= code == int(other);
  });
  return isBroken;
}

bool IsTooLarge(const std::exception_ptr& error) {
  bool isTooLarge = false;
  rt::WithError<SimFSException>(error, [&](const SimFSException& failure) {
    isTooLarge = failure.GetExceptionType() == ExceptionType::FileTooLarge;
  });
  return isTooLarge;
}

BackupState After(BackupState state) {
  return state >= BackupState::Recreate ? BackupState::Irreparable : BackupState(int(state) + 1);
}

}  // namespace

std::string SimWorldKmSerializer::savePath;

rt::Ref<::SimFS::Transaction> SerializeContextExtensions::GetTransaction(const ::Keelmoor::SerializeContext* ctx) {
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
    : _logger(Plainkit::LoggerMan::GetOrCreateLogger("SimWorldKmSerializer", Plainkit::LogLevel::Info)) {
  if (!rt::Path::StaysInside(id + ".smfs"))
    throw rt::ArgumentException("\"" + id + "\" leads out of the folder of saves.", "id");
  SetSavePolicy(::Keelmoor::SavePolicy::Async);
  const std::string& folder = savePath.empty() ? DEFAULT_SAVE_PATH : savePath;
  _filePath = rt::AppFolders::GetPersistentData() + '/' + folder + '/' + id + ".smfs";
  _logger->Debug(_filePath);
  auto central = CentralSaveProcessor::GetInstance();
  _asyncIO = central->GetAsyncIO();
  // A file that is busy now may be free for the first save or load, which tries again.
  rt::Guarded([this] { Load(); });
  central->AddSerializer(this);
}

void SimWorldKmSerializer::Dispose() {
  if (_isDisposed) return;
  rt::Ref self(this);
  if (auto central = CentralSaveProcessor::GetInstanceMaybe()) central->RemoveSerializer(this);
  Finish();
  _isDisposed = true;
  ForceUnloadCurrentFilebase();
}

void SimWorldKmSerializer::Finish() {
  _asyncIO->ForceComplete();
  while (_isRenewalPending) RenewFilebase();
}

std::string SimWorldKmSerializer::GetFilePath(BackupState state) const {
  switch (state) {
    case BackupState::MostRecent:
      return _filePath + ".bak.tmp";
    case BackupState::MostStable:
      return _filePath + ".bak";
    case BackupState::Recreate:
      return _filePath + ".broken";
    default:
      return _filePath;
  }
}

bool SimWorldKmSerializer::CanLoadFile(BackupState state) const {
  if (state == BackupState::MostRecent || state == BackupState::MostStable) return rt::File::Exists(GetFilePath(state));
  return state == BackupState::None || state == BackupState::Recreate;
}

bool SimWorldKmSerializer::IsDamage(const std::exception_ptr& error) {
  return IsBrokenContainer(error) || rt::IsError<Stowbin::StowbinSerializationException>(error) ||
         rt::IsError<rt::EndOfStreamException>(error) || rt::IsError<rt::IndexOutOfRangeException>(error) ||
         rt::IsError<rt::FormatException>(error) || rt::IsError<rt::InvalidCastException>(error) ||
         (rt::IsError<rt::ArgumentException>(error) && !rt::IsError<rt::ArgumentNullException>(error));
}

void SimWorldKmSerializer::Open() {
  _logger->Info("trying to load filebase by backup state: {0}", _curbackupState);
  bool isThere = rt::File::Exists(_filePath);
  auto file = rt::New<ContainerFile>(_filePath);
  try {
    // A file that lost its content must not pass for a new one, whose backups would then replace the good ones.
    if (isThere && file->GetLength() == 0 && _curbackupState == BackupState::None &&
        (CanLoadFile(BackupState::MostRecent) || CanLoadFile(BackupState::MostStable)))
      throw SimFSException(ExceptionType::InvalidHead, _filePath + " is empty");
    _filebase = rt::New<Filebase>(file, _blockSize, kOrderSize);
  } catch (...) {
    file->End();
    throw;
  }
  _file = std::move(file);
  if (_file->Keep()) QueueStoring();
  // An earlier renewal may have enlarged them.
  std::array<uint8_t, ::SimFS::FSHeadData::RESERVED_SIZE> head;
  _file->SetPosition(0);
  _file->ReadExactly(head);
  _blockSize = ::SimFS::FSHeadData::Read(head).blockSize;
  _logger->Info("{0} load successfully!", _filePath);
}

void SimWorldKmSerializer::Load() {
  if (_isDisposed) throw rt::ObjectDisposedException(_filePath + " is closed");
  try {
    if (!GetCanRetry()) throw UnableToLoadDataException("无法读取存档: " + _filePath);
    return Open();
  } catch (...) {
    if (!IsDamage(std::current_exception())) throw;
    _logger->Exception(std::current_exception());
  }
  if (!TryLoadBackup()) throw UnableToLoadDataException("无法读取存档: " + _filePath);
}

void SimWorldKmSerializer::ForceUnloadCurrentFilebase() {
  if (!_file) return;
  rt::Guarded([this] { _file->Apply(); });
  if (auto filebase = std::exchange(_filebase, nullptr)) filebase->ForceDispose();
  std::exchange(_file, nullptr)->End();
}

void SimWorldKmSerializer::SetBrokenAside() {
  if (_isBrokenAside || !rt::File::Exists(_filePath)) return;
  std::string broken = GetFilePath(BackupState::Recreate);
  _logger->Info("moving broken file to {0}", broken);
  if (_filebase) {
    Backup(broken);
  } else {
    rt::FileReplacement next(broken);
    rt::File::Copy(_filePath, next.GetPath());
    next.Commit();
  }
  _isBrokenAside = true;
}

void SimWorldKmSerializer::ReplaceFile(const std::string& source) {
  _logger->Info("moving backup file: {0} to {1}", source, _filePath);
  rt::FileReplacement next(_filePath);
  rt::File::Copy(source, next.GetPath());
  rt::File::Delete(ContainerFile::GetJournalPath(_filePath));
  next.Commit();
}

bool SimWorldKmSerializer::TryLoadBackup() {
  ForceUnloadCurrentFilebase();
  while (GetCanRetry()) {
    BackupState next = After(_curbackupState);
    if (next == BackupState::Irreparable) {
      _logger->Error("处于各种原因无法加载现有存档，也无法创建全新的存档。");
      _curbackupState = next;
      break;
    }
    if (CanLoadFile(next)) {
      SetBrokenAside();
      if (next == BackupState::Recreate) {
        _logger->Error("当前存档备份状态已不可挽回，现重建全新存档。");
        rt::File::Delete(ContainerFile::GetJournalPath(_filePath));
        rt::File::Delete(_filePath);
      } else {
        ReplaceFile(GetFilePath(next));
      }
    }
    _curbackupState = next;
    if (!CanLoadFile(next)) continue;
    try {
      Open();
      return true;
    } catch (...) {
      if (!IsDamage(std::current_exception())) throw;
      _logger->Exception(std::current_exception());
    }
  }
  return false;
}

bool SimWorldKmSerializer::TryLoadBackup(const std::string& rootId, BackupState& state, bool mayRecreate) {
  _asyncIO->ForceComplete();
  if (!_filebase) return TryLoadBackup();
  auto replace = [&](const std::string& source) {
    auto files =
        source.empty() ? nullptr : rt::New<Filebase>(rt::New<rt::MemoryStream>(rt::File::ReadAllBytes(source)));
    if (files && !files->Exists(rootId, SimFSType::File)) return false;
    auto transaction = _filebase->BeginTransaction();
    try {
      ContainerRecords::Delete(*_filebase, rootId, transaction);
      if (files) ContainerRecords::Copy(*files, rootId, *_filebase, transaction);
      transaction->Commit();
    } catch (...) {
      if (!transaction->GetDisposed()) DropChanges();
      throw;
    }
    if (_file->Keep()) QueueStoring();
    return true;
  };
  while (state < BackupState::Recreate) {
    state = After(state);
    if (!CanLoadFile(state)) continue;
    SetBrokenAside();
    std::string source = GetFilePath(state);
    if (state == BackupState::Recreate) {
      // Everything is put back for the day when it can be read.
      if (!mayRecreate) return replace(source), false;
      _logger->Error("当前存档备份状态已不可挽回，现重建全新存档。");
      source.clear();
    }
    _logger->Info("moving backup file: {0} to {1}", source, _filePath + ": " + rootId);
    try {
      if (replace(source)) return true;
    } catch (...) {
      if (!IsDamage(std::current_exception())) throw;
      _logger->Exception(std::current_exception());
    }
  }
  // The container opens, but not even this root can be deleted from it.
  return mayRecreate && TryLoadBackup();
}

void SimWorldKmSerializer::RenewFilebase() {
  _isRenewalPending = false;
  if (!GetCanRenew() || _isDisposed) return;
  rt::Ref self(this);
  _asyncIO->ForceComplete();
  if (!_filebase) return;
  _logger->Info("trying to renew filebase: {0}, times left: {1}", _filePath, _renewTimes--);
  rt::Guarded([this] {
    _file->Apply();
    rt::FileReplacement next(_filePath);
    auto files = rt::New<Filebase>(next.GetPath(), _blockSize, kOrderSize);
    int lost = ContainerRecords::CopyAll(*_filebase, *files, [this](const std::string& path) {
      _logger->Error("{0} cannot be read any more: {1}", _filePath, path);
    });
    files->Dispose();
    if (lost > 0) SetBrokenAside();
    ForceUnloadCurrentFilebase();
    next.Commit();
  });
  if (!_filebase) rt::Guarded([this] { Load(); });
  FilebaseRenewed.Raise();
}

// ---- Reaching the disk

void SimWorldKmSerializer::QueueStoring() {
  if (!_isStoringQueued.exchange(true)) StoreAsync().Forget();
}

rt::Task<> SimWorldKmSerializer::StoreAsync() {
  auto job = rt::New<::Keelmoor::AsyncVoidJob>(::Keelmoor::AsyncJob::Key{this, "Store"},
                                               rt::Action<>(this, &SimWorldKmSerializer::Store));
  job->usesLiveState = false;
  auto task = job->GetTask();
  _asyncIO->QueueJob(std::move(job));
  co_await task;
}

void SimWorldKmSerializer::Store() {
  _isStoringQueued = false;
  std::exception_ptr error;
  try {
    if (_file) _file->Apply();
  } catch (...) {
    error = std::current_exception();
  }
  std::unique_lock guard(_storeErrorLock);
  _storeError = error;
  guard.unlock();
  if (!error) return;
  Report(nullptr, error);
  std::rethrow_exception(error);
}

void SimWorldKmSerializer::ThrowIfNotStored() const {
  std::unique_lock guard(_storeErrorLock);
  std::exception_ptr error = _storeError;
  guard.unlock();
  if (error) std::rethrow_exception(error);
}

void SimWorldKmSerializer::RetryStoring() {
  std::unique_lock guard(_storeErrorLock);
  bool isHeldUp = !!_storeError;
  guard.unlock();
  if (isHeldUp) QueueStoring();
}

void SimWorldKmSerializer::Backup(const std::string& target) {
  if (!_filebase) throw rt::InvalidOperationException(_filePath + " is not open");
  rt::FileReplacement next(target);
  auto stream = rt::New<rt::FileStream>(next.GetPath(), rt::FileMode::Create, rt::FileAccess::Write);
  _filebase->Backup(stream);
  stream->Close();
  next.Commit();
}

// ---- Actions

void SimWorldKmSerializer::OnGetContext(SerializeContext& ctx, bool) {
  if (!_filebase) Load();
  auto& ours = static_cast<SWSerializeContext&>(ctx);
  ours.isReported = false;
  ours.Transaction = _filebase->BeginTransaction();
}

void SimWorldKmSerializer::OnReturnContext(SerializeContext& ctx) {
  auto transaction = std::exchange(static_cast<SWSerializeContext&>(ctx).Transaction, nullptr);
  if (!transaction) return;
  try {
    transaction->Complete(!ctx.GetHasFailed());
  } catch (...) {
    std::exception_ptr error = std::current_exception();
    if (!transaction->GetDisposed()) DropChanges();
    Fail(ctx, error);
  }
  if (!_file->Keep()) return;
  _needsBackup = true;
  QueueStoring();
}

void SimWorldKmSerializer::DropChanges() {
  std::exchange(_filebase, nullptr)->ForceDispose();
  _file->Drop();
  rt::Guarded([this] { _filebase = rt::New<Filebase>(_file); });
  if (!_filebase) ForceUnloadCurrentFilebase();
}

void SimWorldKmSerializer::Report(SerializeContext* ctx, const std::exception_ptr& error) {
  if (ctx && std::exchange(static_cast<SWSerializeContext*>(ctx)->isReported, true)) return;
  rt::Guarded([&] { SaveErrorOccurred.Raise(ctx, error); });
  bool outgrown = IsTooLarge(error) && _blockSize < kLargestBlock;
  if ((!outgrown && !IsBrokenContainer(error)) || !GetCanRenew() || _isRenewalPending.exchange(true)) return;
  // Larger blocks let files and directories grow further.
  if (outgrown) _blockSize = std::min<uint16_t>(4 * _blockSize, kLargestBlock);
  rt::PostToMainThread({rt::WeakRef(this), &SimWorldKmSerializer::Finish});
}

void SimWorldKmSerializer::Fail(SerializeContext& ctx, std::exception_ptr error) {
  Report(&ctx, error);
  std::rethrow_exception(error);
}

bool SimWorldKmSerializer::IsSavePaused(const rt::Box& value) const {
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
  if (IsSavePaused(value)) return _logger->Debug("Saving Paused: {0}", path);
  _logger->Debug("saving: {0}", path);
  _buffer.clear();
  if (value.GetObject())
    Stowbin::StowbinSerializer::SerializeObject(declared, value.GetObject(), _buffer);
  else
    Stowbin::StowbinSerializer::Serialize(declared, value.GetData(), _buffer);
  auto file = _filebase->OpenFile(path, OpenFileMode::Truncate, SerializeContextExtensions::GetTransaction(&ctx),
                                  int(_buffer.size()));
  if (auto ordered = rt::Cast<::Keelmoor::ISaveWithOrder>(value.GetObject()))
    file->WriteAttributes(BytesOf(ordered->GetKmOrder()));
  file->Write(_buffer);
  file->Dispose();
}

void SimWorldKmSerializer::SaveWhole(const rt::Ref<rt::Object>& collection, SerializeContext& ctx) {
  collection ? DoSaveObjectImpl(collection, collection->GetType(), ctx) : DoDelete(ctx);
}

rt::Box SimWorldKmSerializer::DoReadImpl(const rt::Type& declared, SerializeContext& ctx, int& order) {
  order = -1;
  if (!Has(ctx)) return {};
  auto file = _filebase->OpenFile(ctx.Path->AsSpan(), OpenFileMode::Open);
  std::array<uint8_t, ::SimFS::FSHeadData::MAX_ATTR_SIZE> attributes{};
  file->ReadAttributes(attributes);
  order = OrderOf(attributes);
  _buffer.resize(file->GetLength());
  file->ReadExactly(_buffer);
  file->Dispose();
  if (declared.GetKind() == rt::Kind::Object) return Stowbin::StowbinSerializer::DeserializeObject(declared, _buffer);
  rt::Box value = rt::Box::Of(declared);
  Stowbin::StowbinSerializer::Deserialize(declared, _buffer, value.GetData());
  return value;
}

std::vector<std::string> SimWorldKmSerializer::DoListItems(SerializeContext& ctx) {
  ::SimFS::Names names = _filebase->GetFiles(ctx.Path->AsSpan());
  // What has a dot behind its first character belongs to a member of an item.
  std::erase_if(names, [](const std::string& name) { return name.find('.', 1) != name.npos && name[0] != '.'; });
  return names;
}

bool SimWorldKmSerializer::HasRoot(const std::string& id) {
  if (!_filebase) Load();
  return _filebase->Exists(id, SimFSType::File);
}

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
    auto segment = ctx.Path->UsePush(id, type);
    return ctx.Path->ToString();
  };
  std::string from = below(oldId), to = below(newId);
  if (!_filebase->Exists(from, SimFSType::File)) return;
  if (_filebase->Exists(to, SimFSType::File))
    throw rt::InvalidOperationException(fmt::format("file already exists: {}", newId));
  ContainerRecords::Move(*_filebase, from, to, SerializeContextExtensions::GetTransaction(&ctx));
}

void SimWorldKmSerializer::DoUpdateOrder(SerializeContext& ctx, int order) {
  if (!Has(ctx)) return;
  auto file = _filebase->OpenFile(ctx.Path->AsSpan(), OpenFileMode::OpenOrCreate,
                                  SerializeContextExtensions::GetTransaction(&ctx));
  file->WriteAttributes(BytesOf(order));
  file->Dispose();
}

}  // namespace Kestrum::Nimbo::SimWorld
