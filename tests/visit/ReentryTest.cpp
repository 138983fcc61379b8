/*
 * Checks that lists of callbacks bear being changed by their own callbacks. Fifteen kinds of
 * timers, events, handlers and routines are each wrapped in the same three functions, add, raise
 * and end, so one set of tests serves them all. A test puts an actor between two plain callbacks
 * and lets it end the list, add to it, remove itself or its neighbour, or throw, either when it is
 * called or when it is dropped. A second round then shows who is still called. Since dropping
 * matters, the wrappers keep no callback alive themselves and hold ids, keys or weak references
 * instead.
 */
#include "engine/scene/SceneManager.h"
#include "engine/tasks/RoutineRunner.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/ks-brio/Destroyable.h"
#include "foundation/ks-brio/GlobalObject.h"
#include "foundation/ks-brio/SimpleEvent.h"
#include "foundation/ks-brio/UnsafeGlobalTimer.h"
#include "foundation/plainkit/Destroyable.h"
#include "foundation/plainkit/SimpleEvent.h"
#include "foundation/union/MessengerHub.h"
#include "foundation/union/NativeMessageReceiver.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/cast/Cast.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

// Everything that keeps a list of callbacks, against callbacks that come back to it: while they are called, and while
// they die.
namespace {

using namespace Kestrum::Zaziv;
using Core3D::CoreObject;
using Core3D::CoreTimer;
using Ferrowick::FRWKTime;
using Kestrum::Brio::UnsafeGlobalTimer;
using rt::Action;
using rt::New;
using rt::Ref;

// One such list. It alone holds what is added.
struct Callbacks {
  // Gives what takes the callback away again.
  std::function<Action<>(Action<>)> add;
  // Calls everybody. Timers need only the frame that follows.
  Action<> raise;
  // Tests call it from inside a callback and then once more, so it has to bear a second call.
  // Adding, raising and removing also have to remain possible after it.
  Action<> end;
};

// Lists that remove by equal delegates get one that reaches its callback through this.
class Target : public rt::Object {
  RT_LOCAL_OBJECT(Target)
  explicit Target(Action<> call) : _call(std::move(call)) {}
  void Call() { _call(); }
  // For delegates with an argument, such as the rt::Box of HubEvents. The argument is dropped, as
  // the tests only count calls.
  template <class T>
  void CallWith(const T&) {
    _call();
  }

