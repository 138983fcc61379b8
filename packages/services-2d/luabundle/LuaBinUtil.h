#pragma once
#include "engine/files/Directory.h"
#include "engine/files/Stream.h"

namespace Tovu::LuaBundle {

// How the readers of scripts touch files. The flag, not the path, says whether the application package is meant.
class IFileOperations : public rt::Interface {
 public:
  RT_INTERFACE(IFileOperations)
  virtual bool IsStreamingAssetPath(const std::string& path) = 0;
  // The three that read throw FileNotFoundException for a missing file.
  virtual std::vector<uint8_t> ReadAllBytes(const std::string& path, bool useStreamingAssetsPath) = 0;
  virtual std::string ReadAllText(const std::string& path, bool useStreamingAssetsPath) = 0;
  virtual bool FileExists(const std::string& path, bool useStreamingAssetsPath) = 0;
  // A bundle whose stream cannot seek is read into memory.
  virtual rt::Ref<rt::Stream> OpenRead(const std::string& path, bool useStreamingAssetsPath) = 0;
  virtual std::vector<std::string> GetFiles(const std::string& path, bool useStreamingAssetsPath,
                                            const std::string& pattern, rt::Directory::Search searchOption) = 0;
  virtual bool DirectoryExists(const std::string& path, bool isStreamingAssets) = 0;
};

// The names of a script folder's files, and the file operations, which the 2D start-up installs.
class LuaBinUtil {
 public:
  static constexpr const char* OLD_FILE_NAME = "Lua.bin";
  static constexpr const char* LUA_BIN_NAME = "Lua.bundle";
  static constexpr const char* MIN_BUNDLE_VERSION = "1.0.3";
  static constexpr const char* AssetsMapFileName = "AssetsMap.bytes";

  // Returns none until they are set; every access to a file then throws NullReferenceException.
  static rt::Ref<IFileOperations> GetFileOps();
  static void SetFileOps(rt::Ref<IFileOperations> fileOps);
  // Returns the bundle's name in a folder whose map has this version.
  static std::string GetFileName(std::string_view version);
};

}  // namespace Tovu::LuaBundle
