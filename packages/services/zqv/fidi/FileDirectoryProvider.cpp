/*
 * Decides for each path whether it lies in the application package or on disk, and sends the work
 * to PackageAssetsLoader or to the engine's file calls. The mark inside the path makes that
 * choice, so package files need their whole path here. Opening checks everything first in
 * PrepareOpen, then opens the file itself or lets a loader make a copy on disk, whose stream
 * TakeStream hands over. The three root folders are shared static state: Initialize must fill them
 * before a path can be joined to a root.
 */
#include "services/zqv/fidi/FileDirectoryProvider.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/crypto/Hash.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services/zqv/fidi/FileCopier.h"
#include "services/zqv/fidi/FinalStreamingAssetsLoader.h"

namespace ZQV {

using Defaults::FinalStreamingAssetsLoader;
using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
using rt::FileAccess;
using rt::FileMode;

namespace {

// What stands behind the mark is the path inside the package: in "base.apk!/assets/cfg/a.json" it
// starts at 8 and is 9 long, so "cfg/a.json" remains from 17 on.
constexpr std::string_view kPackageMark = "!/assets/";
constexpr const char* kReadOnly = "StreamingAssets文件夹是只读的";

// Deletions never fail towards the caller.
template <class F>
void TryDelete(const std::string& path, F work) {
  // The refusal of package paths is thrown inside the guard, so it is handled like a deletion that
  // fails.
  rt::Guarded([&] {
    if (FileDirectoryProvider::IsStreamingAssetPath(path))
      throw rt::NotSupportedException("StreamingAssets为只读目录，无法删除路径" + path);
    work();
  });
}

// How a file is opened once all that must be true before has been checked.
struct Opening {
  std::string path;  // for a file of the package, that of its copy on disk
  FileMode mode;
  FileAccess access;
  bool isCopy = false;
  rt::Ref<FinalStreamingAssetsLoader> loader;  // makes the copy first, where there is none

