/*
 * Runs scene switches through static calls that share one current session and the parts kept in
 * the variables below. A switch checks that the service is up, makes a session with the loader,
 * animation and middlewares of the moment, and begins it; a middleware of the Complete phase then
 * disposes it and frees the place. While a session is under way no other can be made. Switches
 * that nobody awaits get a further step, which leads back to the last known scene when a failure
 * leaves the child on the loading scene. ClearEverything() empties the parts, and a reset at the
 * end of the process restores the rest.
 */
#include "services/zqv/scene/Scene.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/GuardedAsync.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/InitUtil.h"
#include "services/zqv/scene/DisposeOnFailure.h"
#include "services/zqv/scene/ISubApps.h"
#include "services/zqv/scene/internal/SceneSwitchSessionBase.h"

namespace ZQV {

RT_CLASS(Scene::ISwitchSceneMiddleware);
RT_CLASS(Scene::ISwitchSceneAnimation);
RT_CLASS(Scene::ISceneActivator);
RT_CLASS(Scene::ISceneLoader);
RT_CLASS(Scene::ISwitchSession, RT_BASES(rt::IDisposable));
RT_CLASS(Scene::ISwitchSessionFactory);
RT_CLASS(Scene::IGoBackInfo);
RT_CLASS(Scene::ISceneGoBackManager);
RT_CLASS(Scene::ActionMiddleware, RT_BASES(Scene::ISwitchSceneMiddleware));
RT_CLASS(Scene::AsyncActionMiddleware, RT_BASES(Scene::ISwitchSceneMiddleware));

namespace {
using Impl::Scene::ISubApps;
using Session = Impl::Scene::Nimbo::SceneSwitchSessionBase;

bool _initialized = false;
// Stays set through ClearEverything(), and only the reset at the end of the process lowers it.
bool _wasUsed = false;
rt::Ref<Scene::ISwitchSessionFactory> _sessionFactory;
rt::Ref<Scene::ISceneLoader> _sceneLoader;
rt::Ref<Scene::ISceneGoBackManager> _gobackMan;
Impl::Scene::MiddlewareSet _middlewares;
float _defaultMinLoadingSceneStayTime = 1;
Scene::Animation _defaultAnimation;
// Null before the first switch, after a completed one and after ForceClear(). One that failed may
// stay, ended, until the next takes its place.
rt::Ref<Scene::ISwitchSession> _currentSession;

// Only the very first use starts the service: its own start and its clean-up ask for these too.
template <class T>
T Started(const T& service) {
  if (!_wasUsed) Scene::CheckInit();
  return service;
}

rt::Task<> Begin(rt::Ref<Scene::ISwitchSession> session, rt::CancelToken token) {
  if (session) co_await DisposeOnFailure(session, session->Begin(token), token);
}

rt::Task<> GoBackAsync(std::optional<Scene::Tag> tag, rt::CancelToken token, Scene::Animation animation) {
  if (!Scene::CheckInit()) co_return;
  // Must come before the manager is asked, since asking already pops its stack.
  token.ThrowIfCancelled();
  co_await Begin(tag ? _gobackMan->GoBack(*tag, animation) : _gobackMan->GoBack(animation), token);
}

rt::Task<> GoRootAsync(Scene::Animation animation) {
  if (Scene::CheckInit()) co_await Begin(_gobackMan->GoRoot(std::move(animation)), {});
}

// For a switch that nobody awaits: where it fails with the old scene gone, the child is led back there.
rt::Task<> OrBack(rt::Task<> run) {
  // Waits without throwing; GetResult() below raises the error once the way back has been dealt
  // with.
  co_await run.End();
  const bool isNowhere = run.GetError() && rt::SceneManager::GetActiveScene()->GetName() == Session::kLoadingScene;
  // A session that has not ended means that another switch is on, or that the failed one was left
  // to whoever cancelled it, so nothing is done. The switch back does not go through OrBack(), so
  // its own failure starts no further one.
  const auto before = isNowhere && _gobackMan && !Scene::HasSession() ? _gobackMan->GetCurrent() : nullptr;
  const auto game = ISubApps::Current ? ISubApps::Current->GetCurrentSubApp() : nullptr;
  // Whoever launches another game leads back from it.
  if (before && game && game->GetAppId() == before->GetAppId())
    Scene::DirectSwitchAsync(before->GetAppId(), before->GetSceneName(), before->GetTag()).Forget();
  run.GetResult();
}
}  // namespace

void Scene::ActionMiddleware::Process(const rt::Ref<ISwitchSession>& session) {
  if (_action)
    _action();
  else if (_action1)
    _action1(session);
}
rt::Task<> Scene::ActionMiddleware::ProcessAsync(rt::Ref<ISwitchSession>, rt::CancelToken) {
  throw rt::NotSupportedException("An ActionMiddleware is not asynchronous.");
}

void Scene::AsyncActionMiddleware::Process(const rt::Ref<ISwitchSession>&) {
  throw rt::NotSupportedException("An AsyncActionMiddleware is asynchronous.");
}
rt::Task<> Scene::AsyncActionMiddleware::ProcessAsync(rt::Ref<ISwitchSession> session, rt::CancelToken token) {
  // The token is looked at only here, as neither function is given it. The one without arguments
  // is preferred, and with neither set the step is done at once.
  token.ThrowIfCancelled();
  if (_func) return _func();
  return func ? func(std::move(session)) : rt::Task<>::Completed();
}

rt::Ref<Scene::ISceneGoBackManager> Scene::GetGoBackManager() { return Started(_gobackMan); }
float Scene::GetDefaultMinLoadingSceneStayTime() { return _defaultMinLoadingSceneStayTime; }
void Scene::SetDefaultMinLoadingSceneStayTime(float value) { _defaultMinLoadingSceneStayTime = value; }
Scene::Animation Scene::GetDefaultSwitchSceneAnimation() { return Started(_defaultAnimation); }
void Scene::SetDefaultSwitchSceneAnimation(Animation animation) { _defaultAnimation = std::move(animation); }

rt::Ref<Scene::ISwitchSession> Scene::GetCurrentSession() { return _currentSession; }
bool Scene::HasSession() { return _currentSession && _currentSession->GetState() != SwitchSessionState::Ended; }
// A Ready session does not count, which lets GetOrCreateSessionToken() replace one that was made
// but not begun.
bool Scene::IsSwitching() {
  if (!CheckInit() || !_currentSession) return false;
  SwitchSessionState state = _currentSession->GetState();
  return state == SwitchSessionState::Started || state == SwitchSessionState::SceneLoaded;
}

void Scene::SetInstance(rt::Ref<ISwitchSessionFactory> sessionFactory) { _sessionFactory = std::move(sessionFactory); }
void Scene::SetInstance(rt::Ref<ISceneLoader> sceneLoader) { _sceneLoader = std::move(sceneLoader); }
void Scene::SetInstance(rt::Ref<ISceneGoBackManager> gobackManager) { _gobackMan = std::move(gobackManager); }
void Scene::TrySetSwitchSessionFactory(rt::Ref<ISwitchSessionFactory> sessionFactory) {
  InitUtil::SetIfAbsent(_sessionFactory, std::move(sessionFactory));
}
void Scene::TrySetSceneLoader(rt::Ref<ISceneLoader> sceneLoader) {
  InitUtil::SetIfAbsent(_sceneLoader, std::move(sceneLoader));
}
void Scene::TrySetSceneGoBackManager(rt::Ref<ISceneGoBackManager> gobackManager) {
  InitUtil::SetIfAbsent(_gobackMan, std::move(gobackManager));
}

void Scene::AddDefaultMiddleware(const rt::Ref<ISwitchSceneMiddleware>& middleware) {
  if (CheckInit()) _middlewares.Add(middleware);
}
void Scene::AddDefaultMiddlewares(const std::vector<rt::Ref<ISwitchSceneMiddleware>>& middlewares) {
  for (const rt::Ref<ISwitchSceneMiddleware>& middleware : middlewares) AddDefaultMiddleware(middleware);
}
void Scene::RemoveDefaultMiddleware(const rt::Type& t, bool) {
  if (CheckInit() && Impl::Scene::MiddlewareSet::IsMiddleware(t)) _middlewares.Remove(t);
}

// Makes a new session on each call that succeeds and never hands out the current one. The refusals
// all come before the old session is disposed, so a call that is cancelled, has no appId or meets
// a running switch leaves it as it was.
rt::Ref<Scene::ISwitchSession> Scene::GetOrCreateSessionToken(const std::string& appId, const std::string& sceneName,
                                                              rt::CancelToken token, Tag tag, Animation animation) {
  // Without a token of the caller's, the game's exit is what refuses the session. The token goes
  // no further than this check and is not given to the session.
  if (!token.CanBeCancelled()) token = ::Kestrum::Zaziv::DidavUrezi::GetGameExitToken();
  token.ThrowIfCancelled();
  if (appId.empty())
    throw rt::ArgumentException("[GetOrCreateSessionToken] appId is null or empty. sceneName: " + sceneName);
  if (!CheckInit()) return nullptr;
  if (IsSwitching()) throw SwitchSceneAlreadyStartedException();
  // The local reference holds the old session while it is disposed, whatever happens to
  // _currentSession.
  if (rt::Ref<ISwitchSession> previous = _currentSession) previous->Dispose();

  rt::Ref<ISwitchSession> session = _sessionFactory->Create(appId, sceneName, tag);
  _currentSession = session;
  session->SetSceneLoader(_sceneLoader);
  session->SetMinLoadingSceneStayTime(_defaultMinLoadingSceneStayTime);
  session->SetAnimation(animation ? std::move(animation) : _defaultAnimation);
  // The first of its phase: those after it see no current session any more.
  session->AddMiddleware(rt::New<ActionMiddleware>(&OnSwitchingEnd, MiddlewareProcessPhase::Complete));
  session->AddMiddlewares(_middlewares.GetItems());
  return session;
}

void Scene::OnSwitchingEnd(const rt::Ref<ISwitchSession>& session) {
  // A session that was replaced or force-cleared must not end its successor, so the two are
  // compared. The < relies on SwitchSessionState listing the earlier states first.
  if (_currentSession != session || session->GetState() < SwitchSessionState::SceneLoaded) {
    rt::LogWarning("OnSwitchingEnd: CurrentSession is null or state is not SwitchSessionState.SceneLoaded");
    return;
  }
  _currentSession->Dispose();
  _currentSession = nullptr;
}

rt::Task<> Scene::DirectSwitchAsync(std::string appId, std::string sceneName) {
  return DirectSwitchAsync(std::move(appId), std::move(sceneName), Tag::Normal);
}
rt::Task<> Scene::DirectSwitchAsync(std::string appId, std::string sceneName, Tag tag, Animation animation) {
  if (CheckInit()) co_await Begin(GetOrCreateSessionToken(appId, sceneName, {}, tag, std::move(animation)), {});
}
rt::Task<> Scene::DirectSwitchAsync(std::string appId, std::string sceneName, rt::CancelToken token) {
  if (CheckInit()) co_await Begin(GetOrCreateSessionToken(appId, sceneName, std::move(token)), {});
}
rt::Task<> Scene::DirectSwitchThrows(std::string appId, std::string sceneName, Tag tag, Animation animation) {
  return DirectSwitchAsync(std::move(appId), std::move(sceneName), tag, std::move(animation));
}
void Scene::DirectSwitchThrows(const std::string& appId, const std::string& sceneName) {
  OrBack(DirectSwitchAsync(appId, sceneName)).Forget();
}
void Scene::DirectSwitch(const std::string& appId, const std::string& sceneName) {
  DirectSwitch(appId, sceneName, Tag::Normal);
}
void Scene::DirectSwitch(const std::string& appId, const std::string& sceneName, Tag tag, Animation animation) {
  // The lambda copies its arguments, because the caller's references may be gone by the time it is
  // called.
  rt::GuardedAsync([=] { return OrBack(DirectSwitchAsync(appId, sceneName, tag, animation)); }).Forget();
}

// An added scene takes the same single place as a switch: it is refused while one is under way,
// and the result is null when the service is not up.
rt::Task<rt::Ref<ISceneRes>> Scene::AddSceneAsync(std::string appId, std::string sceneName, Animation animation) {
  if (!CheckInit()) co_return nullptr;
  auto session = GetOrCreateSessionToken(appId, sceneName, {}, Tag::Normal, std::move(animation));
  co_return co_await DisposeOnFailure(session, session->BeginAdditive());
}
rt::Task<rt::Ref<ISceneRes>> Scene::AddSceneAsync(std::string sceneName, Animation animation) {
  return AddSceneAsync("", std::move(sceneName), std::move(animation));
}

// Left to the factory, which knows the class of the sessions it makes.
void Scene::SessionRedirect(const std::string& appId, const std::string& sceneName,
                            const rt::Ref<ISwitchSession>& session, Tag tag) {
  if (CheckInit()) _sessionFactory->Redirect(appId, sceneName, session, tag);
}

void Scene::TagCurrentScene(Tag tag) {
  if (CheckInit()) _gobackMan->TagCurrentScene(tag);
}
void Scene::SetCurrentSceneTag(const std::string& appId, const std::string& sceneName, Tag tag) {
  if (CheckInit()) _gobackMan->SetCurrentScene(appId, sceneName, tag);
}

void Scene::GoBack(Animation switchAnim) { OrBack(GoBackAsync({}, {}, std::move(switchAnim))).Forget(); }
void Scene::GoBack(Tag sceneTag, rt::CancelToken token, Animation switchAnim) {
  OrBack(GoBackAsync(sceneTag, std::move(token), std::move(switchAnim))).Forget();
}
void Scene::GoRoot(Animation switchAnim) { OrBack(GoRootAsync(std::move(switchAnim))).Forget(); }
// The session comes back unbegun, though the manager has already popped its stack. If it ends
// without a scene, the manager puts the stack back when it is next asked.
rt::Ref<Scene::ISwitchSession> Scene::GoBackSession(Animation switchAnim) {
  return CheckInit() ? _gobackMan->GoBack(std::move(switchAnim)) : nullptr;
}
rt::Ref<Scene::ISwitchSession> Scene::GoBackSession(Tag sceneTag, Animation switchAnim) {
  return CheckInit() ? _gobackMan->GoBack(sceneTag, std::move(switchAnim)) : nullptr;
}
rt::Ref<Scene::ISwitchSession> Scene::GoRootSession(Animation switchAnim) {
  return CheckInit() ? _gobackMan->GoRoot(std::move(switchAnim)) : nullptr;
}

// Drops the session without disposing it: a switch under way is not stopped, but OnSwitchingEnd()
// will ignore it and a new one may begin.
void Scene::ForceClear() {
  if (CheckInit()) _currentSession = nullptr;
}

bool Scene::CheckInit() {
  // Set before the start, or the getters that Bootstrapper::Execute() calls would come back here
  // in the midst of it.
  _wasUsed = true;
  if (InitUtil::CheckInit(_initialized, "Scene")) {
    InitUtil::CheckNull(_sessionFactory, "Scene", "ISwitchSessionFactory");
    InitUtil::CheckNull(_sceneLoader, "Scene", "ISceneLoader");
  }
  return _initialized;
}

// The default animation and the stay time are not touched here. The session is taken out of
// _currentSession before its disposal, so that code run by it finds no current session.
void Scene::ClearEverything() {
  _initialized = false;
  _sessionFactory = nullptr;
  _sceneLoader = nullptr;
  _gobackMan = nullptr;
  _middlewares.Clear();
  if (auto session = std::exchange(_currentSession, nullptr)) session->Dispose();
}

static const rt::ModuleRelease release([](const rt::Module& module) {
  _middlewares.LetGoOf(module);
  // The switch in which the game ends has them too.
  if (auto own = rt::Cast<Impl::Scene::Nimbo::SceneSwitchSessionBase>(_currentSession)) own->LetGoOf(module);
});
// Restores what ClearEverything() leaves, with the same stay time of 1 as at the start. With
// _wasUsed low, the next getter starts the service again.
static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  Scene::ClearEverything();
  _wasUsed = false;
  _defaultMinLoadingSceneStayTime = 1;
  _defaultAnimation = nullptr;
});

}  // namespace ZQV
