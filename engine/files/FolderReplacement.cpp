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

FolderReplacement::FolderReplacement(const std::string& target) : _target(Path::GetFullPath(target)) {
  if (_target.ends_with('/')) _target.pop_back();
  ScriptFiles::CheckTree(_target);
  _path = Path::CombineInside(Path::Combine(Path::GetDirectoryName(_target), ".replacing"), Path::GetFileName(_target));
  Directory::Delete(_path);
  Directory::Create(_path);
}

FolderReplacement::~FolderReplacement() {
  Guarded([&] { Directory::Delete(_path); });
  rmdir(Path::GetDirectoryName(_path).c_str());  // unless a neighbour is being replaced too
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
