#include "services/zqv/IYieldableAndAwaitable.h"

#include <atomic>
#include <memory>

#include "engine/core/DescribeCalls.h"

namespace ZQV {

RT_CLASS(IYieldableAndAwaitable, RT_METHOD(AddComplete), RT_METHOD(RemoveComplete), RT_METHOD(IsDone));
RT_CLASS(IYieldableAndAwaitableVoidResult);
RT_CLASS(IYieldableAndAwaitableResult);
RT_CLASS(GeneralYielder, RT_BASES(rt::CustomWait));
RT_CLASS(TaskYielder, RT_BASES(rt::CustomWait));

void GeneralAwaiter::OnCompleted(rt::Action<> continuation) {
  if (continuation.IsNull()) return;
  if (IsCompleted()) return continuation();
  // Another thread may end the operation before the handler is there, and then nobody would call it.
  const rt::Action<> once = [continuation, wasCalled = std::make_shared<std::atomic_flag>()] {
    if (!wasCalled->test_and_set()) continuation();
  };
  _yaa->AddComplete(once);
  if (!_yaa->IsDone()) return;
  _yaa->RemoveComplete(once);
  once();
}

rt::Box GeneralAwaiter::GetResult() {
  if (auto operation = rt::Cast<IYieldableAndAwaitableVoidResult>(_yaa)) {
    operation->GetResult();
    return {};
  }
  if (auto operation = rt::Cast<IYieldableAndAwaitableResult>(_yaa)) return operation->GetResult();
  return {};
}

}  // namespace ZQV
