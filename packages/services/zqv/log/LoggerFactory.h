#pragma once
#include "services/zqv/log/Log.h"

namespace ZQV::Impl::Log::Default {

// Makes one logger for each tag and knows it as long as somebody else keeps it.
class LoggerFactory : public rt::Object, public ILoggerFactory {
  RT_OBJECT(LoggerFactory)
  // The level is for a new logger without a stored one.
  rt::Ref<ILogger> CreateLogger(const std::string& name, LogLevel logLevel) override;

  static std::vector<rt::Ref<ILogger>> GetValidLoggers(bool sort);
  static void ClearEverything();
};

}  // namespace ZQV::Impl::Log::Default
