#pragma once
#include <optional>

#include "play/story/MonoSingleton.h"
#include "services/zqv/aud/Aud.h"

namespace Kestrum::Nimbo::Story {

// A piece of a story's music. Times are in seconds, and -1 means none.
struct BgmOption {
  RT_RECORD(BgmOption)
  rt::Ref<rt::AudioClip> Bgm;
  // It begins at a time of a segment's film, or else when the piece at BgmIndex in the list has ended.
  int32_t VideoIndex = -1;
  double Time = 0;
  int32_t BgmIndex = -1;
  float AppearDuration = 0;
  bool IsLoop = false;
  // It stops at a time of whichever film plays, or when a segment begins.
  float DisappearTime = -1;
  int32_t DisappearVideoIndex = -1;
  float DisappearDuration = 0;
};

// Plays the story's music by its schedule, one piece at a time. It rests with the film and during big interactions.
class StoryBgmManager : public MonoSingleton<StoryBgmManager> {
  RT_OBJECT(StoryBgmManager)
  static constexpr const char* kChannelName = "Kestrum.Story.Video.bgm";
  std::vector<BgmOption> BgmOptions;

  void Pause();
  void Play();
  // Silences all music and skips the film, before a jump to another segment.
  void ClearBgm();
  // The rest of the film is left out. The next segment starts the looping piece that would sound there.
  void SkipFilm() { _isFilmSkipped = true; }

 protected:
  void OnAwake() override;
  void OnDestroying() override { ::ZQV::Aud::RemoveChannel(kChannelName); }

 private:
  struct BgmData {
    ::ZQV::Aud::Playback AudioData;
    size_t option;
  };
  void VideoStartPlay(int32_t index);
  void Progress(double time);
  // Starts and stops what is due at that time of the present film.
  void MoveTo(double time);
  // Returns the segment in which the piece or the one before it begins, or -1, and the time there.
  std::pair<int32_t, double> FindBegin(const BgmOption& option) const;
  void RestoreAfterJump();
  void Start(size_t option);
  void Stop();
  void PlayComplete(size_t option);
  bool IsPaused() const { return _bgm && _bgm->IsPaused(); }

  rt::Ref<::ZQV::Aud::IAudioChannel> _bgm;
  std::optional<BgmData> _current;       // the piece that was started last
  std::optional<size_t> _endedInPause;   // what follows that piece begins after the pause
  std::vector<size_t> _videoBgmOptions;  // those of the present segment that are still to begin
  int32_t _currentVideoIndex = 0;
  bool _isFilmSkipped = false;
};

}  // namespace Kestrum::Nimbo::Story
