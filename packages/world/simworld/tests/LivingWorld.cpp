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
  return rt::SceneReader(rt::ContentText(text, "world.scene"), nullptr).ReadObjects().at(0);
}

}  // namespace

TextTemplates::~TextTemplates() {
  for (const auto& [id, each] : _templates) rt::DestroyImmediate(each);
}

void TextTemplates::Add(const std::string& entityId, const std::string& text) { _templates[entityId] = Read(text); }

rt::Ref<SWEntity> TextTemplates::LoadEntity(std::string id, std::string) {
  const auto found = _templates.find(id);
  if (found == _templates.end()) throw rt::NullReferenceException("no template " + id);
  return rt::Copy(found->second)->GetComponent<SWEntity>();
}

rt::Task<rt::Ref<SWEntity>> TextTemplates::LoadEntityAsync(std::string id, std::string variantId, rt::CancelToken) {
  co_return LoadEntity(id, variantId);
}

LivingWorld::LivingWorld() {
  Quillfox::SignalBus::ProbeWeak("SimWorld/EntityEvent/Common/#", templates,
                                 [this](const Quillfox::SignalTopicInfo& topic) {
                                   const rt::Ref<SWEntity> entity = Find(EntitySignalHelper::GetInstanceId(topic));
                                   _events.push_back(std::string(EntitySignalHelper::GetEventNameSpan(topic)) + " " +
                                                     (entity ? entity->GetEntityId() : "?"));
                                 });
  Begin();
}

void LivingWorld::Begin() {
  SimWorldMan::RunSetupProcedure(rt::New<SetupOptions>(), nullptr, [this](rt::Ref<SetupOptions>) {
    SimWorldMan::SetInstance(rt::Ref<IEntityLifeCycleMan>(rt::New<CommonEntityLifeCycleMan>()));
    SimWorldMan::SetInstance(rt::Ref<IEntityProvider>(templates));
  });
}

void LivingWorld::End() {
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

rt::Ref<SWEntity> LivingWorld::Find(uint32_t instanceId) const {
  const rt::Ref<EntityRegistry> registry = SimWorldMan::GetEntityRegistry();
  return registry ? registry->GetEntity(instanceId) : nullptr;
}

}  // namespace Kestrum::Nimbo::SimWorld::Test
