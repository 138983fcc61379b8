#pragma once
#include "services/zqv/log/Log.h"
#include "sub-apps/cocos-applets/CocosAppletData.h"
#include "sub-apps/cocos-applets/CocosAppletDataService.h"

namespace Kestrum::Nimbo::CocosApplets {

// The registry of applets: mini-games that the host app runs itself, and whose files we keep on the device. Everything
// in this package needs Setup() first, and the main thread.
//
//   co_await CocosAppletsMan::Setup();
//   if (!CocosAppletsMan::GetData("tiles", true)->CheckPlayable())
//     queue->AddDownload(rt::New<CocosAppletDownloadOptions>("tiles", "4711", SubAppDownloadMode::Manual), false);
class CocosAppletsMan {
 public:
  static inline rt::Ref<::ZQV::ILogger> Logger;
  static inline std::string RootDataFolder;
  static const rt::Ref<CocosAppletDataService>& GetService() { return _service; }

  // Ends when the disk has been scanned; the server's word on updates comes later.
  static rt::Task<> Setup();
  static void TearDown();
  static rt::Ref<CocosAppletData> GetData(const std::string& appId, bool createIfNull);
  // Enters the applets on disk, deletes those that are incomplete, and asks the server about the others.
  static rt::Task<> GetExistingApplets();

  // These delete the folders of applets that are in the registry. Their records stay.
  static void Delete(const std::string& appId);
  static void DeleteAll();
  static rt::Task<> DeleteAsync(const std::string& id, rt::CancelToken token = {});
  static rt::Task<> DeleteAllAsync(rt::CancelToken token = {});

 private:
  static inline rt::Ref<CocosAppletDataService> _service;
};

}  // namespace Kestrum::Nimbo::CocosApplets
