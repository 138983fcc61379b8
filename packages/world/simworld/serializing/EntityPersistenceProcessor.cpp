/*
 * Registers with the runtime the types through which a game can bring its own way of reading
 * entities' records.
 */
#include "world/simworld/serializing/EntityPersistenceProcessor.h"

#include "engine/core/Describe.h"
#include "saving/stowbin-hybrid/Marks.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(ICustomPersistenceConf, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(IEntityPersistencePU);
RT_CLASS(EntityPersistenceProcessor, RT_BASES(IProcessor));

}  // namespace Kestrum::Nimbo::SimWorld
