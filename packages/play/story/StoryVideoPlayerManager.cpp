/*
 * Leads a story from segment to segment. Loaded films are counted until enough are ready, then the
 * first one plays; a film's end, a finished small interaction or a big one moves the story on, and
 * PlayNext advances the segment number together with the players' queue. Callbacks from the films,
 * the controls and the message caster meet here, so most steps first look at `_hasExited`,
 * `_hasBegun` and the state of the big interaction. Listeners must be in place before the films
 * are loaded.
 */
#include "play/story/StoryVideoPlayerManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Device.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Waits.h"
#include "engine/ui/Gui.h"
#include "play/story/StoryAudio.h"
#include "play/story/StoryBgmManager.h"
#include "play/story/StoryCommon.h"
#include "play/story/StoryModel.h"
#include "play/story/StoryVideoPlayerEvent.h"
#include "play/story/VideoPlayerManager.h"

namespace Kestrum::Nimbo::Story {

using Hub = StoryVideoPlayerEvent;
using Self = StoryVideoPlayerManager;

namespace {

constexpr int kLowMemory = 1535;  // MB

std::vector<VideoPlayerParameter> FindFilms(const std::vector<InteractiveParameter>& segments) {
  std::vector<VideoPlayerParameter> films;
  for (const InteractiveParameter& segment : segments) {
    // The number is one more than the segment's index: an idle segment 2 gives "video_3_idle.mp4".
    const std::string name = "video_" + std::to_string(films.size() + 1) + (segment.IsIdle ? "_idle.mp4" : ".mp4");
    films.push_back({StoryModel::GetVideoPath(name), segment.IsIdle});
    // A missing film keeps its entry with an empty path, so that films and segments go on sharing
    // their indexes. Its player fails later, and the story ends when it gets there.
    if (films.back().Url.empty()) rt::LogError("The story has no film " + name + ".");
  }
  return films;
}

}  // namespace

// Two buttons for testers at the right edge: one goes to the end of the film, the other unlocks the whole story.
class StoryCheat : public rt::Behaviour {
  RT_OBJECT(StoryCheat)
  void OnImmediateGui() override {
    const int width = rt::Screen::Get().width, height = rt::Screen::Get().height;
    auto isPressed = [&](const char* label, int top) {
      return rt::Gui::Button({float(width - width / 12), float(top), float(width / 12), float(height / 8)}, label);
    };
    // The button is asked first, for that call also draws it; the other way round it would vanish
    // while films load.
    if (isPressed("快进", height / 2 - height / 6) && StoryVideoPlayerManager::GetIns()->IsFastForward()) {
      StoryBgmManager::GetIns()->ClearBgm();
      VideoPlayerManager::GetIns()->SetToEnd();
    }
    if (!isPressed("全解锁", height / 2 + height / 6)) return;
    // Set before the bar is looked for, since the controls read it whenever they switch the bar on
    // later.
    StoryModel::HasUnlock = true;
    const auto controls = rt::SceneManager::FindComponent<StoryVideoPlayerUI>();
    if (!controls || !controls->GetStoryProgressBar()) return;
    controls->GetStoryProgressBar()->Unlock();
    controls->GetStoryProgressBar()->GetSceneObject()->SetActive(true);
  }
};
RT_CLASS(StoryCheat, RT_BASES(rt::Behaviour));

void Self::OnAwake() {
  // Two films instead of three must then be ready before the story begins, and one instead of two
  // is loaded ahead of the present one.
  if (rt::Device::Get().systemMemory <= kLowMemory) _prepareNum = 2;
}

void Self::OnStarted() {
  // This state is shared and outlives a story: PlayNext leaves it false at the end, which would
  // lock the buttons of the next one.
  StoryModel::ButtonState = true;
  const auto players = VideoPlayerManager::GetIns();
  _uiCanvas = GetTransform()->Find("Canvas")->GetSceneObject();
  if (const auto camera = GetTransform()->Find("VideoPlayer/VideoPlayerCamera"))
    _videoPlayCamera = camera->GetSceneObject();
  _ui = StoryVideoPlayerUI::GetIns();
  if (StoryModel::IsDebug()) _storyCheat = GetSceneObject()->AddComponent<StoryCheat>();
  StartRoutine(ReportProgress());
  // Must come before Init: a film without a path fails while its player is being made, and that
  // report counts towards the start.
  Listen();
  // The cast refuses a negative index as well. Without a valid segment nothing is loaded.
  if (size_t(SkipIndex) >= InteractiveParameters.size())
    return rt::LogError("The story has no segment " + std::to_string(SkipIndex) + " to begin with.");
  _currentInteractiveIndex = SkipIndex;
  players->Init(FindFilms(InteractiveParameters), _prepareNum - 1, SkipIndex);
}

void Self::OnEnabled() {
  // Before OnStarted there is no `_ui`, so the first enabling does not start a second routine
  // beside the one begun there.
  if (_ui) StartRoutine(ReportProgress());
}

void Self::Listen() {
  const rt::WeakRef self(this);
  const auto players = VideoPlayerManager::GetIns();
  players->PrepareCompletedAction.Add({self, &Self::PrepareCompleted});
  players->StartedAction.Add({self, &Self::Started});
  players->LoopPointReachedAction.Add({self, &Self::LoopPointReached});
  players->FailedAction.Add({self, &Self::FilmFailed});
  _ui->ReenterAction = {self, &Self::Reenter};
  _ui->BackAction = {self, &Self::Back};
  _ui->PlayAction = [] { Hub::GetIns()->PlayEvent.Raise(); };
  _ui->PauseAction = [] { Hub::GetIns()->PauseEvent.Raise(); };
  _ui->EnterBigInteractiveAction = {self, &Self::EnterBigInteractive};
  // These two hold plain `this`, not the weak reference, so OnDestroying has to take them off
  // again with the same message and method.
  StoryEvent::GetStoryCaster()->Add(StoryEvent::BIG_INTERACTIVE_BACK, {this, &Self::BigInteractiveBack});
  StoryEvent::GetStoryCaster()->Add(StoryEvent::LITTLE_INTERACTIVE_COMPLETE, {this, &Self::LittleInteractiveComplete});
}

void Self::OnDestroying() {
  // Comes first, so that a callback arriving during the teardown returns at its check.
  _hasExited = true;
  AbandonBig();
  _funObject = nullptr;
  StoryModel::ClearTypeMapping();
  ::ZQV::Cast::TryRemove(StoryEvent::kCasterName, StoryEvent::BIG_INTERACTIVE_BACK, {this, &Self::BigInteractiveBack});
  ::ZQV::Cast::TryRemove(StoryEvent::kCasterName, StoryEvent::LITTLE_INTERACTIVE_COMPLETE,
                         {this, &Self::LittleInteractiveComplete});
  StoryAudio::RemoveChannels();
  ::ZQV::Aud::RemoveChannel(StoryBgmManager::kChannelName);
}

rt::Routine Self::ReportProgress() {
  for (;;) {
    VideoPlayerManager::GetIns()->ProgressRefresh();
    co_yield rt::WaitSeconds(0.1f);
  }
}

bool Self::IsFastForward() const {
  // One past the last loaded segment. With six segments, a start at 0 and three films loaded it is
  // 3: in segment 0 the story may skip (3 - 0 >= 3), in segment 1 it waits for a fourth film. Once
  // it is 6, nothing is left to wait for.
  const int32_t loadedUpTo = _prepareCompleteNum + SkipIndex;
  return loadedUpTo - _currentInteractiveIndex >= _prepareNum || size_t(loadedUpTo) == InteractiveParameters.size();
}

void Self::PrepareCompleted() {
  ++_prepareCompleteNum;
  if (StoryModel::IsDebug()) rt::Log("预加载完成数..." + std::to_string(_prepareCompleteNum));
  // Near the end fewer films remain than are wanted: with five segments and a start at 4, one is
  // enough.
  const int32_t needed = std::min(_prepareNum, int32_t(InteractiveParameters.size()) - SkipIndex);
  // The exchange stands last, so the flag is set only when the film really is to begin; later
  // reports then fall through. Failed films count here too, or one bad file ahead would hold up
  // the start.
  if (_prepareCompleteNum < needed || _hasExited || std::exchange(_hasBegun, true)) return;
  VideoPlayerManager::GetIns()->PlayFirstOne();
}

// The players say so after every pause too.
void Self::Started() {
  // PlayNext clears the flag, which gives one start for each segment however often the film is
  // paused.
  if (_hasExited || std::exchange(_isVideoStartPlay, true)) return;
  _isPlayCompleteHandled = false;
  Hub::GetIns()->VideoStartPlayEvent.Raise(_currentInteractiveIndex);
  if (std::exchange(_hasFirstStarted, true)) return;
  // PlayNext does this for later segments; the first has no such step before it. If a big
  // interaction was chosen before the film began, it is left out.
  if (_currentInteractiveIndex == SkipIndex && !IsAway()) CheckIsIdle();
  CallLater([] { ::ZQV::Cast::GetDefault()->Send(StoryEvent::VIDEO_START_PLAY); }, 0.1);
}

void Self::FilmFailed() {
  rt::LogError("A film of the story cannot be played: the story ends.");
  // This is called for the present film. One that fails while waiting is remembered by the players
  // and reported when its turn comes.
  Back();
}

void Self::CheckIsIdle() {
  if (!GetCurrent().IsIdle) return _ui->VideoPlay();
  _ui->EnterLittleInteractive();
  if (const auto original = GetCurrent().LittleInteractive) {
    // The original stays untouched in the scene, as LeaveLittleInteractive destroys what is shown.
    _currentLittleInteractive = rt::Copy(original, original->GetTransform()->GetParent());
    _currentLittleInteractive->SetName(original->GetName());
    _currentLittleInteractive->SetActive(true);
  }
  Hub::GetIns()->EnterSmallInteractiveEvent.Raise(_currentInteractiveIndex);
}

void Self::PlayNext() {
  _isVideoStartPlay = false;
  if (VideoPlayerManager::GetIns()->PlayNext()) {
    ++_currentInteractiveIndex;
    // The next film plays already, so a pause panel left from the previous segment has to close.
    if (_ui->IsPaused()) _ui->Resume();
    // The next film may have failed within the call above, and the story is then over.
    if (!_hasExited) CheckIsIdle();
    return;
  }
  StoryModel::ReportCompletion();
  StoryModel::ButtonState = false;
  Exit(true);
}

void Self::LoopPointReached() {
  Hub::GetIns()->LoopPointReachedEvent.Raise(_currentInteractiveIndex);
  // The event above is raised for each round of an idle film, but such a segment waits for its
  // interaction. The last flag, cleared when a film starts, lets one end count: ForceCompleteVideo
  // calls this itself, and the film's own report may still follow.
  if (GetCurrent().IsIdle || _hasExited || IsAway() || std::exchange(_isPlayCompleteHandled, true)) return;
  if (GetCurrent().BigInteractiveName.empty()) return PlayNext();
  Reenter();
}

void Self::LittleInteractiveComplete(const rt::Box&) {
  // The same action serves the question and the call, so a leave that is already waiting is
  // recognised.
  const rt::Action<> leave{rt::WeakRef(this), &Self::LeaveLittleInteractive};
  if (!IsInLittleInteractive() || IsCallWaiting(leave)) return;
  // At once, for the interaction may go on to praise the child.
  StoryAudio::DestroyAllAudio(AudioType::Voice);
  // A second message would skip the next segment, were this one left at once.
  CallLater(leave, 0);
}

void Self::LeaveLittleInteractive() {
  // Asked again, for the story may have ended or gone into a big interaction since the call was
  // set up.
  if (!IsInLittleInteractive()) return;
  if (_currentLittleInteractive) rt::Destroy(_currentLittleInteractive);
  // The film was cut off somewhere in its loop; its full length is reported while it is still the
  // present one.
  VideoPlayerManager::GetIns()->ReportEnd();
  PlayNext();
}

void Self::Reenter() {
  if (_hasExited || !_hasBegun || GetCurrent().BigInteractiveName.empty()) return;
  StoryEventCollectManager::GetIns()->VideoEnterBigInteractive(GetCurrent().BigInteractiveName);
  EnterBig();
}

void Self::EnterBigInteractive(int32_t index) {
  if (_hasExited) return;
  if (IsInteracting()) {
    // Choosing the node has locked the controls and paused the story; only a big interaction would undo that.
    if (!IsAway() && !std::exchange(StoryModel::ButtonState, true)) Hub::GetIns()->PlayEvent.Raise();
    return;
  }
  if (size_t(index) >= InteractiveParameters.size()) throw rt::ArgumentOutOfRangeException("index");
  // A node may be chosen before the first film has begun. This keeps PrepareCompleted from
  // starting that film during the interaction.
  _hasBegun = true;
  StoryBgmManager::GetIns()->SkipFilm();
  if (index != _currentInteractiveIndex) {
    StoryBgmManager::GetIns()->ClearBgm();
    VideoPlayerManager::GetIns()->Reroad(index);
    _currentInteractiveIndex = index;
    // Counts the chosen segment as loaded and nothing beyond it. With a start at 1 and index 4
    // this gives 4, so IsFastForward works with 4 + 1 = 5, and 5 - 4 = 1 is too few until more
    // films are ready.
    _prepareCompleteNum = index + 1 - SkipIndex;  // the films after it are loaded anew
  }
  StoryEventCollectManager::GetIns()->ClickEnterBigInteractive(GetCurrent().BigInteractiveName);
  EnterBig();
}

void Self::Back() {
  if (!_hasExited) Exit(false);
}

void Self::Exit(bool complete) {
  _hasExited = true;
  // An interaction in a later state is not dropped here; OnDestroying deals with it.
  if (_big == BigState::Entering) AbandonBig();
  StoryModel::Exit(complete);
}

void Self::OnFrame() {
  if (!_ui || _hasExited || !rt::Input::GetMouseButtonDown(0) || IsInteracting()) return;
  // A press on a button belongs to that button and must not also bring up or hide the controls.
  if (!StoryCommon::IsOverUI(rt::Input::GetMousePosition())) _ui->Show();
}

void Self::OnFocused(bool focused) {
  if (focused)
    ForceCompleteVideo();
  else
    _isForceCompleteVideoHandled = false;
}

// A film that the background has interrupted counts as seen. One that rests was not interrupted.
void Self::ForceCompleteVideo() {
  // OnPaused leads here as well, so one return to the foreground can call twice. The flag holds
  // until the focus is lost again.
  if (_isForceCompleteVideoHandled || _hasExited || !_hasBegun || IsInteracting()) return;
  const auto video = VideoPlayerManager::GetIns()->GetCurrentVideoPlayer();
  // Of 250 frames, 1 to 248 count as interrupted; on the first the film has hardly begun, on the
  // last it ends by itself.
  if (!video || !video->IsPlaying() || video->GetFrame() < 1 || video->GetFrame() >= video->GetFrameCount() - 1) return;
  _isForceCompleteVideoHandled = true;
  if (StoryModel::IsDebug()) rt::Log("从后台回到前台，视频未播放完成，强制结束视频播放");
  VideoPlayerManager::GetIns()->SetToEnd();
  // Has to precede the next call, which may already put another film in this one's place.
  VideoPlayerManager::GetIns()->ReportEnd();
  LoopPointReached();
}

void Self::ShowHide(bool show) {
  // The testers' buttons are not drawn by the canvas, so hiding that alone would leave them on the
  // screen.
  if (_storyCheat) _storyCheat->SetEnabled(show);
  _uiCanvas->SetActive(show);
  if (_videoPlayCamera) _videoPlayCamera->SetActive(show);
}

RT_CLASS(InteractiveParameter, RT_FIELD(IsIdle), RT_FIELD(LittleInteractive), RT_FIELD(BigInteractiveName));
RT_CLASS(StoryVideoPlayerManager, RT_BASES(rt::Behaviour), RT_FIELD(SkipIndex), RT_FIELD(InteractiveParameters));

}  // namespace Kestrum::Nimbo::Story
