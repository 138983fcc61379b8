#pragma once
#include "sub-apps/asset-toolkit/AssetKitTelemetry.h"

namespace App::Main {

// The analytics hear of every asset and catalog that cannot be loaded.
class AppMainAssetKitTelemetryReporter : public rt::Object,
                                         public Kestrum::Nimbo::AssetToolkit::IAssetKitTelemetryReporter {
  RT_OBJECT(AppMainAssetKitTelemetryReporter)
  void Report(const Data& data) override;
};

}  // namespace App::Main
