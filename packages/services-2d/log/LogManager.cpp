#include "services-2d/log/LogManager.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"

namespace Kestrum::Log {

RT_CLASS(LogManager, RT_METHOD(GetDefault), RT_OVERLOAD(GetLogger, rt::Ref<ILog> (*)(const std::string&)),
         RT_METHOD(Registry));

namespace {

std::mutex factoryLock;
rt::Ref<ILogFactory> _factory;

rt::Ref<ILogFactory> CurrentFactory() {
  std::lock_guard guard(factoryLock);
  return _factory ? _factory : LogManager::GetDefault();
}

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  LogManager::GetDefault()->ResetSettings();
  std::lock_guard guard(factoryLock);
  _factory = nullptr;
});

}  // namespace

rt::Ref<DefaultLogFactory> LogManager::GetDefault() {
  // It is never destroyed: others log while the process ends.
  static const auto* const _defaultFactory = new rt::Ref<DefaultLogFactory>(rt::New<DefaultLogFactory>());
  return *_defaultFactory;
}

rt::Ref<ILog> LogManager::GetLogger(const rt::Type& type) { return CurrentFactory()->GetLogger(type); }

rt::Ref<ILog> LogManager::GetLogger(const std::string& name) { return CurrentFactory()->GetLogger(name); }

void LogManager::Registry(const rt::Ref<ILogFactory>& factory) {
  std::lock_guard guard(factoryLock);
  if (_factory && _factory != factory) throw rt::Exception("Don't register log factory many times");
  _factory = factory;
}

}  // namespace Kestrum::Log
