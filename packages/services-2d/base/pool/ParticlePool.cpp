#include "services-2d/base/pool/ParticlePool.h"

#include "engine/math/Random.h"
#include "engine/tasks/Waits.h"

namespace Kestrum::Pool::Example {

RT_CLASS(ParticleFactory, RT_BASES(Self::FactoryObject));
RT_CLASS(ParticlePool, RT_BASES(Self::ComponentPool));
RT_CLASS(PoolTester, RT_BASES(rt::Behaviour));

rt::Ref<rt::ParticleSystem> ParticleFactory::Create() {
  return rt::New<rt::SceneObject>()->AddComponent<rt::ParticleSystem>();
}

void PoolTester::OnStarted() {
  _pool = rt::New<ParticlePool>();
  _pool->SetFactory(rt::New<ParticleFactory>());
  for (const auto& emitter : _pool->Request(10)) StartRoutine(PlayOnce(emitter));
}

rt::Routine PoolTester::PlayOnce(rt::Ref<rt::ParticleSystem> emitter) {
  emitter->GetTransform()->SetPosition(rt::Random::InsideUnitSphere() * 5);
  emitter->Play();
  co_yield rt::WaitSeconds(emitter->duration);
  emitter->Stop();
  while (emitter->GetParticleCount() > 0) co_yield nullptr;
  _pool->Return(emitter);
}

}  // namespace Kestrum::Pool::Example
