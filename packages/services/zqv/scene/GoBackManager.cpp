/*
 * Remembers the scenes that were left and makes the sessions that lead back to them. Going back
 * pops entries down to the target and keeps the earlier stack in _before, until SetCurrentScene()
 * settles it when a scene arrives. If the session fails, the next call that goes back, peeks or
 * sets a scene first restores that stack. A target in the running sub-app gets an ordinary session
 * from the Scene facade, and one in another sub-app gets a session that starts that sub-app.
 */
#include "services/zqv/scene/GoBackManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/tasks/Delay.h"
#include "services/zqv/scene/ISubApps.h"
#include "services/zqv/scene/internal/SceneSwitchSessionBase.h"

namespace ZQV::Impl::Scene {

RT_CLASS(ISubApp);
RT_CLASS(ISubApps);

rt::Ref<ISubApps> ISubApps::Current;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] { ISubApps::Current = nullptr; });

namespace Nimbo {

RT_CLASS(SceneGoBackInfo, RT_BASES(ZQV::Scene::IGoBackInfo));
RT_CLASS(GoBackManager, RT_BASES(ZQV::Scene::ISceneGoBackManager));

namespace {
rt::Ref<ISubApp> GetCurrentSubApp() { return ISubApps::Current ? ISubApps::Current->GetCurrentSubApp() : nullptr; }
}  // namespace

// The way back into another sub-app: it is started again, and that start switches the scene. This session therefore
// stays Ready until it is disposed, and its middlewares don't run.
class SubAppStartupSceneSwitchSession : public SceneSwitchSessionBase {
  RT_LOCAL_OBJECT(SubAppStartupSceneSwitchSession, SceneSwitchSessionBase)
  SubAppStartupSceneSwitchSession(std::string appId, std::string entryResKey, Facade::Tag tag,
                                  Facade::Animation animation)
      : SceneSwitchSessionBase(std::move(appId), std::move(entryResKey), tag), Animation(std::move(animation)) {}

  // Throws InvalidOperationException when there is no such sub-app.
  rt::Task<> Begin(rt::CancelToken token = {}) override {
    _subApp = ISubApps::Current ? ISubApps::Current->CreateSubApp(_appId) : nullptr;
    if (!_subApp) throw rt::InvalidOperationException("There is no sub-app to go back to: " + _appId);
    // It may belong to the game that ends meanwhile.
    _startup = _subApp->StartupAsync(_targetScene, std::move(token), std::exchange(Animation, nullptr));
    // Waits on a task of its own, since Dispose() resets _startup.
    co_await rt::Task<>(_startup);
  }
  // Ends when the sub-app runs, or has failed to start.
  rt::Task<> End() override {
    while (_subApp && !_subApp->GetIsStarted() && !_startup.IsCompleted()) co_await rt::Delay(0.1, rt::Clock::Unscaled);
  }
  // An End() that is still polling stops at its next check, as _subApp is null.
  void Dispose() override {
    _subApp = nullptr;
    _startup = nullptr;
    _state = Facade::SwitchSessionState::Ended;
  }

  void SetAnimation(Facade::Animation) override { throw rt::NotSupportedException(); }
  void SetSceneLoader(rt::Ref<Facade::ISceneLoader>) override { throw rt::NotSupportedException(); }
  void Redirect(const std::string&, const std::string&, Facade::Tag) override { throw rt::NotSupportedException(); }
  rt::Task<rt::Ref<ISceneRes>> BeginAdditive() override { throw rt::NotSupportedException(); }

