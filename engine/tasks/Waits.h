#pragma once
#include "engine/tasks/Routine.h"

// What routines yield besides null, other routines and engine operations. All of them may be yielded again.
namespace rt {

// So many seconds of scaled time.
class WaitForSeconds : public Object {
  RT_OBJECT(WaitForSeconds)
  explicit WaitForSeconds(float seconds) : _seconds(seconds) {}
  float GetSeconds() const { return _seconds; }

 private:
  float _seconds;
};
inline Ref<WaitForSeconds> WaitSeconds(float seconds) { return New<WaitForSeconds>(seconds); }

// Until the cameras have drawn.
class WaitForEndOfFrame : public Object {
  RT_OBJECT(WaitForEndOfFrame)
};
class WaitForPhysicsStep : public Object {
  RT_OBJECT(WaitForPhysicsStep)
};

// Base of waits of one's own: asked at once and then every frame.
class CustomWait : public Object, public Enumerator {
  RT_OBJECT(CustomWait)
  virtual bool KeepWaiting() = 0;
  bool MoveNext() final { return KeepWaiting(); }
  const Box& GetCurrent() const final;
};

// So many seconds of real time, also while the time scale is 0.
class WaitForRealSeconds : public CustomWait {
  RT_OBJECT(WaitForRealSeconds)
  explicit WaitForRealSeconds(float seconds) : _seconds(seconds) {}
  bool KeepWaiting() override;

 private:
  float _seconds;
  double _end = -1;
};

// Until the function gives true.
class WaitUntil : public CustomWait {
  RT_OBJECT(WaitUntil)
  explicit WaitUntil(Delegate<bool()> isOver) : _isOver(std::move(isOver)) {}
  bool KeepWaiting() override { return !_isOver(); }

 private:
  Delegate<bool()> _isOver;
};

}  // namespace rt
