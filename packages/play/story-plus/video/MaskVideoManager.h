#pragma once
#include "play/story-plus/video/VideoData.h"
#include "play/story/MonoSingleton.h"

namespace Kestrum::Nimbo::StoryPlus {

class MaskInteractiveVideoLoad;

// Plays the films of a story's segments, each before a camera of its own. While one plays, the next is preloaded by
// playing it silently up to its third frame. What a film leaves behind goes when the next one begins.
class MaskVideoManager : public Story::MonoSingleton<MaskVideoManager> {
  RT_OBJECT(MaskVideoManager)
  using Segment = rt::Ref<VideoData>;
  using Player = rt::Ref<rt::VideoPlayer>;

  rt::Ref<rt::Camera> VideoPlayerCamera;  // is copied for each segment
  Segment currentVideoData;
  std::vector<Segment> VideoDataList;
  rt::Event<> PrepareCompletedAction;  // the first film is ready
  // Raised once for each time that a segment is played or jumped to, with the call that preloads the next one.
  rt::Event<const Segment&, const rt::Action<>&> LoopPointReachedAction;
  // One of these two is raised a tenth of a second after a film has begun.
  rt::Event<const Segment&> FirstVideoPlayAction;
  rt::Action<const Segment&> NextVideoPlayAction;
  rt::Action<> VideoPlaySuccessAction;
  rt::Event<> BeforeNextJump;  // is cleared by each jump
  bool isPauseApp = false;
  bool PauseControlState = true;

  // Makes the segments, and plays the first one when it is ready.
  void Init(const std::vector<MaskVideoParameter>& videoPlayerParameters);
  void AddFunAction();
  // Returns what the author wrote of the present segment; none before the first one.
  rt::Ref<MaskInteractiveParameter> GetCurrentSegment() const {
    return currentVideoData ? currentVideoData->MaskInteractiveParameter : nullptr;
  }
  // Tells whether the present segment's film has begun and has not come to its end; it may be paused.
  bool IsFilmUnderWay() const { return _isEndAwaited; }

  void PreloadVideo(const Segment& videoData);
  void CreateVideoPlayer(const Segment& videoData);
  void ReleseVideoPlayer(const Segment& videoData);
  void PlayFirstOne();
  // Makes the segment the present one, and plays it as soon as it is ready.
  void PlayCurrentVideoData(Segment videoData, rt::Action<> Complete, bool ActiveCamera);
  void BeginPlay(const Segment& videoData, bool ActiveCamera);
  void Play();
  // A little interaction cannot be paused.
  void Pause();
  // Returns the new present segment; none, with nothing changed, when there is no further one.
  Segment PlayNext(rt::Action<> comlplete);
  void PlaySmallerInteractPreloadNextVideo();
  // Jumps to the end of the segment's film, as soon as the first film that its interaction shows is ready.
  void PlayVideoData(Segment videoData, rt::Action<> complete, bool ActiveCamera);
  void PlayVideoDataNext(const Segment& videoData, const rt::Action<>& complete);

  // Returns the loader of the film's new player; none when it has a player already.
  rt::Ref<MaskInteractiveVideoLoad> SetInteractiveVideoData(InteractiveVideoData& entry);
  static void OnDestoryInteractiveVideoData(InteractiveVideoData& entry);
  static void SetLayer(const rt::Ref<rt::SceneObject>& obj, int layer, bool includeChild);
  static void CheckScreenChange(const Player& player);
  void OnNativePause(bool pauseStatus) { OnPaused(isPauseApp = pauseStatus); }

 protected:
  // A story that was hidden goes on where it was.
  void OnEnabled() override;
  void OnFrame() override;
  // A film that was interrupted by the app's going to the background counts as over.
  void OnPaused(bool paused) override;
  void OnFocused(bool focused) override;

 private:
  Segment GetSegment(int32_t index) const;
  Segment FindSegment(const Player& player) const;
  Player AddPlayer(const std::string& url);
  rt::Ref<MaskInteractiveVideoLoad> KeepExtraFilmsOf(const Segment& videoData);
  void PreloadNext();
  void BeginTurn(Segment videoData);
  void PrepareCompleted(Player player) { StartRoutine(wait(player)); }
  void Started(Player player);
  void LoopPointReached(Player player);
  void OnFilmFailed(Player player, const std::string& error);
  rt::Routine wait(Player player);
  rt::Routine BeginWhenReady(bool ActiveCamera);
  rt::Routine TellStartSoon();
  void TellStart();
  void ForceCompleteVideo();

  bool _isAppBackgrounded = false, _isVideoPause = false;
  bool _isBeginAwaited = false, _isStartUntold = false, _isEndAwaited = false;
  int _turn = 0;  // counts the changes of the present segment, so that what waits for an earlier one can end
};

}  // namespace Kestrum::Nimbo::StoryPlus
