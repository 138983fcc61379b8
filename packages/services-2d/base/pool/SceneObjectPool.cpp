#include "services-2d/base/pool/SceneObjectPool.h"

#include "engine/core/Log.h"
#include "engine/scene/content/Copy.h"

namespace Kestrum {

RT_CLASS(Factory::SceneObjectFactory, RT_BASES(Self::FactoryObject), RT_FIELD(template_).As("template"),
         RT_FIELD(parent), RT_METHOD(Create));
RT_CLASS(Pool::SceneObjectPool, RT_BASES(Self::PoolObject), RT_FIELD(IsRest), RT_METHOD(Rest), RT_METHOD(Destroy));

}  // namespace Kestrum

rt::Ref<rt::SceneObject> Kestrum::Factory::SceneObjectFactory::Create() { return rt::Copy(template_, parent); }

namespace Kestrum::Pool {

void SceneObjectPool::SetFactory(const FactoryRef& factory) {
  _factory = rt::Cast<Factory::SceneObjectFactory>(factory);
}

void SceneObjectPool::Return(rt::Ref<rt::SceneObject> member) {
  PoolObject::Return(member);
  if (IsRest) Rest(member);
}

void SceneObjectPool::Rest(rt::Ref<rt::SceneObject> member) {
  member->SetActive(false);
  member->SetName("SceneObject");
  member->GetTransform()->SetPositionAndRotation({}, rt::Quaternion::Euler(rt::Vector3()));
}

void SceneObjectPool::Destroy(rt::Ref<rt::SceneObject> member) {
  std::erase(Available, member);
  rt::Destroy(member);
  rt::Log("Destroy a cube.");
}

}  // namespace Kestrum::Pool
