#pragma once
#include "engine/scene/SceneManager.h"
#include "services/zqv/scene/Scene.h"

namespace ZQV {

// Awaits a session's run for the one who began it. A switch that has failed is over: its cover goes, and the next one
// may begin. One that was cancelled is left to whoever cancelled it.
//
//   co_await DisposeOnFailure(session, session->Begin());
template <class T>
rt::Task<T> DisposeOnFailure(rt::Ref<Scene::ISwitchSession> session, rt::Task<T> run) {
  co_await run.End();
  if (run.GetError() && run.GetStatus() != rt::TaskStatus::Cancelled) {
    session->Dispose();
    rt::SceneManager::SetLoadingPriority(rt::LoadingPriority::Normal);
  }
  co_return run.GetResult();
}

}  // namespace ZQV
