#pragma once
#include "engine/assets/BundleRequest.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/registry/ISubAppFileLoadingService.h"
#include "sub-apps/upkeep/file-loading/FileStreamLoaders.h"

namespace App::Main {

// Opens the files of sub-apps wherever they lie. What lies in the package is copied out once, into the sub-app's cache
// folder, or read into memory. Once made, it also opens all asset bundles.
//
//   SubAppMan::SetSubAppFileLoadingService(rt::New<AppMainSubAppFileLoadingService>());
class AppMainSubAppFileLoadingService : public rt::Object,
                                        public ::Kestrum::Nimbo::SubAppSys::ISubAppFileLoadingService,
                                        public rt::BundleLoader {
  RT_OBJECT(AppMainSubAppFileLoadingService)
  AppMainSubAppFileLoadingService();
  static const rt::Ref<::ZQV::ILogger>& GetLogMaker();
  // Does nothing once the service has ended: what is on its way then still has to come to its end.
  static void LogInfo(const std::string& text);
  // The engine opens the bundles again.
  static void ClearEverything();

  rt::Ref<rt::Stream> OpenRead(const Data& data, const std::string& path, bool forceIntoMemory) override;
  rt::Task<rt::Ref<rt::Stream>> OpenReadAsync(Data data, std::string path, bool forceIntoMemory,
                                              rt::CancelToken token) override;
  // Failures show when the file is looked up again.
  void MakeSureFileReady(const Data& data, const std::string& path) override;
  rt::Task<> MakeSureFileReadyAsync(Data data, std::string path, rt::CancelToken token) override;

  rt::Ref<rt::AssetBundle> LoadBundle(const std::string& appId, const std::string& path, uint32_t crc) override;
  rt::Ref<rt::BundleRequest> LoadBundleAsync(const std::string& appId, const std::string& path, uint32_t crc) override;

  // An empty file is what a failed copy has left: it is deleted, and doesn't count.
  static bool CheckFileExists(const std::string& path);
  static bool IsJarFile(const std::string& path);

 private:
  static inline rt::Ref<::ZQV::ILogger> _logMaker;
};

}  // namespace App::Main
