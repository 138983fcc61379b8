/*
 * Runs OnInit before OnRegistered for a global mediator, and registers its blocks through
 * RegisterComBlock instead of for a scene, passing each to Keep and returning what that gives.
 */
#include "app-3d/hotfix-core/mvc/GlobalMediator.h"

#include "app-3d/hotfix-core/mvc/BlockMediator.h"
#include "app-3d/hotfix-core/mvc/MvcUtil.h"
#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(GlobalMediator, RT_BASES(BaseMediator));

void GlobalMediator::OnRegister() {
  OnInit();
  OnRegistered();
}
std::string GlobalMediator::RegisterBlock(const rt::Type& type, const rt::Ref<rt::Object>& view) {
  rt::Ref<BlockMediator> block = CreateBlockInstance(type, MakeBlockName(type), view);
  MvcUtil::RegisterComBlock(block);
  return Keep(block);
}

}  // namespace Hotfix::Core
