#pragma once
#include <string>

#include "engine/core/Object.h"

namespace ZQV {

// How every facade starts its service on first use:
//
//   bool TempData::CheckInit() {
//     if (InitUtil::CheckInit(_initialized, "TempData")) InitUtil::CheckNull(_provider, "TempData", "_provider");
//     return _initialized;
//   }
//   bool TempData::Has(const std::string& key) { return CheckInit() && _provider && _provider->Has(key); }
class InitUtil {
 public:
  // Runs the service's start-up action unless it has succeeded before; a failed one is tried again by the next call.
  static bool CheckInit(bool& initialized, const char* moduleName) {
    return initialized || Start(initialized, moduleName);
  }
  // Reports what the start-up should have put in place.
  template <class T>
  static void CheckNull(const rt::Ref<T>& object, const char* moduleName, const char* fieldName) {
    if (!object) [[unlikely]]
      ReportNull(moduleName, fieldName);
  }
  // Puts in place what the service uses, unless somebody else has.
  template <class T>
  static void SetIfAbsent(rt::Ref<T>& place, rt::Ref<T> object) {
    if (!place) place = std::move(object);
  }

 private:
  static bool Start(bool& initialized, const char* moduleName);
  static void ReportNull(const char* moduleName, const char* fieldName);
};

}  // namespace ZQV
