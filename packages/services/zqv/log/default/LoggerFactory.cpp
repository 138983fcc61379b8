/*
 * Hands out one logger per tag and sends what they write two ways: to the log uploader and to the
 * engine's log. A weak map finds the logger a tag already has, and a settings region supplies the
 * level stored for the tag when its logger is made. The module steps initialize the uploader
 * before they offer the factory, because a DefaultLogger hands it each text it writes. Cleaning
 * empties the map and lets go of the region, while loggers that somebody still holds go on
 * working, unknown to the factory.
 */
#include "services/zqv/log/default/LoggerFactory.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/OrderedMap.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/log/default/LogUploader.h"

namespace ZQV::Impl::Log {

RT_CLASS(Default::LoggerFactory, RT_BASES(ILoggerFactory));

struct Bootstrapper {
  static void Execute() {
    Default::LogUploader::Initialize();
    ::ZQV::Log::TrySetLoggerFactory(rt::New<Default::LoggerFactory>());
  }
};
struct Cleaner {
  static void Execute() {
    Default::LogUploader::ClearEverything();
    Default::LoggerFactory::ClearEverything();
    ::ZQV::Log::ClearEverything();
  }
};
static const ModuleSteps steps("Log", Bootstrapper::Execute, Cleaner::Execute);

namespace Default {

using ::Kestrum::Zaziv::DidavUrezi;

// Writes to the engine's log what its level lets through. With the cheat switch on everything passes, and a level given
// at launch lets more through, never less.
class DefaultLogger : public rt::Object, public ILogger {
  RT_LOCAL_OBJECT(DefaultLogger, ILogger)
  DefaultLogger(std::string tag, LogLevel logLevel) : _tag(std::move(tag)), _logLevel(logLevel) {}

  const std::string& GetName() const override { return _tag; }
  const std::string& GetTag() const override { return _tag; }
  LogLevel GetLogLevel() const override { return _logLevel; }
  void SetLogLevel(LogLevel value) override { _logLevel = value; }
  rt::Color GetInfoColor() const override { return _infoColor; }
  void SetInfoColor(rt::Color value) override { _infoColor = value; }
  void Info(const rt::Box& content, rt::Object* context) override { Info(content, _infoColor, context); }
  void Info(const rt::Box& content, rt::Color color, rt::Object*) override {
    if (!MatchLevel(LogLevel::Info)) return;
    Write(LogLevel::Info, rt::LogType::Log, Stringify(content.IsEmpty() ? "null" : content.ToString(), color));
  }
  void Warning(const rt::Box& content, rt::Object*) override {
    if (MatchLevel(LogLevel::Warning)) Write(LogLevel::Warning, rt::LogType::Warning, content);
  }
  void Error(const rt::Box& content, rt::Object*) override {
    if (MatchLevel(LogLevel::Error)) Write(LogLevel::Error, rt::LogType::Error, content);
  }
  void Exception(const std::exception_ptr& exception, rt::Object*) override {
    if (!MatchLevel(LogLevel::Exception)) return;
    LogUploader::AddEntry(LoggedError{exception}, _tag, LogLevel::Exception);
    rt::LogException(exception);
  }
  void TryLog(LogLevel logLevel, const rt::Delegate<rt::Box()>& onLogGranted) override {
    // Stricter than Info and its fellows: with cheats on, MatchLevel passes everything, but here
    // the logger's own level still counts. A logger at Warning refuses Info before the delegate
    // runs, so the text is never made.
    if (!DidavUrezi::CheatEnabled || !onLogGranted || logLevel < _logLevel) return;
    rt::Box content = onLogGranted();
    if (logLevel == LogLevel::Info) return Info(content, nullptr);
    if (logLevel == LogLevel::Warning) return Warning(content, nullptr);
    if (logLevel == LogLevel::Error) return Error(content, nullptr);
    // At Exception level only a LoggedError is written; other content has been made by then but is
    // dropped.
    auto error = content.TryGet<LoggedError>();
    if (logLevel == LogLevel::Exception && error) Exception(error->error, nullptr);
  }

