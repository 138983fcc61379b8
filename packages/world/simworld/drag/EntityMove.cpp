#include "world/simworld/drag/EntityMove.h"

#include "saving/stowbin-hybrid/Marks.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::EntityMoveControllerBase,
         RT_BASES(Kestrum::Nimbo::SimWorld::EntityControllerBase));
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityMoveConf,
         RT_BASES(Kestrum::Nimbo::SimWorld::ICreateEntityControllerSimple),
         RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
