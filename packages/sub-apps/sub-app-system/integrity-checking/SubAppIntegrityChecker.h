#pragma once
#include <exception>
#include <string>

#include "engine/core/Object.h"

namespace Kestrum::Nimbo::SubAppSys::IntegiryChecking {

// A check of a sub-app's installed files that is under way, or over.
class ICheckProcess : public rt::Interface {
 public:
  RT_INTERFACE(ICheckProcess)
  virtual const std::string& GetAppId() const = 0;
  virtual float GetProgress() const = 0;
  virtual bool IsDone() const = 0;
  virtual int32_t GetNumFileRepaired() const = 0;
  // What ended it, if anything did.
  virtual std::exception_ptr GetException() const = 0;
  virtual void Stop() = 0;
};

class ICheckProvider : public rt::Interface {
 public:
  RT_INTERFACE(ICheckProvider)
  // Starts a check. None when there can be none.
  virtual rt::Ref<ICheckProcess> CreateChecker(const std::string& appId) = 0;
};

// Starts the checks of installed files, at most one at a time for each sub-app:
//
//   auto check = SubAppIntegrityChecker::Check("hall");
//   ... check->IsDone(), check->GetProgress(), check->GetException() ...
class SubAppIntegrityChecker {
 public:
  static void SetCheckProvider(rt::Ref<ICheckProvider> provider);
  // The one that is under way, else a new one. NullReferenceException when no provider can make one.
  static rt::Ref<ICheckProcess> Check(const std::string& appId);
  static void ClearEverything();
};

}  // namespace Kestrum::Nimbo::SubAppSys::IntegiryChecking
