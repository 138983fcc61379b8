#pragma once
#include "app-3d/launch-procedures/SubAppBasicInfoCache.h"
#include "sub-apps/sub-app-system/launching/LaunchServices.h"

namespace Kestrum::Nimbo::SubAppSys {
class SubAppManagementData;
}

namespace App::Main {

// The catalogs of installed sub-apps: the main one, and those of segments and languages.
class BundleSubAppManager : public rt::Object,
                            public Kestrum::Nimbo::SubAppSys::ISubAppManager,
                            public Kestrum::Nimbo::SubAppSys::ISubAppInfoCaching {
  RT_OBJECT(BundleSubAppManager)
 public:
  BundleSubAppManager();
  std::string GetResourceRoot() const override { return ResourceRoot; }
  bool GetIsTestMode() const override { return _isTestMode; }
  // Sets the test mode in debug builds, and does nothing in others.
  void SetIsTestMode(bool value) override;

  // Loads the sub-app's main catalog. Returns false when the catalog is missing or cannot be loaded.
  rt::Task<bool> LoadCatalog(std::string appId, rt::CancelToken token) override;
  rt::Task<bool> LoadSubCatalog(std::string appId, std::string identifier, bool isSegment,
                                rt::CancelToken token) override;
  // Loads the sub-app's catalog for a language, or for the device's when `language` is empty.
  rt::Task<bool> LoadLanguageCatalog(std::string appId, std::string language, rt::CancelToken token) override;
  bool RemoveCatalog(const std::string& appId) override;
  bool RemoveSubCatalog(const std::string& appId, const std::string& identifier) override;

  void InvalidateCache() override { _infoCache->Purge(); }
  void InvalidateCache(const std::string& id) override { _infoCache->RemoveCache(id); }
  void InvalidateCache(const std::string& id, const std::string& segment) override {
    _infoCache->RemoveCache(id, segment);
  }

  // A part of it lies in the app's package.
  static bool IsEmbedded(const rt::Ref<Kestrum::Nimbo::SubAppSys::SubAppManagementData>& data);

 private:
  void DeleteAllSubApps();
  bool _isTestMode;
  const std::string ResourceRoot;
  const rt::Ref<SubAppBasicInfoCache> _infoCache;
};

}  // namespace App::Main
