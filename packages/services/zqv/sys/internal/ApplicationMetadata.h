#pragma once
#include <string>

namespace ZQV::Impl::Sys::Info::Basic {

// Values from the app's Android manifest. The default stands for a missing one, and for all of them in the editor. A
// device that gives no manifest at all is logged, and the value is then false, 0 or "".
class ApplicationMetadata {
 public:
  static bool GetBoolean(const std::string& key, bool defaultValue = false);
  static int GetInt(const std::string& key, int defaultValue = 0);
  static float GetFloat(const std::string& key, float defaultValue = 0);
  static std::string GetString(const std::string& key, const std::string& defaultValue = "");
};

}  // namespace ZQV::Impl::Sys::Info::Basic