 private:
  Action<> _call;
};

// `add` and `remove` take a Ref<Target>.
auto ByTarget(auto add, auto remove) {
  // Makes the `add` of a list out of two functions that take a target. The returned remover holds
  // the target weakly: a strong reference would keep a removed callback alive, and the tests that
  // act on its death would prove nothing.
  return [=](Action<> call) -> Action<> {
    auto target = New<Target>(std::move(call));
    add(target);
    return [=, weak = rt::WeakRef(target)] {
      if (auto still = weak.Lock()) remove(still);
    };
  };
}

template <class T>
Ref<T> MakeComponent() {
  return New<rt::SceneObject>("list")->AddComponent<T>();
}

Callbacks CoreTimers() {
  CoreObject::Initialize();
  return {[](Action<> call) -> Action<> {
            // After the end there may be no CoreObject. The callback is then dropped at once and 0
            // stands in for its id.
            const uint32_t id = CoreObject::Ins ? CoreTimer::AddFrameLoop(std::move(call)) : 0;
            return [id] { CoreTimer::Remove(id); };
          },
          [] {}, &CoreObject::ClearEverything};
}
Callbacks GlobalTimers() {
  return {[](Action<> call) -> Action<> {
            // The Target merely fills the first parameter and has no action of its own. The
            // callback goes in beside it.
            auto id = UnsafeGlobalTimer::AddFrameLoop(New<Target>(nullptr), std::move(call));
            return [id] { UnsafeGlobalTimer::Remove(id); };
          },
          [] {}, &Kestrum::Brio::BRIO::ClearEverything};
}
Callbacks BridgeTimers() {
  // The component is held weakly, as `end` destroys it while these functions live on. Each of them
  // therefore asks first whether it is still there.
  rt::WeakRef timers = MakeComponent<TimerComponent>();
  return {[=](Action<> call) -> Action<> {
            const uint32_t id = timers.Lock() ? timers.Lock()->Add(0, std::move(call), -1) : 0;
            return [=] {
              if (auto still = timers.Lock()) still->Remove(id);
            };
          },
          [] {}, [=] { rt::DestroyImmediate(timers.Lock()); }};
}
Callbacks LaterCalls() {
  rt::WeakRef behaviour = MakeComponent<rt::Behaviour>();
  return {ByTarget(
              [=](auto target) {
                // However short the interval, the tests expect exactly one call in each step.
                if (auto still = behaviour.Lock()) still->CallRepeatedly({target, &Target::Call}, 0, 0.001);
              },
              [=](auto target) {
                if (auto still = behaviour.Lock()) still->CancelCalls({target, &Target::Call});
              }),
          [] {}, [=] { rt::DestroyImmediate(behaviour.Lock()); }};
}
// The end of a time tree also drops the last reference to its root.
Callbacks TimeTrees() {
  // The three functions share one slot with the reference, so once `end` empties it the others see
  // that too.
  auto root = std::make_shared<Ref<FRWKTime>>(New<FRWKTime>(nullptr, Ferrowick::OperateMode::Instructed));
  return {[=](Action<> call) -> Action<> {
            if (!*root) return [] {};
            rt::WeakRef handler =
                (*root)->AddFrameLoop(New<Kestrum::Brio::SimpleDestroyable>(), [=](float) { call(); });
            return [=] {
              if (*root) (*root)->Remove(handler.Lock());
            };
          },
          [=] {
            if (*root) (*root)->Operate(Ferrowick::OperateType::Frame, 0.1f);
          },
          [=] {
            // The slot is emptied before Dispose runs, so callbacks that come back meanwhile find
            // no tree, and a second end does nothing. The last reference goes when this statement
            // is over.
            if (auto last = std::exchange(*root, nullptr)) last->Dispose();
          }};
}

// The coroutine keeps the callback in its own frame, so the callback dies with the routine. An
// exception from the call leaves the loop for good, which is why the routine kinds are marked with
// endsByAnError.
rt::Routine CallInEachFrame(Action<> call, bool waitsFirst) {
  if (waitsFirst) co_yield nullptr;
  for (;;) {
    call();
    co_yield nullptr;
  }
}
Callbacks EngineRoutines() {
  auto runner = std::make_shared<Ref<rt::RoutineRunner>>(New<rt::RoutineRunner>());
  return {[=](Action<> call) -> Action<> {
            if (!*runner) return [] {};
            return [running = (*runner)->Start(CallInEachFrame(std::move(call), true))] { running->Stop(); };
          },
          [] {}, [=] { *runner = nullptr; }};
}
Callbacks TimeTreeRoutines() {
  auto root = New<FRWKTime>(nullptr, Ferrowick::OperateMode::Instructed);
  auto runner = root->GetCoroutineManager();
  return {[=](Action<> call) -> Action<> {
            auto id = runner->Add(New<Kestrum::Brio::SimpleDestroyable>(), CallInEachFrame(std::move(call), false));
            // Unlike the other functions this one changes its own state: the first raise operates
            // the tree twice and later ones once.
            return [=] { runner->Remove(id); };
          },
          [=, isFirst = true]() mutable {
            // Routines begin in the run after the next one.
            if (std::exchange(isFirst, false)) root->Operate(Ferrowick::OperateType::Frame, 0.1f);
            root->Operate(Ferrowick::OperateType::Frame, 0.1f);
          },
          [=] {
            runner->Dispose();
            root->Dispose();
          }};
}

// Its end drops the last reference to it.
template <class Event>
Callbacks SimpleEvents() {
  auto event = std::make_shared<Ref<Event>>(New<Event>());
  return {ByTarget(
              [=](auto target) {
                if (*event) (*event)->AddListener({target, &Target::Call});
              },
              [=](auto target) {
                if (*event) (*event)->RemoveListener(Action<>(target, &Target::Call));
              }),
          [=] {
            // A callback may empty the slot during Trigger, so the event can lose its last
            // reference while it is still calling.
            if (*event) (*event)->Trigger();
          },
          [=] { *event = nullptr; }};
}
Callbacks OwnedListeners() {
  auto event = New<Plainkit::SimpleEvent>();
  return {[=](Action<> call) -> Action<> {
            // Each callback gets an owner of its own, so removing by owner takes away just that
            // one. The remover may hold the owner, since the owner doesn't hold the callback.
            Ref<Plainkit::IDestroyable> owner = New<Plainkit::SimpleDestroyable>();
            event->AddListener(owner, std::move(call));
            return [=] { event->RemoveListener(owner); };
          },
          [=] { event->Trigger(); }, [=] { event->RemoveAllListeners(); }};
}
template <class Event>
Callbacks EngineEvents() {
  auto event = std::make_shared<Event>();
  return {ByTarget(
              [=](auto target) {
                event->Add({target, &Target::Call});
              },
              [=](auto target) {
                event->Remove({target, &Target::Call});
              }),
          [=] { event->Raise(); }, [=] { event->Clear(); }};
}
// The next three keep each callback under a key of its own, and take it away by that.
Callbacks Keyed(auto add, auto remove, auto raise, Action<> end) {
  auto count = std::make_shared<int>(0);
  return {[=](Action<> call) -> Action<> {
            const std::string key = std::to_string((*count)++);
            add(key, New<Target>(std::move(call)));
            return [=] { remove(key); };
          },
          [=] {
            // The number of keys is fixed before the first call. With three callbacks the keys "0"
            // to "2" are raised, and the 20 that one of them adds get "3" to "22" and wait for the
            // next round. Keys that were removed are still raised, so a list has to bear unknown
            // ones.
            for (int i = 0, known = *count; i < known; ++i) raise(std::to_string(i));
          },
          end};
}
Callbacks HubEvents() {
  auto hub = MakeComponent<MessengerHub>();
  return Keyed(
      [=](auto key, auto target) {
        hub->Subscribe(key, "e", {target, &Target::CallWith<rt::Box>});
      },
      [=](auto key) { hub->Unsubscribes(key); }, [=](auto key) { hub->Broadcast(key, "e", {}); },
      [=] { hub->Clear(); });
}
Callbacks WeakHandlers() {
  auto receiver = MakeComponent<NativeMessageReceiver>();
  return Keyed(
      [=](auto key, auto target) {
        receiver->AddWeakHandler("A", key, {target, &Target::CallWith<NativeMessage>});
      },
      [=](auto key) { receiver->RemoveWeakHandlers("A", key); },
      [=](auto key) {
        receiver->TryTrigger({"A", key, ""});
      },
      [=] { receiver->ClearWeakHandlers(); });
}
Callbacks Casters() {
  // This caster is shared by all rounds while the keys begin at "0" again in each, so a round has
  // to end its list before the next one begins.
  auto caster = ZQV::Cast::GetDefault();
  return Keyed(
      [=](auto key, auto target) {
        caster->Add(key, {target, &Target::Call});
      },
      [=](auto key) { caster->Remove(key); }, [=](auto key) { caster->Send(key); }, [=] { caster->ClearAll(); });
}

struct Kind {
  const char* name;
  // A function rather than a finished list, so that Begin can make a new one for each act while
  // the fixture is set up.
  Callbacks (*make)();
  bool endsByAnError = false;  // a callback that throws is not called again
  friend void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.name; }
};

