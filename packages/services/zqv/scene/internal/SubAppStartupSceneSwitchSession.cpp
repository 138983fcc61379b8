/*
 * Goes back into another sub-app by creating it anew and starting it; Begin fills the two fields
 * that End watches and Dispose clears.
 */
#include "services/zqv/scene/internal/SubAppStartupSceneSwitchSession.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/Delay.h"

namespace ZQV::Impl::Scene {

RT_CLASS(ISubApp);
RT_CLASS(ISubApps);
RT_CLASS(Nimbo::SubAppStartupSceneSwitchSession, RT_BASES(Nimbo::SceneSwitchSessionBase));

rt::Ref<ISubApps> ISubApps::Current;

namespace Nimbo {

rt::Task<> SubAppStartupSceneSwitchSession::Begin(rt::CancelToken token) {
  _subApp = ISubApps::Current ? ISubApps::Current->CreateSubApp(_appId) : nullptr;
  if (!_subApp) throw rt::InvalidOperationException("There is no sub-app to go back to: " + _appId);
  // It may belong to the game that ends meanwhile.
  _startup = _subApp->StartupAsync(_targetScene, std::move(token), std::exchange(Animation, nullptr));
  // Awaits a copy, since Dispose may set the field to null meanwhile.
  co_await rt::Task<>(_startup);
}

// Polls in unscaled time, so a time scale of 0 can't hold it up. Without a sub-app it returns at
// once.
rt::Task<> SubAppStartupSceneSwitchSession::End() {
  while (_subApp && !_subApp->GetIsStarted() && !_startup.IsCompleted()) co_await rt::Delay(0.1, rt::Clock::Unscaled);
}

void SubAppStartupSceneSwitchSession::Dispose() {
  _subApp = nullptr;
  _startup = nullptr;
  _state = Facade::SwitchSessionState::Ended;
}

}  // namespace Nimbo
static const rt::StateReset reset(rt::Until::ProcessEnds, [] { ISubApps::Current = nullptr; });

}  // namespace ZQV::Impl::Scene
