#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/scene/SceneObject.h"
#include "world/simworld/KnownNames.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

// The names of the zones that a world has.
class TimeZoneNames : public KnownNames<TimeZoneNames> {
 public:
  static constexpr const char* Game = "Game";
  static constexpr const char* RealWorld = "RealWorld";
  static std::vector<std::string> GetDefaults() { return {Game, RealWorld}; }
};

// The world's clocks: named zones, each of which can be paused, slowed down and sped up with all members in it. Frames,
// physics steps and late calls of the world's root object bring them the time.
//
//   SimWorldMan::GetTimeZones()->TrySetPause(TimeZoneNames::Game, true);
class TimeZoneMan : public rt::Object, public rt::IDisposable {
  RT_OBJECT(TimeZoneMan)
  // Makes a zone for each available name.
  explicit TimeZoneMan(const rt::Ref<rt::SceneObject>& root);

  // A zone whose name has become available since then is made now. Any other name is an ArgumentException.
  rt::Ref<TimeZone> GetTimeZone(const std::string& name);
  // Throws ArgumentException when there is no such zone.
  void SwitchTimeZone(const rt::Ref<TimeZoneMember>& member, const std::string& name);
  void SwitchParent(const rt::Ref<TimeZoneMember>& member, const rt::Ref<TimeZone>& tz);
  void TrySetPause(const std::string& name, bool pause);
  // Hears no more of the time. Zones and members stay as they are.
  void Dispose() override;

 private:
  void OnUpdate() { Pass(TimeZoneUpdateType::Update); }
  void OnFixedUpdate() { Pass(TimeZoneUpdateType::FixedUpdate); }
  void OnLateUpdate() { Pass(TimeZoneUpdateType::LateUpdate); }
  void Pass(TimeZoneUpdateType updateType);

  const rt::Ref<rt::SceneObject> _root;
  rt::OrderedMap<std::string, rt::Ref<TimeZone>> _zones;
};

class TimeZoneMemberExtensions {
 public:
  // Places the member in that zone of the world.
  static void SwitchTimeZone(const rt::Ref<TimeZoneMember>& member, const std::string& name);
};

}  // namespace Kestrum::Nimbo::SimWorld
