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

template <class F>
rt::Ref<ICoroutineResultConverter> MakeConverter(F convert) {
  return rt::New<Converter<F>>(convert);
}

rt::Ref<IYielder> RefuseWaitForSeconds(const rt::Box& result) {
  if (result.GetType() == &rt::WaitForSeconds::StaticType()) throw rt::NotSupportedException();
  return nullptr;
}

class OperationYielder : public rt::Object, public IYielder {
  RT_LOCAL_OBJECT(OperationYielder, IYielder)
 public:
  explicit OperationYielder(rt::Ref<rt::AsyncOperation> operation) : _aop(std::move(operation)) {}
  void Process(float) override {}
  bool GetKeepWaiting() override { return !_aop->IsDone(); }

 private:
  rt::Ref<rt::AsyncOperation> _aop;
};

rt::Ref<IYielder> ConvertOperation(const rt::Box& result) {
  auto operation = rt::Cast<rt::AsyncOperation>(result.GetObject());
  return operation.IsNull() ? nullptr : rt::New<OperationYielder>(std::move(operation));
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
    yielder->_waiter = *waiter;
    yielder->_timeLeft = waiter->WaitTime;
    return yielder;
  }

  void Process(float t) override {
    if (_waiter.UseEngineTime)
      t = _waiter.EngineUnscaledTime ? rt::Time::GetUnscaledDeltaTime() : rt::Time::GetDeltaTime();
    _timeLeft = std::max(0.0f, _timeLeft - t);
  }
  // Whoever hears that it is over forgets it.
  bool GetKeepWaiting() override {
    if (_timeLeft > 0) return true;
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
    if (!_yielder.IsNull() && _yielder->GetKeepWaiting()) return _yielder->Process(t);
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

rt::Ref<IYielder> ConvertEnumerator(const rt::Box& result) {
  auto enumerator = rt::Cast<rt::Enumerator>(result.GetObject());
  return enumerator.IsNull() ? nullptr : rt::New<EnumeratorYielder>(std::move(enumerator));
}

class CustomWaitYielder : public rt::Object, public IYielder {
  RT_LOCAL_OBJECT(CustomWaitYielder, IYielder)
 public:
  explicit CustomWaitYielder(rt::Ref<rt::CustomWait> wait) : _cyi(std::move(wait)) {}
  void Process(float) override {}
  bool GetKeepWaiting() override { return _cyi->KeepWaiting(); }

 private:
  rt::Ref<rt::CustomWait> _cyi;
};

std::vector<rt::Ref<ICoroutineResultConverter>> MakeConverters() {
  return {MakeConverter(&RefuseWaitForSeconds), MakeConverter(&ConvertOperation),
          MakeConverter(&WaiterYielder::Convert), MakeConverter(&ConvertEnumerator)};
}

}  // namespace

std::vector<rt::Ref<ICoroutineResultConverter>> CoroutineResultConverter::converters = MakeConverters();

rt::Ref<IYielder> CoroutineResultConverter::ConvertResult(const rt::Box& result) {
  for (size_t i = 0; i < converters.size(); ++i) {
    if (auto yielder = rt::Ref(converters[i])->Convert(result); !yielder.IsNull()) return yielder;
  }
  return nullptr;
}

void CoroutineResultConverter::ClearEverything() { converters = MakeConverters(); }
static const rt::ModuleRelease release([](const rt::Module& module) {
  rt::TakeOut(CoroutineResultConverter::converters, rt::IsOf(module));
});

rt::Ref<IYielder> CustomYieldInstructionConverter::Convert(const rt::Box& result) {
  auto wait = rt::Cast<rt::CustomWait>(result.GetObject());
  return wait.IsNull() ? nullptr : rt::New<CustomWaitYielder>(std::move(wait));
}

RT_CLASS(IYielder);
RT_CLASS(ICoroutineResultConverter);
RT_CLASS(CustomYieldInstructionConverter, RT_BASES(ICoroutineResultConverter));
RT_CLASS(Coro::CoroWaiter, RT_FIELD(WaitTime), RT_FIELD(UseEngineTime), RT_FIELD(EngineUnscaledTime));

}  // namespace Ferrowick