 private:
  bool MatchLevel(LogLevel level) const {
    if (DidavUrezi::CheatEnabled || level >= _logLevel) return true;
    // With the logger at Error and a launch level of 1, Warning fails the test above but passes
    // here. A negative launch level lets nothing more through, and the configuration may be null.
    auto config = ::Kestrum::Zaziv::Core3D::AppCfg3D::Default;
    return config && config->LogLevel >= 0 && int32_t(level) >= config->LogLevel;
  }
  // Colours the first line.
  static std::string Stringify(const std::string& content, rt::Color color) {
    // A colour with all four channels near zero means none. Alpha counts too, so opaque black,
    // with a sum of 1, is still applied.
    if (color.r * color.r + color.g * color.g + color.b * color.b + color.a * color.a < 9.9999994e-11f) return content;
    std::string text = rt::Replace(content, "\r\n", "\n");
    // Without a line break find gives npos, and the minimum turns that into the whole text.
    // "one\r\ntwo" has become "one\ntwo", so lineEnd is 3 and only "one" lies inside the tags.
    size_t lineEnd = std::min(text.find('\n'), text.size());
    return "<color=\"#" + color.ToHtmlRGB() + "\">" + text.substr(0, lineEnd) + "</color>" + text.substr(lineEnd);
  }
  void Write(LogLevel level, rt::LogType type, const rt::Box& content) const {
    LogUploader::AddEntry(content, _tag, level);
    const rt::Box args[] = {content.IsEmpty() ? rt::Box("null") : content, _tag};
    rt::LogFormat(type, nullptr, _tag.empty() ? "{0}" : "{1}: {0}", args);
  }

  const std::string _tag;
  LogLevel _logLevel;
  rt::Color _infoColor;
};

namespace {
rt::OrderedMap<std::string, rt::WeakRef<ILogger>> _loggers;
rt::Ref<::ZQV::Save::IRegion> _save;

// The saves log too while they start, and their loggers do without.
void TryOpenSave() {
  static bool isOpening = false;
  if (_save || isOpening) return;
  isOpening = true;
  rt::Guarded([&] { _save = LoggerFactory::OpenSettings(); });
  isOpening = false;
}
}  // namespace

rt::Ref<::ZQV::Save::IRegion> LoggerFactory::OpenSettings() {
  auto regions = ::ZQV::Save::GetRegions();
  return regions ? regions->Get(".nimbo", "appLoggerSettings") : nullptr;
}

std::string LoggerFactory::KeyOf(const std::string& tag) { return rt::IsBlank(tag) ? "<default>" + tag : tag; }

rt::Ref<ILogger> LoggerFactory::CreateLogger(const std::string& name, LogLevel logLevel) {
  // Opening the settings may itself make loggers and change the map, so it comes before the
  // lookup.
  TryOpenSave();
  // A living logger is returned as it is, and the level asked for is ignored. An expired entry
  // goes, and its tag starts afresh below.
  if (auto found = _loggers.find(name); found != _loggers.end()) {
    if (auto logger = found->second.Lock()) return logger;
    _loggers.erase(found);
  }
  // A stored level beats the argument. The assignment happens only once the read has returned, so
  // a value that is not a number leaves the argument in force.
  if (_save && _save->Has(KeyOf(name)))
    rt::Guarded([&] { logLevel = LogLevel(_save->GetValue<int32_t>(KeyOf(name))); });
  auto logger = rt::New<DefaultLogger>(name, logLevel);
  _loggers[name] = rt::WeakRef<ILogger>(logger);
  return logger;
}

std::vector<rt::Ref<ILogger>> LoggerFactory::GetValidLoggers(bool sort) {
  std::vector<rt::Ref<ILogger>> loggers;
  for (auto& [tag, weak] : _loggers) {
    if (auto logger = weak.Lock()) loggers.push_back(logger);
  }
  if (sort) {
    // Upper case on both sides puts "art" before "Music"; tags that differ in case alone come in
    // no fixed order.
    std::sort(loggers.begin(), loggers.end(),
              [](const auto& a, const auto& b) { return rt::ToUpper(a->GetTag()) < rt::ToUpper(b->GetTag()); });
  }
  return loggers;
}

void LoggerFactory::ClearEverything() {
  _save = nullptr;
  _loggers.clear();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &LoggerFactory::ClearEverything);

}  // namespace Default
}  // namespace ZQV::Impl::Log
