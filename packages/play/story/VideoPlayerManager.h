#pragma once
#include "engine/video/MediaDisplay.h"
#include "engine/video/VideoPlayer.h"
#include "play/story/MonoSingleton.h"

namespace Kestrum::Nimbo::Story {

struct VideoPlayerParameter {
  std::string Url;
  bool IsLoop = false;
};

enum class PlayMode : int32_t { VideoPlayer = 0, MediaPlayer = 1 };
RT_ENUM(PlayMode, VideoPlayer, MediaPlayer)

// Plays a story's films one after another. It keeps the player of the present film and those of the next few, and lets
// a film's last picture stand until the next one runs.
class VideoPlayerManager : public MonoSingleton<VideoPlayerManager> {
  RT_OBJECT(VideoPlayerManager)
  // Whoever wants media players sets this and the display after the manager has woken, and before Init.
  Story::PlayMode PlayMode = Story::PlayMode::VideoPlayer;
  rt::Ref<rt::MediaDisplay> DisplayUI;
  rt::Ref<rt::Camera> VideoPlayerCamera;
  bool PauseControlState = true;  // off from the entry into a big interaction to the return, for whoever asks

  // Raised once for each film that has been loaded ahead, or has failed in that.
  rt::Event<> PrepareCompletedAction;
  rt::Event<> LoopPointReachedAction, StartedAction, PlayAction, PauseAction, StopAction;
  // Raised when the film that should play cannot.
  rt::Event<> FailedAction;

  // Begins to load the films from `createIndex` on, so many ahead of the present one.
  void Init(std::vector<VideoPlayerParameter> parameters, int32_t preloadNum, int32_t createIndex);
  // The index counts from the present film.
  void PlayByIndex(int32_t index);
  void PlayFirstOne() { PlayByIndex(0); }
  void Play(const rt::Ref<rt::FilmPlayer>& player);
  void Play();
  // Returns false after the last film.
  bool PlayNext();
  void Pause();
  void Stop();
  // Goes to ten frames before the end.
  void SetToEnd();
  // Drops what was loaded ahead: the next film is the one after `index`.
  void Reroad(int32_t index);
  void DestroyCurrentMediaPlayer();
  void ProgressRefresh();
  // Tells the end of a film whose rest is left out, so that the music which was due in it begins.
  void ReportEnd();

  rt::Ref<rt::VideoPlayer> GetCurrentVideoPlayer() const { return rt::Cast<rt::VideoPlayer>(_current); }
  rt::Ref<rt::MediaPlayer> GetCurrentMediaPlayer() const { return rt::Cast<rt::MediaPlayer>(_current); }

 protected:
  void OnAwake() override;
  void OnEnabled() override;

 private:
  rt::Routine Preload();
  bool HasUncreated() const { return size_t(_createIndex) < _videoPlayerParameters.size(); }
  void CreateNext();
  void AddVideoPlayer(const rt::Ref<rt::SceneObject>& object, const VideoPlayerParameter& film);
  void AddMediaPlayer(const rt::Ref<rt::SceneObject>& object, const VideoPlayerParameter& film);
  void OnPrepared(rt::Ref<rt::VideoPlayer>) { PrepareCompletedAction.Raise(); }
  void OnEndReached(rt::Ref<rt::VideoPlayer>) { LoopPointReachedAction.Raise(); }
  void OnVideoStarted(rt::Ref<rt::VideoPlayer>) { OnFilmStarted(); }
  void OnVideoFailed(rt::Ref<rt::VideoPlayer> player, const std::string&) { OnFilmFailed(player); }
  void OnMediaEvent(rt::Ref<rt::MediaPlayer> player, rt::MediaEvent event);
  void OnFilmStarted();
  void OnFilmFailed(const rt::Ref<rt::FilmPlayer>& player);
  void ShowCurrent();
  void HandOver();

  std::vector<VideoPlayerParameter> _videoPlayerParameters;
  int32_t _createIndex = 0, _preloadNum = 0;
  std::vector<rt::Ref<rt::FilmPlayer>> _players;      // the present segment's first
  std::vector<rt::Ref<rt::FilmPlayer>> _prevPlayers;  // they go when the present one has begun
  std::vector<rt::Ref<rt::FilmPlayer>> _failed;
  rt::Ref<rt::FilmPlayer> _current;
  bool _isRestarting = false;  // a film that stood still is paused for one frame
};

}  // namespace Kestrum::Nimbo::Story
