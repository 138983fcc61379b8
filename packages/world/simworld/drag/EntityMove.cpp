#include "world/simworld/drag/EntityMove.h"

#include "saving/stowbin-hybrid/Marks.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityMoveControllerBase, RT_BASES(EntityControllerBase));
RT_CLASS(EntityMoveConf, RT_BASES(ICreateEntityControllerSimple), RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));

}  // namespace Kestrum::Nimbo::SimWorld
