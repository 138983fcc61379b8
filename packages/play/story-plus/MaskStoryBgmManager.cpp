#include "play/story-plus/MaskStoryBgmManager.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "play/story/StoryAudio.h"
#include "services/zqv/log/Log.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskStoryBgmManager;
using ::ZQV::Aud;

namespace {
int32_t GetCurrentIndex() {
  const auto current = MaskVideoManager::GetIns()->currentVideoData;
  return current ? current->Index : -1;
}

// Counts frame by frame: a task cannot be paused in the middle of one long wait.
rt::Routine CallAfter(float seconds, rt::Action<> action) {
  for (double left = seconds; (left -= rt::Time::GetDeltaTime()) > rt::Time::kTolerance;) co_yield nullptr;
  action();
}
}  // namespace

rt::Ref<Aud::IAudioChannel> Self::GetBgm() { return Story::StoryAudio::GetBgm(); }

Self::MaskBgmOption* Self::Find(int32_t index) {
  const auto found = std::ranges::find(BgmOptions, index, &MaskBgmOption::VideoIndex);
  return found == BgmOptions.end() ? nullptr : &*found;
}

void Self::MarkUnused(int32_t index) {
  MaskBgmOption* entry = Find(index);
  if (!entry) return;
  entry->IsUse = false;
  for (Track& overlay : entry->BgmOverlayOptionslist) overlay.IsUse = false;
}

void Self::VideoStart(int32_t index) {
  const bool isAfterJump = std::exchange(_isInterrupted, false);
  MaskBgmOption* entry = Find(index);
  if (entry && entry->StartType == StartType::立即) return ImmediatelyPlay(*entry);
  if (isAfterJump) RestoreAfterJump(index);
  if (entry && entry->StartType == StartType::延时) DelayPlay(*entry);
}

void Self::RestoreAfterJump(int32_t index) {
  while (index-- > 0) {
    MaskBgmOption* entry = Find(index);
    if (!entry) continue;
    // The next film sets going again what was only paused.
    if (entry->StopType == StopType::停止 && entry->InteractiveType != kLittleInteraction) return;
    if (entry->StartType == StartType::忽略) continue;
    if (entry->IsLoop || std::ranges::any_of(entry->BgmOverlayOptionslist, &Track::IsLoop)) ImmediatelyPlay(*entry);
    return;
  }
}

void Self::VideoStop(int32_t index) {
  MaskBgmOption* entry = Find(index);
  if (!entry) return;
  MarkUnused(index);
  if (entry->InteractiveType == kLittleInteraction) entry->StopType = StopType::连续;
  if (entry->StopType == StopType::停止) {
    EndWaits();  // a short film ends before its music has begun
    StopCurrent();
  }
  if (entry->StopType == StopType::暂停) Pause();
}

void Self::SmallerInteractComplete() {
  MarkUnused(GetCurrentIndex());
  MarkUnused(GetCurrentIndex() - 1);
}

void Self::DelayPlay(MaskBgmOption& entry) {
  CleanData();
  Play();
  if (DelayWaitTween) DelayWaitTween->Kill();
  DelayWaitTween =
      rt::Tweens::DelayedCall(entry.StartDelayTime, WhileAlive(this, [this, &entry] { ImmediatelyPlay(entry); }));
}

void Self::ImmediatelyPlay(MaskBgmOption& entry) {
  // First, or the stop would start an overlay that waits for the old track's end.
  CleanData();
  StopCurrent();
  if (DelayWaitTween) DelayWaitTween->Kill();
  PlayBgm(entry, [this, &entry] { StartDiejieBgm(entry, entry.PlayTime, entry.PlayComponent); });
}

bool Self::StartTrack(Track& track, const std::string& message, const std::string& warning) {
  if (!track.Bgm) return false;
  if (!track.Appear) track.AppearDuration = 0;
  if (!track.Disappear) track.DisappearDuration = 0;
  const auto options = rt::New<Aud::PlayOptions>();
  options->Loop = track.IsLoop;
  options->FadeOptions = rt::New<Aud::FadeOptions>(track.AppearDuration, rt::Box(), 1.0f, track.DisappearDuration);
  ::ZQV::Log::Info(message + track.Bgm->GetName());
  const Aud::Playback playback = PlayBelow(GetTransform(), GetBgm(), track.Bgm, options, warning);
  if (!playback) return false;
  track.AudioData = playback;
  return track.IsUse = true;
}

void Self::MakeCurrent(const Track& track) {
  NowAudioData = track.AudioData;
  AudioLength = NowAudioData->GetLength();
  AudioName = NowAudioData->GetKey();
  PlayTime = 0;
  _isStopped = false;
}

