/*
 * Registers a folder as being changed for as long as a FolderChange lives, and marks it on disk
 * until the change is finished. The set of folders answers for this process alone, while the mark
 * outlasts it. A deletion works from a filtered listing, so that folders used by others survive
 * inside the deleted one.
 */
#include "sub-apps/sub-app-system/registry/FolderChange.h"

#include <algorithm>
#include <mutex>
#include <set>

#include "engine/files/AppFolders.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::SubAppSys {

using ZQV::FiDi;

namespace {

std::mutex lock;
// A multiset, since changes of one folder may overlap: it counts as changing until the last of
// them ends. Guarded by the lock above.
std::multiset<std::string> folders;

// Without a "/" at its end.
std::string Normalize(const std::string& folder) {
  std::string full = rt::Path::GetFullPath(folder);
  if (full.ends_with('/')) full.pop_back();
  return full;
}

// The added "/" makes whole names count: "/a/b" holds "/a/b/c" and itself, but not "/a/bc".
bool Holds(const std::string& folder, const std::string& other) {
  return (Normalize(other) + "/").starts_with(Normalize(folder) + "/");
}

// The folders in this one, or itself, that hold more than one sub-app's files: the app's, the host's, and those that
// the host has given to other sub-apps.
std::vector<std::string> FindShared(const std::string& folder) {
  std::vector<std::string> shared = {rt::AppFolders::GetPersistentData(), rt::AppFolders::GetTemporaryCache(),
                                     SubAppMan::GetRootDataFolder()};
  // The folder's own entry is left out, or it would count as shared with itself.
  for (const auto& [appId, given] : SubAppMan::RelationSubPaths)
    if (Normalize(given) != Normalize(folder)) shared.push_back(given);
  std::erase_if(shared, [&](const std::string& other) { return !Holds(folder, other); });
  return shared;
}

// Asked only for a folder that is shared. There an unknown name is taken for somebody else's and
// stays.
bool IsPartOfSubApp(const std::string& name) {
  static const std::set<std::string> names = {SubAppStructInfo::FILE_NAME,
                                              SubAppVersionInfo::FILE_NAME,
                                              SubAppManUtil::HASH_FILE,
                                              "app.settings.json",
                                              "entries.json",
                                              "catalog.json",
                                              "hotfix.dll.bytes",
                                              "_cached",
                                              PreparedUpdate::FOLDER,
                                              "segments",
                                              "video",
                                              "res",
                                              "AssetBundles",
                                              "LuaScripts",
                                              "static"};
  return names.contains(name) || name.starts_with("res#lang_") || name.ends_with(".catalog.json") ||
         name.ends_with(".bundle") ||
         (name.starts_with("launchOptions.") && name.ends_with(".json"));
}

std::vector<std::string> ListContent(const std::string& folder, const std::vector<std::string>& shared) {
  std::vector<std::string> content = FiDi::GetFiles(folder);
  std::ranges::copy(FiDi::GetDirectories(folder), std::back_inserter(content));
  // Besides the mark and foreign names, this spares an entry that has a shared folder below it:
  // with "/a/res/b" shared, "/a/res" stays whole, although "res" is a known name.
  std::erase_if(content, [&](const std::string& path) {
    std::string name = rt::Path::GetFileName(path);
    return name == SubAppManUtil::UNSAFE_FILE || (!shared.empty() && !IsPartOfSubApp(name)) ||
           std::ranges::any_of(shared, [&](const std::string& other) { return Holds(path, other); });
  });
  return content;
}

}  // namespace

// Relies on the order of the members: _folder is declared first, so FindShared gets the normalized
// path. The folder is registered before the mark appears, so whoever finds this mark can already
// learn from IsGoingOn that a change is under way.
FolderChange::FolderChange(std::string folder) : _folder(Normalize(folder)), _shared(FindShared(_folder)) {
  {
    std::scoped_lock guard(lock);
    folders.insert(_folder);
  }
  SubAppManUtil::CreateUnsafeMark(_folder);
}

FolderChange::~FolderChange() {
  std::scoped_lock guard(lock);
  // Erases by iterator to remove one entry. By value, it would also drop those of other changes to
  // the same folder.
  folders.erase(folders.find(_folder));
}

void FolderChange::Finish() { SubAppManUtil::RemoveUnsafeMark(_folder); }

void FolderChange::DeleteFolder() {
  // First: after an interruption, an update that waits here would bring the sub-app back.
  FiDi::TryDeleteDirectory(rt::Path::Combine(_folder, PreparedUpdate::FOLDER));
  // If a deletion throws, Finish is not reached and the folder stays marked.
  for (const std::string& path : ListContent(_folder, _shared)) FiDi::Delete(path);
  Finish();
  if (_shared.empty()) FiDi::DeleteDirectory(_folder);
}

// The capture is built on the calling thread, so the folder is registered and marked before the
// worker starts.
rt::Task<> FolderChange::DeleteFolderAsync(std::string folder) {
  // Ends the change itself: the job that holds it may outlive its task by a frame.
  return rt::RunOnWorker([change = std::make_unique<FolderChange>(std::move(folder))]() mutable {
    std::exchange(change, nullptr)->DeleteFolder();
  });
}

std::vector<std::string> FolderChange::GetContent(const std::string& folder) {
  return ListContent(folder, FindShared(folder));
}

bool FolderChange::IsGoingOn(const std::string& folder) {
  std::scoped_lock guard(lock);
  return folders.contains(Normalize(folder));
}

}  // namespace Kestrum::Nimbo::SubAppSys
