#pragma once
#include <unordered_map>

#include "engine/tween/Tweens.h"
#include "services/zqv/Pending.h"

namespace App::Main {

// Is done when its tween has completed or was killed.
class TweenAwaiter : public ::ZQV::Pending<::ZQV::IYieldableAndAwaitable, ::ZQV::IYieldableAndAwaitableVoidResult> {
  RT_OBJECT(TweenAwaiter)
  // Without an active tween it is done at once.
  explicit TweenAwaiter(const rt::Ref<rt::Tween>& tween = nullptr, bool cancelOnKilled = false);
  static rt::Ref<TweenAwaiter> GetEmpty();

  // With `cancelOnKilled`, throws an OperationCanceledException once the tween is killed. That happens to a completed
  // tween too, right after the handlers above were called.
  void GetResult() override;

 private:
  void OnComplete() { End(); }
  void OnKill();
  const bool _cancelOnKilled;
  bool _failed = false;
};

// Sits on the tweens' own object, and kills tweens whose tokens are cancelled.
class TweenTokenManager : public rt::Behaviour {
  RT_OBJECT(TweenTokenManager)
  // Returns none before the first tween was made.
  static rt::Ref<TweenTokenManager> GetIns();
  void SetToken(const rt::Ref<rt::Tween>& tween, const rt::CancelToken& token);

 protected:
  void OnCreated() override;
  void OnFrame() override;
  void OnDestroyed() override;

 private:
  std::unordered_multimap<rt::Ref<rt::Tween>, rt::CancelRegistration> _tokenDict;
};

//   co_await TweenExtensions::GetAwaiter(TweenExtensions::SetToken(rt::Tweens::Scale(lid, {}, 1), token), true);
namespace TweenExtensions {
rt::Ref<TweenAwaiter> GetAwaiter(const rt::Ref<rt::Tween>& tween, bool cancelOnKilled = false);
// Has the tween killed, without completing it, when the token is cancelled. Returns the tween.
rt::Ref<rt::Tween> SetToken(const rt::Ref<rt::Tween>& tween, const rt::CancelToken& token);
}  // namespace TweenExtensions

}  // namespace App::Main