// The order matters: kThrow comes last before the count, so loops up to kThrow leave it out. They
// act from a deleter, where an exception must not escape.
enum Act { kEnd, kAdd, kRemoveItself, kRemoveOther, kThrow, kActs };

class ReentryTest : public testing::TestWithParam<Kind> {
 protected:
  ReentryTest() { ZQV::Impl::ModuleSteps::AddStarts(); }
  ~ReentryTest() override {
    // This runs while the loop, the log and the folders still exist, as members are destroyed
    // after the body.
    rt::SceneManager::Reset();
    ZQV::Impl::Cleaner::Execute();
    ZQV::Bootstrapper::ClearEverything();
  }

  // The actor comes between two others.
  void Begin(Action<> actor) {
    list = GetParam().make();
    list.add([this] { ++stayerCalls; });
    removeActor = list.add(std::move(actor));
    removeOther = list.add([this] { ++otherCalls; });
  }
  void Do(int act) {
    if (act == kEnd) list.end();
    if (act == kAdd)
      for (int i = 0; i < kAdded; ++i) list.add([this] { ++addedCalls; });
    if (act == kRemoveItself) removeActor();
    if (act == kRemoveOther) removeOther();
    if (act == kThrow) throw rt::InvalidOperationException("no");
  }
  void Raise() {
    stayerCalls = otherCalls = addedCalls = 0;
    // Nothing is caught here, so the exception of a throwing callback has to be dealt with below
    // this call or in the step after it.
    list.raise();
    // Timers and engine routines are called in this step, as their `raise` is empty. For the other
    // kinds it must not add a second call.
    loop.Step();
  }
  // Runs one more round after the act. The comparisons with a bool ask for exactly one call or
  // none, so a neighbour that is called twice fails as well.
  void ExpectDone(int act) {
    Raise();
    EXPECT_EQ(stayerCalls, act != kEnd);
    EXPECT_EQ(otherCalls, act != kEnd && act != kRemoveOther);
    EXPECT_EQ(addedCalls, act == kAdd ? kAdded : 0);
    list.end();
  }
  // A callback that acts when it is dropped.
  Action<> ActWhenDying(int act) {
    // The deleter of a shared_ptr runs even for a null pointer. Copies of the action share it, so
    // the act happens once, when the last copy is gone, however often a list copies its callbacks.
    return [last = std::shared_ptr<void>(nullptr, [=, this](void*) { Do(act); })] {};
  }

