#pragma once
#include "engine/math/Vector.h"
#include "engine/scene/SceneObject.h"
#include "world/simworld/entity/ControllerConf.h"

// A look-alike that is shown, and dragged, in place of an entity.
namespace Kestrum::Nimbo::SimWorld {

class EntityPhantomControllerBase : public EntityControllerBase {
  RT_OBJECT(EntityPhantomControllerBase)
  // Returns the transform of the phantom, or none when the controller has been disposed.
  virtual rt::Ref<rt::Transform> Show() = 0;
  virtual void Hide() = 0;

 protected:
  using EntityControllerBase::EntityControllerBase;
};

class EntityPhantomConfBase : public rt::Object, public virtual IEntityConfSection {
  RT_OBJECT(EntityPhantomConfBase)
  // The template of the phantom.
  rt::Ref<rt::SceneObject> prefab;

 protected:
  EntityPhantomConfBase() = default;
};

class Entity3DPhantomConf;

class Entity3DPhantomController : public EntityPhantomControllerBase {
  RT_OBJECT(Entity3DPhantomController)
  explicit Entity3DPhantomController(const rt::Ref<SWEntity>& entity);
  rt::Ref<rt::Transform> Show() override;
  void Hide() override;

 private:
  rt::Ref<rt::SceneObject> MakePhantom(const rt::Ref<SWEntity>& entity) const;
  const rt::Ref<Entity3DPhantomConf> _conf;
  rt::Ref<rt::SceneObject> _phantomObject;
};

class Entity3DPhantomConf : public EntityPhantomConfBase,
                            public ICreateEntityControllerSimpleOf<Entity3DPhantomController> {
  RT_OBJECT(Entity3DPhantomConf)
  // Where the phantom stands, seen from the entity.
  rt::Vector3 offset;
};

}  // namespace Kestrum::Nimbo::SimWorld
