#pragma once
#include "app-3d/hotfix-core/mvc/BaseMediator.h"
#include "app-3d/hotfix-core/mvc/CoreFacade.h"

namespace Hotfix::Core {

// A piece of logic with proxies and commands of its own, which another mediator uses: RegisterBlock<Basket>(view). It
// is made without arguments.
class BlockMediator : public BaseMediator {
  RT_OBJECT(BlockMediator)
 public:
  virtual Proxies RegisterProxies() = 0;
  virtual CommandTypes RegisterCommandTypes() = 0;
};

}  // namespace Hotfix::Core
