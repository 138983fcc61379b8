#pragma once
#include "engine/physics/Collider.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/CommonEntityLifeCycleMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/stage/SimWorldStage.h"

namespace Kestrum::Nimbo::SimWorld::Test {

// A running world for tests that need entities as they are in games.
struct EntityWorld {
  explicit EntityWorld(PersistenceMethod method = PersistenceMethod::None) { Start(method); }
  ~EntityWorld() { End(); }
  void Start(PersistenceMethod method) {
    SimWorldMan::RunSetupProcedure(rt::New<SetupOptions>(), nullptr, [](rt::Ref<SetupOptions>) {
      SimWorldMan::SetInstance(rt::Ref<IEntityLifeCycleMan>(rt::New<CommonEntityLifeCycleMan>()));
    });
    auto object = rt::New<rt::SceneObject>("hall");
    object->SetActive(false);
    stage = object->AddComponent<SimWorldStage>();
    SimWorldStage::StaticType().FindField("_stageName")->Set(&*stage, std::string("hall"));
    SimWorldStage::StaticType().FindField("_persistenceMethod")->Set(&*stage, method);
    object->SetActive(true);
  }
  void End() {
    SimWorldMan::TearDown();
    rt::SceneManager::Reset();
  }

  // A unit cube that stands on its pivot.
  static rt::Ref<SWEntity> MakeAsleep(const char* name, rt::Vector3 position = {}) {
    auto object = rt::New<rt::SceneObject>(name);
    object->SetActive(false);
    object->GetTransform()->SetPosition(position);
    object->AddComponent<rt::BoxCollider>()->center = {0, 0.5f, 0};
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

  test::TempAppFolders folders;
  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<SimWorldStage> stage;
};

}  // namespace Kestrum::Nimbo::SimWorld::Test
