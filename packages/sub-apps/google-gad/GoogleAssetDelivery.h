#pragma once
#include "sub-apps/google-gad/GoogleAssetDownloadInfo.h"

namespace Tovu::E3D::GoogleGAD {

// Content may come as packs from the app's store, which the host app talks to. The app has this switched off; a build
// that wants it sets `hasAssetDelivery` of the build constants, AssetsInfo and FindInstalledPack. Main thread only.
//
//   auto pack = GoogleAssetDelivery::StartDownload("s101.pond", token);
//   while (!pack->IsDone()) co_await rt::NextFrame();
class GoogleAssetDelivery {
 public:
  struct AssetInfo {
    std::string Id;
    std::string Version;
    std::string Mode;  // how the store delivers it
  };
  static constexpr const char* SUBAPP_TYPE = "google-asset";
  static constexpr const char* CHEAT_KEY_FORCE = "forceGAD";

  // These are the packs that the store delivers, and those that are installed with the app itself.
  static inline std::vector<AssetInfo> AssetsInfo, InstallTimeAssetsInfo;
  // Returns the folder in which the store has put a complete pack, or "" when it has not.
  static inline rt::Delegate<std::string(const std::string& id)> FindInstalledPack;
  // The store is tried before the content server.
  static inline bool DownloadByGADFirst = false;

  static void Initialize();
  // Puts all of the above, the switch and the modules back to how the app has them.
  static void SwitchOff();
  static bool GetEnabled();
  // The store takes the content server's place. Always false while delivery is off.
  static bool GetForceDownloadByGAD() { return GetEnabled() && _forceDownload; }
  static void SetForceDownloadByGAD(bool value) { _forceDownload = value; }

  static bool CanDownload(const std::string& id) { return GetEnabled() && GetAssetInfo(id); }
  static bool IsInstalled(const std::string& id) { return !GetResourceRoot(id).empty(); }
  static std::string GetResourceRoot(const std::string& id);
  static std::optional<AssetInfo> GetAssetInfo(const std::string& id);
  // Tells whether the pack comes with the app itself, which it does on one distribution channel alone.
  static bool IsInstallDownload(const std::string& id);
  // Returns the store's form of an id, with "_" for all that is no letter or digit.
  static std::string ConvertId(std::string_view id);

  // Returns the pack's running download or starts one. For a pack that the store has not, the download has failed
  // already. Throws an ArgumentException when no module handles the id.
  static rt::Ref<GoogleAssetDownloadInfo> StartDownload(const std::string& id, const rt::CancelToken& token = {});
  // Lets the store delete its copy of the pack.
  static void RemoveAsset(const std::string& id);
  // Adds a GoogleAssetDeliveryScript below the core object, after five seconds.
  static rt::Task<> CreateScript();

 private:
  static inline bool _forceDownload = false;
  static inline std::vector<rt::Ref<GoogleAssetDownloadInfo>> _downloadList;
};

}  // namespace Tovu::E3D::GoogleGAD
