#include "engine/files/FileStream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/files/FileError.h"
#include "engine/files/ScriptFiles.h"

namespace rt {

static int OpenFlags(FileMode mode, FileAccess access, bool writeThrough) {
  int flags = access == FileAccess::Read ? O_RDONLY : access == FileAccess::Write ? O_WRONLY : O_RDWR;
  if (mode != FileMode::Open) flags |= O_CREAT;
  if (mode == FileMode::CreateNew) flags |= O_EXCL;
  if (mode == FileMode::Append) flags |= O_APPEND;
  if (writeThrough) flags |= O_DSYNC;
  return flags | O_CLOEXEC;
}

FileStream::FileStream(const std::string& path, FileMode mode, FileAccess access, FileSharing sharing,
                       bool writeThrough)
    : _path(path), _access(access), _append(mode == FileMode::Append) {
  if (path.empty()) throw ArgumentException("Empty path", "path");
  if (access == FileAccess::Read && mode != FileMode::Open && mode != FileMode::OpenOrCreate)
    throw ArgumentException("This mode needs a file that can be written", "access");
  const bool changes = access != FileAccess::Read || mode != FileMode::Open;
  ScriptFiles::CheckOpening(path, changes ? ScriptFiles::Use::Change : ScriptFiles::Use::Read);
  _file = open(path.c_str(), OpenFlags(mode, access, writeThrough), 0666);
  if (_file < 0) ThrowFileError(errno, path);
  struct stat info;
  if (fstat(_file, &info) == 0 && S_ISDIR(info.st_mode)) ThrowFileError(EISDIR, path);
  LockFile(_file, sharing == FileSharing::Exclusive, path);
  // Only now: a file that somebody holds keeps its content.
  if (mode == FileMode::Create) SetLength(0);
  if (_append) _position = GetLength();
}

void FileStream::CheckOpen() const {
  if (_file < 0) throw ObjectDisposedException("The file '" + _path + "' is closed");
}

int64_t FileStream::GetLength() const {
  CheckOpen();
  struct stat info;
  if (fstat(_file, &info) != 0) ThrowFileError(errno, _path);
  return info.st_size;
}

void FileStream::SetLength(int64_t length) {
  CheckOpen();
  if (length < 0) throw ArgumentOutOfRangeException("length");
  if (ftruncate(_file, length) != 0) ThrowFileError(errno, _path);
  _position = std::min(_position, length);
}

void FileStream::SetPosition(int64_t position) {
  CheckOpen();
  if (position < 0) throw ArgumentOutOfRangeException("position");
  _position = position;
}

size_t FileStream::Read(std::span<uint8_t> buffer) {
  CheckOpen();
  if (!CanRead()) return Stream::Read(buffer);
  ssize_t count;
  do count = pread(_file, buffer.data(), buffer.size(), _position);
  while (count < 0 && errno == EINTR);
  if (count < 0) ThrowFileError(errno, _path);
  _position += count;
  return static_cast<size_t>(count);
}

void FileStream::Write(std::span<const uint8_t> bytes) {
  CheckOpen();
  if (!CanWrite()) return Stream::Write(bytes);
  while (!bytes.empty()) {
    ssize_t count =
        _append ? write(_file, bytes.data(), bytes.size()) : pwrite(_file, bytes.data(), bytes.size(), _position);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) ThrowFileError(errno, _path);
    _position += count;
    bytes = bytes.subspan(static_cast<size_t>(count));
  }
}

void FileStream::FlushToDisk() {
  CheckOpen();
  if (CanWrite() && fdatasync(_file) != 0 && errno != EINVAL) ThrowFileError(errno, _path);
}

}  // namespace rt
