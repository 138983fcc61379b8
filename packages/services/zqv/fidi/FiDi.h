#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/core/Enum.h"
#include "engine/files/Directory.h"
#include "engine/files/Stream.h"
#include "engine/tasks/Task.h"

namespace ZQV {

// Files and folders, each named by a path and the root that it is relative to. The application package's files are read
// through the same calls; every change to them is refused.
//
//   std::string text = FiDi::ReadAllText("cfg/a.json", FiDi::PathType::StreamingAssets);
//   co_await FiDi::WriteAllTextAsync("notes.txt", text, FiDi::PathType::PersistantPath);
//
// Files are opened exclusively, except the package's: a second open fails until the first stream is closed. What fails
// in a call that waits arrives inside an AggregateException; tasks fail with the error itself. Failed deletions are
// only logged.
class FiDi {
 public:
  enum class PathType { None, StreamingAssets, PersistantPath, TempPath };
  RT_NESTED_ENUM(PathType, None, StreamingAssets, PersistantPath, TempPath)

  struct ExistsResult {
    bool IsFile = false;
    bool IsDirectory = false;
    explicit operator bool() const { return IsFile || IsDirectory; }
    std::string ToString() const;
  };

  // Each as the power of two to divide by.
  enum class SizeUnit { Bytes = 0, KiloBytes = 10, MegaBytes = 20, GigaBytes = 30, TeraBytes = 40 };
  RT_NESTED_ENUM(SizeUnit, Bytes, KiloBytes, MegaBytes, GigaBytes, TeraBytes)
  enum class FileHashType { MD5, SHA1 };
  RT_NESTED_ENUM(FileHashType, MD5, SHA1)

  using Search = rt::Directory::Search;
  using Bytes = std::vector<uint8_t>;
  using Lines = std::vector<std::string>;

  // Call this once the app's folders are known. Before that, only paths without a root can be used.
  static void Initialize();

  static std::string GetAbsolutePath(const std::string& path, PathType pathType = PathType::None);
  static bool IsStreamingAssetPath(const std::string& absPath);
  // Makes the path of a file in the package relative to the streaming files. Other paths are returned as they are.
  static std::string NormalizePath(const std::string& path, bool& isStreamingAssets);
  static ExistsResult Exists(const std::string& path, PathType pathType = PathType::None);
  static bool FileExists(const std::string& filePath, PathType pathType = PathType::None);
  static bool DirectoryExists(const std::string& path, PathType pathType = PathType::None);
  // A path or an address that the engine reads directly. None when there is nothing.
  static std::optional<std::string> GetRealPath(const std::string& path, PathType pathType = PathType::None);

  // Folders go with everything in them.
  static void Delete(const std::string& path, PathType pathType = PathType::None);
  static void DeleteFile(const std::string& path, PathType pathType = PathType::None);
  static void DeleteDirectory(const std::string& path, PathType pathType = PathType::None);
  static void TryDeleteDirectory(const std::string& path, PathType pathType = PathType::None);
  static rt::Task<> DeleteAsync(const std::string& path, PathType pathType = PathType::None);
  static rt::Task<> DeleteFileAsync(const std::string& path, PathType pathType = PathType::None);
  static rt::Task<> DeleteDirectoryAsync(const std::string& path, PathType pathType = PathType::None);

  // An empty file, with its folder. One that exists stays as it is.
  static void Create(const std::string& path, PathType pathType = PathType::None);
  static void CreateDirectory(const std::string& path, PathType pathType = PathType::None);
  static void CreateParentDirectory(const std::string& path, PathType pathType = PathType::None);
  // Leaves an empty folder.
  static void ClearDirectory(const std::string& path, PathType pathType = PathType::None);

  static Bytes ReadAllBytes(const std::string& path, PathType pathType = PathType::None);
  static rt::Task<Bytes> ReadAllBytesAsync(std::string path, PathType pathType = PathType::None);
  static std::string ReadAllText(const std::string& path, PathType pathType = PathType::None);
  static rt::Task<std::string> ReadAllTextAsync(std::string path, PathType pathType = PathType::None);
  static Lines ReadAllLines(const std::string& path, PathType pathType = PathType::None);
  static rt::Task<Lines> ReadAllLinesAsync(std::string path, PathType pathType = PathType::None);

