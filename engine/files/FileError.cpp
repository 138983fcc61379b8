#include "engine/files/FileError.h"

#include <sys/file.h>
#include <sys/stat.h>

#include <cerrno>

#include "engine/core/Exception.h"
#include "engine/files/Path.h"

namespace rt {

void ThrowFileError(int error, const std::string& path) {
  struct stat info;
  std::string quoted = "'" + path + "'";
  switch (error) {
    case ENOENT: {
      std::string folder = Path::GetDirectoryName(path);
      if (folder.empty() || stat(folder.c_str(), &info) == 0) throw FileNotFoundException("Could not find " + quoted);
      [[fallthrough]];
    }
    case ENOTDIR:
      throw DirectoryNotFoundException("Could not find a part of the path " + quoted);
    case EACCES:
    case EPERM:
    case EROFS:
      throw UnauthorizedAccessException("Access to " + quoted + " is denied");
    case ENOSPC:
      throw IOException("Disk full. Path " + quoted);
    case EEXIST:
      throw IOException(quoted + " exists already");
    default:
      throw IOException(quoted + ": " + strerror(error));
  }
}

// These locks belong to an open file, not to a process: they tell two streams of one process apart as well.
void LockFile(int file, bool exclusive, const std::string& path) {
  while (flock(file, (exclusive ? LOCK_EX : LOCK_SH) | LOCK_NB) != 0) {
    if (errno == EINTR) continue;
    if (errno == EWOULDBLOCK) throw IOException("Sharing violation: '" + path + "' is in use");
    return;  // a file system without locks
  }
}

}  // namespace rt
