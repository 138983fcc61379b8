#include "sub-apps/asset-toolkit/AssetKitTelemetry.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"

namespace Kestrum::Nimbo::AssetToolkit {

RT_CLASS(IAssetKitTelemetryReporter);

namespace {
IAssetKitTelemetryReporter::Data _data;
rt::Ref<IAssetKitTelemetryReporter> _reporter;
}  // namespace

const rt::Ref<IAssetKitTelemetryReporter>& AssetKitTelemetry::GetReporter() { return _reporter; }
void AssetKitTelemetry::SetReporter(rt::Ref<IAssetKitTelemetryReporter> reporter) { _reporter = std::move(reporter); }

void AssetKitTelemetry::Report(const std::string& type, const std::string& key, const std::string& message,
                               const std::exception_ptr& exception) {
  _data["type"] = type;
  _data["key"] = key;
  _data["msg"] = message;
  if (exception) {
    _data["ex"] = rt::TypeNameOf(exception);
    _data["exMsg"] = rt::MessageOf(exception);
  } else {
    _data.erase("ex");
    _data.erase("exMsg");
  }
  Report(_data);
}

void AssetKitTelemetry::Report(const IAssetKitTelemetryReporter::Data& data) {
  if (_reporter) _reporter->Report(data);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  _data.clear();
  _reporter = nullptr;
});

}  // namespace Kestrum::Nimbo::AssetToolkit
