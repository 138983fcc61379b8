#pragma once
#include <gtest/gtest.h>

#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/stage/SimWorldStage.h"

namespace Kestrum::Nimbo::SimWorld::Test {

using Lines = std::vector<std::string>;

// Two slots for one child each, among the sections of an entity's configuration, and the objects that they need below
// the entity's.
inline const std::string kTwoSlots = R"(        - !Kestrum.Nimbo.SimWorld.Slots.SlotGroupConf
          slots:
            - ioConf: !Kestrum.Nimbo.SimWorld.Slots.BasicSlotIOConf
                transform: &left
                maxChildCount: 1
            - ioConf: !Kestrum.Nimbo.SimWorld.Slots.BasicSlotIOConf
                transform: &right
                maxChildCount: 1
)";
inline const std::string kLeftAndRight = "  object Left &left\n  object Right &right\n";

// Makes entities from templates in content text.
class TextTemplates : public rt::Object, public virtual IEntityProvider, public rt::AssetResolver {
  RT_LOCAL_OBJECT(TextTemplates, IEntityProvider, rt::AssetResolver)
  ~TextTemplates() override;
  // The text holds an object with an entity.
  void Add(const std::string& entityId, const std::string& text);
  // The same from the fields of the entity, and from what lies beside or below it.
  void AddEntity(const std::string& entityId, const std::string& fields, const std::string& rest = "");
  rt::Ref<SWEntity> LoadEntity(std::string id, std::string variantId) override;
  rt::Task<rt::Ref<SWEntity>> LoadEntityAsync(std::string id, std::string variantId, rt::CancelToken) override;
  rt::Ref<EntitProviderInfo> GetInfo(const std::string&, const std::string&) const override { return nullptr; }

  // Returns the provider that games have, with the templates of this moment.
  rt::Ref<SimpleEntityProvider> MakeProvider();
  rt::Ref<rt::EngineObject> Resolve(std::string_view address, const rt::Type&) override;
  std::string GetAddress(rt::EngineObject&) override { return ""; }

 private:
  std::map<std::string, rt::Ref<rt::SceneObject>, std::less<>> _templates;
};

// A whole simulated world, with saves of its own, that can end and begin again.
class LivingWorld {
 public:
  LivingWorld();
  virtual ~LivingWorld();
  void Begin();
  // Waits until the last stage and entity have gone.
  void End();
  void Restart() {
    End();
    Begin();
  }
  // Is called while the world begins, for what a test brings along.
  virtual void OnSetup() {}

  // Puts the objects that the text describes into the scene.
  rt::Ref<rt::SceneObject> Place(const std::string& text);
  rt::Ref<SimWorldStage> PlaceStage(const std::string& name, PersistenceMethod method = PersistenceMethod::ToFile);
  rt::Ref<SWEntity> Spawn(const std::string& id, rt::Vector3 position = {});
  rt::Ref<SWEntity> Find(uint32_t instanceId) const;
  // The common events of all entities, as "OnAttach cup", with the entity id.
  Lines TakeEvents() { return std::exchange(_events, {}); }

  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<TextTemplates> templates = rt::New<TextTemplates>();

 private:
  Lines _events;
};

}  // namespace Kestrum::Nimbo::SimWorld::Test
