#include "services/zqv/IYieldableAndAwaitable.h"

#include "engine/core/Describe.h"

namespace ZQV {

RT_CLASS(IYieldableAndAwaitable);
RT_CLASS(IYieldableAndAwaitableVoidResult);
RT_CLASS(IYieldableAndAwaitableResult);
RT_CLASS(GeneralYielder, RT_BASES(rt::CustomWait));
RT_CLASS(TaskYielder, RT_BASES(rt::CustomWait));

void GeneralAwaiter::OnCompleted(rt::Action<> continuation) {
  if (!IsCompleted()) return _yaa->AddComplete(std::move(continuation));
  if (continuation) continuation();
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
