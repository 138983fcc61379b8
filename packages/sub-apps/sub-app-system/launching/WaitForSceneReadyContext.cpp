/*
 * Suspends its caller until the caster sends "SceneReady" or is no longer the one registered under
 * its name. The handler only sets a flag, which the loop polls in unscaled time.
 */
#include "sub-apps/sub-app-system/launching/WaitForSceneReadyContext.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "services/zqv/log/Log.h"

namespace Kestrum::Nimbo::SubAppSys {

RT_CLASS(WaitForSceneReadyContext);

rt::Task<> WaitForSceneReadyContext::WaitForCompletion() {
  _caster->Add("SceneReady", {this, &WaitForSceneReadyContext::OnSceneReady});
  const double start = rt::Time::GetAwakeTime();
  // The channel ends with the sub-app: nobody will say any more that its scene is ready.
  while (!_sceneReady && ZQV::Cast::Get(_caster->GetName(), false) == _caster) {
    co_await rt::Delay(0.1, rt::Clock::Unscaled);
    // Past 10 s a pass takes 0.1 + 2.9 = 3 s, so the error repeats about every 3 s.
    if (rt::Time::GetAwakeTime() - start <= 10) continue;
    co_await rt::Delay(2.9, rt::Clock::Unscaled);
    ZQV::Log::Error("当前场景尚未发送Ready()通知，请检查场景准备代码！");
  }
}

void WaitForSceneReadyContext::OnSceneReady() {
  _caster->Remove("SceneReady", {this, &WaitForSceneReadyContext::OnSceneReady});
  _sceneReady = true;
}

}  // namespace Kestrum::Nimbo::SubAppSys
