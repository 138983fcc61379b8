#include "engine/files/FolderReplacement.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/files/Directory.h"
#include "engine/files/FileError.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"

namespace rt {

static std::string Normalize(const std::string& folder) {
  std::string full = Path::GetFullPath(folder);
  if (full.size() > 1 && full.ends_with('/')) full.pop_back();
  return full;
}

std::string FolderReplacement::GetPathFor(const std::string& target) {
  const std::string full = Normalize(target);
  return Path::Combine(Path::GetDirectoryName(full), ".replacing", Path::GetFileName(full));
}

FolderReplacement::FolderReplacement(const std::string& target)
    : _target(Normalize(target)), _path(GetPathFor(target)) {
  ScriptFiles::CheckTree(_target);
  const ScriptFiles::OwnWork work;  // the target may be all that a 2D game has there
  Directory::Delete(_path);
  Directory::Create(_path);
}

FolderReplacement::~FolderReplacement() {
  Guarded([&] { Directory::Delete(_path); });
  rmdir(Path::GetDirectoryName(_path).c_str());  // unless a neighbour is being replaced too
}

bool FolderReplacement::Link(const std::string& file, const std::string& path) const {
  const std::string target = Path::Combine(_path, path);
  for (const std::string& each : {file, target}) ScriptFiles::CheckOpening(each, ScriptFiles::Use::Change);
  Directory::Create(Path::GetDirectoryName(target));
  return link(file.c_str(), target.c_str()) == 0;
}

void FolderReplacement::Commit() {
  if (!Directory::Exists(_target)) return Directory::Move(_path, _target);
  if (renameat2(AT_FDCWD, _path.c_str(), AT_FDCWD, _target.c_str(), RENAME_EXCHANGE) == 0) return;
  if (errno != EINVAL && errno != ENOSYS) ThrowFileError(errno, _target);
  // This file system cannot exchange two names. For a moment the folder is missing, but it is never a mixture.
  const std::string old = _path + ".old";
  Directory::Delete(old);
  Directory::Move(_target, old);
  try {
    Directory::Move(_path, _target);
  } catch (...) {
    Directory::Move(old, _target);
    throw;
  }
  Directory::Move(old, _path);
}

}  // namespace rt
