#include "services/zqv/log/default/DebugConsoleLoggerSettings.h"

#include "engine/core/Describe.h"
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
class LoggerWrapper : public rt::Object {
  RT_OBJECT(LoggerWrapper)
  LoggerWrapper(rt::Ref<Save::IRegion> region, rt::Ref<ILogger> logger)
      : _region(std::move(region)), _logger(std::move(logger)) {}
  ::ZQV::LogLevel GetLogLevel() const { return _logger->GetLogLevel(); }
  void SetLogLevel(::ZQV::LogLevel value) {
    _logger->SetLogLevel(value);
    _region->SetValue(LoggerFactory::KeyOf(_logger->GetTag()), int32_t(value));
    Save::GetProvider()->Save();
  }

 private:
  const rt::Ref<Save::IRegion> _region;
  const rt::Ref<ILogger> _logger;
};

// A switch among the engine's preferences, where it is a number.
class StoredSettingBoolWrapper : public rt::Object {
  RT_OBJECT(StoredSettingBoolWrapper)
  explicit StoredSettingBoolWrapper(std::string key) : _key(std::move(key)) {}
  bool GetValue() const { return rt::Preferences::GetInt(_key) > 0; }
  void SetValue(bool value) { rt::Preferences::SetInt(_key, value); }

 private:
  const std::string _key;
};

void DebugConsoleLoggerSettings::ShowSettings() {
  rt::Ref<Save::IRegion> region = LoggerFactory::OpenSettings();
  rt::Ref<ILogger> standard = ::ZQV::Log::GetDefaultLogger();
  rt::Preferences::SetInt("_TOKEN", 1);
  DebugOptions options = {
      DebugOption::Of("裁剪", "bool", rt::New<StoredSettingBoolWrapper>(LogUploader::NO_CONTENT_TRUNCATING_KEY),
                      "Value"),
      DebugOption::Of("Token", "bool", rt::New<StoredSettingBoolWrapper>("_TOKEN"), "Value"),
      DebugOption::Of("全部重置", "action", rt::New<DebugConsoleLoggerSettings>(), "ClearAllSettings"),
      DebugOption::Of("Default", "enum", rt::New<LoggerWrapper>(region, standard), "LogLevel"),
  };
  for (const rt::Ref<ILogger>& logger : LoggerFactory::GetValidLoggers(true)) {
    if (logger == standard) continue;
    const std::string& tag = logger->GetTag();
    options.push_back(
        DebugOption::Of(tag.empty() ? "NoName" : tag, "enum", rt::New<LoggerWrapper>(region, logger), "LogLevel"));
  }
  DebugConsoleHelper::ShowSubOptions(options, true);
}

void DebugConsoleLoggerSettings::ClearAllSettings() {
  rt::Ref<Save::IRegion> region = LoggerFactory::OpenSettings();
  for (const std::string& tag : region->GetKeys()) region->Delete(tag);
  Save::GetProvider()->Save();
  ::ZQV::Log::Info("重置完毕");
}

RT_CLASS(DebugConsoleLoggerSettings, RT_METHOD(ClearAllSettings));
RT_CLASS(LoggerWrapper, RT_PROPERTY(LogLevel));
RT_CLASS(StoredSettingBoolWrapper, RT_PROPERTY(Value));

}  // namespace ZQV::Impl::Log::Default
