#include "foundation/union/AppConfig.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/text/Json.h"

namespace Kestrum::Zaziv {
namespace {

// Each takes a member only when it has the field's own kind.
void Take(const rt::JsonValue& json, std::string& field) {
  if (json.IsText()) field = std::string(json.AsText());
}
void Take(const rt::JsonValue& json, int& field) {
  if (json.GetKind() == rt::JsonKind::Integer) field = int(json.AsInteger());
}
void Take(const rt::JsonValue& json, int64_t& field) {
  if (json.GetKind() == rt::JsonKind::Integer) field = json.AsInteger();
}
void Take(const rt::JsonValue& json, float& field) {
  if (json.GetKind() == rt::JsonKind::Real) field = float(json.AsReal());
}
void Take(const rt::JsonValue& json, bool& field) { field = json.AsBool(field); }

std::string AsAnyText(const rt::JsonValue& json) {
  if (json.IsArray() || json.IsObject()) throw rt::InvalidCastException("a list or object is no text");
  return rt::ToBox(json).ToString();
}

}  // namespace

bool AppConfig::Parse(const std::string& json) {
  if (json.empty()) return false;
  try {
    auto document = rt::JsonDocument::Parse(json);
    const rt::JsonValue& root = document->GetRoot();
    if (!root.IsObject()) throw rt::FormatException("no JSON object");
    Take(root["versionCode"], versionCode);
    Take(root["versionName"], versionName);
    Take(root["packageName"], packageName);
    Take(root["channel"], channel);
    Take(root["ram"], ram);
    Take(root["cpuMaxFreqKHz"], cpuMaxFreqKHz);
    Take(root["appFirstStartTime"], appFirstStartTime);
    Take(root["appStartTime"], appStartTime);
    Take(root["isDebug"], isDebug);
    Take(root["isDebugApp"], isDebugApp);
    Take(root["availableProcessors"], availableProcessors);
    if (root["cpuArchitecture"].IsArray()) {
      cpuArchitecture.clear();
      for (const rt::JsonValue& item : root["cpuArchitecture"].Items()) cpuArchitecture.push_back(AsAnyText(item));
    }
    Take(root["abi"], abi);
    Take(root["cpuCoreNumber"], cpuCoreNumber);
    Take(root["deviceModel"], deviceModel);
    Take(root["lastPackTime"], lastPackTime);
    const rt::JsonValue& id = root["productId"];
    if (!id.IsNull() && !id.IsArray() && !id.IsObject()) productId = AsAnyText(id);
    Take(root["isInternationalApp"], isInternationalApp);
    Take(root["needLimitMemoryUsage"], needLimitMemoryUsage);
    Take(root["isDomesticChannelInternationalApp"], isDomesticChannelInternationalApp);
    Take(root["language"], language);
    Take(root["country"], country);
    return true;
  } catch (const std::exception& e) {
    rt::LogError(std::string("PareJson failed:") + e.what());
    return false;
  }
}

RT_CLASS(AppConfig, RT_FIELD(versionName), RT_FIELD(versionCode), RT_FIELD(packageName), RT_FIELD(channel),
         RT_FIELD(ram), RT_FIELD(cpuMaxFreqKHz), RT_FIELD(appFirstStartTime), RT_FIELD(appStartTime), RT_FIELD(isDebug),
         RT_FIELD(isDebugApp), RT_FIELD(availableProcessors), RT_FIELD(cpuArchitecture), RT_FIELD(abi),
         RT_FIELD(cpuCoreNumber), RT_FIELD(deviceModel), RT_FIELD(lastPackTime), RT_FIELD(productId),
         RT_FIELD(isInternationalApp), RT_FIELD(country), RT_FIELD(isDomesticChannelInternationalApp),
         RT_FIELD(language), RT_FIELD(needLimitMemoryUsage));

}  // namespace Kestrum::Zaziv
