/*
 * Keeps the log switch and the levels set by name in _data and stores them in the preferences as
 * JSON. Initialize() reads that text, applies it to the loggers that exist and subscribes
 * ApplyLevel() for those made later. A setter that changes something updates the logging library
 * and _data together and then saves the whole of _data. The debug panel goes through the same
 * setters, so its changes are stored too.
 */
#include "app-3d/app-services/PlainkitLogSettings.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/Preferences.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/text/Json.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/plainkit/JsonWrappers.h"
#include "foundation/plainkit/Logger.h"
#include "foundation/union/StartupState.h"
#include "services/zqv/cheat/Cheat.h"

namespace App::Main {

using ::Kestrum::Zaziv::Core3D::DebugOption;
using Plainkit::LoggerMan;
using Plainkit::LogLevel;
using Settings = PlainkitLogSettings;

// What the preferences hold, as JSON.
struct StoredLogSettings {
  RT_RECORD(StoredLogSettings)
  using Levels = Plainkit::DictWrapper<std::string, LogLevel>;
  bool globalEnabled = true;
  rt::Ref<Levels> logLevels = rt::New<Levels>();
};

namespace {

struct Data {
  bool globalEnabled = true;
  rt::OrderedMap<std::string, LogLevel> logLevelMap;
} _data;

void ApplyLevel(const rt::Ref<Plainkit::Logger>& logger) {
  // A logger with no stored level keeps the one it was made with.
  if (_data.logLevelMap.contains(logger->GetName())) logger->SetLogLevel(_data.logLevelMap.at(logger->GetName()));
}

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  _data = {};
  LoggerMan::LoggerCreated.Remove(&ApplyLevel);
});

// Logs whatever the work throws and goes on, so that a text that can't be parsed or a file that
// can't be deleted doesn't stop Initialize().
template <class F>
void LogFailure(F work) {
  try {
    work();
  } catch (...) {
    rt::LogError(rt::ToText(std::current_exception()));
  }
}

}  // namespace

void Settings::Initialize() {
  // Somebody who has switched the log off and cannot reach the panel any more puts this file there.
  if (const std::string mark = rt::Path::Combine(rt::AppFolders::GetPersistentData(), PLAYER_PREF_KEY);
      rt::File::Exists(mark)) {
    // If the file can't be deleted, the settings are cleared all the same, and again at each start
    // until it is gone.
    LogFailure([&] { rt::File::Delete(mark); });
    ClearAllSettings();
  }
  _data = {};
  if (const std::string text = rt::Preferences::GetString(PLAYER_PREF_KEY); !text.empty()) {
    LogFailure([&] {
      const auto stored = rt::FromJson<StoredLogSettings>(text);
      // The JSON may hold null for the levels, which then counts as an empty map.
      _data = {stored.globalEnabled, stored.logLevels ? stored.logLevels->ToDictionary() : Data().logLevelMap};
    });
    // After a text that couldn't be parsed, _data still has its defaults, so the log is switched
    // on here. With no stored text at all, the loggers are left as they are.
    LoggerMan::SetGlobalEnabled(_data.globalEnabled);
    for (const auto& logger : LoggerMan::GetLoggers()) ApplyLevel(logger);
  }
  // Removing first keeps a second Initialize() from subscribing the handler twice.
  LoggerMan::LoggerCreated.Remove(&ApplyLevel);
  LoggerMan::LoggerCreated.Add(&ApplyLevel);
  ::ZQV::Cheat::GetGroup(::ZQV::Cheat::GROUP_NIMBO)
      ->AddCheat(::ZQV::Cheat::Entry::Button("Plainkit Log", &ShowSettings));
}

bool Settings::GetGlobalEnabled() { return LoggerMan::GetGlobalEnabled(); }

void Settings::SetGlobalEnabled(bool value) {
  if (value == GetGlobalEnabled()) return;
  LoggerMan::SetGlobalEnabled(_data.globalEnabled = value);
  // The next game would find it as it was at the app's start.
  Kestrum::Zaziv::StartupState::Keep(&LoggerMan::GetGlobalEnabled, &LoggerMan::SetGlobalEnabled);
  SaveData();
}

void Settings::SetLogLevel(const std::string& name, LogLevel level) {
  const auto logger = name.empty() ? nullptr : LoggerMan::GetLogger(name);
  if (!logger) return;
  logger->SetLogLevel(_data.logLevelMap[name] = level);
  SaveData();
}

void Settings::SaveData() {
  // The whole map is written, so levels of loggers that don't exist in this run are kept for later
  // ones.
  const std::string json =
      rt::ToJson(StoredLogSettings{_data.globalEnabled, StoredLogSettings::Levels::FromDictionary(_data.logLevelMap)});
  rt::Log(json);
  rt::Preferences::SetString(PLAYER_PREF_KEY, json);
}

void Settings::ClearAllSettings() {
  rt::Preferences::DeleteKey(PLAYER_PREF_KEY);
  _data = {};
}

void Settings::ShowSettings() {
  std::vector options = {DebugOption::OfValue("全局开关", "bool", &GetGlobalEnabled, &SetGlobalEnabled),
                         DebugOption::Of("清空配置", "action", rt::New<Settings>(), "ClearAllSettings")};
  for (const auto& logger : LoggerMan::GetLoggers()) {
    const std::string& name = logger->GetName();
    auto change = [logger](LogLevel value) {
      if (value == logger->GetLogLevel()) return;
      // For an unnamed logger this is the only change: SetLogLevel() turns an empty name away, so
      // that level isn't stored.
      logger->SetLogLevel(value);
      SetLogLevel(logger->GetName(), value);
    };
    options.push_back(DebugOption::OfValue(
        name.empty() ? "NoName" : name, "enum", [logger] { return logger->GetLogLevel(); }, change));
  }
  ::Kestrum::Zaziv::Core3D::DebugConsoleHelper::ShowSubOptions(options, true);
}

RT_CLASS(StoredLogSettings, RT_FIELD(globalEnabled), RT_FIELD(logLevels));
// The panel's clear entry names this method by text, so it must be registered under the same name.
RT_CLASS(PlainkitLogSettings, RT_METHOD(ClearAllSettings));

}  // namespace App::Main
