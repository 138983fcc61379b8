#pragma once
#include <gtest/gtest.h>

#include "engine/scene/SceneManager.h"
#include "engine/scene/content/DataAsset.h"
#include "engine/scene/content/SceneReader.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/CommonEntityLifeCycleMan.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld::Test {

using Lines = std::vector<std::string>;

// Templates for a provider, by entity id. Each is an object with an entity, whose fields are given as text.
class WrittenTemplates : public rt::Object, public rt::AssetResolver {
 public:
  RT_LOCAL_OBJECT(WrittenTemplates, rt::AssetResolver)
  ~WrittenTemplates() override {
    for (const auto& [id, object] : _objects) rt::DestroyImmediate(object);
  }
  void Add(const std::string& id, const std::string& fields, const std::string& rest = "") {
    rt::ContentText text(
        "object " + id + "\n  Kestrum.Nimbo.SimWorld.SWEntity\n    _entityId: " + id + "\n" + fields + rest, id);
    for (const auto& problem : text.GetProblems()) ADD_FAILURE() << id << ":" << problem.line << " " << problem.text;
    _objects[id] = rt::SceneReader(text, nullptr).ReadObjects().at(0);
    _entries += "    - !Kestrum.Nimbo.SimWorld.EntitProviderInfo\n      entityId: " + id + "\n      entityPrefab: @\"" +
                id + "\"\n";
  }
  rt::Ref<SimpleEntityProvider> MakeProvider() {
    return rt::Cast<SimpleEntityProvider>(rt::DataAsset::Load(
        rt::ContentText("Kestrum.Nimbo.SimWorld.SimpleEntityProvider entities\n  _entities:\n" + _entries, "entities"),
        this));
  }
  rt::Ref<rt::EngineObject> Resolve(std::string_view address, const rt::Type&) override {
    auto found = _objects.find(std::string(address));
    return found == _objects.end() ? nullptr : found->second;
  }
  std::string GetAddress(rt::EngineObject&) override { return ""; }

 private:
  std::map<std::string, rt::Ref<rt::SceneObject>> _objects;
  std::string _entries;
};

// A whole world, with the usual life cycle and a provider for the templates. It has folders of its own, so that what it
// saves is there after a restart.
class PlayedWorld : public testing::Test {
 protected:
  ~PlayedWorld() override { End(); }
  // Is called when the templates are there.
  void Begin() {
    SimWorldMan::RunSetupProcedure(rt::New<SetupOptions>(), nullptr, [this](rt::Ref<SetupOptions>) {
      SimWorldMan::SetInstance(rt::Ref<IEntityLifeCycleMan>(rt::New<CommonEntityLifeCycleMan>()));
      SimWorldMan::SetInstance(rt::Ref<IEntityProvider>(templates->MakeProvider()));
      OnSetup();
    });
  }
  void End() {
    SimWorldMan::TearDown();
    loop.Step();
    rt::SceneManager::Reset();
  }
  void Restart() {
    End();
    Begin();
  }
  virtual void OnSetup() {}
  rt::Ref<SWEntity> Spawn(const std::string& id, rt::Vector3 position = {}) {
    EntitySpawnOptions options;
    options.transformData = rt::New<EntityTransformData>(position, rt::Quaternion::Identity(), rt::Vector3::One());
    return SimWorldMan::GetEntitySpawner()->SpawnById(id, "", options);
  }

  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<WrittenTemplates> templates = rt::New<WrittenTemplates>();
};

}  // namespace Kestrum::Nimbo::SimWorld::Test
