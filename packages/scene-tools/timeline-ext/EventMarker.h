#pragma once
#include <unordered_map>

#include "engine/animation/Timeline.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/AuthoredEvent.h"

// Points on a timeline that run callbacks, change its speed and move its play head, in this order. An
// EventMarkerReceiver on the track's bound object carries them out.
//
//   - !Kestrum.Nimbo.Timeline.EventMarkerTrack
//     name: Events
//     markers:
//       - !Kestrum.Nimbo.Timeline.EventMarker &again
//         time: 1
//         _executeEventType: Action
//         _stringKey: knock
//       - !Kestrum.Nimbo.Timeline.EventMarker {time: 3 _jumpType: JumpToMarker _jumpMarker: &again _jumpCount: 2}
namespace Kestrum::Nimbo::Timeline {

class EventMarker : public rt::TimelineMarker, public rt::PlayableNotification {
  RT_OBJECT(EventMarker)
  enum class JumpType { None = 0, JumpToMarker = 2, JumpToTime = 4 };
  RT_NESTED_ENUM(JumpType, None, JumpToMarker, JumpToTime)
  // The flags can be combined.
  enum class ExecuteType { None = 0, EngineEvent = 2, Action = 4 };
  RT_NESTED_ENUM(ExecuteType, None, EngineEvent, Action)

  bool GetRetroactive() const { return _retroactive; }
  bool GetEmitOnce() const { return _emitOnce; }
  const std::string& GetMarkerID() const { return _markerID; }
  std::string GetNotificationID() const override { return _markerID; }
  rt::NotificationOptions GetOptions() const override { return {_retroactive, _emitOnce, true}; }

  bool GetIsExecuteEvent() const { return true; }
  bool GetExecuteStringAction() const { return int(_executeEventType) & int(ExecuteType::Action); }
  bool GetExecuteEngineEvent() const { return int(_executeEventType) & int(ExecuteType::EngineEvent); }
  const std::string& GetStringKey() const { return _stringKey; }
  int GetTargetEventIndex() const { return _targetEventIndex; }
  // Returns how often one receiver runs the callbacks in its life: always when negative, and once at least.
  int GetExecuteEventCount() const { return _executeEventCount; }

  bool GetSetSpeed() const { return _setSpeed; }
  float GetSpeed() const { return _speed; }

  bool GetIsExecuteJump() const { return _jumpType != JumpType::None; }
  JumpType GetMarkerJumpType() const { return _jumpType; }
  rt::Ref<EventMarker> GetJumpMarker() const { return _jumpMarker.Lock(); }
  float GetJumpTime() const { return _jumpTime; }
  // Returns the same for the jump. One that finds no target on the timeline counts too.
  int GetJumpCount() const { return _jumpCount; }

 private:
  bool _retroactive = false;
  bool _emitOnce = false;
  std::string _markerID;
  JumpType _jumpType = JumpType::None;
  rt::WeakRef<EventMarker> _jumpMarker;
  float _jumpTime = 0;
  int _jumpCount = -1;
  bool _setSpeed = false;
  float _speed = 0;
  ExecuteType _executeEventType = ExecuteType::None;
  int _targetEventIndex = 0;
  std::string _stringKey;
  int _executeEventCount = -1;
};

class EventMarkerTrack : public rt::MarkerTrack {
  RT_OBJECT(EventMarkerTrack)
};

// An action that throws ends the handling of its marker.
class EventMarkerReceiver : public rt::Behaviour, public rt::NotificationReceiver {
  RT_OBJECT(EventMarkerReceiver)
  // A key that is taken keeps its action, with an error in the log, unless `canOverride` is set.
  void AddEvent(const std::string& key, rt::Action<> action, bool canOverride);
  void RemoveEvent(const std::string& key) { _stringAction.erase(key); }
  // Both do nothing where there is no such entry.
  void InvokeEvent(const std::string& key);
  void InvokeEngineEvent(int index);

  void OnNotify(const rt::Ref<rt::Playable>& origin, const rt::Ref<rt::PlayableNotification>& notification,
                const rt::Box&) override;

 protected:
  void Rest(bool forGood) override {
    Behaviour::Rest(forGood);
    if (forGood) std::exchange(_stringAction, {});
  }

 private:
  // How often a marker has been let through so far.
  struct ExecuteData {
    int _jumpCount = 0, _executeEventCount = 0;
  };
  void DispatchSignal(const rt::Ref<EventMarker>& marker);
  void JumpTo(const rt::Ref<EventMarker>& marker, rt::Playable& root);

  std::unordered_map<rt::WeakRef<EventMarker>, ExecuteData> _executeDatas;
  std::vector<rt::Ref<rt::AuthoredEvent<>>> _engineEvents;
  std::unordered_map<std::string, rt::Action<>> _stringAction;
};

struct EventMarkerReceiverExtension {
  using Receiver = const rt::Ref<EventMarkerReceiver>&;
  static void AddEvent(Receiver receiver, const std::string& key, rt::Action<> action, bool canOverride) {
    receiver->AddEvent(key, std::move(action), canOverride);
  }
  static void RemoveEvent(Receiver receiver, const std::string& key) { receiver->RemoveEvent(key); }
  static void InvokeEvent(Receiver receiver, const std::string& key) { receiver->InvokeEvent(key); }
};

}  // namespace Kestrum::Nimbo::Timeline
