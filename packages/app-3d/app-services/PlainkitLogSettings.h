#pragma once
#include "engine/files/AppFolders.h"
#include "foundation/plainkit/LogHandler.h"

namespace App::Main {

// Keeps the switch and the levels of the named loggers from run to run, and offers them on the debug panel.
class PlainkitLogSettings : public rt::Object {
  RT_OBJECT(PlainkitLogSettings)
  static constexpr const char* PLAYER_PREF_KEY = rt::AppFolders::kLogSettings;
  // Applies what is stored, also to loggers that are made later.
  static void Initialize();
  static bool GetGlobalEnabled();
  static void SetGlobalEnabled(bool value);
  // Does nothing for a logger that does not exist now.
  static void SetLogLevel(const std::string& name, Plainkit::LogLevel level);
  static void SaveData();
  // Loggers keep their present levels until the next run.
  static void ClearAllSettings();
  static void ShowSettings();
};

}  // namespace App::Main
