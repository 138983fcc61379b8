#pragma once
#include "engine/scene/SceneObject.h"
#include "services-2d/base/pool/PoolObject.h"

namespace Kestrum::Factory {

// Makes copies of a template under a parent.
class SceneObjectFactory : public FactoryObject<rt::Ref<rt::SceneObject>> {
  RT_OBJECT(SceneObjectFactory)
  SceneObjectFactory() = default;
  SceneObjectFactory(rt::Ref<rt::SceneObject> original, rt::Ref<rt::Transform> parent)
      : template_(std::move(original)), parent(std::move(parent)) {}
  rt::Ref<rt::SceneObject> Create() override;

  rt::Ref<rt::SceneObject> template_;
  rt::Ref<rt::Transform> parent;
};

}  // namespace Kestrum::Factory

namespace Kestrum::Pool {

// A pool of copies of one template.
class SceneObjectPool : public PoolObject<rt::Ref<rt::SceneObject>> {
  RT_OBJECT(SceneObjectPool)
  explicit SceneObjectPool(rt::Ref<Factory::SceneObjectFactory> factory = nullptr) : _factory(std::move(factory)) {}

  FactoryRef GetFactory() const override { return _factory; }
  // A factory that is no SceneObjectFactory leaves the pool without one.
  void SetFactory(const FactoryRef& factory) override;

  using PoolObject::Request, PoolObject::Return;
  rt::Ref<rt::SceneObject> Request() override {
    DropDestroyed();
    return PoolObject::Request();
  }
  void Return(rt::Ref<rt::SceneObject> member) override;
  // Deactivates the member, names it "SceneObject" and puts it at the origin, unrotated.
  virtual void Rest(rt::Ref<rt::SceneObject> member);
  // Destroys the member, parked or not.
  virtual void Destroy(rt::Ref<rt::SceneObject> member);

  // Tells whether members that come back are reset by Rest.
  bool IsRest = false;

 private:
  rt::Ref<Factory::SceneObjectFactory> _factory;
};

}  // namespace Kestrum::Pool
