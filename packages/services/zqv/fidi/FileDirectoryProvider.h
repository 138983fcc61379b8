/*
 * Declares static file and folder operations for absolute paths, with two helpers for the code
 * that calls them. NormalizePath() yields a path together with a flag for package files, and the
 * second Exists() takes just that pair, so a caller that has normalized a path need not do it
 * again. WaitFor() gives the failures of blocking calls one shape, and StreamCloser ties the
 * closing of a stream to a scope.
 */
#pragma once
#include "engine/core/StateReset.h"
#include "engine/files/FileStream.h"
#include "services/zqv/fidi/FiDi.h"

namespace ZQV {

// Does the work of FiDi, on paths that are absolute already.
class FileDirectoryProvider {
 public:
  static void Initialize();
  static std::string GetPathByPathMode(const std::string& path, FiDi::PathType pathType);
  static bool IsAbsolutePath(const std::string& path);
  static bool IsStreamingAssetPath(const std::string& path);
  static std::string NormalizePath(const std::string& path, bool& isStreamingAssetsPath);

  static FiDi::ExistsResult Exists(const std::string& path);
  static FiDi::ExistsResult Exists(const std::string& normalizedPath, bool isStreamingAssetsPath);
  static std::optional<std::string> GetRealPath(const std::string& path);
  static int64_t GetFileSize(const std::string& path);
  static FiDi::Lines GetFiles(const std::string& path, const std::string& searchPattern = "*",
                              FiDi::Search option = FiDi::Search::TopOnly);
  static FiDi::Lines GetDirectories(const std::string& path, const std::string& searchPattern = "*",
                                    FiDi::Search option = FiDi::Search::TopOnly);

  static void Delete(const std::string& path);
  static void DeleteFile(const std::string& path);
  static void DeleteDirectory(const std::string& path);
  static void CreateFile(const std::string& path);
  static void CreateDirectory(const std::string& path);

  static rt::Ref<rt::Stream> Open(const std::string& path, rt::FileMode fileMode, rt::FileAccess fileAccess);
  // Takes its own copy of the path, so the caller's string need not outlive the call.
  static rt::Task<rt::Ref<rt::Stream>> OpenAsync(std::string path, rt::FileMode fileMode, rt::FileAccess fileAccess);
  // A package file for reading, any other for reading and writing.
  static rt::Ref<rt::Stream> SmartOpen(const std::string& path, bool createIfNotExists = true);
  static rt::Task<rt::Ref<rt::Stream>> SmartOpenAsync(const std::string& path, bool createIfNotExists = true);

  static std::string GetHash(const rt::Ref<rt::Stream>& stream, FiDi::FileHashType hashType);
  static rt::Task<std::string> GetHashAsync(rt::Ref<rt::Stream> stream, FiDi::FileHashType hashType);

  static void Copy(const std::string& from, const std::string& to);
  static rt::Task<> CopyAsync(const std::string& from, const std::string& to);
  static void Move(const std::string& from, const std::string& to);
  static rt::Task<> MoveAsync(const std::string& from, const std::string& to);

 private:
  // `inline` gives the whole process one copy of these strings, whichever files include the
  // header.
  static inline std::string _streamingAssetsPath;
  static inline std::string _persistantDataPath;
  static inline std::string _tempCachePath;
  static const rt::StateReset _reset;
};

// Calls that wait report what failed inside an AggregateException.
template <class F>
auto WaitFor(F work) {
  try {
    // The plain `auto` hands the result back by value, even where `work` returns a reference. A
    // `work` that returns nothing is fine too.
    return work();
  } catch (const rt::AggregateException&) {
    // Already wrapped, so it passes unchanged and nested waits do not put one AggregateException
    // inside another.
    throw;
  } catch (...) {
    throw rt::AggregateException({std::current_exception()});
  }
}

// Closes the stream at the end of a scope, whatever happens in it.
class StreamCloser {
 public:
  // Keeps a plain reference, which does not hold the stream alive. The Ref must not be null, and
  // its owner must outlast the scope.
  explicit StreamCloser(const rt::Ref<rt::Stream>& stream) : _stream(*stream) {}
  ~StreamCloser() { _stream.Close(); }
  // A copy would close the same stream a second time.
  StreamCloser(const StreamCloser&) = delete;

 private:
  rt::Stream& _stream;
};

}  // namespace ZQV
