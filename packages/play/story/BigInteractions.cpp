// How the story's player goes into a big interaction behind a mask, and comes back.
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Delay.h"
#include "engine/tween/Tweens.h"
#include "play/story/StoryAudio.h"
#include "play/story/StoryModel.h"
#include "play/story/StoryVideoPlayerEvent.h"
#include "play/story/StoryVideoPlayerManager.h"
#include "play/story/VideoPlayerManager.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "scene-tools/coding-tools/SceneTrans.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/sys/Sys.h"

namespace Kestrum::Nimbo::Story {

using ::App::Main::EscapeHandler;
using Brio::Lib::SceneTrans;
using Hub = StoryVideoPlayerEvent;
using Self = StoryVideoPlayerManager;

namespace {

void CloseMask(rt::Event<rt::Action<>>& hook, const rt::Action<>& then) {
  if (!hook.IsEmpty()) return hook.Raise(then);
  // The mask may still be opening, and would then never call back.
  SceneTrans::Shrink(then, true);
}

void OpenMask(rt::Event<>& hook) {
  if (!hook.IsEmpty()) return hook.Raise();
  SceneTrans::Expand();
}

rt::Task<rt::Ref<::Ferrowick::EasySubSceneInfo>> LaunchMapped(std::string name,
                                                              rt::Ref<StoryTransAnimation> animation) {
  const auto type = StoryModel::TypeMapping.find(name);
  if (type == StoryModel::TypeMapping.end())
    throw rt::KeyNotFoundException("No class is mapped to the big interaction \"" + name + "\".");
  co_return co_await ::Ferrowick::SSceneHelper::EasyLaunchSubScene(type->second, name, animation);
}

}  // namespace

rt::Task<> StoryTransAnimation::LoadingToTargetPhase() { co_await _tsc.GetTask(); }

rt::Task<> StoryTransAnimation::TargetPhaseComplete() {
  if (_completeCallBack) _completeCallBack();
  co_return;
}

void Self::EnterBig() {
  if (_big != BigState::None) return;
  if (_currentLittleInteractive) rt::Destroy(_currentLittleInteractive);
  _big = BigState::Entering;
  _isReturnWanted = false;
  _ui->IsSwitching = true;
  VideoPlayerManager::GetIns()->PauseControlState = false;
  _animation = rt::New<StoryTransAnimation>(rt::Action<>(rt::WeakRef(this), &Self::ShowBig));
  _launch = LaunchBig(GetCurrent().BigInteractiveName);
  CloseMask(Hub::GetIns()->EnterMaskShrinkEvent, {rt::WeakRef(this), &Self::ShrinkComplete});
}

rt::Task<> Self::LaunchBig(std::string name) {
  const auto animation = _animation;
  const auto earlier = ::ZQV::Scene::GetCurrentSession();
  const auto launch = LaunchMapped(name, animation);
  if (::ZQV::Scene::GetCurrentSession() != earlier) _session = ::ZQV::Scene::GetCurrentSession();
  co_await launch.End();
  _session = nullptr;
  const std::exception_ptr error = launch.GetError();
  // The app's exit cancels every switch.
  if (_hasExited || launch.GetStatus() == rt::TaskStatus::Cancelled) co_return;
  if (!error) {
    _funObject = launch.GetResult();
    co_return;
  }
  rt::LogException(error);
  co_await animation->LoadingToTargetPhase();
  if (!_hasExited) Unload(false).Forget();
}

void Self::ShrinkComplete() {
  if (_hasExited || !_ui->IsSwitching) return;
  _ui->EnterBigInteractive();
  _ui->IsSwitching = false;
  _animation->ShrinkComplete();
}

void Self::ShowBig() {
  // A session that has failed ends its animation too.
  if (_hasExited || _big != BigState::Entering || !::Ferrowick::SSubScene::GetHasCurrent()) return;
  _big = BigState::Shown;
  VideoPlayerManager::GetIns()->DestroyCurrentMediaPlayer();
  if (::ZQV::Sys::GetInfo()->GetChannelInfo()->IsForeignChannel())
    EscapeHandler::RegisterHandler({this, &Self::Escape});
  StoryModel::ButtonState = true;
  ShowHide(false);
  OpenMask(Hub::GetIns()->EnterMaskExpandEvent);
  Hub::GetIns()->EnterBigInteractiveEvent.Raise(GetCurrent().BigInteractiveName);
  if (_isReturnWanted) BigInteractiveBack({});
}

bool Self::Escape() {
  BigInteractiveBack({});
  return true;
}

void Self::BigInteractiveBack(const rt::Box&) {
  _isReturnWanted = true;
  if (_hasExited || _big != BigState::Shown) return;
  _big = BigState::Leaving;
  EscapeHandler::UnRegisterHandler({this, &Self::Escape});
  StoryAudio::DestroyAllAudio();
  rt::Tweens::KillAll();
  CloseMask(Hub::GetIns()->ExitMaskShrinkEvent, {rt::WeakRef(this), &Self::MaskClosedForReturn});
}

// A hook with several listeners calls this once for each.
void Self::MaskClosedForReturn() {
  if (_hasExited || _big != BigState::Leaving) return;
  _big = BigState::Unloading;
  Unload(true).Forget();
}

// Not a routine: the story may be hidden on the way.
rt::Task<> Self::Unload(bool wasShown) {
  while (wasShown && !_launch.IsCompleted()) co_await rt::NextFrame();
  if (_hasExited || !IsAway()) co_return;
  const std::string name = GetCurrent().BigInteractiveName;
  ShowHide(true);
  if (const auto interaction = std::exchange(_funObject, nullptr)) {
    const auto scene = rt::Cast<::ZQV::Res::IRes>(interaction->SceneRes)->GetResult<rt::Scene>();
    bool isLeaving = false;
    rt::Guarded([&] {
      interaction->Unload();
      isLeaving = true;
    });
    // Music that began now would play on an object of that scene, and end with it.
    while (isLeaving && std::ranges::count(rt::SceneManager::GetScenes(), scene)) co_await rt::NextFrame();
    if (_hasExited) co_return;
  }
  _big = BigState::Resuming;
  StoryModel::ButtonState = true;
  if (_ui->BackAndPlayContainer) _ui->BackAndPlayContainer->SetActive(false);
  // After the last segment no other begins, which would tell it.
  StoryModel::SaveProgress(_currentInteractiveIndex + 1);
  PlayNext();
  while (!_isVideoStartPlay && !_hasExited) co_await rt::EndOfFrame();
  co_await rt::Delay(0.1, rt::Clock::Scaled);
  if (_hasExited) co_return;

  StoryModel::HasUnlock = true;
  if (!StoryModel::IsCompleteAllInteractive && !IsInLittleInteractive()) _ui->Show();
  const auto hub = Hub::GetIns();
  OpenMask(hub->ExitMaskExpandEvent);
  hub->BigInteractiveExitEvent.Raise(name);
  VideoPlayerManager::GetIns()->PauseControlState = true;
  if (wasShown) hub->BigInteractiveCompleteEvent.Raise(name);
  _big = BigState::None;
  // A very short film has ended meanwhile, and its own interaction was refused.
  if (_isPlayCompleteHandled && _isVideoStartPlay && !_hasExited) EnterBig();
}

// The mask outlasts scenes, and a switch that waits for it would hold up every other.
void Self::AbandonBig() {
  if (std::exchange(_big, BigState::None) == BigState::None) return;
  EscapeHandler::UnRegisterHandler({this, &Self::Escape});
  SceneTrans::Kill();
  if (const auto session = std::exchange(_session, nullptr)) {
    session->Dispose();
    if (::ZQV::Scene::GetCurrentSession() == session) ::ZQV::Scene::ForceClear();
  }
  _animation->ShrinkComplete();
}

RT_CLASS(StoryTransAnimation, RT_BASES(ZQV::Scene::ISwitchSceneAnimation));

}  // namespace Kestrum::Nimbo::Story
