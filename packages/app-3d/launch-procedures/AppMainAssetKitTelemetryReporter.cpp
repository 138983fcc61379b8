#include "app-3d/launch-procedures/AppMainAssetKitTelemetryReporter.h"

#include "engine/core/Describe.h"
#include "services/analytics/Analytics.h"

RT_CLASS(App::Main::AppMainAssetKitTelemetryReporter,
         RT_BASES(Kestrum::Nimbo::AssetToolkit::IAssetKitTelemetryReporter));

namespace App::Main {

void AppMainAssetKitTelemetryReporter::Report(const Data& data) {
  Kestrum::Nimbo::Product::Analytics::GetQastel()->Record("NIMBO_ASSETKIT_ERROR", data);
}

}  // namespace App::Main
