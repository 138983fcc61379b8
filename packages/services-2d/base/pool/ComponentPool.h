#pragma once
#include "engine/scene/SceneObject.h"
#include "services-2d/base/pool/PoolObject.h"

namespace Kestrum::Pool {

// A pool of components. Parked ones are inactive, under a root object that is named after the pool's class; requested
// ones stay there unless their user moves them.
template <class T>
class ComponentPool : public PoolObject<rt::Ref<T>> {
  using Base = PoolObject<rt::Ref<T>>;
  RT_TEMPLATE_OBJECT(ComponentPool, RT_BASES(Base))
  using Base::Request, Base::Return;

  void SetParent(const rt::Ref<rt::Transform>& parent) {
    _parent = parent;
    GetPoolRoot()->SetParent(parent);
  }

  rt::Ref<T> Request() override {
    this->DropDestroyed();
    rt::Ref<T> member = Base::Request();
    member->GetSceneObject()->SetActive(true);
    return member;
  }
  void Return(rt::Ref<T> member) override { Base::Return(Park(std::move(member))); }

  // Destroys the root, and with it every member that is still under it.
  void OnDisable() override {
    Base::OnDisable();
    if (auto root = std::exchange(_poolRoot, nullptr)) rt::Destroy(root->GetSceneObject());
  }

 protected:
  rt::Ref<T> Create() override { return Park(Base::Create()); }

 private:
  rt::Ref<T> Park(rt::Ref<T> member) {
    member->GetTransform()->SetParent(GetPoolRoot());
    member->GetSceneObject()->SetActive(false);
    return member;
  }
  rt::Ref<rt::Transform> GetPoolRoot() {
    if (_poolRoot) return _poolRoot;
    _poolRoot = rt::New<rt::SceneObject>(std::string(GetType().GetName()))->GetTransform();
    if (auto parent = _parent.Lock()) _poolRoot->SetParent(parent);
    return _poolRoot;
  }

  rt::Ref<rt::Transform> _poolRoot;
  rt::WeakRef<rt::Transform> _parent;
};

}  // namespace Kestrum::Pool
