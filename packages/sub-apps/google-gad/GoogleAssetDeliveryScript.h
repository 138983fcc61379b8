#pragma once
#include "engine/scene/Behaviour.h"
#include "sub-apps/google-gad/GoogleAssetDownloadInfo.h"

namespace Tovu::E3D::GoogleGAD {

// Installs the packs that the store has fetched by itself, one at a time. It looks for them when it starts and whenever
// the app comes back from a pause.
class GoogleAssetDeliveryScript : public rt::Behaviour {
  RT_OBJECT(GoogleAssetDeliveryScript)
 protected:
  void OnStarted() override;
  void OnPaused(bool paused) override;
  void OnDestroyed() override;

 private:
  struct Info {
    std::string id;
    rt::Ref<GoogleAssetDownloadInfo> info;
  };
  void CheckGADInstalled();
  void OnTimerStep();

  std::vector<Info> _needsDownloadIds;
};

}  // namespace Tovu::E3D::GoogleGAD
