#include "services/zqv/fidi/FiDi.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/FileStream.h"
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
using StreamRef = rt::Ref<rt::Stream>;

namespace {

constexpr std::string_view kPackageMark = "!/assets/";
constexpr const char* kReadOnly = "StreamingAssets文件夹是只读的";

// The roots.
std::string _streamingAssetsPath, _persistantDataPath, _tempCachePath;
const rt::StateReset reset(rt::Until::ProcessEnds,
                           [] { _streamingAssetsPath = _persistantDataPath = _tempCachePath = ""; });

// Calls that wait report what failed inside an AggregateException.
template <class F>
auto WaitFor(F work) {
  try {
    return work();
  } catch (const rt::AggregateException&) {
    throw;
  } catch (...) {
    throw rt::AggregateException({std::current_exception()});
  }
}

// Closes the stream at the end of a scope, whatever happens in it.
class StreamCloser {
 public:
  explicit StreamCloser(const StreamRef& stream) : _stream(*stream) {}
  ~StreamCloser() { _stream.Close(); }
  StreamCloser(const StreamCloser&) = delete;

 private:
  rt::Stream& _stream;
};

// What a path stands for.
struct Target {
  Target(const std::string& path, FiDi::PathType pathType)
      : full(FiDi::GetAbsolutePath(path, pathType)), name(FiDi::NormalizePath(full, inPackage)) {}
  FiDi::ExistsResult Exists() const {
    if (inPackage ? PackageAssetsLoader::FileExists(name) : rt::File::Exists(name)) return {.IsFile = true};
    return {.IsDirectory = inPackage ? PackageAssetsLoader::DirectoryExists(name) : rt::Directory::Exists(name)};
  }

