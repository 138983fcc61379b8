#include "services-2d/util/IYieldableAndAwaitable.h"

#include "engine/core/DescribeCalls.h"

namespace Kestrum::App::Util {

RT_CLASS(IYieldableAndAwaitable, RT_METHOD(AddComplete), RT_METHOD(RemoveComplete), RT_METHOD(IsDone));
RT_CLASS(GeneralYielder, RT_BASES(rt::CustomWait));

void GeneralAwaiter::OnCompleted(rt::Action<> continuation) const {
  if (!IsCompleted()) return _yaa->AddComplete(std::move(continuation));
  if (continuation) continuation();
}

rt::Task<> GeneralAwaiter::GetEnd() const {
  rt::TaskSource<> end;
  OnCompleted([end] { end.TrySetResult(); });
  return end.GetTask();
}

}  // namespace Kestrum::App::Util
