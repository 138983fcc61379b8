#include "services/zqv/save/internal/FileBasedRegionProvider.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/ClaimFolder.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "foundation/union/DidavUrezi.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/IYieldableAndAwaitable.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/sys/Sys.h"

namespace ZQV::Impl::Save {

RT_CLASS(FileBasedRegionProvider, RT_BASES(ZQV::Save::IRegionProvider));

using ::Kestrum::Nimbo::Product::Analytics;
using ::Kestrum::Zaziv::DidavUrezi;

namespace {

constexpr const char* kBackup = ".bak";
constexpr const char* kFullDiskBackup = ".bakk";
constexpr const char* kTemporary = ".tmp";
constexpr const char* kDamaged = ".damaged";
// What a region is read from, the best first.
constexpr const char* kVersions[] = {"", kBackup, kFullDiskBackup};

void CheckFileName(const std::string& name, const char* parameter) {
  if (rt::IsBlank(name)) throw rt::ArgumentNullException(parameter);
  if (!rt::Path::IsFileName(name)) throw rt::ArgumentException("'" + name + "' cannot name a file", parameter);
}

void SafeFileDelete(const std::string& filePath) {
  rt::Guarded([&] { rt::File::Delete(filePath); });
}

// A full disk is no defect of the app.
void LogSaveError(const std::exception_ptr& error) {
  bool isDiskFull = false;
  rt::WithError<rt::Exception>(error, [&](const rt::Exception& e) {
    isDiskFull = rt::StartsWithIgnoringCase(e.GetMessage(), "Disk Full");
    if (isDiskFull) rt::LogError(e.GetMessage() + "\n" + e.GetStackTrace());
  });
  if (!isDiskFull) rt::LogException(error);
}

bool HasFreeDiskSpace() {
  rt::Ref<Sys::IInfo> info = Sys::GetInfo();
  return !info || info->HasFreeDiskSpace();
}

void KeepFullDiskBackup(const std::string& path) {
  if (rt::File::Exists(path + kFullDiskBackup) || HasFreeDiskSpace()) return;
  try {
    rt::File::ReplaceAllBytes(path + kFullDiskBackup, rt::File::ReadAllBytes(path));
  } catch (const rt::IOException&) {
    // There was no room even for this.
  }
}

// Replaces a region's file by what `write` puts into a stream. A failure is logged, and changes nothing.
template <class F>
bool WriteFile(const std::string& path, bool isFileDamaged, F write) {
  try {
    rt::Directory::Create(rt::Path::GetDirectoryName(path));
    if (rt::File::Exists(path) && !isFileDamaged) KeepFullDiskBackup(path);
    write(rt::New<rt::FileStream>(path + kTemporary, rt::FileMode::Create, rt::FileAccess::Write));
    rt::FileReplacement::MoveIntoPlace(path + kTemporary, path, path + (isFileDamaged ? kDamaged : kBackup));
    return true;
  } catch (...) {
    LogSaveError(std::current_exception());
    SafeFileDelete(path + kTemporary);
    return false;
  }
}

}  // namespace

FileBasedRegionProvider::FileBasedRegionProvider() {
  if (!DidavUrezi::CheatEnabled) return;
  if (auto group = Cheat::GetGroup(Cheat::GROUP_NIMBO))
    group->AddCheat(Cheat::Entry::Button("删除Save", {rt::WeakRef(this), &FileBasedRegionProvider::DeleteAll}));
}

std::string FileBasedRegionProvider::GetFolderPath() const {
  return rt::Path::Combine(rt::AppFolders::GetPersistentData(), FolderName);
}

FileBasedRegionProvider::RegionId FileBasedRegionProvider::IdOf(const std::string& regionName) {
  CheckFileName(regionName, "regionName");
  return {"", regionName};
}
FileBasedRegionProvider::RegionId FileBasedRegionProvider::IdOf(const std::string& appId,
                                                                const std::string& regionName) {
  CheckFileName(appId, "appId");
  CheckFileName(regionName, "regionName");
  return {appId, regionName};
}

std::string FileBasedRegionProvider::GetPath(const std::string& folder, const RegionId& id) {
  return rt::Path::Combine(folder, id.appId, id.name + FileExtension);
}

bool FileBasedRegionProvider::HasFile(const std::string& path) {
  return std::ranges::any_of(kVersions, [&](const char* version) { return rt::File::Exists(path + version); });
}

// Apps' regions once lay beside those without an app. They stay there: another app may have one of that name.
void FileBasedRegionProvider::AdoptOldFiles(const std::string& folder, const RegionId& id) {
  std::string path = GetPath(folder, id), old = GetPath(folder, {"", id.name});
  rt::Directory::Create(rt::Path::GetDirectoryName(path));
  if (id.appId.empty() || HasFile(path)) return;
  for (const char* version : kVersions) {
    if (rt::File::Exists(old + version))
      rt::File::ReplaceAllBytes(path + version, rt::File::ReadAllBytes(old + version));
  }
}

// Leaves the region empty when there is nothing that can be read.
FileBasedRegionProvider::FileState FileBasedRegionProvider::LoadRegion(std::string folder, RegionId id,
                                                                       rt::Ref<KSJsonRegion> region) {
  region->Clear();
  bool isUnread = false;
  auto tryToRead = [&](auto read) {
    try {
      read();
    } catch (...) {
      rt::LogException(std::current_exception());
      isUnread = true;
    }
  };
  tryToRead([&] { AdoptOldFiles(folder, id); });
  std::vector<const char*> damaged;
  for (const char* version : kVersions) {
    std::optional<std::vector<uint8_t>> content;
    tryToRead([&] { content = rt::File::ReadIfThere(GetPath(folder, id) + version); });
    if (!content) continue;
    try {
      region->ReadFrom(rt::New<rt::MemoryStream>(std::move(*content)));
      break;
    } catch (...) {
      rt::LogException(std::current_exception());
      damaged.push_back(version);
    }
  }
  if (!damaged.empty()) {
    rt::PostToMainThread([] { Analytics::GetZephra()->Event("NIMBO_SAVE", "存档损坏"); });
    rt::LogError("[LoadRegion] 无法加载: " + id.name + "，子包id：" + id.appId);
  }
  if (isUnread) return FileState::Unread;
  return !damaged.empty() && damaged[0] == kVersions[0] ? FileState::Damaged : FileState::Good;
}

void FileBasedRegionProvider::ReadAgain(const RegionId& id, OpenRegion& open) {
  if (open.file != FileState::Unread) return;
  const rt::Ref<IEncryptionProvider>& encryption = open.region->GetCustomEncryptionProvider();
  auto stored = rt::New<KSJsonRegion>(id.appId, id.name, rt::WeakRef(this), encryption);
  const FileState file = LoadRegion(GetFolderPath(), id, stored);
  if (file == FileState::Unread) return;
  open.region->LayOver(stored);
  open.file = file;
}

rt::Ref<::ZQV::Save::IRegion> FileBasedRegionProvider::TryGetRegion(const RegionId& id,
                                                                    const rt::Ref<IEncryptionProvider>& provider) {
  if (_warmUps.contains(id)) FinishWarmUp(id);
  auto found = _openedRegions.find(id);
  rt::Ref<KSJsonRegion> region;
  if (found == _openedRegions.end()) {
    region = rt::New<KSJsonRegion>(id.appId, id.name, rt::WeakRef(this), provider);
  } else {
    OpenRegion& open = found->second;
    region = open.region;
    ReadAgain(id, open);
    bool mayLackKey = (open.file == FileState::Damaged || open.IsBlankAndUnasked()) && !region->GetChanged() &&
                      !region->GetCustomEncryptionProvider();
    open.isOnlyReadAhead = false;
    if (!provider || !mayLackKey) return region;
    // It was opened, or read ahead, without its key.
    region->SetCustomEncryptionProvider(provider);
    region->SetEncrypt(true);
  }
  const FileState file = LoadRegion(GetFolderPath(), id, region);
  ReadUnwritten(id, _openedRegions[id] = {region, file});
  return region;
}

rt::Ref<::ZQV::Save::IRegion> FileBasedRegionProvider::Get(const std::string& regionName) {
  return TryGetRegion(IdOf(regionName));
}
rt::Ref<::ZQV::Save::IRegion> FileBasedRegionProvider::Get(const std::string& appId, const std::string& regionName) {
  return TryGetRegion(IdOf(appId, regionName));
}
rt::Ref<::ZQV::Save::IRegion> FileBasedRegionProvider::GetEncrpytedRegion(
    const std::string& regionName, const rt::Ref<IEncryptionProvider>& provider) {
  return TryGetRegion(IdOf(regionName), provider);
}
rt::Ref<::ZQV::Save::IRegion> FileBasedRegionProvider::GetEncrpytedRegion(
    const std::string& appId, const std::string& regionName, const rt::Ref<IEncryptionProvider>& provider) {
  return TryGetRegion(IdOf(appId, regionName), provider);
}

bool FileBasedRegionProvider::HasRegion(const RegionId& id) const {
  std::string path = GetPath(GetFolderPath(), id);
  return _openedRegions.contains(id) || _unwritten.contains(path) || HasFile(path);
}
bool FileBasedRegionProvider::Has(const std::string& regionName) { return HasRegion(IdOf(regionName)); }
bool FileBasedRegionProvider::Has(const std::string& appId, const std::string& regionName) {
  return HasRegion(IdOf(appId, regionName));
}

std::vector<std::string> FileBasedRegionProvider::GetRegionNames() {
  std::vector<std::string> names;
  if (!rt::Directory::Exists(GetFolderPath())) return names;
  for (const std::string& path : rt::Directory::GetFiles(GetFolderPath(), "*", rt::Directory::Search::AllBelow))
    names.push_back(rt::Path::GetFileNameWithoutExtension(path));
  return names;
}

rt::Task<> FileBasedRegionProvider::WarmRegionAsync(std::string regionName) { co_await WarmRegion(IdOf(regionName)); }
rt::Task<> FileBasedRegionProvider::WarmRegionAsync(std::string appId, std::string regionName) {
  co_await WarmRegion(IdOf(appId, regionName));
}
rt::Ref<rt::CustomWait> FileBasedRegionProvider::WarmRegionCoroutine(const std::string& regionName) {
  return rt::New<TaskYielder>(WarmRegionAsync(regionName));
}
rt::Ref<rt::CustomWait> FileBasedRegionProvider::WarmRegionCoroutine(const std::string& appId,
                                                                     const std::string& regionName) {
  return rt::New<TaskYielder>(WarmRegionAsync(appId, regionName));
}

rt::Task<> FileBasedRegionProvider::WarmRegion(RegionId id) {
  if (_openedRegions.contains(id)) co_return;
  if (!_warmUps.contains(id)) {
    auto region = rt::New<KSJsonRegion>(id.appId, id.name, rt::WeakRef(this));
    auto load = [folder = GetFolderPath(), id, region] { return LoadRegion(folder, id, region); };
    _warmUps[id] = {region, rt::RunOnWorker(std::move(load))};
  }
  rt::Task<FileState> end = _warmUps[id].file;
  co_await end.End();
  // Unless somebody was in a hurry.
  if (_warmUps.contains(id)) FinishWarmUp(id);
}

rt::Ref<::ZQV::Save::IRegion> FileBasedRegionProvider::FinishWarmUp(const RegionId& id) {
  WarmUp warmUp = _warmUps.extract(id).mapped();
  warmUp.file.Wait();
  ReadUnwritten(id, _openedRegions[id] = {warmUp.region, warmUp.file.GetResult(), true});
  return warmUp.region;
}

void FileBasedRegionProvider::FinishWarmUps() {
  while (!_warmUps.empty()) FinishWarmUp(RegionId(_warmUps.begin()->first));
}

bool FileBasedRegionProvider::SaveRegion(const RegionId& id, OpenRegion& open) {
  ReadAgain(id, open);
  if (open.file == FileState::Unread) return false;
  std::string path = GetPath(GetFolderPath(), id);
  const bool isFileDamaged = open.file == FileState::Damaged;
  if (!WriteFile(path, isFileDamaged, [&](const rt::Ref<rt::Stream>& file) { open.region->WriteTo(file); }))
    return false;
  _unwritten.erase(path);
  open.file = FileState::Good;
  open.region->ResetChangeState();
  return true;
}

void FileBasedRegionProvider::KeepUnwritten(const std::string& path, const OpenRegion& open) {
  // Without the old values this must not replace the file.
  if (open.file == FileState::Unread) return;
  rt::Guarded([&] {
    auto memory = rt::New<rt::MemoryStream>();
    open.region->WriteTo(memory);
    _unwritten[path] = {memory->TakeBytes(), open.file == FileState::Damaged};
  });
}

void FileBasedRegionProvider::ReadUnwritten(const RegionId& id, OpenRegion& open) {
  auto found = _unwritten.find(GetPath(GetFolderPath(), id));
  if (found == _unwritten.end()) return;
  open.file = FileState::Damaged;
  rt::Guarded([&] {
    open.region->ReadFrom(rt::New<rt::MemoryStream>(found->second.content));
    open.file = FileState::Good;
  });
}

void FileBasedRegionProvider::Save() {
  std::erase_if(_unwritten, [](const auto& entry) {
    const Unwritten& unwritten = entry.second;
    return WriteFile(entry.first, unwritten.isFileDamaged,
                     [&](const rt::Ref<rt::Stream>& file) { file->Write(unwritten.content); });
  });
  for (auto& [id, open] : _openedRegions) {
    ReadAgain(id, open);
    if (open.region->GetChanged()) SaveRegion(id, open);
  }
}

void FileBasedRegionProvider::DisposeRegion(const rt::Ref<KSJsonRegion>& region) {
  auto open = _openedRegions.find({region->GetAppId(), region->GetKey()});
  if (open == _openedRegions.end() || open->second.region != region) return;
  if (SaveRegion(open->first, open->second)) _openedRegions.erase(open);
}

void FileBasedRegionProvider::LetGoOf(const rt::Module& module) {
  for (auto next = _openedRegions.begin(); next != _openedRegions.end();) {
    const auto at = next++;
    auto& [id, open] = *at;
    open.region->MakePlain(module);
    if (!rt::IsOf(module)(open.region->GetCustomEncryptionProvider())) continue;
    if (open.region->GetChanged() && !SaveRegion(id, open)) KeepUnwritten(GetPath(GetFolderPath(), id), open);
    _openedRegions.erase(at);
  }
}

void FileBasedRegionProvider::DeleteRegion(const std::string& regionName) { DeleteRegion("", regionName); }
void FileBasedRegionProvider::DeleteRegion(const std::string& appId, const std::string& regionName) {
  std::vector<RegionId> ids = {IdOf(regionName)};
  if (!appId.empty()) ids.push_back(IdOf(appId, regionName));
  for (const RegionId& id : ids) {
    _unwritten.erase(GetPath(GetFolderPath(), id));
    for (const char* version : {"", kBackup, kFullDiskBackup, kTemporary, kDamaged})
      SafeFileDelete(GetPath(GetFolderPath(), id) + version);
  }
}

void FileBasedRegionProvider::DeleteAll() {
  std::erase_if(_unwritten, [&](const auto& entry) { return entry.first.starts_with(GetFolderPath() + "/"); });
  if (!rt::Directory::Exists(GetFolderPath())) return;
  for (const std::string& path : rt::Directory::GetFiles(GetFolderPath(), "*", rt::Directory::Search::AllBelow))
    SafeFileDelete(path);
}

void FileBasedRegionProvider::SwitchBabyID(const std::string& babyID) {
  if (!DidavUrezi::SupportBabyID)
    return rt::LogError("[UN] [LoadRegion] 不支持切换babyID，请在子包后台配置 SupportBabyID:true");
  if (babyID == DidavUrezi::GetBabyID()) return;
  FinishWarmUps();
  Save();
  const std::string childBefore = DidavUrezi::GetBabyID(), before = GetFolderPath();
  DidavUrezi::SetBabyID(babyID);
  std::string folder = GetFolderPath();
  if (folder == before) return;

  bool isNew = false;
  try {
    rt::ClaimFolder(rt::Path::GetDirectoryName(folder));
    isNew = DidavUrezi::IsValidBabyID(babyID) &&
            (!rt::Directory::Exists(folder) || rt::Directory::GetDirectories(folder).empty());
  } catch (...) {
    // The regions are still those of the child before.
    DidavUrezi::SetBabyID(childBefore);
    throw;
  }
  std::vector<rt::Ref<KSJsonRegion>> kept;
  for (auto& [id, open] : _openedRegions) {
    if (open.region->GetChanged()) KeepUnwritten(GetPath(before, id), open);
    std::string path = GetPath(folder, id);
    bool hasOwn = _unwritten.contains(path) || HasFile(path) || HasFile(GetPath(folder, {"", id.name}));
    if (isNew && !hasOwn && !open.IsBlankAndUnasked()) {
      open.file = FileState::Good;
      kept.push_back(open.region);
    } else {
      open.file = LoadRegion(folder, id, open.region);
      ReadUnwritten(id, open);
      open.region->ResetChangeState();
    }
  }
  for (const auto& region : kept) region->SetChanged(true);
}

}  // namespace ZQV::Impl::Save
