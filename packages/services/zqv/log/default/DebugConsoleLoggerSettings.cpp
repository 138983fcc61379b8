/*
 * Builds the options by which a debug console page shows and changes logger levels and two engine
 * preferences. Reading an option asks the logger or the preference itself, so the page shows the
 * present value; a change of level goes to the live logger first and then to the settings store.
 */
#include "services/zqv/log/default/DebugConsoleLoggerSettings.h"

#include "engine/device/Preferences.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "services/zqv/log/default/LogUploader.h"
#include "services/zqv/log/default/LoggerFactory.h"

namespace ZQV::Impl::Log::Default {

using ::Kestrum::Zaziv::Core3D::DebugConsoleHelper;
using ::Kestrum::Zaziv::Core3D::DebugOption;
using ::Kestrum::Zaziv::Core3D::DebugOptions;
using ::ZQV::Save;

// A logger's level, which is stored when it is changed here.
static DebugOption MakeLevel(std::string name, const rt::Ref<ILogger>& logger) {
  // The lambda holds its own reference to the logger, so the logger lives as long as the option
  // does. The level is stored as its number under the key made from the tag: Warning becomes 1.
  auto change = [logger](::ZQV::LogLevel value) {
    logger->SetLogLevel(value);
    LoggerFactory::OpenSettings()->SetValue(LoggerFactory::KeyOf(logger->GetTag()), int32_t(value));
    Save::GetProvider()->Save();
  };
  return DebugOption::OfValue(
      std::move(name), "enum", [logger] { return logger->GetLogLevel(); }, change);
}

// A switch among the engine's preferences, where it is a number.
static DebugOption MakeSwitch(std::string name, std::string key) {
  return DebugOption::OfValue(
      std::move(name), "bool", [key] { return rt::Preferences::GetInt(key) > 0; },
      [key](bool value) { rt::Preferences::SetInt(key, value); });
}

void DebugConsoleLoggerSettings::ShowSettings() {
  rt::Ref<ILogger> standard = ::ZQV::Log::GetDefaultLogger();
  rt::Preferences::SetInt("_TOKEN", 1);
  DebugOptions options = {
      MakeSwitch("裁剪", LogUploader::NO_CONTENT_TRUNCATING_KEY),
      MakeSwitch("Token", "_TOKEN"),
      DebugOption::Of("全部重置", "action", rt::New<DebugConsoleLoggerSettings>(), "ClearAllSettings"),
      MakeLevel("Default", standard),
  };
  for (const rt::Ref<ILogger>& logger : LoggerFactory::GetValidLoggers(true)) {
    // The default logger already has its own line above, so it is left out here. Another logger
    // with an empty tag is shown as NoName.
    if (logger != standard)
      options.push_back(MakeLevel(logger->GetTag().empty() ? "NoName" : logger->GetTag(), logger));
  }
  DebugConsoleHelper::ShowSubOptions(options, true);
}

void DebugConsoleLoggerSettings::ClearAllSettings() {
  rt::Ref<Save::IRegion> region = LoggerFactory::OpenSettings();
  for (const std::string& tag : region->GetKeys()) region->Delete(tag);
  Save::GetProvider()->Save();
  ::ZQV::Log::Info("重置完毕");
}

// ShowSettings names this method in a string, so the two names have to agree.
RT_CLASS(DebugConsoleLoggerSettings, RT_METHOD(ClearAllSettings));

}  // namespace ZQV::Impl::Log::Default
