#pragma once
#include "sub-apps/google-gad/GoogleAssetDelivery.h"

namespace App::Main {

// Takes the store's packs that hold sub-apps, such as "s101.pond". A delivered one counts as installed because the
// hashes that its structure file names are recorded as those of its parts.
class GoogleAssetDeliveryModuleSubApp : public rt::Object, public ::Tovu::E3D::GoogleGAD::IGoogleAssetDeliveryModule {
  RT_OBJECT(GoogleAssetDeliveryModuleSubApp)
  int32_t GetPriority() const override { return 0; }
  bool CanHandle(const std::string& id) const override;
  std::string GetTargetDirectory(const std::string& appId) override;
  rt::Task<> OnPackageDownloadComplete(std::string appId, rt::CancelToken token) override;
};

}  // namespace App::Main
