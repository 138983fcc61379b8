#pragma once
#include <concepts>
#include <string>
#include <string_view>

#include "engine/device/Preferences.h"

namespace Kestrum::Zaziv::Core3D {

// The app's preferences in groups: the key "volume" of the group "Nimbo" is stored as "[Nimbo]volume".
class CorePrefs {
  using Text = std::string_view;

 public:
  static constexpr const char* kDefaultGroup = "Nimbo";

  static void SetInt(Text key, int32_t value) { SetInt(kDefaultGroup, key, value); }
  static void SetInt(Text group, Text key, int32_t value) { rt::Preferences::SetInt(Name(group, key), value); }
  static int32_t GetInt(Text key, int32_t defaultValue) { return GetInt(kDefaultGroup, key, defaultValue); }
  static int32_t GetInt(Text group, Text key, int32_t defaultValue = 0) {
    return rt::Preferences::GetInt(Name(group, key), defaultValue);
  }

  static void SetBool(Text key, bool value) { SetBool(kDefaultGroup, key, value); }
  static void SetBool(Text group, Text key, bool value) { SetInt(group, key, value); }
  // Reads a key of the default group. The default must be a real bool, or a literal key would be taken for one.
  static bool GetBool(Text key, std::same_as<bool> auto defaultValue) {
    return GetBool(kDefaultGroup, key, defaultValue);
  }
  static bool GetBool(Text group, Text key, bool defaultValue = false) { return GetInt(group, key, defaultValue) == 1; }

  static void SetFloat(Text key, float value) { SetFloat(kDefaultGroup, key, value); }
  static void SetFloat(Text group, Text key, float value) { rt::Preferences::SetFloat(Name(group, key), value); }
  static float GetFloat(Text group, Text key, float defaultValue = 0) {
    return rt::Preferences::GetFloat(Name(group, key), defaultValue);
  }

  static void SetString(Text key, Text value) { SetString(kDefaultGroup, key, value); }
  static void SetString(Text group, Text key, Text value) { rt::Preferences::SetString(Name(group, key), value); }
  static std::string GetString(Text group, Text key, Text defaultValue = {}) {
    return rt::Preferences::GetString(Name(group, key), defaultValue);
  }

  static bool HasKey(Text group, Text key) { return rt::Preferences::HasKey(Name(group, key)); }
  static void DeleteKey(Text key) { DeleteKey(kDefaultGroup, key); }
  static void DeleteKey(Text group, Text key) { rt::Preferences::DeleteKey(Name(group, key)); }
  // Deletes all preferences: those of every group, and those that belong to no group.
  static void DeleteAll() { rt::Preferences::DeleteAll(); }
  static void Save() { rt::Preferences::Save(); }

 private:
  static std::string Name(Text group, Text key) {
    std::string name = "[";
    return name.append(group).append("]").append(key);
  }
};

}  // namespace Kestrum::Zaziv::Core3D
