#pragma once
#include "world/simworld/entity/ControllerConf.h"

namespace Kestrum::Nimbo::SimWorld {

// Which layers the entity's objects have: one in which rays find it, and one in which they don't.
class EntityLayerConf : public rt::Object, public virtual IEntityConfSection {
  RT_OBJECT(EntityLayerConf)
  bool useCustomLayer = false;
  bool useCustomIgnoreLayer = false;
  // This and the offset are stored only. Rays go by those of the EntityConf.
  EntityRaycastPriority raycastPriority = EntityRaycastPriority::Normal;
  int32_t customLayer = 0;
  int32_t customIgnoreLayer = 0;
  int32_t priorityOffset = 0;
};

// Sets the layer of the entity's object and of what hangs below it. A depth of 1 means the object alone; one below 0
// stands for that of the physics settings. Entities below it take part with their own controllers.
//
// A pushed layer covers the entity's own, and that of every entity which lies in it, for as long as it does. With a depth
// of its own it reaches no further down than that.
class EntityLayerController : public EntityControllerBase {
  RT_OBJECT(EntityLayerController)
  explicit EntityLayerController(const rt::Ref<SWEntity>& entity) : EntityControllerBase(entity) {}

  void SetLayer(int layer, int depth);
  void PushLayerSetting(int layer, int depth);
  void PopLayerSetting();
  // Looks again which layer is in force, after the entity or one above it has got another parent.
  void Refresh();
  void OnSelfInitialized() override { Refresh(); }

 protected:
  enum class ChangeType { Set = 0, Push = 1, Pop = 2 };
  virtual void EntitySetLayerRecursively(const rt::Ref<rt::Transform>& trans, int layer, int depth, ChangeType type);

 private:
  struct LayerSetting {
    int layer;
    int depth;
  };
  // Returns the pushed layer that covers the entity's own, with how far down it does, or none.
  std::optional<LayerSetting> FindCover() const;
  void RefreshAll();

  std::vector<LayerSetting> _settings;
  std::optional<LayerSetting> _covered;  // the entity's own layer, and how far down it is covered
};

}  // namespace Kestrum::Nimbo::SimWorld
