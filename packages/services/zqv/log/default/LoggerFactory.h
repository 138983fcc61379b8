#pragma once
#include "services/zqv/log/Log.h"
#include "services/zqv/save/Save.h"

namespace ZQV::Impl::Log::Default {

// Makes one logger for each tag and knows it as long as somebody else keeps it.
class LoggerFactory : public rt::Object, public ILoggerFactory {
  RT_OBJECT(LoggerFactory)
  // The level is for a new logger that has none stored.
  rt::Ref<ILogger> CreateLogger(const std::string& name, LogLevel logLevel) override;

  // Returns the loggers that somebody still keeps, sorted by tag if `sort` is set.
  static std::vector<rt::Ref<ILogger>> GetValidLoggers(bool sort);
  // The stored levels, by tag.
  static rt::Ref<::ZQV::Save::IRegion> OpenSettings();
  // The key of a logger's level among them. Regions take no blank key, which the default logger's tag would be.
  static std::string KeyOf(const std::string& tag);
  static void ClearEverything();
};

}  // namespace ZQV::Impl::Log::Default
