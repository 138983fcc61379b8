#pragma once
#include "engine/core/Box.h"
#include "engine/scene/Behaviour.h"

namespace rt {

// Something that runs through a time of its own. What is sent while it plays names it as the origin; listeners may move
// it or change its speed.
class Playable : public Object {
  RT_OBJECT(Playable)
  double time = 0;  // seconds
  double duration = 0;
  double speed = 1;
};

// What a timeline says to the components of an object: a marker that was passed, for one.
class PlayableNotification : public Interface {
 public:
  RT_INTERFACE(PlayableNotification)
  virtual std::string GetNotificationID() const = 0;
};

class NotificationReceiver : public Interface {
 public:
  RT_INTERFACE(NotificationReceiver)
  virtual void OnNotify(const Ref<Playable>& origin, const Ref<PlayableNotification>& notification,
                        const Box& context) = 0;
};

// Plays a timeline on its object. It moves the root's time between all OnFrame and all OnLateFrame and stops at the
// end.
class Director : public Behaviour {
  RT_OBJECT(Director)
  bool playOnStart = true;
  bool isLooping = false;

  const Ref<Playable>& GetRoot() const { return _root; }
  bool IsPlaying() const { return _isPlaying; }
  void Play() { _isPlaying = true; }
  void Pause() { _isPlaying = false; }
  void Stop();  // back to the beginning
  // Tells all receivers among the enabled components of the object.
  void Notify(const Ref<PlayableNotification>& notification, const Box& context = {});

 protected:
  void OnStarted() override;
  void OnLateFrame() override;

 private:
  Ref<Playable> _root = New<Playable>();
  bool _isPlaying = false;
};

}  // namespace rt
