#pragma once
#include <optional>
#include <vector>

#include "engine/tasks/Task.h"

namespace Kestrum::Nimbo::CocosApplets {

// The names of an applet's folders, and its languages.
class Util {
 public:
  static constexpr const char* DIR_SRC = "src";
  static constexpr const char* DIR_LANGS[] = {"en", "zh", "zht", "ja", "fr", "ko", "ru",
                                              "es", "pt", "vi",  "id", "ar", "th"};
  // Returns DIR_RES, the folder of the pictures that suit this device: "res/img/x2" or "res/img/x4".
  static std::string GetDirRes();
  // Returns the system's language where applets have it, else "en".
  static std::string GetLang();
  // Returns "X4" on newer tablets of one maker, else "X2".
  static std::string GetFidelityString();
};

// What "manifest.dat" says: which archives of an applet are installed.
struct CocosAppletManifest {
  RT_RECORD(CocosAppletManifest)
  struct LangFileHash {
    RT_RECORD(LangFileHash)
    std::string lang;
    std::string hash;
  };
  std::string id;             // the server's number for the applet
  int32_t appletVersion = 0;  // 0: it is not installed
  std::string mainFileHash;
  std::vector<LangFileHash> langFileHashes;

  bool HasLang(const std::string& lang) const { return GetLangFileHash(lang).has_value(); }
  std::optional<std::string> GetLangFileHash(const std::string& lang) const;
  void SetLangFileHash(const std::string& lang, const std::string& hash);
};

// One applet on disk. CocosAppletsMan makes these records and keeps them.
class CocosAppletData : public rt::Object {
  RT_OBJECT(CocosAppletData)
  enum class RefreshFlag : int32_t { None = 0, BasicInfo = 1, Manifest = 2, All = 255 };
  enum class CheckAccuracy : int32_t { Low = 0, Medium = 1, High = 2 };

  // Reads the applet from disk. Throws an ArgumentException for an id that cannot be the name of a folder.
  explicit CocosAppletData(std::string id);

  const std::string Id;
  std::string WritableFolder;
  bool Exists = false;  // as the last refresh has found it
  CocosAppletManifest Manifest;
  // The place for the next version, beside the installed one.
  std::string GetNextFolder() const;
  // Empties it.
  void DropNext() const;
  // Puts what has been unpacked there in the place of the installed version. Once that has begun, it is the next one
  // that counts: when the process ends meanwhile, the next refresh finishes it.
  rt::Task<> TakeNext(const CocosAppletManifest& manifest);
  // The latest unpacking for the applet or deletion of it, if any. It may outlast whoever has started it.
  rt::Task<> FolderWork;
  // Tells whether that work still goes on, or a pack of the store is being moved into the folder.
  bool IsBusy() const;
  const std::string& GetNumberId() const { return Manifest.id; }
  int32_t GetVersion() const { return Manifest.appletVersion; }

  // A manifest that cannot be read counts as missing, and so does an applet that a pack has replaced only in part.
  void RefreshInfo(RefreshFlag flag);
  static RefreshFlag GetRefreshFlagByAccuracy(CheckAccuracy accuracy);
  bool CheckIsInstalled(CheckAccuracy accuracy);
  // Goes by what the server has last said of the applet.
  bool CheckNeedsUpdate() const;
  bool CheckPlayable();
  // Tells whether a copy has come with the application.
  bool CheckInstallPlayable() const;
  // Replaces the file in one step. Logs a failure of the disk and returns false.
  bool SaveManifest() const;
  std::string GetManifestPath() const;

 private:
  bool ReadManifest();
  bool HasKeyFolders(const std::string& parent) const;
};

}  // namespace Kestrum::Nimbo::CocosApplets
