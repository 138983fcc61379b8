#include "world/simworld/serializing/EntityPersistenceProcessor.h"

#include "engine/core/Describe.h"
#include "saving/stowbin-hybrid/Marks.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::ICustomPersistenceConf, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(Kestrum::Nimbo::SimWorld::IEntityPersistencePU);
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityPersistenceProcessor, RT_BASES(Kestrum::Nimbo::SimWorld::IProcessor));
