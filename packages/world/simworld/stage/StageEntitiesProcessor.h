#pragma once
#include "world/simworld/Processors.h"
#include "world/simworld/entity/EntityRegistry.h"

namespace Kestrum::Nimbo::SimWorld {

// The world's entities by the stage that their data names.
class StageEntitiesProcessor : public SingletonProcessor<StageEntitiesProcessor> {
  RT_OBJECT(StageEntitiesProcessor)
  StageEntitiesProcessor();

  // Tells whether the stage has ever had an entity, and yields its group.
  bool TryGetGroup(const std::string& stageName, rt::Ref<EntityGroup>& group) const;
  // Returns an empty group for a stage that never had one.
  rt::Ref<EntityGroup> GetGroup(const std::string& stageName) const { return _entitiesGroupSet->GetGroup(stageName); }
  // To be called when the entity's data names another stage.
  void RefreshEntity(const rt::Ref<SWEntity>& ent) { _entitiesGroupSet->Refresh(ent); }

 protected:
  void OnDispose() override;

 private:
  const rt::Ref<EntityRegistry::GroupSet<std::string>> _entitiesGroupSet;
};

}  // namespace Kestrum::Nimbo::SimWorld
