#pragma once
#include <exception>

#include "engine/core/Box.h"
#include "engine/core/OrderedMap.h"

namespace Kestrum::Nimbo::AssetToolkit {

// Takes the problems of catalogs and assets, for instance to the app's analytics.
class IAssetKitTelemetryReporter : public rt::Interface {
 public:
  // "type": "catalog" or "asset"; "key": its path or address; "msg"; with an error also "ex", its type, and "exMsg".
  using Data = rt::OrderedMap<std::string, rt::Box>;

  RT_INTERFACE(IAssetKitTelemetryReporter)
  // The table is filled anew for every report: who keeps one copies it.
  virtual void Report(const Data& data) = 0;
};

class AssetKitTelemetry {
 public:
  static const rt::Ref<IAssetKitTelemetryReporter>& GetReporter();
  static void SetReporter(rt::Ref<IAssetKitTelemetryReporter> reporter);
  static void Report(const std::string& type, const std::string& key, const std::string& message,
                     const std::exception_ptr& exception = nullptr);
  static void Report(const IAssetKitTelemetryReporter::Data& data);
};

}  // namespace Kestrum::Nimbo::AssetToolkit
