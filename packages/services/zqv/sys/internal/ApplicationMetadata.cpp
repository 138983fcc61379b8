/*
 * Reads typed values from the app's manifest through one shared template, whose type follows from
 * the default that each getter passes on.
 */
#include "services/zqv/sys/internal/ApplicationMetadata.h"

#include "engine/core/Log.h"
#include "engine/device/AndroidDevice.h"
#include "services/zqv/sys/internal/AndroidActivity.h"

namespace ZQV::Impl::Sys::Info::Basic {

namespace {
template <class T>
T Read(const std::string& key, const T& defaultValue) {
  // Without a device the default is returned before the manifest is touched.
  rt::AndroidDevice* activity = AndroidActivity::GetCurrent();
  if (!activity) return defaultValue;
  try {
    // Thrown inside the try on purpose: the catch below logs it and returns T(), not the default.
    // GetInt with a default of 5 gives 5 for a missing key, but 0 here.
    if (!activity->metaData) throw rt::NullReferenceException("the app's manifest cannot be read");
    auto found = activity->metaData->find(key);
    return found == activity->metaData->end() ? defaultValue : found->second.GetOr(defaultValue);
  } catch (...) {
    rt::LogException(std::current_exception());
    return T();
  }
}
}  // namespace

bool ApplicationMetadata::GetBoolean(const std::string& key, bool defaultValue) { return Read(key, defaultValue); }
int ApplicationMetadata::GetInt(const std::string& key, int defaultValue) { return Read(key, defaultValue); }
float ApplicationMetadata::GetFloat(const std::string& key, float defaultValue) { return Read(key, defaultValue); }
std::string ApplicationMetadata::GetString(const std::string& key, const std::string& defaultValue) {
  return Read(key, defaultValue);
}

}  // namespace ZQV::Impl::Sys::Info::Basic
