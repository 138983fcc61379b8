#pragma once
#include <string>

#include "engine/core/Object.h"

namespace Kestrum::App::Util {

class IBootstrapper : public rt::Interface {
 public:
  RT_INTERFACE(IBootstrapper)
  virtual void Execute() = 0;
};

// The start-up actions of the 2D services, by name. The launch fills the table; each service runs its own action when
// it is first used. Main thread only.
class Bootstrapper {
 public:
  static constexpr int INITIALIZE_EXECUTION_ORDER = -2021;

  // A second one of a name replaces the first.
  static void AddBootstrapper(const std::string& moduleName, rt::Ref<IBootstrapper> bootstrapper);
  // Returns false when there is no such action or it throws, which is logged.
  static bool Execute(const std::string& moduleName);
  static void ClearEverything();
};

// What a facade calls before each use.
class InitUtil {
 public:
  // Runs the module's action unless the flag is set, and sets it on success. A failed one runs again at the next use.
  static bool CheckInit(bool& initialized, const std::string& moduleName);
  // Logs an error when the start-up has left a service absent.
  template <class T>
  static void CheckNull(const T& object, const std::string& moduleName, const std::string& fieldName) {
    if (!object) ReportNull(moduleName, fieldName);
  }

 private:
  static void ReportNull(const std::string& moduleName, const std::string& fieldName);
};

}  // namespace Kestrum::App::Util
