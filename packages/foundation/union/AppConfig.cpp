/*
 * Fills the app's configuration from a JSON text. Parse walks the fields that RT_CLASS lists at
 * the end and hands each, with the JSON member of the same name, to Take, which writes it only if
 * the kinds fit. Two fields get extra treatment afterwards: the list of architectures and the
 * product id.
 */
#include "foundation/union/AppConfig.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/text/Json.h"

namespace Kestrum::Zaziv {
namespace {

// Fills a field only from a member of its own kind.
void Take(const rt::JsonValue& json, rt::Kind kind, void* field) {
  if (kind == rt::Kind::String && json.IsText()) *static_cast<std::string*>(field) = json.AsText();
  // The current value is the fallback, so a member that is no bool changes nothing.
  if (kind == rt::Kind::Bool) *static_cast<bool*>(field) = json.AsBool(*static_cast<bool*>(field));
  // A member of kind Integer does not fill a float field.
  if (kind == rt::Kind::Float && json.GetKind() == rt::JsonKind::Real) *static_cast<float*>(field) = json.AsReal();
  if (json.GetKind() != rt::JsonKind::Integer) return;
  if (kind == rt::Kind::Int32) *static_cast<int32_t*>(field) = int32_t(json.AsInteger());
  if (kind == rt::Kind::Int64) *static_cast<int64_t*>(field) = json.AsInteger();
}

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
    for (const rt::Member& line : StaticType().GetOwnMembers())
      Take(root[line.name], line.GetType().GetKind(), line.AddressIn(this));
    if (root["cpuArchitecture"].IsArray()) {
      cpuArchitecture.clear();
      // The list is cleared first, so a second Parse does not append to it. A nested list or
      // object throws here and ends the parse; fields filled before that keep their new values
      // although Parse returns false.
      for (const rt::JsonValue& item : root["cpuArchitecture"].Items()) cpuArchitecture.push_back(AsAnyText(item));
    }
    const rt::JsonValue& id = root["productId"];
    // Take has accepted a text already; this also accepts a number, so 12 becomes "12". Null, a
    // list or an object leaves the field alone instead of failing the parse.
    if (!id.IsNull() && !id.IsArray() && !id.IsObject()) productId = AsAnyText(id);
    return true;
  } catch (const std::exception& e) {
    rt::LogError(std::string("PareJson failed:") + e.what());
    return false;
  }
}

// The field names double as the JSON keys: renaming a field changes the key it is read from, and a
// field not listed is not filled.
RT_CLASS(AppConfig, RT_FIELD(versionName), RT_FIELD(versionCode), RT_FIELD(packageName), RT_FIELD(channel),
         RT_FIELD(ram), RT_FIELD(cpuMaxFreqKHz), RT_FIELD(appFirstStartTime), RT_FIELD(appStartTime), RT_FIELD(isDebug),
         RT_FIELD(isDebugApp), RT_FIELD(availableProcessors), RT_FIELD(cpuArchitecture), RT_FIELD(abi),
         RT_FIELD(cpuCoreNumber), RT_FIELD(deviceModel), RT_FIELD(lastPackTime), RT_FIELD(productId),
         RT_FIELD(isInternationalApp), RT_FIELD(country), RT_FIELD(isDomesticChannelInternationalApp),
         RT_FIELD(language), RT_FIELD(needLimitMemoryUsage));

}  // namespace Kestrum::Zaziv
