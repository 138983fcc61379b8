#include "services/zqv/fidi/FiDi.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "services/zqv/fidi/FileDirectoryProvider.h"

namespace ZQV {

using Provider = FileDirectoryProvider;
using rt::FileAccess;
using rt::FileMode;
using StreamRef = rt::Ref<rt::Stream>;

namespace {

FiDi::Bytes ReadBytes(const StreamRef& stream) {
  StreamCloser closer(stream);
  return stream->ReadToEnd();
}
std::string ReadText(const StreamRef& stream) {
  return rt::DecodeText(ReadBytes(stream));
}
FiDi::Lines ReadLines(const StreamRef& stream) { return rt::SplitLines(ReadText(stream)); }

template <class F>
auto ReadAll(const std::string& path, FiDi::PathType pathType, F read) {
  return WaitFor([&] {
    return read(Provider::Open(Provider::GetPathByPathMode(path, pathType), FileMode::Open, FileAccess::Read));
  });
}
template <class F>
auto ReadAllAsync(std::string path, FiDi::PathType pathType, F read) -> rt::Task<std::invoke_result_t<F, StreamRef>> {
  StreamRef stream =
      co_await Provider::OpenAsync(Provider::GetPathByPathMode(path, pathType), FileMode::Open, FileAccess::Read);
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
  Write(Provider::Open(Provider::GetPathByPathMode(path, pathType), FileMode::OpenOrCreate, FileAccess::Write), place,
        bytes);
}
rt::Task<> WriteAllAsync(std::string path, FiDi::PathType pathType, Place place, FiDi::Bytes bytes) {
  StreamRef stream = co_await Provider::OpenAsync(Provider::GetPathByPathMode(path, pathType), FileMode::OpenOrCreate,
                                                  FileAccess::Write);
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

void FiDi::Initialize() { Provider::Initialize(); }

std::string FiDi::GetAbsolutePath(const std::string& path, PathType pathType) {
  return Provider::GetPathByPathMode(path, pathType);
}
bool FiDi::IsStreamingAssetPath(const std::string& absPath) { return Provider::IsStreamingAssetPath(absPath); }
std::string FiDi::NormalizePath(const std::string& path, bool& isStreamingAssets) {
  return Provider::NormalizePath(path, isStreamingAssets);
}
FiDi::ExistsResult FiDi::Exists(const std::string& path, PathType pathType) {
  return Provider::Exists(GetAbsolutePath(path, pathType));
}
bool FiDi::FileExists(const std::string& filePath, PathType pathType) { return Exists(filePath, pathType).IsFile; }
bool FiDi::DirectoryExists(const std::string& path, PathType pathType) { return Exists(path, pathType).IsDirectory; }
std::optional<std::string> FiDi::GetRealPath(const std::string& path, PathType pathType) {
  return Provider::GetRealPath(GetAbsolutePath(path, pathType));
}

void FiDi::Delete(const std::string& path, PathType pathType) { Provider::Delete(GetAbsolutePath(path, pathType)); }
void FiDi::DeleteFile(const std::string& path, PathType pathType) {
  Provider::DeleteFile(GetAbsolutePath(path, pathType));
}
void FiDi::DeleteDirectory(const std::string& path, PathType pathType) {
  Provider::DeleteDirectory(GetAbsolutePath(path, pathType));
}
void FiDi::TryDeleteDirectory(const std::string& path, PathType pathType) {
  if (DirectoryExists(path, pathType)) DeleteDirectory(path, pathType);
}
rt::Task<> FiDi::DeleteAsync(const std::string& path, PathType pathType) {
  return rt::RunOnWorker([full = GetAbsolutePath(path, pathType)] { Provider::Delete(full); });
}
rt::Task<> FiDi::DeleteFileAsync(const std::string& path, PathType pathType) {
  return rt::RunOnWorker([path, pathType] { DeleteFile(path, pathType); });
}
rt::Task<> FiDi::DeleteDirectoryAsync(const std::string& path, PathType pathType) {
  return rt::RunOnWorker([path, pathType] { DeleteDirectory(path, pathType); });
}

void FiDi::Create(const std::string& path, PathType pathType) { Provider::CreateFile(GetAbsolutePath(path, pathType)); }
void FiDi::CreateDirectory(const std::string& path, PathType pathType) {
  Provider::CreateDirectory(GetAbsolutePath(path, pathType));
}
void FiDi::CreateParentDirectory(const std::string& path, PathType pathType) {
  CreateDirectory(rt::Path::GetDirectoryName(path), pathType);
}
void FiDi::ClearDirectory(const std::string& path, PathType pathType) {
  std::string full = GetAbsolutePath(path, pathType);
  if (Provider::Exists(full).IsFile) throw rt::IOException("目标地址是一个已存在的文件，而非目录");
  Provider::Delete(full);
  Provider::CreateDirectory(full);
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
  return Provider::SmartOpen(GetAbsolutePath(path, pathType), createIfNotExists);
}
rt::Task<StreamRef> FiDi::OpenAsync(const std::string& path, bool createIfNotExists, PathType pathType) {
  return Provider::SmartOpenAsync(GetAbsolutePath(path, pathType), createIfNotExists);
}

FiDi::Lines FiDi::GetDirectories(const std::string& path, PathType pathType) {
  return GetDirectories(path, "*", Search::TopOnly, pathType);
}
FiDi::Lines FiDi::GetDirectories(const std::string& path, const std::string& searchPattern, PathType pathType) {
  return GetDirectories(path, searchPattern, Search::TopOnly, pathType);
}
FiDi::Lines FiDi::GetDirectories(const std::string& path, const std::string& searchPattern, Search option,
                                 PathType pathType) {
  return Provider::GetDirectories(GetAbsolutePath(path, pathType), searchPattern, option);
}
FiDi::Lines FiDi::GetFiles(const std::string& path, PathType pathType) {
  return GetFiles(path, "*", Search::TopOnly, pathType);
}
FiDi::Lines FiDi::GetFiles(const std::string& path, const std::string& searchPattern, PathType pathType) {
  return GetFiles(path, searchPattern, Search::TopOnly, pathType);
}
FiDi::Lines FiDi::GetFiles(const std::string& path, const std::string& searchPattern, Search option,
                           PathType pathType) {
  return Provider::GetFiles(GetAbsolutePath(path, pathType), searchPattern, option);
}

int64_t FiDi::GetFileSize(const std::string& path, PathType pathType, SizeUnit sizeUnit) {
  return Provider::GetFileSize(GetAbsolutePath(path, pathType)) >> int(sizeUnit);
}
std::string FiDi::GetHash(const std::string& path, FileHashType hashType, PathType pathType) {
  return GetHash(Provider::Open(GetAbsolutePath(path, pathType), FileMode::Open, FileAccess::Read), hashType);
}
std::string FiDi::GetHash(const StreamRef& stream, FileHashType hashType) {
  return Provider::GetHash(stream, hashType);
}
rt::Task<std::string> FiDi::GetHashAsync(std::string path, FileHashType hashType, PathType pathType) {
  StreamRef stream = co_await Provider::OpenAsync(GetAbsolutePath(path, pathType), FileMode::Open, FileAccess::Read);
  co_return co_await Provider::GetHashAsync(stream, hashType);
}
rt::Task<std::string> FiDi::GetHashAsync(StreamRef stream, FileHashType hashType) {
  return Provider::GetHashAsync(std::move(stream), hashType);
}

void FiDi::Copy(const std::string& from, const std::string& to, PathType fromPathType, PathType toPathType) {
  Provider::Copy(GetAbsolutePath(from, fromPathType), GetAbsolutePath(to, toPathType));
}
rt::Task<> FiDi::CopyAsync(const std::string& from, const std::string& to, PathType fromPathType, PathType toPathType) {
  return Provider::CopyAsync(GetAbsolutePath(from, fromPathType), GetAbsolutePath(to, toPathType));
}
void FiDi::Move(const std::string& from, const std::string& to, PathType fromPathType, PathType toPathType) {
  Provider::Move(GetAbsolutePath(from, fromPathType), GetAbsolutePath(to, toPathType));
}
rt::Task<> FiDi::MoveAsync(const std::string& from, const std::string& to, PathType fromPathType, PathType toPathType) {
  return Provider::MoveAsync(GetAbsolutePath(from, fromPathType), GetAbsolutePath(to, toPathType));
}

}  // namespace ZQV
