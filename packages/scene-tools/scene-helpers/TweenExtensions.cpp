#include "scene-tools/scene-helpers/TweenExtensions.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Threads.h"

namespace App::Main {

static rt::WeakRef<TweenTokenManager> _instance;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] { _instance = nullptr; });

static bool IsActive(const rt::Ref<rt::Tween>& tween) { return tween && tween->IsActive(); }

TweenAwaiter::TweenAwaiter(const rt::Ref<rt::Tween>& tween, bool cancelOnKilled) : _cancelOnKilled(cancelOnKilled) {
  if (IsActive(tween)) {
    tween->onComplete.Add({this, &TweenAwaiter::OnComplete});
    tween->onKill.Add({this, &TweenAwaiter::OnKill});
  } else {
    End();
  }
}

rt::Ref<TweenAwaiter> TweenAwaiter::GetEmpty() {
  static const auto empty = rt::New<TweenAwaiter>();
  return empty;
}

void TweenAwaiter::OnKill() {
  _failed = true;
  End();
}

void TweenAwaiter::GetResult() {
  if (_failed && _cancelOnKilled) throw rt::OperationCanceledException();
}

rt::Ref<TweenTokenManager> TweenTokenManager::GetIns() {
  if (auto instance = _instance.Lock()) return instance;
  const auto root = rt::Tweens::GetRoot();
  return root ? root->AddComponent<TweenTokenManager>() : nullptr;
}

void TweenTokenManager::SetToken(const rt::Ref<rt::Tween>& tween, const rt::CancelToken& token) {
  if (!IsActive(tween)) return;
  const rt::Action<> kill = [weak = rt::WeakRef(tween)] {
    if (const auto tween = weak.Lock()) tween->Kill(false);
  };
  _tokenDict.emplace(tween, token.Register([kill] { rt::IsMainThread() ? kill() : rt::PostToMainThread(kill); }));
}

void TweenTokenManager::OnCreated() {
  if (!_instance.Lock()) {
    _instance = this;
    return;
  }
  rt::LogError("There's already an instance of Singleton \"TweenTokenManager\" present!");
  rt::Destroy(GetSceneObject());
}

void TweenTokenManager::OnFrame() {
  for (auto entry = _tokenDict.begin(); entry != _tokenDict.end();) {
    if (entry->first->IsActive()) {
      ++entry;
      continue;
    }
    entry->second.Unregister();
    entry = _tokenDict.erase(entry);
  }
}

void TweenTokenManager::OnDestroyed() {
  for (auto& [tween, registration] : std::exchange(_tokenDict, {})) registration.Unregister();
}

rt::Ref<TweenAwaiter> TweenExtensions::GetAwaiter(const rt::Ref<rt::Tween>& tween, bool cancelOnKilled) {
  return IsActive(tween) ? rt::New<TweenAwaiter>(tween, cancelOnKilled) : TweenAwaiter::GetEmpty();
}

rt::Ref<rt::Tween> TweenExtensions::SetToken(const rt::Ref<rt::Tween>& tween, const rt::CancelToken& token) {
  if (const auto manager = IsActive(tween) ? TweenTokenManager::GetIns() : nullptr) manager->SetToken(tween, token);
  return tween;
}

RT_CLASS(TweenAwaiter, RT_BASES(ZQV::IYieldableAndAwaitable, ZQV::IYieldableAndAwaitableVoidResult));
RT_CLASS(TweenTokenManager, RT_BASES(rt::Behaviour));

}  // namespace App::Main
