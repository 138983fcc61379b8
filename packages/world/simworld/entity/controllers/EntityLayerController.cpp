/*
 * Works out which layer the objects of an entity lie on when layers can be pushed over its own. A
 * push or pop changes the stack of one controller and then refreshes the entities in its owner's
 * subtree. Each of them looks upwards for a setting that reaches it and lays that over its own
 * objects. The layer it had before waits in _covered, so SetLayer changes only that memory while a
 * cover lasts, and the value is written back once the cover is gone.
 */
#include "world/simworld/entity/controllers/EntityLayerController.h"

#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/settings/PhysicsSettings.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityLayerConf, RT_BASES(IEntityConfSection), STOWBIN_RECORD, STOWBIN_TAG(IEntityConfSection, 13),
         STOWBIN_FIELD(0, useCustomLayer), STOWBIN_FIELD(1, useCustomIgnoreLayer), STOWBIN_FIELD(2, raycastPriority),
         STOWBIN_FIELD(3, customLayer), STOWBIN_FIELD(4, customIgnoreLayer), STOWBIN_FIELD(5, priorityOffset));
RT_CLASS(EntityLayerController, RT_BASES(EntityControllerBase));

namespace {

int Resolve(int depth) { return depth < 0 ? PhysicsSettings::GetCurrent()->depthOfSetLayer : depth; }

}  // namespace

void EntityLayerController::SetLayer(int layer, int depth) {
  if (_covered)
    _covered->layer = layer;
  else
    EntitySetLayerRecursively(GetOwnerEntity()->GetTransform(), layer, Resolve(depth), ChangeType::Set);
}

void EntityLayerController::PushLayerSetting(int layer, int depth) {
  _settings.push_back({layer, depth});
  RefreshAll();
}

void EntityLayerController::PopLayerSetting() {
  if (_settings.empty()) return;
  _settings.pop_back();
  RefreshAll();
}

// Entities below the owner keep no link to the setting that covers them, so each one has to search
// again whenever the stack here changes.
void EntityLayerController::RefreshAll() {
  const rt::Ref<SWEntity> owner = GetOwnerEntity();
  if (!owner) return;
  for (const rt::Ref<SWEntity>& entity : owner->GetComponentsInChildren<SWEntity>(true))
    if (const auto layers = entity->GetController<EntityLayerController>()) layers->Refresh();
}

std::optional<EntityLayerController::LayerSetting> EntityLayerController::FindCover() const {
  int level = 0;
  // The level counts the steps up from this entity, which itself is level 0. With a depth of 3
  // pushed two levels up, 3 - 2 = 1 is left, so only this object is covered. Three levels up, 3 >
  // 3 fails and the search goes on above. A negative depth reaches any level and isn't shortened
  // by the distance.
  for (rt::Ref<rt::Transform> place = GetOwnerEntity()->GetTransform(); place; place = place->GetParent(), ++level) {
    const rt::Ref<SWEntity> entity = place->GetComponent<SWEntity>();
    const auto layers = entity ? entity->GetController<EntityLayerController>() : nullptr;
    if (!layers || layers->_settings.empty()) continue;
    // Only the last setting pushed on a controller counts here.
    const LayerSetting& cover = layers->_settings.back();
    if (cover.depth < 0 || cover.depth > level)
      return LayerSetting{cover.layer, cover.depth < 0 ? Resolve(cover.depth) : cover.depth - level};
  }
  return std::nullopt;
}

void EntityLayerController::Refresh() {
  const rt::Ref<SWEntity> owner = GetOwnerEntity();
  if (!owner) return;
  if (const std::optional<LayerSetting> cover = FindCover()) {
    // The own layer is read only when a cover begins. Later the object already carries the
    // covering layer, which would be remembered as its own.
    if (!_covered) _covered = {owner->GetSceneObject()->GetLayer(), 0};
    // Keeps the greatest depth of all covers so far. After covers of 3 and then 1 it is still 3,
    // so the final write reaches what the deeper one changed.
    _covered->depth = std::max(_covered->depth, cover->depth);
    EntitySetLayerRecursively(owner->GetTransform(), cover->layer, cover->depth, ChangeType::Push);
  } else if (const auto own = std::exchange(_covered, std::nullopt)) {
    EntitySetLayerRecursively(owner->GetTransform(), own->layer, own->depth, ChangeType::Pop);
  }
}

void EntityLayerController::EntitySetLayerRecursively(const rt::Ref<rt::Transform>& trans, int layer, int depth,
                                                      ChangeType type) {
  // With a depth of 2 this object and its children are written: the children get 1, and theirs get
  // 0 and end here. A negative depth would end here too, so it must be resolved before the call.
  if (depth < 1) return;
  trans->GetSceneObject()->SetLayer(layer);
  // Walks a copy, so that a change to the child list during the loop can't invalidate the
  // iteration.
  for (const rt::Ref<rt::Transform>& child : std::vector(trans->GetChildren())) {
    const rt::Ref<SWEntity> entity = child->GetComponent<SWEntity>();
    if (!entity) {
      EntitySetLayerRecursively(child, layer, depth - 1, type);
      continue;
    }
    // What covers an entity is found by each one itself.
    if (type != ChangeType::Set || entity->GetLifeTimeState() <= EntityLifeTimeState::DoneAssemble) continue;
    // The depth passed on is at least 0, so the child never takes it for the negative value that
    // means the settings.
    if (const auto own = entity->GetController<EntityLayerController>()) own->SetLayer(layer, depth - 1);
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
