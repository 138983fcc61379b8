/*
 * Describes the block mediator's type, with BaseMediator as its base.
 */
#include "app-3d/hotfix-core/mvc/BlockMediator.h"

#include "engine/core/Describe.h"

RT_CLASS(Hotfix::Core::BlockMediator, RT_BASES(Hotfix::Core::BaseMediator));
