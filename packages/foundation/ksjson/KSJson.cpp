#include "foundation/ksjson/KSJson.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "foundation/ksjson/KSJsonException.h"
#include "foundation/ksjson/KSJsonParser.h"
#include "foundation/ksjson/KSJsonSerializer.h"

namespace Kestrum::Brio {

// Lets the family's own error pass and wraps any other in one.
template <class Error, class F>
static auto WrapErrors(F&& call) {
  try {
    return call();
  } catch (const Error&) {
    throw;
  } catch (...) {
    throw Error(std::current_exception());
  }
}

rt::Ref<KSJsonObject> KSJson::Deserialize(std::string_view json, const rt::Ref<KSJsonOptions>& options) {
  if (rt::IsBlank(json)) return nullptr;
  return WrapErrors<KSJsonDeserializeException>([&] { return KSJsonParser::ParseWrapped(json, options); });
}
rt::Ref<KSJsonObject> KSJson::DeserializeSafeMode(std::string_view json, const rt::Ref<KSJsonOptions>& options) {
  return LogErrors([&] { return Deserialize(json, options); });
}

rt::Box KSJson::DeserializeWithoutWrapper(std::string_view json, const rt::Ref<KSJsonOptions>& options) {
  if (rt::IsBlank(json)) return {};
  return WrapErrors<KSJsonDeserializeException>([&] { return KSJsonParser::Parse(json, true, options); });
}
rt::Box KSJson::DeserializeWithoutWrapperSafeMode(std::string_view json, const rt::Ref<KSJsonOptions>& options) {
  return LogErrors([&] { return DeserializeWithoutWrapper(json, options); });
}

std::string KSJson::Serialize(const rt::Type& type, const void* obj, const rt::Ref<KSJsonOptions>& options) {
  return WrapErrors<KSJsonSerializeException>([&] { return KSJsonSerializer::Serialize(type, obj, options); });
}

void KSJson::ClearEverything() { KSJsonSerializer::Clear(); }

void KSJson::LogCaughtError() { rt::LogError(rt::ToText(std::current_exception())); }

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  KSJson::ClearEverything();
  KSJsonParser::ValueConverters.clear();
  KSJsonParser::DeserializeHandlers.clear();
  KSJsonSerializer::SerializeHandlers.clear();
});

static const rt::ModuleRelease release([](const rt::Module& module) {
  rt::TakeOut(KSJsonParser::ValueConverters, rt::IsOf(module));
  rt::TakeOut(KSJsonParser::DeserializeHandlers, rt::IsOf(module));
  rt::TakeOut(KSJsonSerializer::SerializeHandlers, rt::IsOf(module));
  KSJsonSerializer::RemoveCachedTypes(module.GetFullName());
});

RT_CLASS(IKSJsonValueConverter);
RT_CLASS(IKSJsonDeserializeHandler);
RT_CLASS(IKSJsonSerializerHandler);
RT_CLASS(KSJsonOptions, RT_FIELD(datetimeFormat), RT_FIELD(customDatetimeFromatString), RT_FIELD(disableUnicodeString),
         RT_FIELD(ignoredNames), RT_FIELD(formatJson), RT_FIELD(formatJsonIndentSize),
         RT_FIELD(dontSerializeDefaultValues), RT_FIELD(ignoreCase), RT_FIELD(fastMode),
         RT_FIELD(forceSetDefaultValue));

}  // namespace Kestrum::Brio
