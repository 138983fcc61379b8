#include "services/zqv/IYieldableAndAwaitable.h"

#include "engine/core/Describe.h"

RT_CLASS(ZQV::IYieldableAndAwaitable);
RT_CLASS(ZQV::IYieldableAndAwaitableVoidResult);
RT_CLASS(ZQV::IYieldableAndAwaitableResult);
RT_CLASS(ZQV::GeneralYielder, RT_BASES(rt::CustomWait));
RT_CLASS(ZQV::TaskYielder, RT_BASES(rt::CustomWait));

namespace ZQV {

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
