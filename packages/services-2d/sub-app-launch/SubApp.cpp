/*
 * Carries one sub-app from its loaded state through startup to the release of its resources.
 * Startup picks the entry and then asks the preloader that SubAppSystem holds, if there is one.
 * UnloadAsync goes through SubAppSystem, which calls back UnloadAsyncInternal and then takes the
 * sub-app off its list.
 */
#include "services-2d/sub-app-launch/SubApp.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/tasks/Time.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"

namespace Kestrum::SubAppSys {

RT_CLASS(SubAppEntryData, RT_FIELD(label), RT_FIELD(resKey), RT_FIELD(options));
RT_CLASS(SubAppLaunchArgs, RT_PROPERTY(EntryResKey), RT_PROPERTY(NoSceneSwitching), RT_PROPERTY(ResourceRoot),
         RT_PROPERTY(Entries), RT_PROPERTY(Options));
RT_CLASS(SubApp, RT_GETTER(Id), RT_PROPERTY(State), RT_GETTER(LaunchMode), RT_GETTER(LaunchArgs),
         RT_GETTER(VersionInfo), RT_FIELD(entry), RT_METHOD(IsRunning), RT_METHOD(GetEntry), RT_METHOD(InitEntry),
         RT_METHOD(StartupAsync), RT_METHOD(UnloadAsync));

SubApp::SubApp(std::string id, SubAppLaunchMode launchMode, rt::Ref<SubAppLaunchArgs> launchArgs,
               rt::Ref<SubAppVersionInfo> versionInfo)
    : _id(std::move(id)),
      _launchMode(launchMode),
      _launchArgs(std::move(launchArgs)),
      _versionInfo(std::move(versionInfo)) {
  if (_id.empty()) throw rt::ArgumentNullException("id");
  if (!_launchArgs) throw rt::ArgumentNullException("launchArgs");
}

rt::Ref<SubAppEntryData> SubApp::GetEntry(const std::string& resKey) const {
  for (const rt::Ref<SubAppEntryData>& each : _launchArgs->GetEntries()) {
    // A blank key accepts the first element even if it is null; the null check only guards the
    // comparison of keys.
    if (rt::IsBlank(resKey) || (each && rt::EqualsIgnoringCase(each->resKey, resKey))) return each;
  }
  return nullptr;
}

rt::Task<> SubApp::StartupAsync() {
  if (_state != StateValue::Loaded) co_return;
  // Set before the first wait, so a second call during the preload returns at once and does not
  // preload again.
  _state = StateValue::Starting;
  InitEntry();
  if (auto preloader = SubAppSystem::GetResPreloader()) co_await preloader->Preload(this);
}

rt::Task<> SubApp::UnloadAsync() { return SubAppSystem::UnloadAsync(this); }

rt::Task<> SubApp::UnloadAsyncInternal() {
  // Comes before the release, because a release that waits on scaled time would not end at scale
  // 0.
  rt::Time::SetTimeScale(1);  // it may have stopped the time
  if (auto preloader = SubAppSystem::GetResPreloader()) co_await preloader->UnloadAll(this);
}

}  // namespace Kestrum::SubAppSys