  // Folders are made when they are missing. Texts get a line end behind them.
  static void WriteAllBytes(const std::string& path, std::span<const uint8_t> bytes,
                            PathType pathType = PathType::None);
  static rt::Task<> WriteAllBytesAsync(std::string path, Bytes bytes, PathType pathType = PathType::None);
  static void WriteAllText(const std::string& path, const std::string& text, PathType pathType = PathType::None);
  static rt::Task<> WriteAllTextAsync(std::string path, std::string text, PathType pathType = PathType::None);
  static void AppendAllText(const std::string& path, const std::string& text, PathType pathType = PathType::None);
  static rt::Task<> AppendAllTextAsync(std::string path, std::string text, PathType pathType = PathType::None);
  static void WriteAllLines(const std::string& path, std::span<const std::string> lines,
                            PathType pathType = PathType::None);
  static rt::Task<> WriteAllLinesAsync(std::string path, Lines lines, PathType pathType = PathType::None);
  static void AppendAllLines(const std::string& path, std::span<const std::string> lines,
                             PathType pathType = PathType::None);
  static rt::Task<> AppendAllLinesAsync(std::string path, Lines lines, PathType pathType = PathType::None);

  // The caller closes the stream. That of a package file can only be read.
  static rt::Ref<rt::Stream> Open(const std::string& path, bool createIfNotExists = true,
                                  PathType pathType = PathType::None);
  static rt::Task<rt::Ref<rt::Stream>> OpenAsync(const std::string& path, bool createIfNotExists = true,
                                                 PathType pathType = PathType::None);

  // Whole paths; none for a folder that does not exist. Patterns know "*" and "?".
  static Lines GetDirectories(const std::string& path, PathType pathType = PathType::None);
  static Lines GetDirectories(const std::string& path, const std::string& searchPattern,
                              PathType pathType = PathType::None);
  static Lines GetDirectories(const std::string& path, const std::string& searchPattern, Search option,
                              PathType pathType = PathType::None);
  static Lines GetFiles(const std::string& path, PathType pathType = PathType::None);
  static Lines GetFiles(const std::string& path, const std::string& searchPattern, PathType pathType = PathType::None);
  static Lines GetFiles(const std::string& path, const std::string& searchPattern, Search option,
                        PathType pathType = PathType::None);

  // Returns the file's size in whole units, or 0 when there is no such file.
  static int64_t GetFileSize(const std::string& path, PathType pathType = PathType::None,
                             SizeUnit sizeUnit = SizeUnit::Bytes);
  // These return the hash in upper-case hexadecimal digits. The stream is closed.
  static std::string GetHash(const std::string& path, FileHashType hashType = FileHashType::MD5,
                             PathType pathType = PathType::None);
  static std::string GetHash(const rt::Ref<rt::Stream>& stream, FileHashType hashType = FileHashType::MD5);
  static rt::Task<std::string> GetHashAsync(std::string path, FileHashType hashType = FileHashType::MD5,
                                            PathType pathType = PathType::None);
  // Returns the hash of the stream's content. A failure is logged and gives an empty string.
  static rt::Task<std::string> GetHashAsync(rt::Ref<rt::Stream> stream, FileHashType hashType = FileHashType::MD5);

  // Files, and folders with everything in them. An existing folder as the target takes the source in; existing files
  // are replaced. What fails with a single file of a folder is logged, and the others go on. Copy() logs every failure.
  static void Copy(const std::string& from, const std::string& to, PathType fromPathType = PathType::None,
                   PathType toPathType = PathType::None);
  static rt::Task<> CopyAsync(const std::string& from, const std::string& to, PathType fromPathType = PathType::None,
                              PathType toPathType = PathType::None);
  static void Move(const std::string& from, const std::string& to, PathType fromPathType = PathType::None,
                   PathType toPathType = PathType::None);
  static rt::Task<> MoveAsync(const std::string& from, const std::string& to, PathType fromPathType = PathType::None,
                              PathType toPathType = PathType::None);
};

// The same under its other name.
using FileDirectoryProvider = FiDi;

}  // namespace ZQV
