#pragma once
#include "app-3d/hotfix-core/AssemblyBehaviour.h"

namespace Hotfix::Core {

// The entry class of code that stays loaded when its game is left.
class DaemonAssemblyBehaviour : public AssemblyBehaviour {
  RT_OBJECT(DaemonAssemblyBehaviour)
 public:
  rt::Task<> Startup(std::string appId, rt::Box launchOptions) override;
  void Destory() override;
};

}  // namespace Hotfix::Core
