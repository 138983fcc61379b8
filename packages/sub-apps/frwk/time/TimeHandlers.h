#pragma once
#include "engine/core/Delegate.h"
#include "sub-apps/frwk/objects/Owner.h"
#include "sub-apps/frwk/time/ITimeHandler.h"

// The handlers that FRWKTime makes.
namespace Ferrowick::TimeSystem {

class FRWKTimeHandlerBase : public rt::Object, public ITimeHandler {
  RT_OBJECT(FRWKTimeHandlerBase)
 public:
  // A mark for tools that show handlers: this one belongs to the runtime itself.
  bool __hidden__ = false;

  // Once the handler has left its node this is none as soon as nobody else keeps the owner.
  rt::Ref<rt::Object> GetRefObj() const override;
  void Pause() override { _isRunning = false; }
  bool GetIsRunning() const override { return _isRunning; }
  OperateType GetMode() const override { return OperateType::Frame; }
  void Start() override { _isRunning = true; }
  void Stop() override;
  bool GetComplete() const override { return IsOwnerDestroyed(); }
  void Dispose() override;

  bool IsOwnerDestroyed() const { return _owner.IsDestroyed(); }
  // It was removed: the call that is due in a running walk is its last.
  void Retire() { _isRetired = true; }
  // It will never be called again. Owners often keep their handlers: neither shall keep the other in memory.
  void LeaveNode();

 protected:
  explicit FRWKTimeHandlerBase(rt::Ref<rt::Object> refObj) : _owner(std::move(refObj)) {}
  bool MayGoOn() const { return _isRunning && !_isRetired && !IsOwnerDestroyed(); }
  virtual void Reset() {}
  virtual void DropCallbacks() = 0;

 private:
  Owner _owner;
  rt::WeakRef<rt::Object> _formerOwner;
  bool _isRunning = false;
  bool _isRetired = false;
};

// Calls once, after so many seconds; at once when that is no number.
class TimeoutHandler : public FRWKTimeHandlerBase {
  RT_OBJECT(TimeoutHandler)
 public:
  TimeoutHandler(rt::Ref<rt::Object> refObj, rt::Action<> action, float timeout)
      : FRWKTimeHandlerBase(std::move(refObj)), _timeLeft(timeout), _action(std::move(action)) {}
  void Handle(float t) override;
  bool GetComplete() const override { return IsOwnerDestroyed() || !(_timeLeft > 0); }

 protected:
  void Reset() override { _timeLeft = 0; }
  void DropCallbacks() override { _action = nullptr; }

 private:
  float _timeLeft;
  rt::Action<> _action;
};

// Calls for every interval that has passed, also when several pass at once.
class IntervalHandler : public FRWKTimeHandlerBase {
  RT_OBJECT(IntervalHandler)
 public:
  static constexpr int MAX_CALLS_PER_FRAME = 100;
  static constexpr float kShortest = 0.01f;

  // One of the two actions is given; the first one gets the number of the call, from 1 on.
  IntervalHandler(rt::Ref<rt::Object> refObj, rt::Action<int> counted, rt::Action<> plain, float interval,
                  bool runAtStart);
  float GetInterval() const { return _interval; }
  void Handle(float t) override;
  void Start() override;

 protected:
  void Reset() override;
  void DropCallbacks() override;

 private:
  void Call();
  float _interval;
  float _timeLeft;
  rt::Action<int> _counted;
  rt::Action<> _plain;
  bool _runAtStart;
  int _callTimes = 0;
};

// Calls in every run of its phase.
class FrameLoopHandler : public FRWKTimeHandlerBase {
  RT_OBJECT(FrameLoopHandler)
 public:
  FrameLoopHandler(rt::Ref<rt::Object> refObj, rt::Action<float> action, OperateType mode)
      : FRWKTimeHandlerBase(std::move(refObj)), _action(std::move(action)), _mode(mode) {}
  OperateType GetMode() const override { return _mode; }
  void Handle(float t) override { _action(t); }

 protected:
  void DropCallbacks() override { _action = nullptr; }

 private:
  rt::Action<float> _action;
  OperateType _mode;
};

// Asks in every frame whether something has come true, until it has or the time is up.
class CheckTimeHandler : public TimeoutHandler {
  RT_OBJECT(CheckTimeHandler)
 public:
  using Checker = rt::Delegate<bool(const rt::Ref<rt::Object>&)>;
  CheckTimeHandler(rt::Ref<rt::Object> refObj, rt::Ref<rt::Object> target, Checker checker, rt::Action<> onComplete,
                   rt::Action<> onTimeout, float timeLimit);
  void Handle(float t) override;
  bool GetComplete() const override { return _success || TimeoutHandler::GetComplete(); }

 protected:
  void DropCallbacks() override;

 private:
  rt::Ref<rt::Object> _target;
  Checker _checker;
  rt::Action<> _onComplete;
  bool _success;
};

}  // namespace Ferrowick::TimeSystem
