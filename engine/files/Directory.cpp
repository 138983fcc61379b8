#include "engine/files/Directory.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "engine/core/Exception.h"
#include "engine/files/FileError.h"
#include "engine/files/FileHandle.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"

namespace rt::Directory {
namespace {

struct Entry {
  std::string name;
  bool isFolder;
  bool isLink;
};

std::vector<Entry> List(const std::string& path) {
  ScriptFiles::CheckOpening(path, ScriptFiles::Use::Read);
  DIR* folder = opendir(path.c_str());
  if (!folder) {
    if (errno == ENOENT || errno == ENOTDIR)
      throw DirectoryNotFoundException("Could not find the folder '" + path + "'");
    ThrowFileError(errno, path);
  }
  std::vector<Entry> entries;
  while (dirent* entry = readdir(folder)) {
    std::string_view name = entry->d_name;
    if (name == "." || name == "..") continue;
    bool isFolder = entry->d_type == DT_DIR, isLink = entry->d_type == DT_LNK;
    if (isLink || entry->d_type == DT_UNKNOWN) {
      struct stat info;
      std::string full = Path::Combine(path, name);
      isLink = lstat(full.c_str(), &info) == 0 && S_ISLNK(info.st_mode);
      isFolder = stat(full.c_str(), &info) == 0 && S_ISDIR(info.st_mode);
    }
    entries.push_back({std::string(name), isFolder, isLink});
  }
  closedir(folder);
  std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) { return a.name < b.name; });
  return entries;
}

void Collect(const std::string& path, std::string_view pattern, Search search, bool folders,
             std::vector<std::string>& found) {
  std::vector<std::string> inner;
  for (const Entry& entry : List(path)) {
    std::string full = Path::Combine(path, entry.name);
    if (entry.isFolder == folders && Path::Matches(entry.name, pattern)) found.push_back(full);
    if (entry.isFolder && !entry.isLink && search == Search::AllBelow) inner.push_back(std::move(full));
  }
  // What a 2D game may not open is left out, and fails nobody who looks through all that lies around it.
  for (const std::string& folder : inner)
    if (ScriptFiles::MayOpen(folder, ScriptFiles::Use::Read)) Collect(folder, pattern, search, folders, found);
}

// Returns whether the folder is there now, whoever made it. Else errno tells why not.
bool MakeFolder(const std::string& path) {
  if (mkdir(path.c_str(), 0777) == 0) return true;
  const int error = errno;
  const bool exists = Exists(path);
  errno = error;
  return exists;
}

bool DeleteTree(const std::string& path) {
  struct stat info;
  if (lstat(path.c_str(), &info) != 0) return false;
  if (S_ISLNK(info.st_mode)) {
    if (unlink(path.c_str()) != 0) ThrowFileError(errno, path);
    return true;
  }
  if (!S_ISDIR(info.st_mode)) return false;
  for (const Entry& entry : List(path)) {
    std::string full = Path::Combine(path, entry.name);
    if (entry.isFolder && !entry.isLink)
      DeleteTree(full);
    else if (unlink(full.c_str()) != 0 && errno != ENOENT)
      ThrowFileError(errno, full);
  }
  if (rmdir(path.c_str()) != 0 && errno != ENOENT) ThrowFileError(errno, path);
  return true;
}

}  // namespace

bool Exists(const std::string& path) {
  struct stat info;
  return stat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode);
}

void Create(const std::string& path) {
  if (path.empty()) throw ArgumentException("Empty path", "path");
  if (Exists(path)) return;
  ScriptFiles::CheckOpening(path, ScriptFiles::Use::Change);
  if (MakeFolder(path)) return;
  const int error = errno;
  std::string parent = Path::GetDirectoryName(path.ends_with('/') ? path.substr(0, path.size() - 1) : path);
  if (error != ENOENT || parent.empty() || parent == path) ThrowFileError(error, path);
  Create(parent);
  if (!MakeFolder(path)) ThrowFileError(errno, path);
}

bool Delete(const std::string& path) {
  ScriptFiles::CheckTree(path);
  return DeleteTree(path);
}

void Move(const std::string& from, const std::string& to) {
  if (!Exists(from)) throw DirectoryNotFoundException("Could not find the folder '" + from + "'");
  struct stat info;
  if (lstat(to.c_str(), &info) == 0) ThrowFileError(EEXIST, to);
  ScriptFiles::CheckTree(from);
  ScriptFiles::CheckOpening(to, ScriptFiles::Use::Change);
  if (rename(from.c_str(), to.c_str()) != 0) ThrowFileError(errno, errno == ENOENT ? to : from);
}

void Flush(const std::string& path) {
  const FileHandle folder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0 || syncfs(folder) != 0) ThrowFileError(errno, path);
}

std::vector<std::string> GetFiles(const std::string& path, std::string_view pattern, Search search) {
  std::vector<std::string> found;
  Collect(path, pattern, search, false, found);
  return found;
}

std::vector<std::string> GetDirectories(const std::string& path, std::string_view pattern, Search search) {
  std::vector<std::string> found;
  Collect(path, pattern, search, true, found);
  return found;
}

}  // namespace rt::Directory
