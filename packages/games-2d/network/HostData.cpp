/*
 * Reads values from two places: a Java class of the host app, and the meta-data of the app's own
 * package. The readers of the first kind pass a key and a default to static Java methods by way of
 * Call, which gives an empty box when there is nobody to ask. The readers of the second kind share
 * Read, which looks the key up in the device's map. The class name is shared state that can be
 * replaced at run time, and the reset registered here sets it to kHostClass again.
 */
#include "games-2d/network/HostData.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/AndroidDevice.h"
#include "engine/host/HostApp.h"

namespace Kestrum::Modules::Data {
namespace {

constexpr const char* kHostClass = "com.vosset.kestrum.engine.GamePersistHelper";
const rt::StateReset reset([] { GamePersistHelper::platformSystemClass = kHostClass; });

template <class T>
T Read(const std::string& key, const T& defaultValue) {
  const auto& data = rt::AndroidDevice::Get().metaData;
  // Without the map the caller's default is not used: GetInt("x", 5) gives 0 here, but 5 when the
  // map is there and lacks "x".
  if (!data) {
    rt::LogError("the package's meta-data cannot be read: " + key);
    return T();
  }
  const auto found = data->find(key);
  // An entry whose box does not hold a T counts as missing, so Get is not reached with the wrong
  // type.
  return found != data->end() && found->second.Is<T>() ? found->second.Get<T>() : defaultValue;
}

}  // namespace

std::string GamePersistHelper::platformSystemClass = kHostClass;

rt::Box GamePersistHelper::Call(const std::string& method, const std::vector<rt::Box>& args) {
  if (!rt::HostApp::Get() || platformSystemClass.empty()) return {};
  return rt::JavaClass(platformSystemClass).CallStatic(method, args);
}

bool GamePersistHelper::CallStaticForBool(const std::string& key, bool defaultVal) {
  return CallStatic<bool>("getBoolForKey", {key, defaultVal});
}
int32_t GamePersistHelper::CallStaticForInt(const std::string& key, int32_t defaultVal) {
  return CallStatic<int32_t>("getIntegerForKey", {key, defaultVal});
}
float GamePersistHelper::CallStaticForFloat(const std::string& key, float defaultVal) {
  return CallStatic<float>("getFloatForKey", {key, defaultVal});
}
double GamePersistHelper::CallStaticForDouble(const std::string& key, double defaultVal) {
  return CallStatic<double>("getDoubleForKey", {key, defaultVal});
}
std::optional<std::string> GamePersistHelper::CallStaticForString(const std::string& key,
                                                                  const std::string& defaultVal) {
  // Does not go through CallStatic<std::string>, whose T() would turn a missing answer into an
  // empty text; here none and "" stay apart.
  const rt::Box answer = Call("getStringForKey", {key, defaultVal});
  return answer.IsEmpty() ? std::nullopt : std::optional(answer.Get<std::string>());
}

bool ApplicationMetadata::GetBoolean(const std::string& key, bool defaultValue) { return Read(key, defaultValue); }
int32_t ApplicationMetadata::GetInt(const std::string& key, int32_t defaultValue) { return Read(key, defaultValue); }
float ApplicationMetadata::GetFloat(const std::string& key, float defaultValue) { return Read(key, defaultValue); }
std::string ApplicationMetadata::GetString(const std::string& key, const std::string& defaultValue) {
  return Read(key, defaultValue);
}

}  // namespace Kestrum::Modules::Data
