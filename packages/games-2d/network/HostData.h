#pragma once
#include <string>
#include <vector>

#include "engine/core/Box.h"

namespace Kestrum::Modules::Data {

// Values that the host app keeps for games. Off the device, and without a class to ask, readers give zero, false or
// none instead of the default.
//
//   int best = GamePersistHelper::CallStaticForInt("best", 0);
//   GamePersistHelper::CallStatic("setIntegerForKey", {std::string("best"), 12});
class GamePersistHelper {
 public:
  // The full name of the host's class. An empty one stands for none.
  static std::string platformSystemClass;

  static void CallStatic(const std::string& method, const std::vector<rt::Box>& args) { Call(method, args); }
  template <class T>
  static T CallStatic(const std::string& method, const std::vector<rt::Box>& args) {
    rt::Box answer = Call(method, args);
    return answer.IsEmpty() ? T() : answer.Get<T>();
  }
  static bool CallStaticForBool(const std::string& key, bool defaultVal);
  static int32_t CallStaticForInt(const std::string& key, int32_t defaultVal);
  static float CallStaticForFloat(const std::string& key, float defaultVal);
  static double CallStaticForDouble(const std::string& key, double defaultVal);
  static std::optional<std::string> CallStaticForString(const std::string& key, const std::string& defaultVal);

 private:
  static rt::Box Call(const std::string& method, const std::vector<rt::Box>& args);
};

// What the app's package declares of itself. A key that is missing gives the default; a device that cannot be asked is
// logged, and gives false, 0 or an empty text.
class ApplicationMetadata {
 public:
  static bool GetBoolean(const std::string& key, bool defaultValue);
  static int32_t GetInt(const std::string& key, int32_t defaultValue);
  static float GetFloat(const std::string& key, float defaultValue);
  static std::string GetString(const std::string& key, const std::string& defaultValue);
};

}  // namespace Kestrum::Modules::Data
