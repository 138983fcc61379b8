#pragma once
#include <limits>

#include "sub-apps/google-gad/GoogleAssetDelivery.h"

namespace Kestrum::Nimbo::CocosApplets {

// Takes every pack of the store that no other module wants, and installs it as an applet.
class GoogleAssetDeliveryModuleCocosApplet : public rt::Object,
                                             public ::Tovu::E3D::GoogleGAD::IGoogleAssetDeliveryModule {
  RT_OBJECT(GoogleAssetDeliveryModuleCocosApplet)
  int32_t GetPriority() const override { return std::numeric_limits<int32_t>::min(); }
  bool CanHandle(const std::string&) const override { return true; }
  std::string GetTargetDirectory(const std::string& appId) override;
  rt::Task<> OnPackageDownloadComplete(std::string appId, rt::CancelToken token) override;
};

}  // namespace Kestrum::Nimbo::CocosApplets
