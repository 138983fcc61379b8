#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"

#include <algorithm>
#include <set>

#include "engine/files/ClaimFolder.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "engine/tasks/Threads.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/IntegrityRecord.h"

namespace Kestrum::Nimbo::SubAppSys {

namespace {

constexpr const char* kBegun = "begun";           // goes with the sub-app when that is deleted
constexpr const char* kChanges = "changes.json";  // parts with their new hashes in the record,
constexpr const char* kRemoved = "-";             // or with this, when they leave it

std::multiset<std::string> inUse;  // the folders of the updates that live

std::string PlaceIn(const std::string& folder) { return rt::Path::Combine(folder, PreparedUpdate::FOLDER); }
std::string FilesIn(const std::string& folder) { return rt::Path::Combine(PlaceIn(folder), "files"); }

// Whoever deletes the sub-app deletes its record among the first.
bool IsMarkedUnfinished(const std::string& folder) {
  const auto record = IntegrityRecord::Read(folder, SubAppManUtil::HASH_FILE);
  return record && record->contains("default") && record->at("default") == SubAppManUtil::UNFINISHED_HASH;
}

// Without room for both versions the new files go to their place, under the folder's mark.
bool IsUnpackedInPlace(const std::string& folder) {
  const auto record = IntegrityRecord::Read(folder, SubAppManUtil::HASH_FILE);
  return record &&
         std::ranges::any_of(*record, [](const auto& part) { return part.second == SubAppManUtil::UNFINISHED_HASH; });
}

void SaveChanges(const std::string& folder) {
  const auto changes = IntegrityRecord::Read(PlaceIn(folder), kChanges);
  auto apply = [&](SubAppManUtil::FileHashes& hashes) {
    for (const auto& [key, hash] : *changes)
      if (hash == kRemoved)
        hashes.erase(key);
      else
        hashes[key] = hash;
  };
  if (!changes || !IntegrityRecord::Change(folder, apply))
    throw rt::IOException("The record of the update could not be written: " + folder);
  // First: without it the rest means nothing.
  rt::File::Delete(rt::Path::Combine(PlaceIn(folder), kChanges));
  rt::Directory::Delete(PlaceIn(folder));
}

}  // namespace

PreparedUpdate::PreparedUpdate(std::string folder) : _folder(std::move(folder)) {
  for (const std::string& folder : {_folder, PlaceIn(_folder)}) rt::ClaimFolder(folder);
  rt::Directory::Delete(PlaceIn(_folder));
  rt::Directory::Create(FilesIn(_folder));
  rt::File::WriteAllText(rt::Path::Combine(PlaceIn(_folder), kBegun), "");
  inUse.insert(_folder);
}
PreparedUpdate::~PreparedUpdate() { inUse.erase(inUse.find(_folder)); }

bool PreparedUpdate::HasRoomFor(const std::vector<rt::Ref<rt::Archive>>& archives) {
  double bytes = 0;
  for (const auto& archive : archives)
    for (const rt::ArchiveEntry& entry : archive->GetEntries()) bytes += double(entry.size);
  return bytes / 1e6 <= ZQV::Sys::GetInfo()->GetFreeDiskSpace();
}

void PreparedUpdate::MoveFiles(const std::string& from, const std::string& to) {
  for (const std::string& file : rt::Directory::GetFiles(from, "*", rt::Directory::Search::AllBelow)) {
    const std::string target = to + file.substr(from.size());
    rt::Directory::Create(rt::Path::GetDirectoryName(target));
    rt::File::Move(file, target, true);
  }
  rt::Directory::Flush(to);
}

bool PreparedUpdate::IsReady(const std::string& folder) {
  return rt::File::Exists(rt::Path::Combine(PlaceIn(folder), kChanges));
}

bool PreparedUpdate::Brings(const std::string& folder, const std::string& key, const std::string& hash) {
  const auto changes = IntegrityRecord::Read(PlaceIn(folder), kChanges);
  return changes && changes->contains(key) && changes->at(key) == hash;
}

bool PreparedUpdate::IsPlayed(const std::string& folder) {
  return std::ranges::any_of(SubAppSystem::GetLoadedSubApps(), [&](const rt::Ref<SubApp>& subApp) {
    return subApp->GetData()->GetWritableFolder() == folder;
  });
}

std::string PreparedUpdate::GetFilesFolder() const { return FilesIn(_folder); }

bool PreparedUpdate::SetReady(const SubAppManUtil::FileHashes& now, const SubAppManUtil::FileHashes& after) {
  if (!rt::File::Exists(rt::Path::Combine(PlaceIn(_folder), kBegun))) return false;
  SubAppManUtil::FileHashes changes{{"default", kRemoved}};  // it is marked until the update has taken its place
  for (const auto& [key, hash] : now)
    if (!after.contains(key)) changes[key] = kRemoved;
  for (const auto& [key, hash] : after)
    if (key == "default" || !now.contains(key) || now.at(key) != hash) changes[key] = hash;
  rt::File::ReplaceAllText(rt::Path::Combine(PlaceIn(_folder), kChanges), Brio::KSJson::Serialize(changes));
  return true;
}

rt::Task<bool> PreparedUpdate::Finish() {
  auto change = std::make_unique<FolderChange>(_folder);
  rt::Task<> moving = rt::RunOnWorker([folder = _folder] { MoveFiles(FilesIn(folder), folder); });
  co_await moving.End();
  const std::exception_ptr error = moving.GetError();
  // After a failure the record tells that the sub-app is unfinished. A mark would hold up the next try.
  change->Finish();
  change.reset();
  if (!IsReady(_folder) || !IsMarkedUnfinished(_folder)) co_return false;
  if (error) std::rethrow_exception(error);
  SaveChanges(_folder);
  co_return true;
}

rt::Task<> PreparedUpdate::Drop() {
  return rt::RunOnWorker([place = PlaceIn(_folder)] {
    const rt::ScriptFiles::OwnWork work;  // a 2D game may play by now
    rt::Directory::Delete(place);
  });
}

void PreparedUpdate::FinishInterrupted(const std::string& folder) {
  if (inUse.contains(folder) || IsPlayed(folder) || FolderChange::IsGoingOn(folder) ||
      !rt::Directory::Exists(PlaceIn(folder)))
    return;
  rt::Guarded([&] {
    auto markUnfinished = [](SubAppManUtil::FileHashes& hashes) { hashes["default"] = SubAppManUtil::UNFINISHED_HASH; };
    if (!IsReady(folder)) {
      // With its mark the whole sub-app would go. That of a deletion stays.
      if (IsUnpackedInPlace(folder)) SubAppManUtil::RemoveUnsafeMark(folder);
      rt::Directory::Delete(PlaceIn(folder));
    } else if (IntegrityRecord::Change(folder, markUnfinished)) {
      MoveFiles(FilesIn(folder), folder);
      SubAppManUtil::RemoveUnsafeMark(folder);
      SaveChanges(folder);
    }
  });
}

}  // namespace Kestrum::Nimbo::SubAppSys
