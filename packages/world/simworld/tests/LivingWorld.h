#pragma once
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld::Test {

// Makes entities from templates in content text.
class TextTemplates : public rt::Object, public virtual IEntityProvider {
  RT_LOCAL_OBJECT(TextTemplates, IEntityProvider)
  ~TextTemplates() override;
  void Add(const std::string& entityId, const std::string& text);
  rt::Ref<SWEntity> LoadEntity(std::string id, std::string variantId) override;
  rt::Task<rt::Ref<SWEntity>> LoadEntityAsync(std::string id, std::string variantId, rt::CancelToken) override;
  rt::Ref<EntitProviderInfo> GetInfo(const std::string&, const std::string&) const override { return nullptr; }

 private:
  std::map<std::string, rt::Ref<rt::SceneObject>> _templates;
};

// A whole simulated world, with saves of its own, that can end and begin again.
class LivingWorld {
 public:
  LivingWorld();
  ~LivingWorld() { End(); }
  void Begin();
  // Waits until the last stage and entity have gone.
  void End();
  void Restart() {
    End();
    Begin();
  }
  // Puts the objects that the text describes into the scene.
  rt::Ref<rt::SceneObject> Place(const std::string& text);
  rt::Ref<SWEntity> Find(uint32_t instanceId) const;
  // The common events of all entities, as "OnAttach cup", with the entity id.
  std::vector<std::string> TakeEvents() { return std::exchange(_events, {}); }

  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders app;
  rt::Ref<TextTemplates> templates = rt::New<TextTemplates>();

 private:
  std::vector<std::string> _events;
};

}  // namespace Kestrum::Nimbo::SimWorld::Test
