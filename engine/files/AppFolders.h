#pragma once
#include <string>
#include <string_view>

namespace rt {

// Where the app's files lie. The host sets this once, before anything asks; nothing has a place before.
class AppFolders {
 public:
  // `data` is the installed package: an archive, or a plain folder that stands for one. Its files under "assets/" are
  // the streaming files. The two others are made when they are missing.
  static void Set(std::string data, std::string persistentData, std::string temporaryCache);
  static bool AreSet();

  static const std::string& GetData();
  static const std::string& GetPersistentData();
  static const std::string& GetTemporaryCache();
  // An address or a folder, without a "/" at its end: "jar:file:///apps/base.apk!/assets".
  static const std::string& GetStreamingAssets();

  // What the app keeps for itself in the persistent data or the cache, and believes later. Whoever works on it takes its
  // name from here; no 2D game reaches it. All else there belongs to the 2D games. What lies among their downloads is
  // checked by its sum before it is unpacked, and bundles from the web go when a 3D game begins.
  static constexpr const char* kPackageIndex = "_pkr.cache";
  static constexpr const char* kMainGame = "app-launch";
  static constexpr const char* kGames3D = "subapp";  // with the server's list of them
  static constexpr const char* kHostGames = "cocos-applets";
  static constexpr const char* kSaves = "appdata";  // of 3D games; each child has one in a folder of its own
  static constexpr const char* kCopies = "cachefiles";  // of files in the package and on the web
  static constexpr const char* kLogs = "logs";
  static constexpr const char* kLogSettings = "PlainkitLogSettings";
  static constexpr std::string_view kOwn[] = {kPackageIndex, kMainGame, kGames3D, kHostGames,
                                              kSaves,        kCopies,   kLogs,    kLogSettings};
};

}  // namespace rt
