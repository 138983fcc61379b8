#pragma once
#include "engine/scene/SceneManager.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/scene/Scene.h"

namespace ZQV {

// Awaits a session's run for the one who began it. A switch that has failed, or in which a step was cancelled, is over:
// its cover goes, and the next one may begin. One that was cancelled from outside, by the token that it was begun with
// or by the game's end, is left to whoever did that.
//
//   co_await DisposeOnFailure(session, session->Begin(token), token);
template <class T>
rt::Task<T> DisposeOnFailure(rt::Ref<Scene::ISwitchSession> session, rt::Task<T> run, rt::CancelToken token = {}) {
  const rt::CancelToken exit = ::Kestrum::Zaziv::DidavUrezi::GetGameExitToken();
  co_await run.End();
  const bool isStopped = run.GetStatus() == rt::TaskStatus::Cancelled && (token.IsCancelled() || exit.IsCancelled());
  if (run.GetError() && !isStopped) {
    session->Dispose();
    rt::SceneManager::SetLoadingPriority(rt::LoadingPriority::Normal);
  }
  co_return run.GetResult();
}

}  // namespace ZQV