void Self::PlayBgm(MaskBgmOption& entry, rt::Action<> component) {
  const auto start = [this, &entry, component] {
    if (!StartTrack(entry, "视频开始播放BGM：", "背景音乐声道不可用，跳过播放：")) return;
    MakeCurrent(entry);
    if (component) component();
  };
  CallLater(start, 0);
}

void Self::PlayDiejiaBgm(MaskBgmOption::BgmOverlayOption& overlay, rt::Action<> component) {
  const auto start = [this, &overlay, component] {
    if (!StartTrack(overlay, "当前视频叠加播放的BGM：", "背景音乐声道不可用，跳过叠加播放：")) return;
    if (component) component();
    MakeCurrent(overlay);
  };
  CallLater(start, 0);
}

void Self::StartDiejieBgm(MaskBgmOption& entry, float WaitTime, bool component, size_t number) {
  auto& overlays = entry.BgmOverlayOptionslist;
  if (number >= overlays.size() || !overlays[number].Bgm) return;
  auto& overlay = overlays[number];
  WaitAudioName = overlay.Bgm->GetName();
  WaitAudioLength = overlay.Bgm->GetLength();
  const rt::Action<> step = WhileAlive(this, [=, this, &entry, &overlay, wait = ++_wait] {
    if (wait != _wait) return;
    CleanData();
    PlayDiejiaBgm(overlay, [=, this, &entry, &overlay] {
      if (!component) StopBgm(entry);
      StartDiejieBgm(entry, overlay.PlayTime, overlay.PlayComponent, number + 1);
    });
  });
  if (!component) {
    waitAudiodataTimeTask = CoroutineTask::SetCoroutineTask(ResetFun(&CallAfter, "WaitAudiodataTime"), WaitTime, step);
  } else if (const Aud::Playback before = number == 0 ? NowAudioData : overlays[number - 1].AudioData) {
    before->GetPlaybackComplete()->AddListener([step](const Aud::Playback&) { step(); });
  }
}

void Self::StopCurrent() {
  _isStopped = true;
  if (NowAudioData) NowAudioData->Stop(false, true);
}

void Self::EndWaits() {
  if (DelayWaitTween) DelayWaitTween->Kill();
  if (waitAudiodataTimeTask) waitAudiodataTimeTask->Stop();
  CleanData();
  CancelAllCalls();
}

void Self::Interrupt() {
  _isInterrupted = true;
  EndWaits();
  StopCurrent();
  if (NowAudioData) NowAudioData->GetPlaybackComplete()->RemoveAllListeners();
  MarkUnused(GetCurrentIndex());
}

void Self::HoldWaits(bool held) {
  if (DelayWaitTween) held ? DelayWaitTween->Pause() : DelayWaitTween->Play();
  if (waitAudiodataTimeTask) held ? waitAudiodataTimeTask->Pause() : waitAudiodataTimeTask->Unpause();
}

void Self::Pause() {
  HoldWaits(_isPaused = true);
  if (const auto channel = GetBgm()) channel->Pause(true);
}

void Self::Play() {
  HoldWaits(_isPaused = false);
  // What plays on would fade in anew.
  if (const auto channel = GetBgm(); channel && channel->IsPaused()) channel->UnPause();
}

void Self::OnEnabled() {
  HoldWaits(_isPaused);
  if (_isStopped || !NowAudioData || !NowAudioData->GetSource() || NowAudioData->IsPlaying()) return;
  // A hidden source has forgotten what it played.
  NowAudioData->GetSource()->SetTime(PlayTime);
  NowAudioData->Play();
  if (_isPaused) NowAudioData->Pause(true);
}

void Self::OnFrame() {
  if (NowAudioData && NowAudioData->GetSource()) PlayTime = NowAudioData->GetSource()->GetTime();
}

#define TRACK_MEMBERS                                                                                \
  RT_FIELD(Bgm), RT_FIELD(PlayComponent), RT_FIELD(PlayTime), RT_FIELD(Appear), RT_FIELD(Disappear), \
      RT_FIELD(AppearDuration), RT_FIELD(DisappearDuration), RT_FIELD(IsLoop)
RT_CLASS(MaskStoryBgmManager::MaskBgmOption::BgmOverlayOption, TRACK_MEMBERS);
RT_CLASS(MaskStoryBgmManager::MaskBgmOption, TRACK_MEMBERS, RT_FIELD(BgmOverlayOptionslist), RT_FIELD(Show),
         RT_FIELD(StopType), RT_FIELD(StartType), RT_FIELD(StartDelayTime), RT_FIELD(VideoIndex), RT_FIELD(VideoName),
         RT_FIELD(InteractiveType));
RT_CLASS(MaskStoryBgmManager, RT_BASES(rt::Behaviour), RT_FIELD(BgmOptions), RT_FIELD(MaskStoryManager),
         RT_FIELD(VideoDataFold));

}  // namespace Kestrum::Nimbo::StoryPlus