 private:
  Facade::Animation Animation;
  rt::Ref<ISubApp> _subApp;
  rt::Task<> _startup;
};

std::string SceneGoBackInfo::ToString() const {
  return _sceneName + ", " + std::string(rt::EnumName(_tag)) + ", " + (_appId.empty() ? "null" : _appId);
}

// Pop() takes the entry off before the test sees it, so an empty _stack means that it was the
// oldest, which is taken whatever its tag. With tags ranked 0, 2, 1 from the oldest, asking for 2
// takes the 2, while asking for 3 ends at the 0.
GoBackManager::Session GoBackManager::GoBack(Facade::Tag tag, Facade::Animation anim) {
  if (Facade::IsSwitching()) throw Facade::SwitchSceneAlreadyStartedException();
  return GoBackInternal([&](const Info& info) { return info->GetTag() >= tag || _stack.empty(); }, std::move(anim));
}

GoBackManager::Session GoBackManager::GoRoot(Facade::Animation anim) {
  if (Facade::IsSwitching()) throw Facade::SwitchSceneAlreadyStartedException();
  return GoBackInternal([&](const Info&) { return _stack.empty(); }, std::move(anim));
}

GoBackManager::Session GoBackManager::GoBackInternal(const rt::Delegate<bool(const Info&)>& match,
                                                     Facade::Animation anim) {
  // Must come before the copy is taken, or the copy would be the shortened stack of the failed
  // attempt.
  ReturnIfFailed();
  std::vector<Info> stack = _stack;
  while (!_stack.empty()) {
    const Info target = Pop();
    if (!match(target)) continue;
    // From a stack of A, B with C current, going back to B leaves the stack at A, _current null,
    // and the old A, B and C in _before.
    const Session session = MakeSession(target, std::move(anim));
    // The scene that is left won't come onto the way back.
    _before = {session, target, std::move(stack), std::exchange(_current, nullptr)};
    return session;
  }
  _stack = std::move(stack);
  return nullptr;
}

// An ended session counts as failed because SetCurrentScene() would have dropped _before had a
// scene arrived. A Ready one has not begun yet and does not count.
bool GoBackManager::HasFailed() const {
  if (!_before.session) return false;
  const auto state = _before.session->GetState();
  return state == Facade::SwitchSessionState::Ended ||
         (state != Facade::SwitchSessionState::Ready && !Facade::IsSwitching());  // somebody has cleared it
}
// After a first failure to reach B from a stack of A, B, the whole stack returns and _failed is B.
// After a second in a row B is erased, so that A is next. An entry that is the only one left
// stays.
void GoBackManager::ReturnIfFailed() {
  if (!HasFailed()) return;
  Before before = std::exchange(_before, {});
  _stack = std::move(before.stack);
  _current = std::move(before.current);
  // A scene that fails twice may never come: then it is the turn of those before it.
  if (std::exchange(_failed, before.target) == before.target && _stack.size() > 1) std::erase(_stack, before.target);
}

GoBackManager::Session GoBackManager::MakeSession(const Info& target, Facade::Animation anim) {
  const std::string& appId = target->GetAppId();
  rt::Ref<ISubApp> subApp = GetCurrentSubApp();
  if (appId.empty() || !subApp || subApp->GetAppId() == appId)
    return Facade::GetOrCreateSessionToken(appId, target->GetSceneName(), {}, target->GetTag(), std::move(anim));
  rt::Log(rt::Format("[GoBackManager] 返回到上一个子包。appId: {0}, sceneName: {1}, tag: {2}", appId,
                     target->GetSceneName(), rt::EnumName(target->GetTag())));
  return rt::New<SubAppStartupSceneSwitchSession>(appId, target->GetSceneName(), target->GetTag(), std::move(anim));
}

rt::Ref<GoBackManager::Facade::IGoBackInfo> GoBackManager::Peek(Facade::Tag tag) {
  ReturnIfFailed();
  // Unlike GoBack(), this does not fall back on the oldest entry, so it may give null where
  // GoBack() finds a target.
  auto found = std::find_if(_stack.rbegin(), _stack.rend(), [&](const Info& info) { return info->GetTag() >= tag; });
  return found == _stack.rend() ? nullptr : *found;
}

void GoBackManager::Clear() {
  _stack.clear();
  _current = _failed = nullptr;
  _before = {};
  rt::Log("[GoBackManager] Clear.");
}

void GoBackManager::SetCurrentScene(const std::string& sceneName, Facade::Tag tag) {
  rt::Ref<ISubApp> subApp = GetCurrentSubApp();
  SetCurrentScene(subApp && !subApp->GetIsUnloaded() ? subApp->GetAppId() : "", sceneName, tag);
}

void GoBackManager::SetCurrentScene(const std::string& appId, const std::string& sceneName, Facade::Tag tag) {
  // A failed way back is undone first, so that the scene the child stayed in becomes previous and
  // is pushed. After one that worked, _current is null and nothing is pushed.
  ReturnIfFailed();
  _before = {};
  _failed = nullptr;
  Info previous = std::exchange(_current, rt::New<SceneGoBackInfo>(appId, sceneName, tag));
  if (!previous) return;
  Push(std::move(previous));
  CompactStack();
}

void GoBackManager::TagCurrentScene(Facade::Tag tag) {
  if (!_current) return;
  _current->SetTag(tag);
  CompactStack();
}

GoBackManager::Info GoBackManager::Pop() { return Pop(1); }

GoBackManager::Info GoBackManager::Pop(int count) {
  if (count < 1) return nullptr;
  if (_stack.empty()) throw rt::IndexOutOfRangeException("the way back is empty");
  // Asking for more than there are takes them all: 2 of 5 leaves 3 and returns the one at index 3,
  // while 9 of 5 leaves none and returns the oldest.
  size_t rest = _stack.size() - std::min(size_t(count), _stack.size());
  Info last = _stack[rest];
  _stack.resize(rest);
  return last;
}

// Take Home of tag 2, then List and Item of tag 1, all of one sub-app. A current Shop of tag 1
// stops at Home and keeps only that. A current List of tag 1 stops at the List entry, which goes
// as well, so that the scene does not lead back to itself.
void GoBackManager::CompactStack() {
  if (_stack.empty() || !_current) return;
  int anchor = TraceSource(_current);
  if (anchor < 0) return;
  const Info& info = _stack[anchor];
  bool isSame = info->GetAppId() == _current->GetAppId() && info->GetSceneName() == _current->GetSceneName();
  _stack.resize(isSame ? anchor : anchor + 1);
}

// An entry of another sub-app stops the search whatever its tag, so compacting keeps it and what
// lies below it.
int GoBackManager::TraceSource(const Info& current) const {
  for (int i = int(_stack.size()); i-- > 0;) {
    const Info& info = _stack[i];
    if (info->GetAppId() != current->GetAppId() || info->GetTag() > current->GetTag()) return i;
    if (info->GetTag() == current->GetTag() && info->GetSceneName() == current->GetSceneName()) return i;
  }
  return -1;
}

}  // namespace Nimbo
}  // namespace ZQV::Impl::Scene
