#pragma once
#include "world/simworld/Processors.h"

// For games that keep entities in a way of their own. The world itself has no such way.
namespace Kestrum::Nimbo::SimWorld {

// A union for what authors say about it.
class ICustomPersistenceConf : public virtual rt::Interface {
  RT_INTERFACE(ICustomPersistenceConf)
};

// Reads the entities' records.
class IEntityPersistencePU : public virtual rt::Interface {
  RT_INTERFACE(IEntityPersistencePU)
  virtual rt::Ref<EntityData> DeserializeEntity(const std::string& entityId) = 0;
};

// The table of such units.
class EntityPersistenceProcessor : public BaseCentralProcessor<EntityPersistenceProcessor, IEntityPersistencePU> {
  RT_OBJECT(EntityPersistenceProcessor)
};

}  // namespace Kestrum::Nimbo::SimWorld
