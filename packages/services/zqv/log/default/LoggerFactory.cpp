#include "services/zqv/log/default/LoggerFactory.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/OrderedMap.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/log/default/DefaultLogger.h"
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
  TryOpenSave();
  if (auto found = _loggers.find(name); found != _loggers.end()) {
    if (auto logger = found->second.Lock()) return logger;
    _loggers.erase(found);
  }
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
