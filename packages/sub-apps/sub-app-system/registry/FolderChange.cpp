#include "sub-apps/sub-app-system/registry/FolderChange.h"

#include <algorithm>
#include <mutex>
#include <set>

#include "engine/files/AppFolders.h"
#include "engine/files/Path.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::SubAppSys {

using ZQV::FiDi;

namespace {

std::mutex lock;
std::multiset<std::string> folders;

// Without a "/" at its end.
std::string Normalize(const std::string& folder) {
  std::string full = rt::Path::GetFullPath(folder);
  if (full.ends_with('/')) full.pop_back();
  return full;
}

// The app's own data lies in it, or further down.
bool IsShared(const std::string& folder) {
  auto holds = [prefix = Normalize(folder) + "/"](const std::string& other) {
    return (Normalize(other) + "/").starts_with(prefix);
  };
  return holds(rt::AppFolders::GetPersistentData()) || holds(rt::AppFolders::GetTemporaryCache());
}

bool IsPartOfSubApp(const std::string& name) {
  static const std::set<std::string> names = {SubAppStructInfo::FILE_NAME,
                                              SubAppVersionInfo::FILE_NAME,
                                              SubAppManUtil::HASH_FILE,
                                              "app.settings.json",
                                              "entries.json",
                                              "catalog.json",
                                              "hotfix.dll.bytes",
                                              "_cached",
                                              "segments",
                                              "video",
                                              "res"};
  return names.contains(name) || name.starts_with("res#lang_") || name.ends_with(".catalog.json") ||
         (name.starts_with("launchOptions.") && name.ends_with(".json"));
}

}  // namespace

FolderChange::FolderChange(std::string folder) : _folder(Normalize(folder)) {
  {
    std::scoped_lock guard(lock);
    folders.insert(_folder);
  }
  SubAppManUtil::CreateUnsafeMark(_folder);
}

FolderChange::~FolderChange() {
  std::scoped_lock guard(lock);
  folders.erase(folders.find(_folder));
}

void FolderChange::Finish() { SubAppManUtil::RemoveUnsafeMark(_folder); }

void FolderChange::DeleteFolder() {
  for (const std::string& path : GetContent(_folder)) FiDi::Delete(path);
  Finish();
  if (!IsShared(_folder)) FiDi::DeleteDirectory(_folder);
}

std::vector<std::string> FolderChange::GetContent(const std::string& folder) {
  std::vector<std::string> content = FiDi::GetFiles(folder);
  std::ranges::copy(FiDi::GetDirectories(folder), std::back_inserter(content));
  std::erase_if(content, [shared = IsShared(folder)](const std::string& path) {
    std::string name = rt::Path::GetFileName(path);
    return name == SubAppManUtil::UNSAFE_FILE || (shared && !IsPartOfSubApp(name));
  });
  return content;
}

bool FolderChange::IsGoingOn(const std::string& folder) {
  std::scoped_lock guard(lock);
  return folders.contains(Normalize(folder));
}

}  // namespace Kestrum::Nimbo::SubAppSys
