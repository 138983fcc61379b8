#pragma once
#include "engine/render/ParticleSystem.h"
#include "engine/scene/Behaviour.h"
#include "services-2d/base/pool/ComponentPool.h"

// How a pool of components is written and used.
namespace Kestrum::Pool::Example {

class ParticleFactory : public Factory::FactoryObject<rt::Ref<rt::ParticleSystem>> {
  RT_OBJECT(ParticleFactory)
  rt::Ref<rt::ParticleSystem> Create() override;
};

class ParticlePool : public ComponentPool<rt::ParticleSystem> {
  RT_OBJECT(ParticlePool)
  FactoryRef GetFactory() const override { return _factory; }
  void SetFactory(const FactoryRef& factory) override { _factory = rt::Cast<ParticleFactory>(factory); }

 private:
  rt::Ref<ParticleFactory> _factory;
};

// Plays ten emitters around the origin, and returns each to the pool when its last particle is gone.
class PoolTester : public rt::Behaviour {
  RT_OBJECT(PoolTester)

 protected:
  void OnStarted() override;

 private:
  rt::Routine PlayOnce(rt::Ref<rt::ParticleSystem> emitter);

  rt::Ref<ParticlePool> _pool;
};

}  // namespace Kestrum::Pool::Example
