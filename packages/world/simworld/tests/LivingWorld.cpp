#include "world/simworld/tests/LivingWorld.h"

#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/entity/CommonEntityLifeCycleMan.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySignals.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

rt::Ref<rt::SceneObject> Read(const std::string& text) {
  const rt::ContentText content(text, "world.scene");
  for (const auto& problem : content.GetProblems())
    ADD_FAILURE() << problem.text << " in line " << problem.line << " of\n" << text;
  return rt::SceneReader(content, nullptr).ReadObjects().at(0);
}

}  // namespace

TextTemplates::~TextTemplates() {
  for (const auto& [id, each] : _templates) rt::DestroyImmediate(each);
}

void TextTemplates::Add(const std::string& entityId, const std::string& text) {
  rt::Ref<rt::SceneObject>& each = _templates[entityId];
  if (each) rt::DestroyImmediate(each);
  each = Read(text);
}

void TextTemplates::AddEntity(const std::string& entityId, const std::string& fields, const std::string& rest) {
  Add(entityId,
      "object " + entityId + "\n  Kestrum.Nimbo.SimWorld.SWEntity\n    _entityId: " + entityId + "\n" + fields + rest);
}

rt::Ref<SWEntity> TextTemplates::LoadEntity(std::string id, std::string) {
  const auto found = _templates.find(id);
  if (found == _templates.end()) throw rt::NullReferenceException("no template " + id);
  return rt::Copy(found->second)->GetComponent<SWEntity>();
}

rt::Task<rt::Ref<SWEntity>> TextTemplates::LoadEntityAsync(std::string id, std::string variantId, rt::CancelToken) {
  co_return LoadEntity(id, variantId);
}

rt::Ref<SimpleEntityProvider> TextTemplates::MakeProvider() {
  std::string text = "Kestrum.Nimbo.SimWorld.SimpleEntityProvider entities\n  _entities:\n";
  for (const auto& [id, each] : _templates) text += "    - {entityId: " + id + " entityPrefab: @\"" + id + "\"}\n";
  return rt::Cast<SimpleEntityProvider>(rt::DataAsset::Load(rt::ContentText(text, "entities"), this));
}

rt::Ref<rt::EngineObject> TextTemplates::Resolve(std::string_view address, const rt::Type&) {
  const auto found = _templates.find(address);
  return found == _templates.end() ? nullptr : found->second;
}

LivingWorld::LivingWorld() {
  Quillfox::SignalBus::ProbeWeak(
      "SimWorld/EntityEvent/Common/#", templates, [this](const Quillfox::SignalTopicInfo& topic) {
        const rt::Ref<SWEntity> entity = Find(EntitySignalHelper::GetInstanceId(topic));
        _events.push_back(EntitySignalHelper::GetEventName(topic) + " " + (entity ? entity->GetEntityId() : "?"));
      });
}

LivingWorld::~LivingWorld() {
  End();
  rt::SceneManager::Reset();
}

void LivingWorld::Begin() {
  SimWorldMan::RunSetupProcedure(rt::New<SetupOptions>(), nullptr, [this](rt::Ref<SetupOptions>) {
    SimWorldMan::SetInstance(rt::Ref<IEntityLifeCycleMan>(rt::New<CommonEntityLifeCycleMan>()));
    SimWorldMan::SetInstance(rt::Ref<IEntityProvider>(templates));
    OnSetup();
  });
}

void LivingWorld::End() {
  if (SimWorldMan::GetState() == LifeCycleState::NotInitialized) return;
  SimWorldMan::RequestTearDown();
  EXPECT_TRUE(loop.RunUntil([] { return SimWorldMan::GetState() == LifeCycleState::NotInitialized; }));
  loop.Step();
}

rt::Ref<rt::SceneObject> LivingWorld::Place(const std::string& text) {
  const rt::Ref<rt::SceneObject> read = Read(text);
  const rt::Ref<rt::SceneObject> placed = rt::Copy(read);
  rt::DestroyImmediate(read);
  return placed;
}

rt::Ref<SimWorldStage> LivingWorld::PlaceStage(const std::string& name, PersistenceMethod method) {
  return Place("object " + name + "\n  Kestrum.Nimbo.SimWorld.SimWorldStage\n    _stageName: " + name +
               "\n    _persistenceMethod: " + std::string(rt::EnumName(method)) + "\n")
      ->GetComponent<SimWorldStage>();
}

rt::Ref<SWEntity> LivingWorld::Spawn(const std::string& id, rt::Vector3 position) {
  EntitySpawnOptions options;
  options.transformData = rt::New<EntityTransformData>(position, rt::Quaternion::Identity(), rt::Vector3::One());
  return SimWorldMan::GetEntitySpawner()->SpawnById(id, "", options);
}

rt::Ref<SWEntity> LivingWorld::Find(uint32_t instanceId) const {
  const rt::Ref<EntityRegistry> registry = SimWorldMan::GetEntityRegistry();
  return registry ? registry->GetEntity(instanceId) : nullptr;
}

}  // namespace Kestrum::Nimbo::SimWorld::Test
