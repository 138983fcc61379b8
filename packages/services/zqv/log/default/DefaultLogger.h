#pragma once
#include "engine/core/Log.h"
#include "services/zqv/log/Log.h"

namespace ZQV::Impl::Log::Default {

// Writes to the engine's log what its level lets through. With the cheat switch on everything passes, and a level given
// at launch lets more through, never less.
class DefaultLogger : public rt::Object, public ILogger {
  RT_OBJECT(DefaultLogger)
  DefaultLogger(std::string tag, LogLevel logLevel) : _tag(std::move(tag)), _logLevel(logLevel) {}

  const std::string& GetName() const override { return _tag; }
  const std::string& GetTag() const override { return _tag; }
  LogLevel GetLogLevel() const override { return _logLevel; }
  void SetLogLevel(LogLevel value) override { _logLevel = value; }
  rt::Color GetInfoColor() const override { return _infoColor; }
  void SetInfoColor(rt::Color value) override { _infoColor = value; }
  void Info(const rt::Box& content, rt::Object* context) override { Info(content, _infoColor, context); }
  void Info(const rt::Box& content, rt::Color color, rt::Object* context) override;
  void Warning(const rt::Box& content, rt::Object* context) override;
  void Error(const rt::Box& content, rt::Object* context) override;
  void Exception(const std::exception_ptr& exception, rt::Object* context) override;
  void TryLog(LogLevel logLevel, const rt::Delegate<rt::Box()>& onLogGranted) override;

 private:
  bool MatchLevel(LogLevel level) const;
  // Colours the first line.
  static std::string Stringify(const std::string& content, rt::Color color);
  void Write(LogLevel level, rt::LogType type, const rt::Box& content) const;

  const std::string _tag;
  LogLevel _logLevel;
  rt::Color _infoColor;
};

}  // namespace ZQV::Impl::Log::Default
