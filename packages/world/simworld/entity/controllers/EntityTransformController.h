#pragma once
#include "engine/math/Quaternion.h"
#include "world/simworld/entity/ControllerConf.h"
#include "world/simworld/entity/EntitySignals.h"

namespace Kestrum::Nimbo::SimWorld {

// Keeps the entity's place in its saved data: it is written when the entity settles, drops or changes its parent.
class EntityTransformController : public EntityControllerBase {
  RT_OBJECT(EntityTransformController)
  // NullReferenceException for an entity without data.
  explicit EntityTransformController(const rt::Ref<SWEntity>& entity);

  // Does nothing for an entity that is not saved.
  void SaveTransform();
  // Puts the entity where the data says; without data it stays.
  void InitializeByData(const rt::Ref<EntityTransformData>& transformData, bool useLocalSpace);

  void OnSelfInitialized() override;

 protected:
  void OnDispose() override;

 private:
  void OnStateTransition(const ::Quillfox::SignalTopicInfo& topic, const EntityStateTransitionSignal& signal);
  void SaveBelowParent(const rt::Ref<SWEntity>& entity, uint32_t parentId);
  static rt::Ref<EntityTransformData> GetOrMakeTransform(EntityChildData& link);
  rt::Ref<EntityData> _entData;
  const rt::Vector3 _firstPlace;  // of an entity of the scene, where its author has put it
};

// The turn and size to which the entity returns, and where it is held.
class TransformRegulationConf : public EntityConfCreateController<EntityTransformController> {
  RT_OBJECT(TransformRegulationConf)
  rt::Quaternion initRotation = rt::Quaternion::Identity();
  rt::Vector3 initScale = rt::Vector3::One();
  rt::Vector3 pivotOffset;

  rt::Vector3 GetPosition(rt::Vector3 position) const { return position + pivotOffset; }
  rt::Vector3 ReverseGetPosition(rt::Vector3 position) const { return position - pivotOffset; }
};

namespace EntityTransformExtensions {
void SaveTransform(const rt::Ref<SWEntity>& ent);
}

}  // namespace Kestrum::Nimbo::SimWorld
