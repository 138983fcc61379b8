#include "world/simworld/entity/controllers/EntityLayerController.h"

#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/settings/PhysicsSettings.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::EntityLayerConf, RT_BASES(Kestrum::Nimbo::SimWorld::IEntityConfSection),
         STOWBIN_RECORD, STOWBIN_TAG(Kestrum::Nimbo::SimWorld::IEntityConfSection, 13),
         STOWBIN_FIELD(0, useCustomLayer), STOWBIN_FIELD(1, useCustomIgnoreLayer), STOWBIN_FIELD(2, raycastPriority),
         STOWBIN_FIELD(3, customLayer), STOWBIN_FIELD(4, customIgnoreLayer), STOWBIN_FIELD(5, priorityOffset));
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityLayerController, RT_BASES(Kestrum::Nimbo::SimWorld::EntityControllerBase));

namespace Kestrum::Nimbo::SimWorld {

void EntityLayerController::SetLayer(int layer, int depth) { Change(layer, depth, ChangeType::Set); }

void EntityLayerController::PushLayerSetting(int layer, int depth) {
  _settings.push_back({GetOwnerEntity()->GetSceneObject()->GetLayer(), depth});
  Change(layer, depth, ChangeType::Push);
}

void EntityLayerController::PopLayerSetting() {
  if (_settings.empty()) return;
  const LayerSetting last = _settings.back();
  _settings.pop_back();
  Change(last.layer, last.depth, ChangeType::Pop);
}

void EntityLayerController::Change(int layer, int depth, ChangeType type) {
  if (depth < 0) depth = PhysicsSettings::GetCurrent()->depthOfSetLayer;
  EntitySetLayerRecursively(GetOwnerEntity()->GetTransform(), layer, depth, type);
}

void EntityLayerController::EntitySetLayerRecursively(const rt::Ref<rt::Transform>& trans, int layer, int depth,
                                                      ChangeType type) {
  if (depth < 1) return;
  trans->GetSceneObject()->SetLayer(layer);
  for (const rt::Ref<rt::Transform>& child : std::vector(trans->GetChildren())) {
    const rt::Ref<SWEntity> entity = child->GetComponent<SWEntity>();
    if (!entity) {
      EntitySetLayerRecursively(child, layer, depth - 1, type);
      continue;
    }
    const EntityLifeTimeState state = entity->GetLifeTimeState();
    if (state <= EntityLifeTimeState::DoneAssemble || state == EntityLifeTimeState::Destroyed) continue;
    const rt::Ref<EntityLayerController> own = entity->GetController<EntityLayerController>();
    switch (type) {
      case ChangeType::Set: own->SetLayer(layer, depth - 1); break;
      case ChangeType::Push: own->PushLayerSetting(layer, depth - 1); break;
      case ChangeType::Pop: own->PopLayerSetting(); break;
      default: throw rt::NotSupportedException("type");
    }
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
