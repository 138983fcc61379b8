#pragma once
#include "world/simworld/entity/ControllerConf.h"

namespace Kestrum::Nimbo::SimWorld {

// Lets the entities go that its entity is packed around, and ends the entity.
class EntityWrapperController : public EntityControllerBase {
  RT_OBJECT(EntityWrapperController)
  explicit EntityWrapperController(rt::Ref<SWEntity> entity);

  // Gives each of them the state, or the configured one for an empty text, save those that find room in the slot where
  // the wrapper sat.
  void Unwrap(std::string_view state);
  void Unwrap() { Unwrap({}); }

  void OnSelfInitialized() override;

 private:
  rt::Ref<class EntityWrapperConf> _conf;
  bool _initialized = false;
};

// Makes an entity a package of others, which lie below it in the scene.
class EntityWrapperConf : public EntityConfCreateController<EntityWrapperController> {
  RT_OBJECT(EntityWrapperConf)

  bool unwrapOnInitialize = true;
  bool ignoreRequestsBeforeInitialized = true;
  // The entities go into the slot where the wrapper sits, if it sits in one.
  bool syncParent = true;
  RecordText stateOnUnwrap = "Settle";
  rt::Ref<rt::Transform> childContainer;  // the entity's own transform where there is none
};

}  // namespace Kestrum::Nimbo::SimWorld
