#pragma once
#include "services-2d/log/DefaultLogFactory.h"

namespace Kestrum::Log {

// Where the 2D layers get their loggers. Usable on any thread.
//
//   LogManager::GetLogger<SubApp>()->Info("started");      LogManager::GetDefault()->SetLevel(Level::WARN);
class LogManager {
 public:
  RT_RECORD(LogManager)
  // Returns the built-in factory, also when another one is registered.
  static rt::Ref<DefaultLogFactory> GetDefault();

  static rt::Ref<ILog> GetLogger(const rt::Type& type);
  static rt::Ref<ILog> GetLogger(const std::string& name);
  template <class T>
  static rt::Ref<ILog> GetLogger() {
    return GetLogger(rt::TypeOf<T>());
  }

  // Lets this factory make all loggers from now on. Throws when a different one is registered already.
  static void Registry(const rt::Ref<ILogFactory>& factory);
};

}  // namespace Kestrum::Log
