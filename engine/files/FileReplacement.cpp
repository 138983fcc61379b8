#include "engine/files/FileReplacement.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <mutex>
#include <set>

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FileError.h"
#include "engine/files/FileHandle.h"
#include "engine/files/Path.h"

namespace rt {
namespace {

std::string FolderOf(const std::string& path) {
  std::string folder = Path::GetDirectoryName(path);
  return folder.empty() ? "." : folder;
}

// Gives "<target>.<process>-<count>.new", with less of the target's name where that would be too long for the system.
std::string NameBeside(const std::string& target) {
  static std::atomic<uint32_t> count;
  const std::string mark = "." + std::to_string(getpid()) + "-" + std::to_string(++count) + ".new";
  std::string name = Path::GetFileName(target);
  const std::string folder = target.substr(0, target.size() - name.size());
  if (size_t room = NAME_MAX - mark.size(); name.size() > room) {
    while ((name[room] & 0xC0) == 0x80) --room;  // no character is cut in two
    name.resize(room);
  }
  return folder + name + mark;
}

bool IsOfEndedProcess(const std::string& path) {
  std::string mark = Path::GetExtension(Path::GetFileNameWithoutExtension(path));
  char process[10];
  int end = 0;
  std::sscanf(mark.c_str(), ".%9[0-9]-%*[0-9]%n", process, &end);
  return end > 0 && static_cast<size_t>(end) == mark.size() && kill(std::atoi(process), 0) != 0;
}

void DeleteLeftoversOnce(const std::string& folder) {
  static std::mutex lock;
  static auto& swept = *new std::set<std::string>;  // Files are replaced until the process has ended.
  std::lock_guard guard(lock);
  if (!swept.insert(folder).second) return;
  try {
    for (const std::string& path : Directory::GetFiles(folder, "*.new"))
      if (IsOfEndedProcess(path)) unlink(path.c_str());
  } catch (const std::exception&) {
    // Writing will tell what is wrong with the folder.
  }
}

void FlushToDisk(const std::string& path) {
  const FileHandle file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0 || (fsync(file) != 0 && errno != EINVAL)) ThrowFileError(errno, path);
}

}  // namespace

FileReplacement::FileReplacement(std::string target) : _target(std::move(target)), _path(NameBeside(_target)) {
  DeleteLeftoversOnce(FolderOf(_target));
  // An earlier process may have had the same number.
  unlink(_path.c_str());
}

FileReplacement::~FileReplacement() { unlink(_path.c_str()); }

void FileReplacement::MoveIntoPlace(const std::string& from, const std::string& target, const std::string& backup) {
  FlushToDisk(from);
  if (!backup.empty() && File::Exists(target)) File::Move(target, backup, true);
  File::Move(from, target, true);
  FlushToDisk(FolderOf(target));
}

}  // namespace rt
