#pragma once
#include <string>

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
};

}  // namespace rt
