#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace rt {

// A small store of the app's own values that survives restarts. A value read as another type than it was stored as
// counts as missing. For the main thread.
class Preferences {
 public:
  // Reads the file and keeps to it from then on; without one, values live as long as the process. A file that cannot be
  // read now is tried again with every use, and not written before that succeeds.
  static void Open(std::string path);

  static bool HasKey(std::string_view key);
  static int32_t GetInt(std::string_view key, int32_t fallback = 0);
  static float GetFloat(std::string_view key, float fallback = 0);
  static std::string GetString(std::string_view key, std::string_view fallback = {});
  static void SetInt(std::string_view key, int32_t value);
  static void SetFloat(std::string_view key, float value);
  static void SetString(std::string_view key, std::string_view value);
  static void DeleteKey(std::string_view key);
  static void DeleteAll();
  // Writes the file, whole or not at all. IOException when that fails. The app does so itself when it goes to the
  // background and when it quits.
  static void Save();
};

}  // namespace rt
