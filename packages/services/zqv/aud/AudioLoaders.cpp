/*
 * Audio clips are fetched by key through a resource manager, which is looked up on first need and
 * replaced when a sub-app is bound. The constructors settle an app id and hand over to Start. Load
 * and LoadAsync both end in ClipOf, so a missing or disposed manager and a failed load alike give
 * a logged error and a null clip. The smart loader also unloads clips early, by the release
 * policies it is told of.
 */
#include "services/zqv/aud/AudioLoaders.h"

#include "engine/core/Describe.h"
#include "foundation/core3d/AppCfg3D.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/scene/ISubApps.h"

namespace ZQV::Impl::Aud::Default {
namespace {

using ::Kestrum::Zaziv::Core3D::AppCfg3D;

Res::ReleasePolicy PolicyFor(bool crossScene) {
  return crossScene ? Res::ReleasePolicy::Manual : Res::ReleasePolicy::OnSceneChange;
}

rt::Ref<rt::AudioClip> ClipOf(const rt::Ref<Res::IRes>& result, const std::string& key) {
  if (result && result->IsLoaded()) return result->GetResult<rt::AudioClip>();
  ::ZQV::Log::Error("音频加载失败：" + key);
  return nullptr;
}

}  // namespace

std::string ResourceAudioLoader::GetCurrentSubAppId() {
  auto subApp = Scene::ISubApps::Current ? Scene::ISubApps::Current->GetCurrentSubApp() : nullptr;
  return subApp ? subApp->GetAppId() : "";
}

void ResourceAudioLoader::Start(rt::Ref<Res::IResourceManager> manager, std::string appId) {
  _resManager = std::move(manager);
  _appId = std::move(appId);
  if (AddStageHandler) AddStageHandler(this);
}

const rt::Ref<Res::IResourceManager>& ResourceAudioLoader::GetResManager() {
  if (!_resManager) _resManager = Res::GetOrNewManager(kManagerName, _appId);
  return _resManager;
}

void ResourceAudioLoader::BindToCurrentSubApp() {
  const std::string appId = GetCurrentSubAppId();
  if (appId.empty()) return;
  // The lookup may return the manager already held, so the two are compared: disposing it then
  // would take away the one in use.
  auto previous = std::exchange(_resManager, Res::GetOrNewManager(kManagerName, appId));
  if (previous != _resManager) Res::DisposeManager(previous);
}

rt::Ref<rt::AudioClip> ResourceAudioLoader::Load(const std::string& key, const std::string&, bool crossScene) {
  return ClipOf(HasManager() ? _resManager->Load<rt::AudioClip>(key, PolicyFor(crossScene)) : nullptr, key);
}

rt::Task<rt::Ref<rt::AudioClip>> ResourceAudioLoader::LoadAsync(std::string key, std::string, bool crossScene,
                                                                rt::CancelToken token) {
  rt::Ref<Res::IRes> result;
  // The key is held by value in the coroutine, so ClipOf can still name it after the await.
  if (HasManager()) result = co_await _resManager->LoadAsync<rt::AudioClip>(key, token, PolicyFor(crossScene));
  co_return ClipOf(result, key);
}

// What is loaded already and is asked for again in this way outlives its scene.
void ResourceAudioLoader::MarkCrossScene(const std::string& key) {
  if (HasManager()) _resManager->Load<rt::AudioClip>(key, Res::ReleasePolicy::Manual);
}

void ResourceAudioLoader::Unload(const std::string& key) {
  if (HasManager()) _resManager->Unload(key);
}

DefaultAudioLoader::DefaultAudioLoader(rt::Ref<Res::IResourceManager> manager, std::string appId) {
  if (appId.empty()) appId = GetCurrentSubAppId();
  if (appId.empty() && AppCfg3D::Default) appId = AppCfg3D::Default->GetAppId();
  Start(std::move(manager), std::move(appId));
}

SmartAudioLoader::SmartAudioLoader(rt::Ref<Res::IResourceManager> manager, int32_t autoLimit, int32_t smartLimit)
    : AutoLimit(autoLimit), SmartLimit(smartLimit) {
  // Thrown before Start, so a loader that fails here is not added as a stage handler.
  if (!manager && GetCurrentSubAppId().empty()) throw rt::NullReferenceException("There is no current sub-app");
  Start(std::move(manager), GetCurrentSubAppId());
}

void SmartAudioLoader::HandleReleasePolicy(const std::string& key, Aud::ReleasePolicy releasePolicy) {
  // Counts by key: with a SmartLimit of 5, calls 1 to 5 each unload the clip, and from the 6th on
  // it stays.
  if (releasePolicy == Aud::ReleasePolicy::Smart && ++_smartDic[key] <= SmartLimit) Unload(key);
  if (releasePolicy != Aud::ReleasePolicy::Auto) return;
  _autoQueue.push_back(key);
  if (std::ssize(_autoQueue) <= AutoLimit) return;
  // With an AutoLimit of 20, the 21st entry pushes out the first. Its key is moved out before
  // pop_front destroys the element.
  const std::string oldest = std::move(_autoQueue.front());
  _autoQueue.pop_front();
  Unload(oldest);
}

RT_CLASS(ResourceAudioLoader, RT_BASES(ZQV::Aud::IAudioLoader, ZQV::Aud::IAudioCrossSceneMarker));
RT_CLASS(DefaultAudioLoader, RT_BASES(ResourceAudioLoader));
RT_CLASS(SmartAudioLoader, RT_BASES(ResourceAudioLoader));

}  // namespace ZQV::Impl::Aud::Default
