#pragma once
#include "engine/core/Object.h"

namespace App::Main {

class AppStartupster;

// Decides what one kind of app starts up, and what it does last.
class ILaunchProcedure : public rt::Interface {
 public:
  RT_INTERFACE(ILaunchProcedure)
  virtual void Build(const rt::Ref<AppStartupster>& startupster) = 0;
  virtual void Launch() = 0;
};

}  // namespace App::Main
