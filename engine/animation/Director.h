#pragma once
#include "engine/core/Box.h"
#include "engine/scene/Behaviour.h"

namespace rt {

// What a timeline says to the components of an object: a marker that was passed, for one.
class PlayableNotification : public Interface {
 public:
  RT_INTERFACE(PlayableNotification)
  virtual std::string GetNotificationID() const = 0;
};

// Something that runs through a time of its own. What is sent while it plays names it as the origin; listeners may move
// it or change its speed.
class Playable : public Object {
  RT_OBJECT(Playable)
  double time = 0;  // seconds
  double duration = 0;
  double speed = 1;

  struct TimedNotification {
    double time;
    Ref<PlayableNotification> notification;
    Box context;
  };
  // It is sent whenever the play runs forward over that time; those of one time in the order in which they were added.
  void AddNotification(double time, Ref<PlayableNotification> notification, Box context = {});
  const std::vector<TimedNotification>& GetNotifications() const { return _notifications; }

 private:
  std::vector<TimedNotification> _notifications;  // by rising time
};

class NotificationReceiver : public Interface {
 public:
  RT_INTERFACE(NotificationReceiver)
  virtual void OnNotify(const Ref<Playable>& origin, const Ref<PlayableNotification>& notification,
                        const Box& context) = 0;
};

// Plays a timeline on its object. It moves the root's time between all OnFrame and all OnLateFrame, sends the
// notifications that it passes, and stops at the end.
class Director : public Behaviour {
  RT_OBJECT(Director)
  bool playOnStart = true;
  bool isLooping = false;

  const Ref<Playable>& GetRoot() const { return _root; }
  bool IsPlaying() const { return _isPlaying; }
  void Play();  // from the beginning when it stands at the end
  void Pause() { _isPlaying = false; }
  void Stop();  // back to the beginning
  // Tells all receivers among the enabled components of the object.
  void Notify(const Ref<PlayableNotification>& notification, const Box& context = {});

 protected:
  void OnStarted() override;
  void OnLateFrame() override;

 private:
  // Those from `from` on and before `to`. False when a receiver has taken over: it moved the time, or destroyed us.
  bool SendNotifications(double from, double to);

  Ref<Playable> _root = New<Playable>();
  bool _isPlaying = false;
};

}  // namespace rt
