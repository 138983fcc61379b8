#pragma once
#include <array>

#include "engine/scene/Component.h"
#include "engine/tasks/RoutineRunner.h"

namespace rt {

// A component with calls in every frame: what games and the system write. The engine calls only what a class overrides.
// In a frame all physics steps come first, then all OnFrame, then all OnLateFrame; among these, classes with a lower
// ExecutionOrder first, then the components of one object in their order.
//
//   class Door : public rt::Behaviour { RT_OBJECT(Door)  void OnStarted() override;  void OnFrame() override; };
class Behaviour : public Component {
  RT_OBJECT(Behaviour)
 public:
  // Runs the first step at once. Routines end when the object is deactivated or the component is destroyed; on an
  // inactive object none starts, which is logged as an error.
  Ref<RunningRoutine> StartRoutine(const Ref<Enumerator>& routine);
  void StopRoutine(const Ref<Enumerator>& routine);
  void StopAllRoutines();

  // Calls once after so many seconds of scaled time, or again and again with that interval, whether or not the
  // component is enabled, until it is destroyed.
  void CallLater(const Action<>& call, double delay);
  void CallRepeatedly(const Action<>& call, double delay, double interval);
  void CancelCalls(const Action<>& call);
  void CancelAllCalls();
  bool IsCallWaiting(const Action<>& call) const;

 protected:
  // Once, after the code that made it has returned and before its first call of a frame.
  virtual void OnStarted() {}
  // That call has begun, which comes after the first OnEnabled.
  bool HasStarted() const { return _started; }
  virtual void OnPhysicsStep() {}
  virtual void OnFrame() {}
  virtual void OnLateFrame() {}
  // The pass that draws simple panels over everything, after the cameras; it may come several times a frame.
  virtual void OnImmediateGui() {}

  virtual void OnPaused(bool paused) {}
  virtual void OnFocused(bool focused) {}
  virtual void OnQuitting() {}

  void Enter() override;
  void Leave() override;
  void Rest(bool forGood) override;

 private:
  friend class FrameCalls;
  struct LaterCall {
    Action<> call;
    double due;
    double interval;     // 0: once
    bool isDue = false;  // its turn comes in this frame
  };
  void MakeLaterCalls(double time);
  void AddLaterCall(LaterCall call);
  friend class CallList;
  static constexpr uint32_t kNowhere = UINT32_MAX;
  std::array<uint32_t, 5> _places{kNowhere, kNowhere, kNowhere, kNowhere, kNowhere};  // in the call lists
  bool _started = false;
  bool _isCaller = false;  // in the list of those with calls to make later
  Ref<RoutineRunner> _routines;
  std::vector<LaterCall> _laterCalls;
};

// The mark for RT_MARK(ExecutionOrder, "-100"): lower classes are created, started and called first. Default 0.
extern const Tag ExecutionOrder;

}  // namespace rt
