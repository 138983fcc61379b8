#pragma once
#include "engine/core/Event.h"
#include "engine/scene/SceneObject.h"
#include "engine/tween/Ease.h"

namespace rt {

enum class LoopType { Restart, BackAndForth };
RT_ENUM(LoopType, Restart, BackAndForth)

// A value on its way, or whatever else runs through a time. It is active until it is killed, which happens by itself at
// its end and when its target or linked object is destroyed; an active one keeps itself.
class Tween : public Object {
  RT_OBJECT(Tween)

  Event<> onComplete;  // reached its end, and is no longer active
  Event<> onKill;      // always the last call

  // Settings, made before it begins; each gives the tween back.
  Tween* SetEase(Ease ease);
  Tween* SetDelay(float seconds);
  Tween* SetLoops(int count, LoopType type = LoopType::Restart);  // below 0: endless
  Tween* SetUnscaled(bool unscaled = true);                       // ignores the time scale
  Tween* SetTarget(Ref<Object> target);                           // what Tweens::Kill and IsTweening know it by
  Tween* SetLink(Ref<SceneObject> object);
  Tween* SetRelative(bool relative = true);  // the end counts from where the way begins
  Tween* OnComplete(Action<> listener);

  bool IsActive() const { return _isActive; }
  bool IsPaused() const { return _isPaused; }
  const Ref<Object>& GetTarget() const { return _target; }
  float GetDuration() const { return _duration; }  // of one loop
  double GetElapsed() const { return _elapsed; }   // over all loops, without the delay

  void Pause() { _isPaused = true; }
  void Play() { _isPaused = false; }
  // Shows that moment at once, paused or not. The delay counts as over; the end completes nothing.
  void GoTo(double seconds);
  // Jumps to the end; an endless one, or one that has lost its object, just ends where it is.
  void Complete();
  void Kill(bool complete = false);

 protected:
  explicit Tween(float duration) : _duration(duration > 0 ? duration : 0) {}
  // Once, before the first Apply: the moment to read where the way begins.
  virtual void Begin() {}
  // Eased progress through one loop.
  virtual void Apply(float progress) = 0;
  // Before an Apply that lies so many loops later, or earlier, than the last one.
  virtual void ChangeLoop(int64_t by) {}
  virtual void OnEnded() {}
  bool IsRelative() const { return _isRelative; }

 private:
  friend class Tweens;
  friend class TweenSequence;
  bool IsEndless() const { return _loops < 0; }
  double GetTotal() const { return double(_duration) * _loops; }
  bool IsOrphan() const { return (!_target && !_target.IsNull()) || (!_link && !_link.IsNull()); }
  // GoTo that reports a failing getter or setter, and ends the tween.
  void Show(double seconds);
  void Advance(float seconds);
  void End(bool isComplete);

  float _duration;
  float _delay = 0;
  double _elapsed = 0;
  int64_t _loop = 0;  // the one that was shown last
  int _loops = 1;
  LoopType _loopType = LoopType::Restart;
  Ease _ease;
  bool _isUnscaled = false;
  bool _isActive = true;
  bool _isPaused = false;
  bool _hasBegun = false;
  bool _isRelative = false;
  bool _isNested = false;     // a sequence moves it
  bool _isAdvancing = false;  // it is moved by the passing of time, not by a jump
  int64_t _createdFrame;
  Ref<Object> _target;
  Ref<SceneObject> _link;
};

}  // namespace rt
