/*
 * Drives the tree of clocks from the frame, physics and late events of the root object. Each event
 * becomes a pass over the zones, and every zone hands the time down to its members. The map of
 * zones is filled at construction, grows when GetTimeZone meets a name that became known later,
 * and is emptied by Dispose. A pass fixes its number of zones beforehand, so one added meanwhile
 * waits for the next.
 */
#include "world/simworld/time-zone/TimeZoneMan.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/mono-events/MonoEventsExtensions.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(TimeZoneMan, RT_BASES(rt::IDisposable));

namespace {

[[noreturn]] void ThrowNotFound(const std::string& name) { throw rt::ArgumentException("Area " + name + " not found"); }

}  // namespace

TimeZoneMan::TimeZoneMan(const rt::Ref<rt::SceneObject>& root) : _root(root) {
  // The root holds the manager weakly here, and Dispose has to name the same pairs to take them
  // off again.
  MonoEventsExtensions::HandleUpdateEvent(_root, {rt::WeakRef(this), &TimeZoneMan::OnUpdate});
  MonoEventsExtensions::HandleFixedUpdateEvent(_root, {rt::WeakRef(this), &TimeZoneMan::OnFixedUpdate});
  MonoEventsExtensions::HandleLateUpdateEvent(_root, {rt::WeakRef(this), &TimeZoneMan::OnLateUpdate});
  for (const std::string& name : TimeZoneNames::GetAvailableNames()) _zones[name] = rt::New<TimeZone>(name);
}

rt::Ref<TimeZone> TimeZoneMan::GetTimeZone(const std::string& name) {
  if (const auto found = _zones.find(name); found != _zones.end()) return found->second;
  if (!TimeZoneNames::IsKnown(name)) ThrowNotFound(name);
  return _zones[name] = rt::New<TimeZone>(name);
}

void TimeZoneMan::SwitchTimeZone(const rt::Ref<TimeZoneMember>& member, const std::string& name) {
  // Only looks: a known name whose zone GetTimeZone has not made yet throws here too.
  const auto found = _zones.find(name);
  if (found == _zones.end()) ThrowNotFound(name);
  SwitchParent(member, found->second);
}

void TimeZoneMan::SwitchParent(const rt::Ref<TimeZoneMember>& member, const rt::Ref<TimeZone>& tz) {
  if (tz.IsNull()) throw rt::ArgumentException("tz");
  // The argument may be the map's own entry, and pause listeners that AddChild sets off may empty
  // the map.
  const rt::Ref<TimeZone> kept = tz;
  kept->AddChild(member);
}

void TimeZoneMan::TrySetPause(const std::string& name, bool pause) {
  if (const auto found = _zones.find(name); found != _zones.end()) rt::Ref(found->second)->SetPauseState(pause);
}

void TimeZoneMan::Pass(TimeZoneUpdateType updateType) {
  const float scale = rt::Time::GetTimeScale();
  // Each node multiplies the delta by its own scale: 0.02 under a zone at 0.5 reaches the members
  // as 0.01. The unscaled delta goes down unchanged.
  const TimeSession time(scale, scale, rt::Time::GetDeltaTime(), rt::Time::GetUnscaledDeltaTime());
  // A callback may add a zone, or dispose the manager.
  for (size_t i = 0, count = _zones.size(); i < count && i < _zones.size(); ++i) {
    // A copy, as Update needs its caller to hold the zone even when a callback clears the map.
    const rt::Ref<TimeZone> zone = _zones.begin()[i].second;
    LogFailure([&] { zone->Update(updateType, time); });
  }
}

void TimeZoneMan::Dispose() {
  MonoEventsExtensions::UnHandleUpdateEvent(_root, {rt::WeakRef(this), &TimeZoneMan::OnUpdate});
  MonoEventsExtensions::UnHandleFixedUpdateEvent(_root, {rt::WeakRef(this), &TimeZoneMan::OnFixedUpdate});
  MonoEventsExtensions::UnHandleLateUpdateEvent(_root, {rt::WeakRef(this), &TimeZoneMan::OnLateUpdate});
  _zones.clear();
}

void TimeZoneMemberExtensions::SwitchTimeZone(const rt::Ref<TimeZoneMember>& member, const std::string& name) {
  SimWorldMan::GetTimeZones()->SwitchTimeZone(member, name);
}

}  // namespace Kestrum::Nimbo::SimWorld
