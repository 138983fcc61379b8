#pragma once
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "engine/files/Directory.h"
#include "engine/files/Stream.h"

namespace rt {
class AssetBundle;
class BundleRequest;
}  // namespace rt

namespace Kestrum::Zaziv::PackageReader {

// One file of the application package.
struct EntryInfo {
  RT_RECORD(EntryInfo)
  std::string fullName;  // index name, "/subapp/10012/app.struct.json"
  int zipIndex = 0;
  int64_t entryIndex = 0;
  int64_t size = 0;
};

// The index of the package's files, and what it must agree with to be used again.
struct CacheInfo {
  RT_RECORD(CacheInfo)
  std::string version;
  std::string language;
  std::string dataPath;
  int64_t lastPackTime = 0;
  std::vector<std::string> zipPaths;
  std::vector<EntryInfo> entryInfos;  // sorted by name, ignoring case
};

struct ReadInfo {
  std::string readPath;  // an address that the engine reads directly
  int64_t size = 0;
};

// Reads the files that ship inside the application package, from all its archives. An index of them is kept in the
// persistent data folder, so that an ordinary start opens no archive. Paths are relative to the streaming files.
class PackageAssetsLoader {
 public:
  using Search = rt::Directory::Search;

  static void Initialize();
  // The base archive.
  static const std::string& GetRoot();

  static bool FileExists(const std::string& path);
  static bool DirectoryExists(const std::string& path);
  static ReadInfo GetInfoOrThrow(const std::string& path);
  // Straight from the package. A bundle with another checksum is refused; 0 takes any.
  static rt::Ref<rt::AssetBundle> LoadAssetBundle(const std::string& path, uint32_t crc);
  static rt::Ref<rt::BundleRequest> LoadAssetBundleAsync(const std::string& path, uint32_t crc);
  static rt::Ref<rt::Stream> OpenRead(const std::string& path);
  // For std::getline and the like. The text is decoded as ReadAllText does it.
  static std::istringstream OpenText(const std::string& path);
  // Copies the file to the disk, on this thread, and makes the target's folder. The copy appears whole or not at all.
  static void CopyOut(const std::string& path, const std::string& target);
  static std::string ReadAllText(const std::string& path);
  static std::vector<std::string> ReadAllLines(const std::string& path);
  static std::vector<uint8_t> ReadAllBytes(const std::string& path);
  // Each begins with the path given. Patterns know "*" and "?".
  static std::vector<std::string> GetFiles(const std::string& path, const std::string& pattern = "",
                                           Search option = Search::TopOnly);
  // Returns the directories below the path that hold files themselves, each with a "/" at its end.
  static std::vector<std::string> GetDirectories(const std::string& path, const std::string& pattern = "",
                                                 Search option = Search::TopOnly);
  static bool IntegrityCheck() { return true; }
  // Returns the folder for copies of package files in the temporary cache: under the hashes of their whole paths, or
  // under their relative ones.
  static std::string GetCopies(bool isHashed);
  // Deletes these copies, unless they are to be used.
  static void ClearCachesFor3D(bool useCache);
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::PackageReader
