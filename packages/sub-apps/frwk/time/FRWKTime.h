#pragma once
#include <bitset>

#include "engine/core/Delegate.h"
#include "engine/core/LiveList.h"
#include "sub-apps/frwk/objects/Owner.h"
#include "sub-apps/frwk/objects/SObject.h"
#include "sub-apps/frwk/time/ITimeHandler.h"

namespace Ferrowick {

class FRWKCoroutine;
namespace TimeSystem {
class FRWKTimeHandlerBase;
}

// Whether a node is run by its parent, or as a root from outside.
enum class OperateMode { Attached, Instructed };
RT_ENUM(OperateMode, Attached, Instructed)

// A node of the time tree. It calls its handlers, then runs its child nodes with its own time multiplied by their
// scale, so that slowing down or pausing a scene is one number:
//
//   Ref<ITimeHandler> blink = time->AddInterval(this, {this, &Lamp::Blink}, 0.5f);
//   time->SetTimeScale(0.5f);      the lamp blinks once a second
//
// Everything has an owner and is dropped once that is destroyed; nobody has to tell the tree.
class FRWKTime : public SObjectInternal {
  RT_OBJECT(FRWKTime)
 public:
  explicit FRWKTime(const rt::Ref<rt::Object>& refObj, OperateMode mode = OperateMode::Attached);
  ~FRWKTime() override;

  // A new child node.
  rt::Ref<FRWKTime> GetTime(const rt::Ref<rt::Object>& obj);
  // A new runner for routines in this node's time.
  rt::Ref<FRWKCoroutine> GetCoroutineManager();

  rt::Ref<ITimeHandler> AddTimeout(const rt::Ref<rt::Object>& obj, rt::Action<> timeoutAction, float timeout,
                                   bool startNow = true);
  // The action may take the number of the call.
  rt::Ref<ITimeHandler> AddInterval(const rt::Ref<rt::Object>& obj, rt::Action<int> intervalAction, float interval,
                                    bool startNow = true, bool runAtStart = false);
  rt::Ref<ITimeHandler> AddInterval(const rt::Ref<rt::Object>& obj, rt::Action<> intervalAction, float interval,
                                    bool startNow = true, bool runAtStart = false);
  rt::Ref<ITimeHandler> AddFrameLoop(const rt::Ref<rt::Object>& obj, rt::Action<float> frameLoopAction,
                                     bool startNow = true);
  rt::Ref<ITimeHandler> AddFixedFrameLoop(const rt::Ref<rt::Object>& obj, rt::Action<float> frameLoopAction,
                                          bool startNow = true);
  rt::Ref<ITimeHandler> AddLateFrameLoop(const rt::Ref<rt::Object>& obj, rt::Action<float> frameLoopAction,
                                         bool startNow = true);
  // Asks the checker in every frame; when it never says yes, the time-out is called, if there is one.
  void Check(const rt::Ref<rt::Object>& obj, const rt::Ref<rt::Object>& target,
             rt::Delegate<bool(const rt::Ref<rt::Object>&)> checker, rt::Action<> onComplete, rt::Action<> onTimeout,
             float timeLimit = 60);

  // A handler whose turn is still to come in the present run is called once more.
  void Remove(const rt::Ref<ITimeHandler>& handler);
  void RemoveAll(const rt::Ref<rt::Object>& obj);

  // Runs a root, and with it the tree.
  void Operate(OperateType type, float t);

  // 0 stands still: frame loops are still called then, with no time.
  float GetTimeScale() const { return _timeScale; }
  void SetTimeScale(float value);
  // Returns the time step of the latest run, whatever phase that run was in.
  float GetDeltaTime() const { return _deltaTime; }

  // Someone here or below waits for this phase.
  bool GetFixedUpdateEnabled() { return IsAwaited(OperateType::FixedFrame); }
  bool GetLateUpdateEnabled() { return IsAwaited(OperateType::LateFrame); }

 protected:
  void OnDispose() override;

 private:
  using Handler = TimeSystem::FRWKTimeHandlerBase;
  static void CheckObj(const Owner& owner);
  rt::Ref<ITimeHandler> Add(rt::Ref<Handler> handler, bool startNow);
  rt::Ref<ITimeHandler> AddLoop(const rt::Ref<rt::Object>& obj, rt::Action<float> action, OperateType mode,
                                bool startNow);
  template <class F>
  void Retire(const F& matches);
  void Run(OperateType type, float t);
  bool IsAwaited(OperateType type);
  bool IsOver() const;
  // It will never run again, nor anything below it.
  void LetGo();

  Owner _refObj;
  const OperateMode _mode;
  struct Entry {
    rt::Ref<Handler> handler;
    int64_t addedInRun;
    Entry(rt::Ref<Handler> handler, int64_t addedInRun);
    Entry(Entry&&) = default;
    ~Entry();  // the handler has left the node
  };
  rt::LiveList<rt::Ref<FRWKTime>> _children;
  rt::LiveList<Entry> _handlers;
  int64_t _runs = 0;
  std::bitset<8> _phases;  // in which there are handlers, or were in the latest run
  float _deltaTime = 0;
  float _timeScale = 1;
};

}  // namespace Ferrowick
