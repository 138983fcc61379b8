/*
 * Passes each failure report of the asset toolkit on unchanged to the analytics service, as an
 * event named NIMBO_ASSETKIT_ERROR.
 */
#include "app-3d/launch-procedures/AppMainAssetKitTelemetryReporter.h"

#include "engine/core/Describe.h"
#include "services/analytics/Analytics.h"

namespace App::Main {

RT_CLASS(AppMainAssetKitTelemetryReporter, RT_BASES(Kestrum::Nimbo::AssetToolkit::IAssetKitTelemetryReporter));

void AppMainAssetKitTelemetryReporter::Report(const Data& data) {
  Kestrum::Nimbo::Product::Analytics::GetQastel()->Record("NIMBO_ASSETKIT_ERROR", data);
}

}  // namespace App::Main
