// How an entity comes into being and ends.
#include <fmt/format.h>

#include "foundation/plainkit/SimpleEvent.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

std::string SWEntity::GetInstanceIdAsString() const { return fmt::format("{:x}", _instanceId); }
rt::Ref<TimeZoneMember> SWEntity::GetTimeZone() { return _tz; }

void SWEntity::OnInitialize(const Quillfox::InitializeContext&, bool) {}
void SWEntity::OnStarted() {}

void SWEntity::Destroy(bool) { SelfDestruct(); }

void SWEntity::SelfDestruct() {
  if (_state != EntityLifeTimeState::Destroyed) _state = EntityLifeTimeState::PendingDestroy;
  rt::Destroy(GetSceneObject());
}

void SWEntity::OnRelease() {
  if (_state == EntityLifeTimeState::Destroyed) return;
  const rt::Ref self(this);
  for (const auto& [type, controller] : std::exchange(_controllers, {})) rt::Guarded([&] { controller->Dispose(); });
  _state = EntityLifeTimeState::Destroyed;
  if (const auto event = std::exchange(_onDestroyEvent, nullptr)) {
    event->Trigger();
    event->RemoveAllListeners();
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