  bool inPackage = false;
  const std::string full;
  const std::string name;  // in the package: relative to the streaming files
};

// Deletions never fail towards the caller.
template <class F>
void TryDelete(const std::string& path, FiDi::PathType pathType, F work) {
  const std::string full = FiDi::GetAbsolutePath(path, pathType);
  rt::Guarded([&] {
    if (FiDi::IsStreamingAssetPath(full))
      throw rt::NotSupportedException("StreamingAssets为只读目录，无法删除路径" + full);
    work(full);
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

Opening PrepareOpen(const std::string& path, FileMode mode, FileAccess access) {
  const Target target(path, FiDi::PathType::None);
  const FiDi::ExistsResult exists = target.Exists();
  if (target.inPackage) {
    if (!exists) throw rt::NotSupportedException(std::string(kReadOnly) + ", 无法创建新文件");
    if (mode != FileMode::Open) throw rt::NotSupportedException(std::string(kReadOnly) + "，FileMode只允许为Open");
    if (access != FileAccess::Read)
      throw rt::NotSupportedException(std::string(kReadOnly) + "，FileAccess只允许为Read");
  } else {
    rt::Directory::Create(rt::Path::GetDirectoryName(path));
  }
  if (exists.IsDirectory) throw rt::NotSupportedException("只允许打开文件流，文件夹无法执行此操作");
  if (!target.inPackage) return {path, mode, access};
  Opening opening{FinalStreamingAssetsLoader::GetCachePath(target.name), mode, access, true};
  if (!FinalStreamingAssetsLoader::HasCurrentCopy(target.name))
    opening.loader = rt::New<FinalStreamingAssetsLoader>(target.name, opening.path);
  return opening;
}

rt::Ref<rt::Stream> TakeStream(const rt::Ref<FinalStreamingAssetsLoader>& loader) {
  std::exception_ptr error = loader->GetException();
  rt::Ref<rt::Stream> stream = loader->GetLoadedStream();
  loader->Dispose();
  if (error) std::rethrow_exception(error);
  return stream;
}

StreamRef Open(const std::string& path, FileMode mode, FileAccess access) {
  return WaitFor([&] {
    const Opening opening = PrepareOpen(path, mode, access);
    if (!opening.loader) return opening.Open();
    opening.loader->BeginRead();
    opening.loader->ForceCompleteSync();
    return TakeStream(opening.loader);
  });
}

rt::Task<StreamRef> OpenAsync(std::string path, FileMode mode, FileAccess access) {
  const Opening opening = PrepareOpen(path, mode, access);
  if (!opening.loader) co_return opening.Open();
  opening.loader->BeginRead();
  while (!opening.loader->IsDone()) co_await rt::NextTurn();
  co_return TakeStream(opening.loader);
}

// A package file for reading, any other for reading and writing.
auto OpenSmartly(const std::string& path, bool createIfNotExists, auto open) {
  if (FiDi::IsStreamingAssetPath(path)) return open(path, FileMode::Open, FileAccess::Read);
  return open(path, createIfNotExists ? FileMode::OpenOrCreate : FileMode::Open, FileAccess::ReadWrite);
}

FiDi::Bytes ReadBytes(const StreamRef& stream) {
  StreamCloser closer(stream);
  return stream->ReadToEnd();
}
std::string ReadText(const StreamRef& stream) { return rt::DecodeText(ReadBytes(stream)); }
FiDi::Lines ReadLines(const StreamRef& stream) { return rt::SplitLines(ReadText(stream)); }

template <class F>
auto ReadAll(const std::string& path, FiDi::PathType pathType, F read) {
  return WaitFor([&] { return read(Open(FiDi::GetAbsolutePath(path, pathType), FileMode::Open, FileAccess::Read)); });
}
template <class F>
auto ReadAllAsync(std::string path, FiDi::PathType pathType, F read) -> rt::Task<std::invoke_result_t<F, StreamRef>> {
  StreamRef stream = co_await OpenAsync(FiDi::GetAbsolutePath(path, pathType), FileMode::Open, FileAccess::Read);
  co_return co_await rt::RunOnWorker([stream, read] { return read(stream); });
}

enum class Place { Anew, AtEnd };

void Write(const StreamRef& stream, Place place, std::span<const uint8_t> bytes) {
  StreamCloser closer(stream);
  if (place == Place::Anew)
    stream->SetLength(0);
  else
    stream->SetPosition(stream->GetLength());
  stream->Write(bytes);
}
void WriteAll(const std::string& path, FiDi::PathType pathType, Place place, std::span<const uint8_t> bytes) {
  Write(Open(FiDi::GetAbsolutePath(path, pathType), FileMode::OpenOrCreate, FileAccess::Write), place, bytes);
}
rt::Task<> WriteAllAsync(std::string path, FiDi::PathType pathType, Place place, FiDi::Bytes bytes) {
  StreamRef stream =
      co_await OpenAsync(FiDi::GetAbsolutePath(path, pathType), FileMode::OpenOrCreate, FileAccess::Write);
  co_await rt::RunOnWorker([stream, place, bytes = std::move(bytes)] { Write(stream, place, bytes); });
}

// Every line with its end behind it.
FiDi::Bytes Encode(std::span<const std::string> lines) {
  FiDi::Bytes bytes;
  for (const std::string& line : lines) {
    bytes.insert(bytes.end(), line.begin(), line.end());
    bytes.push_back('\n');
  }
  return bytes;
}
FiDi::Bytes Encode(const std::string& text) { return Encode({&text, 1}); }

}  // namespace

std::string FiDi::ExistsResult::ToString() const {
  auto name = [](bool value) { return value ? "True" : "False"; };
  return std::string("Overall: ") + name(bool(*this)) + ", IsFile: " + name(IsFile) +
         ", IsDirectory: " + name(IsDirectory);
}

void FiDi::Initialize() {
  _persistantDataPath = rt::AppFolders::GetPersistentData();
  _tempCachePath = rt::AppFolders::GetTemporaryCache();
  _streamingAssetsPath = rt::AppFolders::GetStreamingAssets();
}

std::string FiDi::GetAbsolutePath(const std::string& path, PathType pathType) {
  if (path.empty()) throw rt::ArgumentNullException("path");
  if (pathType == PathType::None) return path;
  if (path.starts_with('/') || path.find(":/") != std::string::npos) {
    rt::LogException(
        std::make_exception_ptr(rt::ArgumentException(path + " 已经是绝对路径，无法继续进行路径拼装", "path")));
    return path;
  }
  const std::string* root = pathType == PathType::StreamingAssets  ? &_streamingAssetsPath
                            : pathType == PathType::PersistantPath ? &_persistantDataPath
                            : pathType == PathType::TempPath       ? &_tempCachePath
                                                                   : nullptr;
  if (!root) throw rt::NotSupportedException("Unknown path type " + std::to_string(int(pathType)));
  if (root->empty()) throw rt::InvalidOperationException("FiDi::Initialize has not run yet");
  return *root + "/" + path;
}
bool FiDi::IsStreamingAssetPath(const std::string& absPath) { return absPath.find(kPackageMark) != std::string::npos; }
std::string FiDi::NormalizePath(const std::string& path, bool& isStreamingAssets) {
  const size_t mark = path.find(kPackageMark);
  isStreamingAssets = mark != std::string::npos;
  return isStreamingAssets ? path.substr(mark + kPackageMark.size()) : path;
}
FiDi::ExistsResult FiDi::Exists(const std::string& path, PathType pathType) { return Target(path, pathType).Exists(); }
bool FiDi::FileExists(const std::string& filePath, PathType pathType) { return Exists(filePath, pathType).IsFile; }
bool FiDi::DirectoryExists(const std::string& path, PathType pathType) { return Exists(path, pathType).IsDirectory; }
std::optional<std::string> FiDi::GetRealPath(const std::string& path, PathType pathType) {
  const Target target(path, pathType);
  const ExistsResult exists = target.Exists();
  rt::Log("[FiDi] path: " + target.full + ", exists: " + (exists ? "True" : "False"));
  if (!exists) return {};
  if (exists.IsDirectory || !target.inPackage) return target.full;
  try {
    return PackageAssetsLoader::GetInfoOrThrow(target.name).readPath;
  } catch (...) {
    rt::LogException(std::current_exception());
    return {};
  }
}

void FiDi::Delete(const std::string& path, PathType pathType) {
  TryDelete(path, pathType, [](const std::string& full) {
    if (!rt::Directory::Delete(full)) rt::File::Delete(full);
  });
}
void FiDi::DeleteFile(const std::string& path, PathType pathType) {
  TryDelete(path, pathType, [](const std::string& full) {
    if (rt::File::Exists(full)) rt::File::Delete(full);
  });
}
void FiDi::DeleteDirectory(const std::string& path, PathType pathType) {
  TryDelete(path, pathType, &rt::Directory::Delete);
}
void FiDi::TryDeleteDirectory(const std::string& path, PathType pathType) {
  if (DirectoryExists(path, pathType)) DeleteDirectory(path, pathType);
}
rt::Task<> FiDi::DeleteAsync(const std::string& path, PathType pathType) {
  return rt::RunOnWorker([full = GetAbsolutePath(path, pathType)] { Delete(full); });
}
rt::Task<> FiDi::DeleteFileAsync(const std::string& path, PathType pathType) {
  return rt::RunOnWorker([path, pathType] { DeleteFile(path, pathType); });
}
rt::Task<> FiDi::DeleteDirectoryAsync(const std::string& path, PathType pathType) {
  return rt::RunOnWorker([path, pathType] { DeleteDirectory(path, pathType); });
}

void FiDi::Create(const std::string& path, PathType pathType) {
  const std::string full = GetAbsolutePath(path, pathType), folder = rt::Path::GetDirectoryName(full);
  if (IsStreamingAssetPath(full)) throw rt::NotSupportedException(kReadOnly);
  if (rt::File::Exists(full) || folder.empty()) return;
  rt::Directory::Create(folder);
  Opening{full, FileMode::OpenOrCreate, FileAccess::Write}.Open()->Close();
}
void FiDi::CreateDirectory(const std::string& path, PathType pathType) {
  const std::string full = GetAbsolutePath(path, pathType);
  if (IsStreamingAssetPath(full)) throw rt::NotSupportedException(kReadOnly);
  rt::Directory::Create(full);
}
void FiDi::CreateParentDirectory(const std::string& path, PathType pathType) {
  CreateDirectory(rt::Path::GetDirectoryName(path), pathType);
}
void FiDi::ClearDirectory(const std::string& path, PathType pathType) {
  std::string full = GetAbsolutePath(path, pathType);
  if (Exists(full).IsFile) throw rt::IOException("目标地址是一个已存在的文件，而非目录");
  Delete(full);
  CreateDirectory(full);
}

FiDi::Bytes FiDi::ReadAllBytes(const std::string& path, PathType pathType) {
  return ReadAll(path, pathType, ReadBytes);
}
rt::Task<FiDi::Bytes> FiDi::ReadAllBytesAsync(std::string path, PathType pathType) {
  return ReadAllAsync(std::move(path), pathType, ReadBytes);
}
std::string FiDi::ReadAllText(const std::string& path, PathType pathType) { return ReadAll(path, pathType, ReadText); }
rt::Task<std::string> FiDi::ReadAllTextAsync(std::string path, PathType pathType) {
  return ReadAllAsync(std::move(path), pathType, ReadText);
}
FiDi::Lines FiDi::ReadAllLines(const std::string& path, PathType pathType) {
  return ReadAll(path, pathType, ReadLines);
}
rt::Task<FiDi::Lines> FiDi::ReadAllLinesAsync(std::string path, PathType pathType) {
  return ReadAllAsync(std::move(path), pathType, ReadLines);
}

void FiDi::WriteAllBytes(const std::string& path, std::span<const uint8_t> bytes, PathType pathType) {
  WriteAll(path, pathType, Place::Anew, bytes);
}
rt::Task<> FiDi::WriteAllBytesAsync(std::string path, Bytes bytes, PathType pathType) {
  return WriteAllAsync(std::move(path), pathType, Place::Anew, std::move(bytes));
}
void FiDi::WriteAllText(const std::string& path, const std::string& text, PathType pathType) {
  WriteAll(path, pathType, Place::Anew, Encode(text));
}
rt::Task<> FiDi::WriteAllTextAsync(std::string path, std::string text, PathType pathType) {
  return WriteAllAsync(std::move(path), pathType, Place::Anew, Encode(text));
}
void FiDi::AppendAllText(const std::string& path, const std::string& text, PathType pathType) {
  WriteAll(path, pathType, Place::AtEnd, Encode(text));
}
rt::Task<> FiDi::AppendAllTextAsync(std::string path, std::string text, PathType pathType) {
  return WriteAllAsync(std::move(path), pathType, Place::AtEnd, Encode(text));
}
void FiDi::WriteAllLines(const std::string& path, std::span<const std::string> lines, PathType pathType) {
  WriteAll(path, pathType, Place::Anew, Encode(lines));
}
rt::Task<> FiDi::WriteAllLinesAsync(std::string path, Lines lines, PathType pathType) {
  return WriteAllAsync(std::move(path), pathType, Place::Anew, Encode(lines));
}
void FiDi::AppendAllLines(const std::string& path, std::span<const std::string> lines, PathType pathType) {
  WriteAll(path, pathType, Place::AtEnd, Encode(lines));
}
rt::Task<> FiDi::AppendAllLinesAsync(std::string path, Lines lines, PathType pathType) {
  return WriteAllAsync(std::move(path), pathType, Place::AtEnd, Encode(lines));
}

StreamRef FiDi::Open(const std::string& path, bool createIfNotExists, PathType pathType) {
  return OpenSmartly(GetAbsolutePath(path, pathType), createIfNotExists, &::ZQV::Open);
}
rt::Task<StreamRef> FiDi::OpenAsync(const std::string& path, bool createIfNotExists, PathType pathType) {
  return OpenSmartly(GetAbsolutePath(path, pathType), createIfNotExists, &::ZQV::OpenAsync);
}

FiDi::Lines FiDi::GetDirectories(const std::string& path, PathType pathType) {
  return GetDirectories(path, "*", Search::TopOnly, pathType);
}
FiDi::Lines FiDi::GetDirectories(const std::string& path, const std::string& searchPattern, PathType pathType) {
  return GetDirectories(path, searchPattern, Search::TopOnly, pathType);
}
FiDi::Lines FiDi::GetDirectories(const std::string& path, const std::string& searchPattern, Search option,
                                 PathType pathType) {
  const Target target(path, pathType);
  if (!target.Exists().IsDirectory) return {};
  if (!target.inPackage) return rt::Directory::GetDirectories(target.full, searchPattern, option);
  Lines folders = PackageAssetsLoader::GetDirectories(target.name, searchPattern, option);
  for (std::string& folder : folders) {
    folder.pop_back();  // its "/"
    folder = _streamingAssetsPath + "/" + folder;
  }
  return folders;
}
FiDi::Lines FiDi::GetFiles(const std::string& path, PathType pathType) {
  return GetFiles(path, "*", Search::TopOnly, pathType);
}
FiDi::Lines FiDi::GetFiles(const std::string& path, const std::string& searchPattern, PathType pathType) {
  return GetFiles(path, searchPattern, Search::TopOnly, pathType);
}
FiDi::Lines FiDi::GetFiles(const std::string& path, const std::string& searchPattern, Search option,
                           PathType pathType) {
  const Target target(path, pathType);
  const ExistsResult exists = target.Exists();
  if (!exists) return {};
  if (exists.IsFile) return {target.full};
  if (!target.inPackage) return rt::Directory::GetFiles(target.full, searchPattern, option);
  Lines files = PackageAssetsLoader::GetFiles(target.name, searchPattern, option);
  for (std::string& file : files) file = _streamingAssetsPath + "/" + file;
  return files;
}

int64_t FiDi::GetFileSize(const std::string& path, PathType pathType, SizeUnit sizeUnit) {
  const Target target(path, pathType);
  if (!target.Exists().IsFile) return 0;
  const int64_t size =
      target.inPackage ? PackageAssetsLoader::GetInfoOrThrow(target.name).size : rt::File::GetSize(target.full);
  return size >> int(sizeUnit);
}
std::string FiDi::GetHash(const std::string& path, FileHashType hashType, PathType pathType) {
  return GetHash(::ZQV::Open(GetAbsolutePath(path, pathType), FileMode::Open, FileAccess::Read), hashType);
}
std::string FiDi::GetHash(const StreamRef& stream, FileHashType hashType) {
  StreamCloser closer(stream);
  if (hashType != FileHashType::MD5 && hashType != FileHashType::SHA1)
    throw rt::NotSupportedException("Unknown hash type " + std::to_string(int(hashType)));
  rt::Hash hash(hashType == FileHashType::MD5 ? rt::HashKind::Md5 : rt::HashKind::Sha1);
  std::vector<uint8_t> buffer(1 << 18);
  while (size_t count = stream->Read(buffer)) hash.Add(rt::ByteView(buffer.data(), count));
  return rt::ToHex(hash.Finish(), true);
}
rt::Task<std::string> FiDi::GetHashAsync(std::string path, FileHashType hashType, PathType pathType) {
  StreamRef stream = co_await ::ZQV::OpenAsync(GetAbsolutePath(path, pathType), FileMode::Open, FileAccess::Read);
  co_return co_await GetHashAsync(stream, hashType);
}
rt::Task<std::string> FiDi::GetHashAsync(StreamRef stream, FileHashType hashType) {
  return rt::RunOnWorker([stream, hashType] {
    try {
      return GetHash(stream, hashType);
    } catch (...) {
      rt::LogException(std::current_exception());
      return std::string();
    }
  });
}

void FiDi::Copy(const std::string& from, const std::string& to, PathType fromPathType, PathType toPathType) {
  const std::string source = GetAbsolutePath(from, fromPathType), target = GetAbsolutePath(to, toPathType);
  rt::Guarded([&] { FileCopier::Copy(source, target); });
}
rt::Task<> FiDi::CopyAsync(const std::string& from, const std::string& to, PathType fromPathType, PathType toPathType) {
  return rt::RunOnWorker([source = GetAbsolutePath(from, fromPathType), target = GetAbsolutePath(to, toPathType)] {
    FileCopier::Copy(source, target);
  });
}
void FiDi::Move(const std::string& from, const std::string& to, PathType fromPathType, PathType toPathType) {
  const std::string source = GetAbsolutePath(from, fromPathType), target = GetAbsolutePath(to, toPathType);
  WaitFor([&] { FileCopier::Move(source, target); });
}
rt::Task<> FiDi::MoveAsync(const std::string& from, const std::string& to, PathType fromPathType, PathType toPathType) {
  return rt::RunOnWorker([source = GetAbsolutePath(from, fromPathType), target = GetAbsolutePath(to, toPathType)] {
    FileCopier::Move(source, target);
  });
}

}  // namespace ZQV
