#include "play/story/StoryBgmManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "play/story/StoryAudio.h"
#include "play/story/StoryModel.h"
#include "play/story/StoryVideoPlayerEvent.h"

namespace Kestrum::Nimbo::Story {

using ::ZQV::Aud;
using Self = StoryBgmManager;

namespace {
void LogStart(const BgmOption& option) {
  rt::Log(rt::Format("Video{0}-在{1}处播放{2}", option.VideoIndex + 1, option.Time, option.Bgm->GetName()));
  rt::Log(rt::Format("出现持续时间:{0}", option.AppearDuration));
  rt::Log(rt::Format("是否循环:{0}", option.IsLoop));
  rt::Log(rt::Format("消失视频片段索引:{0}", option.DisappearVideoIndex));
  rt::Log(rt::Format("消失持续时间:{0}", option.DisappearDuration));
}
}  // namespace

void Self::OnAwake() {
  _bgm = Aud::GetChannel(kChannelName);
  if (BgmOptions.empty()) return;
  const rt::WeakRef self(this);
  const auto hub = StoryVideoPlayerEvent::GetIns();
  hub->VideoStartPlayEvent.Add({self, &Self::VideoStartPlay});
  hub->PlayEvent.Add({self, &Self::Play});
  hub->PauseEvent.Add({self, &Self::Pause});
  hub->VideoPlayProgressEvent.Add({self, &Self::Progress});
  hub->EnterBigInteractiveEvent.Add([self](const std::string&) {
    if (const auto music = self.Lock()) music->Pause();
  });
  hub->BigInteractiveExitEvent.Add([self](const std::string&) {
    if (const auto music = self.Lock()) music->Play();
  });
}

void Self::Pause() {
  if (_bgm) _bgm->Pause();
}

void Self::Play() {
  if (_bgm) _bgm->UnPause();
  if (const auto ended = std::exchange(_endedInPause, std::nullopt)) PlayComplete(*ended);
}

void Self::ClearBgm() {
  SkipFilm();
  _current.reset();
  _endedInPause.reset();
  _videoBgmOptions.clear();
  if (_bgm) _bgm->Purge();
  StoryAudio::DestroyAllAudio(AudioType::Bgm);
}

void Self::VideoStartPlay(int32_t index) {
  _currentVideoIndex = index;
  _videoBgmOptions.clear();
  for (size_t i = 0; i < BgmOptions.size(); ++i)
    if (BgmOptions[i].VideoIndex == index && BgmOptions[i].Bgm) _videoBgmOptions.push_back(i);
  // They are taken from the back, so that of several that are due at once the latest sounds on.
  std::ranges::sort(_videoBgmOptions, std::greater(),
                    [this](size_t i) { return std::pair(BgmOptions[i].Time, -int64_t(i)); });
  MoveTo(0);
  if (_current && BgmOptions[_current->option].DisappearVideoIndex == index) Stop();
  if (std::exchange(_isFilmSkipped, false)) RestoreAfterJump();
}

std::pair<int32_t, double> Self::FindBegin(const BgmOption& option) const {
  const BgmOption* first = &option;
  for (int32_t i = std::min(option.BgmIndex, int32_t(BgmOptions.size()) - 1); first->VideoIndex == -1 && i >= 0; --i)
    first = &BgmOptions[i];
  return {first->VideoIndex, first->Time};
}

void Self::RestoreAfterJump() {
  const BgmOption* sounding = nullptr;
  for (const BgmOption& option : BgmOptions) {
    const bool isEndless = option.DisappearVideoIndex == -1 && option.DisappearTime == -1;
    if (!option.Bgm || !option.IsLoop || !(isEndless || option.DisappearVideoIndex > _currentVideoIndex)) continue;
    const auto began = FindBegin(option);
    if (began.first == -1 || began.first >= _currentVideoIndex) continue;
    if (!sounding || began > FindBegin(*sounding)) sounding = &option;
  }
  if (!sounding || (_current && FindBegin(BgmOptions[_current->option]) >= FindBegin(*sounding))) return;
  if (StoryModel::IsDebug()) {
    rt::Log(rt::Format("{0}.重新播放【因快捷进入大互动或快进】之前循环背景音乐被销毁或未生成的背景音乐：{1}",
                       sounding->VideoIndex != -1 ? 1 : 2, sounding->Bgm->GetName()));
  }
  Start(sounding - BgmOptions.data());
}

// The time is told during a pause, too.
void Self::Progress(double time) {
  if (!IsPaused()) MoveTo(time);
}

void Self::MoveTo(double time) {
  for (size_t i = _videoBgmOptions.size(); i-- > 0;) {
    const size_t option = _videoBgmOptions[i];
    if (BgmOptions[option].Time > time) continue;
    _videoBgmOptions.erase(_videoBgmOptions.begin() + i);
    if (StoryModel::IsDebug()) LogStart(BgmOptions[option]);
    Start(option);
  }
  const float end = _current ? BgmOptions[_current->option].DisappearTime : -1;
  if (end != -1 && end <= time) Stop();
}

void Self::Start(size_t index) {
  const BgmOption& option = BgmOptions[index];
  if (!_bgm || !option.Bgm) return;
  const auto options = rt::New<Aud::PlayOptions>();
  options->PlayPolicy = Aud::PlayPolicy::IgnoreFromSameKey;
  options->Loop = option.IsLoop;
  options->FadeOptions = rt::New<Aud::FadeOptions>(option.AppearDuration, rt::Box(), 1.0f, option.DisappearDuration);
  const Aud::Playback playback = _bgm->Play(option.Bgm->GetName(), option.Bgm, options);
  if (!playback || playback->GetException()) return;
  playback->GetPlaybackComplete()->AddListener([self = rt::WeakRef(this), index](const Aud::Playback&) {
    if (const auto music = self.Lock()) music->PlayComplete(index);
  });
  _current = {playback, index};
  _endedInPause.reset();
}

void Self::Stop() {
  const Aud::Playback playback = _current->AudioData;
  _current.reset();
  playback->Stop();
}

void Self::PlayComplete(size_t option) {
  // A piece that is fading out ends even then.
  if (IsPaused()) {
    _endedInPause = option;
    return;
  }
  const auto next = std::ranges::find(BgmOptions, int32_t(option), &BgmOption::BgmIndex);
  if (next != BgmOptions.end() && (next->DisappearVideoIndex == -1 || next->DisappearVideoIndex > _currentVideoIndex))
    Start(next - BgmOptions.begin());
}

RT_CLASS(BgmOption, RT_FIELD(Bgm), RT_FIELD(VideoIndex), RT_FIELD(Time), RT_FIELD(BgmIndex), RT_FIELD(AppearDuration),
         RT_FIELD(IsLoop), RT_FIELD(DisappearTime), RT_FIELD(DisappearVideoIndex), RT_FIELD(DisappearDuration));
RT_CLASS(StoryBgmManager, RT_BASES(rt::Behaviour), RT_FIELD(BgmOptions));

}  // namespace Kestrum::Nimbo::Story
