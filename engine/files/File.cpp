#include "engine/files/File.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Bytes.h"
#include "engine/files/FileError.h"
#include "engine/files/FileHandle.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/ScriptFiles.h"

namespace rt::File {
namespace {

struct stat InfoOf(const std::string& path) {
  struct stat info;
  if (stat(path.c_str(), &info) != 0) ThrowFileError(errno, path);
  return info;
}

constexpr int64_t NanosecondsPerTick = 100;

DateTime ToDateTime(timespec time) {
  return DateTime::FromUnixSeconds(time.tv_sec) + TimeSpan(time.tv_nsec / NanosecondsPerTick);
}

timespec ToSystem(DateTime time) {
  int64_t ticks = (time.ToUtc() - DateTime::UnixEpoch()).GetTicks();
  int64_t fraction = ((ticks % TimeSpan::kSecond) + TimeSpan::kSecond) % TimeSpan::kSecond;
  return {(ticks - fraction) / TimeSpan::kSecond, fraction * NanosecondsPerTick};
}

void SetTimes(const std::string& path, timespec access, timespec write) {
  ScriptFiles::CheckOpening(path, ScriptFiles::Use::Change);
  timespec times[] = {access, write};
  if (utimensat(AT_FDCWD, path.c_str(), times, 0) != 0) ThrowFileError(errno, path);
}

// Throws when somebody holds the file exclusively.
void CheckFree(const std::string& path) {
  const FileHandle file = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  // One that is absent or not ours to read shows in what follows.
  if (file >= 0) LockFile(file, false, path);
}

std::string JoinLines(std::span<const std::string> lines) {
  std::string text;
  for (const std::string& line : lines) text.append(line).append("\n");
  return text;
}

}  // namespace

bool Exists(const std::string& path) {
  struct stat info;
  return stat(path.c_str(), &info) == 0 && !S_ISDIR(info.st_mode);
}

int64_t GetSize(const std::string& path) {
  struct stat info = InfoOf(path);
  if (S_ISDIR(info.st_mode)) throw FileNotFoundException("'" + path + "' is a folder");
  return info.st_size;
}

DateTime GetLastWriteTime(const std::string& path) { return ToDateTime(InfoOf(path).st_mtim); }
DateTime GetLastAccessTime(const std::string& path) { return ToDateTime(InfoOf(path).st_atim); }
void SetLastWriteTime(const std::string& path, DateTime time) { SetTimes(path, {0, UTIME_OMIT}, ToSystem(time)); }
void SetLastAccessTime(const std::string& path, DateTime time) { SetTimes(path, ToSystem(time), {0, UTIME_OMIT}); }

Ref<FileStream> OpenRead(const std::string& path) { return New<FileStream>(path, FileMode::Open, FileAccess::Read); }

std::vector<uint8_t> ReadAllBytes(const std::string& path) { return OpenRead(path)->ReadToEnd(); }
std::optional<std::vector<uint8_t>> ReadIfThere(const std::string& path) {
  try {
    return ReadAllBytes(path);
  } catch (const FileNotFoundException&) {
    return {};
  } catch (const DirectoryNotFoundException&) {
    return {};
  }
}
std::string ReadAllText(const std::string& path) {
  return DecodeText(ReadAllBytes(path));
}

std::vector<std::string> ReadAllLines(const std::string& path) { return SplitLines(ReadAllText(path)); }

void WriteAllBytes(const std::string& path, std::span<const uint8_t> bytes) {
  New<FileStream>(path, FileMode::Create, FileAccess::Write)->Write(bytes);
}
void WriteAllText(const std::string& path, std::string_view text) { WriteAllBytes(path, ByteView(text)); }
void WriteAllLines(const std::string& path, std::span<const std::string> lines) {
  WriteAllText(path, JoinLines(lines));
}

void AppendAllText(const std::string& path, std::string_view text) {
  New<FileStream>(path, FileMode::Append, FileAccess::Write)->Write(ByteView(text));
}
void AppendAllLines(const std::string& path, std::span<const std::string> lines) {
  AppendAllText(path, JoinLines(lines));
}

void ReplaceAllBytes(const std::string& path, std::span<const uint8_t> bytes, bool toDisk) {
  FileReplacement next(path);
  WriteAllBytes(next.GetPath(), bytes);
  toDisk ? next.Commit() : Move(next.GetPath(), path, true);
}
void ReplaceAllText(const std::string& path, std::string_view text, bool toDisk) {
  ReplaceAllBytes(path, ByteView(text), toDisk);
}

void Copy(const std::string& from, const std::string& to, bool overwrite) {
  auto source = OpenRead(from);
  // Exclusive, so that a file is never emptied by being copied onto itself.
  auto target = New<FileStream>(to, overwrite ? FileMode::Create : FileMode::CreateNew, FileAccess::Write,
                                FileSharing::Exclusive);
  try {
    source->CopyTo(*target, static_cast<size_t>(std::clamp<int64_t>(source->GetLength(), 1 << 12, 1 << 20)));
  } catch (...) {
    unlink(to.c_str());
    throw;
  }
}

void Move(const std::string& from, const std::string& to, bool overwrite) {
  if (!Exists(from)) ThrowFileError(ENOENT, from);
  for (const std::string& path : {from, to}) ScriptFiles::CheckOpening(path, ScriptFiles::Use::Change);
  CheckFree(from);
  if (overwrite) CheckFree(to);
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), overwrite ? 0 : RENAME_NOREPLACE) == 0) return;
  if (errno == EXDEV) {
    // To another disk. The target still changes in one step.
    if (!overwrite && Exists(to)) ThrowFileError(EEXIST, to);
    FileReplacement next(to);
    Copy(from, next.GetPath());
    next.Commit();
    unlink(from.c_str());
    return;
  }
  if (errno != EINVAL || overwrite) ThrowFileError(errno, errno == ENOENT || errno == ENOTDIR ? to : from);
  // A file system that cannot refuse to replace.
  if (access(to.c_str(), F_OK) == 0) ThrowFileError(EEXIST, to);
  if (rename(from.c_str(), to.c_str()) != 0) ThrowFileError(errno, from);
}

bool Delete(const std::string& path) {
  ScriptFiles::CheckOpening(path, ScriptFiles::Use::Change);
  CheckFree(path);
  if (unlink(path.c_str()) == 0) return true;
  if (errno == ENOENT || errno == ENOTDIR) return false;
  ThrowFileError(errno, path);
}

}  // namespace rt::File
