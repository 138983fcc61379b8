#pragma once
#include "world/simworld/Processors.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

// Checks one of the registry's group sets every five seconds. A game that looks for an error registers it.
class EntityRegistryDebugProcessor : public Plainkit::Destroyable, public virtual IProcessor {
  RT_OBJECT(EntityRegistryDebugProcessor)
  EntityRegistryDebugProcessor();

 protected:
  void OnDispose() override { _tz->Dispose(); }

 private:
  void CheckNext();
  const rt::Ref<TimeZoneMember> _tz = rt::New<TimeZoneMember>();
  size_t _next = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
