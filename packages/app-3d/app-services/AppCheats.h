#pragma once
#include <string>

namespace App::Main {

// The 3D app's part of the debug panel.
class AppCheats {
 public:
  static void AddCheats();
  static void ShowVolumeSettings();
  // One of the host's volumes: "Master", "Bgm", "Sound" or "Voice". It is set to the magnitude of `value`, 1 at most.
  static float GetVolume(const std::string& key);
  static void SetVolume(const std::string& key, float value);
  // For start-up, after the device was judged: the level that was chosen on the panel counts more.
  static void ApplyChosenPerfLevel();
};

}  // namespace App::Main
