#pragma once
#include "engine/physics/Collider.h"
#include "world/simworld/tests/LivingWorld.h"

namespace Kestrum::Nimbo::SimWorld::Test {

// A running world with the stage "hall", for entities that a test puts together itself.
struct EntityWorld : LivingWorld {
  explicit EntityWorld(PersistenceMethod method = PersistenceMethod::None) { Start(method); }
  void Start(PersistenceMethod method) {
    Begin();
    stage = PlaceStage("hall", method);
  }

  // A unit cube that stands on its pivot.
  static rt::Ref<SWEntity> MakeAsleep(const char* name, rt::Vector3 position = {}) {
    auto object = rt::New<rt::SceneObject>(name);
    object->SetActive(false);
    object->GetTransform()->SetPosition(position);
    object->AddComponent<rt::BoxCollider>()->SetCenter({0, 0.5f, 0});
    auto entity = object->AddComponent<SWEntity>();
    entity->SetIdentity(name, "");
    entity->entityConf = rt::New<EntityConf>();
    return entity;
  }
  static rt::Ref<SWEntity> Wake(const rt::Ref<SWEntity>& entity) {
    entity->GetSceneObject()->SetActive(true);
    entity->TryInitialize({});
    return entity;
  }

  rt::Ref<SimWorldStage> stage;
};

}  // namespace Kestrum::Nimbo::SimWorld::Test
