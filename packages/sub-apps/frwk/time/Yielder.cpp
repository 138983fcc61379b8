/*
 * Turns what a routine yields into a wait that can be stepped. ConvertResult asks the converters
 * in turn, and the first yielder wins. Its user asks GetKeepWaiting before each step and calls
 * Process with the time while the answer is true; EnumeratorYielder does this for a nested routine
 * and sends that routine's values through ConvertResult again. The converter list and the pool of
 * timed waits are static and have no lock.
 */
#include "sub-apps/frwk/time/Yielder.h"

#include "engine/core/Describe.h"
#include "engine/core/ModuleRelease.h"
#include "engine/tasks/AsyncOperation.h"
#include "engine/tasks/Time.h"
#include "engine/tasks/Waits.h"
#include "sub-apps/frwk/time/Coro.h"

namespace Ferrowick {
namespace {

template <class F>
class Converter : public rt::Object, public ICoroutineResultConverter {
  RT_LOCAL_OBJECT(Converter, ICoroutineResultConverter)
 public:
  explicit Converter(F convert) : _convert(convert) {}
  rt::Ref<IYielder> Convert(const rt::Box& result) override { return _convert(result); }

 private:
  F _convert;
};

// Wraps a plain function, so that the list can hold functions and converter objects alike.
template <class F>
rt::Ref<ICoroutineResultConverter> MakeConverter(F convert) {
  return rt::New<Converter<F>>(convert);
}

rt::Ref<IYielder> RefuseWaitForSeconds(const rt::Box& result) {
  // Throws instead of giving null, since null would only pass the value on to the next converter.
  // The exact type is compared, so derived types are not refused.
  if (result.GetType() == &rt::WaitForSeconds::StaticType()) throw rt::NotSupportedException();
  return nullptr;
}

bool IsGoingOn(rt::AsyncOperation& operation) { return !operation.IsDone(); }
bool IsGoingOn(rt::CustomWait& wait) { return wait.KeepWaiting(); }

template <class T>
class ObjectYielder : public rt::Object, public IYielder {
  RT_LOCAL_OBJECT(ObjectYielder, IYielder)
 public:
  explicit ObjectYielder(rt::Ref<T> object) : _object(std::move(object)) {}
  // The object makes its own progress, so the time scale of the node has no effect on this wait.
  void Process(float) override {}
  bool GetKeepWaiting() override { return IsGoingOn(*_object); }

 private:
  rt::Ref<T> _object;
};

template <class T, class Yielder = ObjectYielder<T>>
rt::Ref<IYielder> ConvertObject(const rt::Box& result) {
  // A value of another type becomes null here, which lets the next converter try.
  auto object = rt::Cast<T>(result.GetObject());
  return object.IsNull() ? nullptr : rt::New<Yielder>(std::move(object));
}

// Timed waits are so frequent that a few are kept for the next ones.
class WaiterYielder : public rt::Object, public IYielder {
  RT_LOCAL_OBJECT(WaiterYielder, IYielder)
 public:
  static rt::Ref<IYielder> Convert(const rt::Box& result) {
    const Coro::CoroWaiter* waiter = result.TryGet<Coro::CoroWaiter>();
    if (!waiter) return nullptr;
    rt::Ref<WaiterYielder> yielder;
    if (_pool.empty()) {
      yielder = rt::New<WaiterYielder>();
    } else {
      yielder = std::move(_pool.back());
      _pool.pop_back();
    }
    // Both fields are set anew, because a yielder from the pool still holds those of its last
    // wait.
    yielder->_waiter = *waiter;
    yielder->_timeLeft = waiter->WaitTime;
    return yielder;
  }

  void Process(float t) override {
    // Engine time replaces the runner's step, and with it the node's time scale.
    if (_waiter.UseEngineTime)
      t = _waiter.EngineUnscaledTime ? rt::Time::GetUnscaledDeltaTime() : rt::Time::GetDeltaTime();
    _timeLeft = std::max(0.0f, _timeLeft - t);
  }
  // Whoever hears that it is over forgets it.
  bool GetKeepWaiting() override {
    if (_timeLeft > 0) return true;
    // From here on the next Convert may fill this object for another routine. Asking again after
    // false could put it into the pool twice, and two routines would then share one wait.
    if (_pool.size() < kPoolSize) _pool.push_back(this);
    return false;
  }

 private:
  static constexpr size_t kPoolSize = 15;
  static inline std::vector<rt::Ref<WaiterYielder>> _pool;
  Coro::CoroWaiter _waiter;
  float _timeLeft = 0;
};

// A routine inside another one. Its first step comes one run after it was yielded.
class EnumeratorYielder : public rt::Object, public IYielder {
  RT_LOCAL_OBJECT(EnumeratorYielder, IYielder)
 public:
  explicit EnumeratorYielder(rt::Ref<rt::Enumerator> enumerator) : _enumerator(std::move(enumerator)) {}
  void Process(float t) override {
    if (_isDone) return;
    // One run either steps the inner wait or moves the routine on. A wait of 1 second at steps of
    // 0.5 is yielded in run 1, counted down in runs 2 and 3, and found over in run 4, which moves
    // on at once.
    if (!_yielder.IsNull() && _yielder->GetKeepWaiting()) return _yielder->Process(t);
    // Let go before MoveNext, since a finished timed wait may already be back in the pool.
    _yielder = nullptr;
    if (_enumerator->MoveNext())
      _yielder = CoroutineResultConverter::ConvertResult(_enumerator->GetCurrent());
    else
      _isDone = true;
  }
  bool GetKeepWaiting() override { return !_isDone; }

 private:
  rt::Ref<rt::Enumerator> _enumerator;
  rt::Ref<IYielder> _yielder;
  bool _isDone = false;
};

// The order counts: the refusal comes before the others can answer, and a converter added behind
// the last one gets only what all of these declined.
std::vector<rt::Ref<ICoroutineResultConverter>> MakeConverters() {
  return {MakeConverter(&RefuseWaitForSeconds), MakeConverter(&ConvertObject<rt::AsyncOperation>),
          MakeConverter(&WaiterYielder::Convert), MakeConverter(&ConvertObject<rt::Enumerator, EnumeratorYielder>)};
}

}  // namespace

std::vector<rt::Ref<ICoroutineResultConverter>> CoroutineResultConverter::converters = MakeConverters();

rt::Ref<IYielder> CoroutineResultConverter::ConvertResult(const rt::Box& result) {
  for (size_t i = 0; i < converters.size(); ++i) {
    // The index and the copied reference hold even if Convert changes the list.
    if (auto yielder = rt::Ref(converters[i])->Convert(result); !yielder.IsNull()) return yielder;
  }
  return nullptr;
}

void CoroutineResultConverter::ClearEverything() { converters = MakeConverters(); }
// Converters of a released module leave the list, so that ConvertResult no longer calls them.
static const rt::ModuleRelease release([](const rt::Module& module) {
  rt::TakeOut(CoroutineResultConverter::converters, rt::IsOf(module));
});

rt::Ref<IYielder> CustomYieldInstructionConverter::Convert(const rt::Box& result) {
  return ConvertObject<rt::CustomWait>(result);
}

RT_CLASS(IYielder);
RT_CLASS(ICoroutineResultConverter);
RT_CLASS(CustomYieldInstructionConverter, RT_BASES(ICoroutineResultConverter));
RT_CLASS(Coro::CoroWaiter, RT_FIELD(WaitTime), RT_FIELD(UseEngineTime), RT_FIELD(EngineUnscaledTime));

}  // namespace Ferrowick
