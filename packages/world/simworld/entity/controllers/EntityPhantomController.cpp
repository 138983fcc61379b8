/*
 * Shows a copy of the configured prefab at an entity. The first Show makes the copy, and later
 * calls reuse it, since Hide only switches it off. The configuration section is fetched once, in
 * the constructor.
 */
#include "world/simworld/entity/controllers/EntityPhantomController.h"

#include "engine/scene/content/Copy.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityPhantomControllerBase, RT_BASES(EntityControllerBase));
RT_CLASS(Entity3DPhantomController, RT_BASES(EntityPhantomControllerBase));
RT_CLASS(EntityPhantomConfBase, RT_BASES(IEntityConfSection), STOWBIN_FIELD(0, prefab));
RT_CLASS(Entity3DPhantomConf, RT_BASES(EntityPhantomConfBase, ICreateEntityControllerSimple), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityConfSection, 2), STOWBIN_FIELD(1, offset));

Entity3DPhantomController::Entity3DPhantomController(const rt::Ref<SWEntity>& entity)
    : EntityPhantomControllerBase(entity), _conf(entity->entityConf->GetSection<Entity3DPhantomConf>()) {}

rt::Ref<rt::Transform> Entity3DPhantomController::Show() {
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  if (!entity) return nullptr;
  if (!_phantomObject) _phantomObject = MakePhantom(entity);
  _phantomObject->SetActive(true);
  return _phantomObject->GetTransform();
}

rt::Ref<rt::SceneObject> Entity3DPhantomController::MakePhantom(const rt::Ref<SWEntity>& entity) const {
  constexpr float kZero = 9.9999994e-11f;
  rt::Ref<rt::SceneObject> holder;
  // The squared length is compared, so an offset shorter than about 0.00001 counts as none and the
  // copy itself is the phantom. With an offset of (0, 1, 0) an empty holder is put at the entity
  // and the copy stands 1 above it inside. A caller can then move the returned transform without
  // overwriting the offset.
  if (_conf->offset.SqrMagnitude() >= kZero) {
    holder = rt::New<rt::SceneObject>("phantomObject");
    holder->GetTransform()->SetParent(entity->GetTransform(), false);
  }
  const rt::Ref<rt::SceneObject> copy =
      rt::Copy(_conf->prefab, holder ? holder->GetTransform() : entity->GetTransform());
  // Replaces the local position and rotation that came with the prefab. Its scale stays.
  copy->GetTransform()->SetLocalPosition(_conf->offset);
  copy->GetTransform()->SetLocalRotation(rt::Quaternion::Identity());
  return holder ? holder : copy;
}

void Entity3DPhantomController::Hide() {
  if (_phantomObject) _phantomObject->SetActive(false);
}

}  // namespace Kestrum::Nimbo::SimWorld
