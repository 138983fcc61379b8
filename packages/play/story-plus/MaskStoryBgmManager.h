#pragma once
#include "engine/tween/Tween.h"
#include "play/story-plus/MaskInteractiveParameter.h"
#include "play/story-plus/routines/CoroutineTask.h"
#include "play/story/MonoSingleton.h"
#include "services/zqv/aud/Aud.h"

namespace Kestrum::Nimbo::StoryPlus {

class MaskStoryManager;

// A segment's music starts never, after a delay, or at once.
enum class StartType : int32_t { 忽略 = 0, 延时 = 1, 立即 = 2 };
RT_ENUM(StartType, 忽略, 延时, 立即)
// At the segment's end it stops; or pauses until the next film plays, and is stopped by the next delayed start; or it
// plays on.
enum class StopType : int32_t { 停止 = 0, 暂停 = 1, 连续 = 2 };
RT_ENUM(StopType, 停止, 暂停, 连续)

// Plays the music of a story's segments on the story's music channel.
class MaskStoryBgmManager : public Story::MonoSingleton<MaskStoryBgmManager> {
  RT_OBJECT(MaskStoryBgmManager)

  struct Track {
    rt::Ref<rt::AudioClip> Bgm;
    ::ZQV::Aud::Playback AudioData;
    // The next overlay starts when this track has completed, or else after so many seconds, and stops it then.
    bool PlayComponent = false;
    float PlayTime = 0;
    bool Appear = false, Disappear = false;  // it fades in, and out
    float AppearDuration = 0, DisappearDuration = 0;
    bool IsLoop = false;
    bool IsUse = false;  // for others to read: it has been started since its segment began
  };
  // The music of one segment.
  struct MaskBgmOption : Track {
    RT_RECORD(MaskBgmOption)
    struct BgmOverlayOption : Track {
      RT_RECORD(BgmOverlayOption)
    };
    std::vector<BgmOverlayOption> BgmOverlayOptionslist;  // follow the main track, one after another
    bool Show = true;
    StoryPlus::StopType StopType = {};
    StoryPlus::StartType StartType = {};
    float StartDelayTime = 0;
    int32_t VideoIndex = 0;
    std::string VideoName;
    StoryPlus::InteractiveType InteractiveType = {};
  };

  std::vector<MaskBgmOption> BgmOptions;  // must not be resized while music plays or waits
  rt::Ref<StoryPlus::MaskStoryManager> MaskStoryManager;
  bool VideoDataFold = false;
  // The track that was started last, with its position, length and key; and the overlay that waits.
  ::ZQV::Aud::Playback NowAudioData;
  float PlayTime = 0, AudioLength = 0;
  std::string AudioName;
  std::string WaitAudioName;
  float WaitAudioLength = 0;

  static rt::Ref<::ZQV::Aud::IAudioChannel> GetBgm();
  void VideoStart(int32_t index);
  void VideoStop(int32_t index);
  void SmallerInteractComplete();
  // Stops the music and all that waits, before a jump. The next segment starts the loop that would sound on there.
  void Interrupt();
  // These hold and release the waits too.
  void Pause();
  void Play();

  void DelayPlay(MaskBgmOption& entry);
  void ImmediatelyPlay(MaskBgmOption& entry);
  // These two start the track in the next frame, and call `component` when it plays.
  void PlayBgm(MaskBgmOption& entry, rt::Action<> component);
  void PlayDiejiaBgm(MaskBgmOption::BgmOverlayOption& overlay, rt::Action<> component);
  // Lets an overlay wait, and then all after it: with `component` for the track before it, else for the time.
  void StartDiejieBgm(MaskBgmOption& entry, float WaitTime, bool component, size_t number = 0);
  void StopBgm(const MaskBgmOption&) { StopCurrent(); }
  void CleanData() { ++_wait; }

 protected:
  // While the story is hidden its music rests.
  void OnEnabled() override;
  void OnDisabled() override { HoldWaits(true); }
  void OnFrame() override;
  void OnDestroying() override { EndWaits(); }

 private:
  MaskBgmOption* Find(int32_t index);
  void MarkUnused(int32_t index);
  void RestoreAfterJump(int32_t index);
  bool StartTrack(Track& track, const std::string& message, const std::string& warning);
  void MakeCurrent(const Track& track);
  void StopCurrent();
  void HoldWaits(bool held);
  void EndWaits();

  rt::Ref<rt::Tween> DelayWaitTween;
  rt::Ref<CoroutineTask> waitAudiodataTimeTask;
  bool _isStopped = false;  // the present track, which may still fade out
  bool _isPaused = false;
  bool _isInterrupted = false;  // and no segment has begun since
  int _wait = 0;                // counts the overlays that were to wait: only the last one still does
};

}  // namespace Kestrum::Nimbo::StoryPlus