  // Any number may read a file of the package at once.
  rt::Ref<rt::Stream> Open() const {
    return rt::New<rt::FileStream>(path, mode, access, isCopy ? rt::FileSharing::Shared : rt::FileSharing::Exclusive);
  }
};

// Throws for whatever may not be opened, before a stream or a loader exists. Open and OpenAsync
// share it and differ only in how they wait for the loader.
Opening PrepareOpen(const std::string& path, FileMode mode, FileAccess access) {
  bool inPackage;
  std::string normalized = FileDirectoryProvider::NormalizePath(path, inPackage);
  FiDi::ExistsResult exists = FileDirectoryProvider::Exists(normalized, inPackage);
  if (inPackage) {
    if (!exists) throw rt::NotSupportedException(std::string(kReadOnly) + ", 无法创建新文件");
    if (mode != FileMode::Open) throw rt::NotSupportedException(std::string(kReadOnly) + "，FileMode只允许为Open");
    if (access != FileAccess::Read)
      throw rt::NotSupportedException(std::string(kReadOnly) + "，FileAccess只允许为Read");
  } else {
    // Made whatever the mode is, so that OpenOrCreate has only the file itself to create.
    FileDirectoryProvider::CreateDirectory(rt::Path::GetDirectoryName(path));
  }
  // Needed for both kinds of path, since a folder in the package passes the existence check above.
  if (exists.IsDirectory) throw rt::NotSupportedException("只允许打开文件流，文件夹无法执行此操作");
  if (!inPackage) return {path, mode, access};
  Opening opening{FinalStreamingAssetsLoader::GetCachePath(normalized), mode, access, true};
  // With a current copy on disk the loader stays null, and the callers open the copy at once.
  if (!FinalStreamingAssetsLoader::HasCurrentCopy(normalized))
    opening.loader = rt::New<FinalStreamingAssetsLoader>(normalized, opening.path);
  return opening;
}

// Call this only when the loader is done. Error and stream are both fetched before Dispose, and
// the error is thrown after it, so the loader is disposed of either way.
rt::Ref<rt::Stream> TakeStream(const rt::Ref<FinalStreamingAssetsLoader>& loader) {
  std::exception_ptr error = loader->GetException();
  rt::Ref<rt::Stream> stream = loader->GetLoadedStream();
  loader->Dispose();
  if (error) std::rethrow_exception(error);
  return stream;
}

FileMode ModeFor(bool createIfNotExists) { return createIfNotExists ? FileMode::OpenOrCreate : FileMode::Open; }

}  // namespace

void FileDirectoryProvider::Initialize() {
  _persistantDataPath = rt::AppFolders::GetPersistentData();
  _tempCachePath = rt::AppFolders::GetTemporaryCache();
  _streamingAssetsPath = rt::AppFolders::GetStreamingAssets();
}

// Joins a relative path to its root: "notes.txt" below "/data/app" becomes "/data/app/notes.txt".
// Without a root the path comes back unchanged, which is why such paths work before Initialize.
std::string FileDirectoryProvider::GetPathByPathMode(const std::string& path, FiDi::PathType pathType) {
  if (path.empty()) throw rt::ArgumentNullException("path");
  if (pathType == FiDi::PathType::None) return path;
  // A root in front of a whole path would name nothing useful, so the path is used as it is and
  // the mistake only logged.
  if (IsAbsolutePath(path)) {
    rt::LogException(
        std::make_exception_ptr(rt::ArgumentException(path + " 已经是绝对路径，无法继续进行路径拼装", "path")));
    return path;
  }
  const std::string* root = pathType == FiDi::PathType::StreamingAssets  ? &_streamingAssetsPath
                            : pathType == FiDi::PathType::PersistantPath ? &_persistantDataPath
                            : pathType == FiDi::PathType::TempPath       ? &_tempCachePath
                                                                         : nullptr;
  if (!root) throw rt::NotSupportedException("Unknown path type " + std::to_string(int(pathType)));
  if (root->empty()) throw rt::InvalidOperationException("FiDi::Initialize has not run yet");
  return *root + "/" + path;
}

bool FileDirectoryProvider::IsAbsolutePath(const std::string& path) {
  return path.starts_with('/') || path.find(":/") != std::string::npos;
}

bool FileDirectoryProvider::IsStreamingAssetPath(const std::string& path) {
  return path.find(kPackageMark) != std::string::npos;
}

// The result has lost its mark, so callers must carry the flag along with it. Given to a method
// that looks for the mark again, it would be taken for a path on disk.
std::string FileDirectoryProvider::NormalizePath(const std::string& path, bool& isStreamingAssetsPath) {
  size_t mark = path.find(kPackageMark);
  isStreamingAssetsPath = mark != std::string::npos;
  return isStreamingAssetsPath ? path.substr(mark + kPackageMark.size()) : path;
}

FiDi::ExistsResult FileDirectoryProvider::Exists(const std::string& path) {
  bool inPackage;
  std::string normalized = NormalizePath(path, inPackage);
  return Exists(normalized, inPackage);
}

// Takes a path that is already normalized, with its flag. The folder is looked for only when there
// is no such file, so at most one of the two is set.
FiDi::ExistsResult FileDirectoryProvider::Exists(const std::string& path, bool inPackage) {
  if (inPackage ? PackageAssetsLoader::FileExists(path) : rt::File::Exists(path)) return {.IsFile = true};
  return {.IsDirectory = inPackage ? PackageAssetsLoader::DirectoryExists(path) : rt::Directory::Exists(path)};
}

std::optional<std::string> FileDirectoryProvider::GetRealPath(const std::string& path) {
  bool inPackage;
  std::string normalized = NormalizePath(path, inPackage);
  FiDi::ExistsResult exists = Exists(normalized, inPackage);
  rt::Log("[FiDi] path: " + path + ", exists: " + (exists ? "True" : "False"));
  if (!exists) return {};
  // Only a file in the package needs another address to be read from; folders and ordinary files
  // keep the path they came with.
  if (exists.IsDirectory || !inPackage) return path;
  try {
    return PackageAssetsLoader::GetInfoOrThrow(normalized).readPath;
  } catch (...) {
    rt::LogException(std::current_exception());
    return {};
  }
}

int64_t FileDirectoryProvider::GetFileSize(const std::string& path) {
  bool inPackage;
  std::string normalized = NormalizePath(path, inPackage);
  // A folder gives 0 as well, so 0 does not tell an empty file from a missing one.
  if (!Exists(normalized, inPackage).IsFile) return 0;
  return inPackage ? PackageAssetsLoader::GetInfoOrThrow(normalized).size : rt::File::GetSize(path);
}

FiDi::Lines FileDirectoryProvider::GetFiles(const std::string& path, const std::string& searchPattern,
                                            FiDi::Search option) {
  bool inPackage;
  std::string normalized = NormalizePath(path, inPackage);
  FiDi::ExistsResult exists = Exists(normalized, inPackage);
  if (!exists) return {};
  // A file given instead of a folder is its own only result, whatever the pattern says.
  if (exists.IsFile) return {path};
  if (!inPackage) return rt::Directory::GetFiles(path, searchPattern, option);
  FiDi::Lines files = PackageAssetsLoader::GetFiles(normalized, searchPattern, option);
  // The loader's names are relative to the streaming files. With the root in front they are whole
  // paths again, which FileCopier relies on when it cuts off the source folder.
  for (std::string& file : files) file = _streamingAssetsPath + "/" + file;
  return files;
}

FiDi::Lines FileDirectoryProvider::GetDirectories(const std::string& path, const std::string& searchPattern,
                                                  FiDi::Search option) {
  bool inPackage;
  std::string normalized = NormalizePath(path, inPackage);
  if (!inPackage)
    return rt::Directory::Exists(path) ? rt::Directory::GetDirectories(path, searchPattern, option) : FiDi::Lines();
  if (!PackageAssetsLoader::DirectoryExists(normalized)) return {};
  FiDi::Lines folders = PackageAssetsLoader::GetDirectories(normalized, searchPattern, option);
  for (std::string& folder : folders) {
    // The loader's folder names end in a slash: "cfg/" becomes "cfg" before the root is put in
    // front.
    folder.pop_back();  // its "/"
    folder = _streamingAssetsPath + "/" + folder;
  }
  return folders;
}

void FileDirectoryProvider::Delete(const std::string& path) {
  TryDelete(path, [&] {
    // The folder is tried first; only when that reports false is the path deleted as a file.
    if (!rt::Directory::Delete(path)) rt::File::Delete(path);
  });
}
void FileDirectoryProvider::DeleteFile(const std::string& path) {
  TryDelete(path, [&] {
    if (rt::File::Exists(path)) rt::File::Delete(path);
  });
}
void FileDirectoryProvider::DeleteDirectory(const std::string& path) {
  TryDelete(path, [&] { rt::Directory::Delete(path); });
}

void FileDirectoryProvider::CreateFile(const std::string& path) {
  if (IsStreamingAssetPath(path)) throw rt::NotSupportedException(kReadOnly);
  std::string folder = rt::Path::GetDirectoryName(path);
  if (rt::File::Exists(path) || folder.empty()) return;
  CreateDirectory(folder);
  // Closed at once, because the stream holds the file exclusively. OpenOrCreate keeps the content
  // if the file has appeared since the check.
  Opening{path, FileMode::OpenOrCreate, FileAccess::Write}.Open()->Close();
}

void FileDirectoryProvider::CreateDirectory(const std::string& path) {
  if (IsStreamingAssetPath(path)) throw rt::NotSupportedException(kReadOnly);
  rt::Directory::Create(path);
}

rt::Ref<rt::Stream> FileDirectoryProvider::Open(const std::string& path, FileMode mode, FileAccess access) {
  return WaitFor([&] {
    const Opening opening = PrepareOpen(path, mode, access);
    if (!opening.loader) return opening.Open();
    // The order matters: reading must have begun before it can be forced to its end, and only then
    // is there a stream or an error to take.
    opening.loader->BeginRead();
    opening.loader->ForceCompleteSync();
    return TakeStream(opening.loader);
  });
}

// The path is taken by value because the coroutine may go on after the caller's string is gone.
// Between turns the thread is free for other work, while Open blocks it.
rt::Task<rt::Ref<rt::Stream>> FileDirectoryProvider::OpenAsync(std::string path, FileMode mode, FileAccess access) {
  const Opening opening = PrepareOpen(path, mode, access);
  if (!opening.loader) co_return opening.Open();
  opening.loader->BeginRead();
  while (!opening.loader->IsDone()) co_await rt::NextTurn();
  co_return TakeStream(opening.loader);
}

// For a package path createIfNotExists has no effect: PrepareOpen accepts nothing but Open with
// Read there.
rt::Ref<rt::Stream> FileDirectoryProvider::SmartOpen(const std::string& path, bool createIfNotExists) {
  if (IsStreamingAssetPath(path)) return Open(path, FileMode::Open, FileAccess::Read);
  return Open(path, ModeFor(createIfNotExists), FileAccess::ReadWrite);
}
rt::Task<rt::Ref<rt::Stream>> FileDirectoryProvider::SmartOpenAsync(const std::string& path, bool createIfNotExists) {
  if (IsStreamingAssetPath(path)) return OpenAsync(path, FileMode::Open, FileAccess::Read);
  return OpenAsync(path, ModeFor(createIfNotExists), FileAccess::ReadWrite);
}

std::string FileDirectoryProvider::GetHash(const rt::Ref<rt::Stream>& stream, FiDi::FileHashType hashType) {
  // Stands before the check of the hash type, so that the stream is closed even when that throws.
  StreamCloser closer(stream);
  if (hashType != FiDi::FileHashType::MD5 && hashType != FiDi::FileHashType::SHA1)
    throw rt::NotSupportedException("Unknown hash type " + std::to_string(int(hashType)));
  rt::Hash hash(hashType == FiDi::FileHashType::MD5 ? rt::HashKind::Md5 : rt::HashKind::Sha1);
  // The content passes through in parts of at most 262144 bytes, so memory use does not grow with
  // the file. With full reads, 600000 bytes take two whole parts and one of 75712; a read of 0
  // ends the loop.
  std::vector<uint8_t> buffer(1 << 18);
  while (size_t count = stream->Read(buffer)) hash.Add(rt::ByteView(buffer.data(), count));
  return rt::ToHex(hash.Finish(), true);
}

rt::Task<std::string> FileDirectoryProvider::GetHashAsync(rt::Ref<rt::Stream> stream, FiDi::FileHashType hashType) {
  // The lambda holds its own reference, which keeps the stream alive until the worker is done.
  // GetHash closes it there, so the caller must not use it in the meantime.
  return rt::RunOnWorker([stream, hashType] {
    try {
      return GetHash(stream, hashType);
    } catch (...) {
      rt::LogException(std::current_exception());
      return std::string();
    }
  });
}

void FileDirectoryProvider::Copy(const std::string& from, const std::string& to) {
  // The guard also takes in what FileCopier refuses outright, such as a target in the package.
  // Move lets the same refusals through to its caller.
  rt::Guarded([&] { FileCopier::Copy(from, to); });
}
rt::Task<> FileDirectoryProvider::CopyAsync(const std::string& from, const std::string& to) {
  return rt::RunOnWorker([from, to] { FileCopier::Copy(from, to); });
}
void FileDirectoryProvider::Move(const std::string& from, const std::string& to) {
  WaitFor([&] { FileCopier::Move(from, to); });
}
rt::Task<> FileDirectoryProvider::MoveAsync(const std::string& from, const std::string& to) {
  // Both paths are captured by value, since the worker may run after this call has returned.
  return rt::RunOnWorker([from, to] { FileCopier::Move(from, to); });
}

// Empty roots are what GetPathByPathMode takes as not initialized, so after a reset Initialize has
// to run again before roots can be used.
const rt::StateReset FileDirectoryProvider::_reset(rt::Until::ProcessEnds, [] {
  _streamingAssetsPath = _persistantDataPath = _tempCachePath = "";
});

}  // namespace ZQV
