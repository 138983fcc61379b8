#pragma once
#include "engine/core/Object.h"

namespace App::Main {

// The 3D app's part of the debug panel.
class AppCheats {
 public:
  static void AddCheats();
  static void ShowVolumeSettings();
  // For start-up, after the device was judged: the level that was chosen on the panel counts more.
  static void ApplyChosenPerfLevel();

 private:
  static void AddLogLevelCheat();
  static void AddSwitchPrefLevelCheat();
};

// One of the host's volumes as the debug console changes it: "Master", "Bgm", "Sound" or "Voice".
class VolumeSettingsWrapper : public rt::Object {
  RT_OBJECT(VolumeSettingsWrapper)
  explicit VolumeSettingsWrapper(std::string key) : mKey(std::move(key)) {}
  float GetValue() const;
  // Sets the volume to the magnitude of `value`, 1 at most.
  void SetValue(float value);

 private:
  const std::string mKey;
};

}  // namespace App::Main