  static constexpr int kAdded = 20;  // enough to move any list
  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::LogCapture log;
  Callbacks list;
  Action<> removeActor, removeOther;
  int stayerCalls = 0, otherCalls = 0, addedCalls = 0;
};

TEST_P(ReentryTest, FromACallback) {
  for (int act = 0; act < kActs; ++act) {
    SCOPED_TRACE(act);
    int calls = 0;
    Begin([&] {
      // Acts in the first call alone, so that the second round shows the result and not another
      // act.
      if (++calls == 1) Do(act);
    });
    Raise();
    ExpectDone(act);
    // Two rounds make two calls, unless the act has ended the actor in the first. A throw does so
    // just for the routine kinds.
    const bool isOver = act == kEnd || act == kRemoveItself || (act == kThrow && GetParam().endsByAnError);
    EXPECT_EQ(calls, isOver ? 1 : 2);
  }
}

TEST_P(ReentryTest, FromTheEndOfACallbackThatIsRemoved) {
  for (int act = 0; act < kThrow; ++act) {
    SCOPED_TRACE(act);
    Begin(ActWhenDying(act));
    removeActor();
    // A list may let go of a removed callback only in its next round. This one gives it the
    // chance, so that the act is done before ExpectDone counts.
    Raise();
    ExpectDone(act);
  }
}

TEST_P(ReentryTest, FromTheEndOfTheList) {
  for (int act = 0; act < kThrow; ++act) {
    SCOPED_TRACE(act);
    Begin(ActWhenDying(act));
    list.end();
    Raise();
    // The added ones are left out of the sum: whether a list takes callbacks while it ends is
    // open. The second end below removes any that it took.
    EXPECT_EQ(stayerCalls + otherCalls, 0);
    list.end();
  }
}

INSTANTIATE_TEST_SUITE_P(
    , ReentryTest,
    testing::Values(Kind{"CoreTimers", CoreTimers}, Kind{"GlobalTimers", GlobalTimers},
                    Kind{"BridgeTimers", BridgeTimers}, Kind{"SimpleEvents", SimpleEvents<Plainkit::SimpleEvent>},
                    Kind{"BrioEvents", SimpleEvents<Kestrum::Brio::SimpleEvent>},
                    Kind{"OwnedListeners", OwnedListeners}, Kind{"EngineEvents", EngineEvents<rt::Event<>>},
                    Kind{"ThreadSafeEvents", EngineEvents<rt::ThreadSafeEvent<>>}, Kind{"HubEvents", HubEvents},
                    Kind{"WeakHandlers", WeakHandlers}, Kind{"Casters", Casters}, Kind{"LaterCalls", LaterCalls},
                    Kind{"TimeTrees", TimeTrees}, Kind{"EngineRoutines", EngineRoutines, true},
                    Kind{"TimeTreeRoutines", TimeTreeRoutines, true}),
    testing::PrintToStringParamName());

}  // namespace
