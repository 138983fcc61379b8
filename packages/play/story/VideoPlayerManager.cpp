/*
 * Keeps a queue of film players with the present film in front and loads the following ones ahead,
 * one in each round of a routine. Moving on takes the front player out of the queue but keeps it
 * until its successor has a picture, so that no gap shows between two films. Init has to come
 * before playing, as it supplies the list and starts the loading. Two kinds of player are handled,
 * and their different reports end in the same four actions: prepared, started, ended, failed.
 */
#include "play/story/VideoPlayerManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/files/Path.h"
#include "engine/scene/AddChild.h"
#include "engine/tasks/Waits.h"
#include "play/story/StoryCommon.h"
#include "play/story/StoryModel.h"
#include "play/story/StoryVideoPlayerEvent.h"

namespace Kestrum::Nimbo::Story {

namespace {

// Marks a looping film in its object's name; OnMediaEvent reads it there to play the film again.
constexpr const char* kLoopSuffix = "_loop";

void Drop(const rt::Ref<rt::FilmPlayer>& player) {
  if (const auto media = rt::Cast<rt::MediaPlayer>(player)) media->CloseMedia();
  // Its last picture would be drawn once more, over the next film.
  if (const auto video = rt::Cast<rt::VideoPlayer>(player)) video->targetCamera = nullptr;
  rt::Destroy(player->GetSceneObject());
}

}  // namespace

void VideoPlayerManager::OnAwake() {
  // Whatever was set in the scene is replaced, so films get a VideoPlayer unless the mode is
  // changed later.
  PlayMode = Story::PlayMode::VideoPlayer;
  if (const auto display = rt::SceneManager::FindComponent<rt::MediaDisplay>()) rt::Destroy(display->GetSceneObject());
  const auto object = AddChild(*this, "VideoPlayerCamera");
  object->GetTransform()->SetLocalPosition({0, 1000, 0});
  VideoPlayerCamera = object->AddComponent<rt::Camera>();
  VideoPlayerCamera->SetClearFlags(rt::CameraClear::SolidColor);
  VideoPlayerCamera->SetBackgroundColor({0, 0, 0, 1});
  VideoPlayerCamera->SetCullingMask(1);
  // The low depth draws this black picture with the film before cameras of a higher depth, such as
  // one for the controls.
  VideoPlayerCamera->SetDepth(-10);
}

void VideoPlayerManager::Init(std::vector<VideoPlayerParameter> parameters, int32_t preloadNum, int32_t createIndex) {
  _videoPlayerParameters = std::move(parameters);
  _preloadNum = preloadNum;
  // Films before this index are never loaded, as creation only counts up from here.
  _createIndex = createIndex;
  StartRoutine(Preload());
  const auto hub = StoryVideoPlayerEvent::GetIns();
  hub->PlayEvent.Add({rt::WeakRef(this), static_cast<void (VideoPlayerManager::*)()>(&VideoPlayerManager::Play)});
  hub->PauseEvent.Add({rt::WeakRef(this), &VideoPlayerManager::Pause});
}

void VideoPlayerManager::OnEnabled() {
  // Before Init the list is empty and there is nothing to load; a later enabling takes the loading
  // up again.
  if (!_videoPlayerParameters.empty()) StartRoutine(Preload());
}

rt::Routine VideoPlayerManager::Preload() {
  for (int64_t lastFrame = 0;;) {
    const auto video = GetCurrentVideoPlayer();
    // Second half of a restart: the film was paused one frame ago and now goes on.
    if (std::exchange(_isRestarting, false)) {
      if (video) video->Play();
    } else if (rt::Application::Get().platform == rt::Platform::IPhone && video && video->IsPlaying() &&
               lastFrame > 10 && video->GetFrame() == lastFrame) {
      // The decoder of that phone sometimes stands still while it says that it plays.
      video->Pause();
      // Pause looks at this flag too, so a pause that falls into the frame between cancels the
      // restart.
      _isRestarting = true;
      co_yield nullptr;
      continue;
    }
    // The present film is counted as well: a number of 2 keeps up to three players.
    if (HasUncreated() && int32_t(_players.size()) <= _preloadNum) CreateNext();
    // Asked anew, because a film that fails in CreateNext can complete the count and make the
    // first film begin.
    const auto shown = GetCurrentVideoPlayer();
    lastFrame = shown ? shown->GetFrame() : 0;
    // Set in each round, so that the film follows a change of the screen.
    if (shown) shown->fit = StoryCommon::GetScreenFit();
    co_yield rt::WaitSeconds(0.2f);
  }
}

void VideoPlayerManager::CreateNext() {
  // The index moves on before the player is made, since a failure reports at once and its
  // listeners may ask for the next film.
  const VideoPlayerParameter film = _videoPlayerParameters[_createIndex++];
  if (StoryModel::IsDebug()) rt::Log("预加载视频..." + film.Url);
  const auto object = AddChild(*this, rt::Path::GetFileName(film.Url));
  if (PlayMode == Story::PlayMode::VideoPlayer)
    AddVideoPlayer(object, film);
  else
    AddMediaPlayer(object, film);
}

void VideoPlayerManager::AddVideoPlayer(const rt::Ref<rt::SceneObject>& object, const VideoPlayerParameter& film) {
  const auto player = object->AddComponent<rt::VideoPlayer>();
  // In the queue before it can fail, for listeners may start the front film straight away.
  _players.push_back(player);
  player->playOnStart = player->waitForFirstFrame = false;
  player->keepsPlace = true;
  player->loop = film.IsLoop;
  player->fit = StoryCommon::GetScreenFit();
  player->Prepared.Add({rt::WeakRef(this), &VideoPlayerManager::OnPrepared});
  player->EndReached.Add({rt::WeakRef(this), &VideoPlayerManager::OnEndReached});
  player->Started.Add({rt::WeakRef(this), &VideoPlayerManager::OnVideoStarted});
  player->Failed.Add({rt::WeakRef(this), &VideoPlayerManager::OnVideoFailed});
  // The failed player stays in the queue, so that the order of films still matches that of the
  // segments.
  if (film.Url.empty()) return OnFilmFailed(player);
  player->SetUrl(film.Url);
  player->Prepare();
}

void VideoPlayerManager::AddMediaPlayer(const rt::Ref<rt::SceneObject>& object, const VideoPlayerParameter& film) {
  if (film.IsLoop) object->SetName(object->GetName() + kLoopSuffix);
  const auto player = object->AddComponent<rt::MediaPlayer>();
  _players.push_back(player);
  player->autoPlay = false;
  if (rt::Application::Get().platform == rt::Platform::Android) player->volume = 0.5f;
  player->Events.Add({rt::WeakRef(this), &VideoPlayerManager::OnMediaEvent});
  if (film.Url.empty() || !player->OpenMedia(film.Url, false)) OnFilmFailed(player);
}

void VideoPlayerManager::OnMediaEvent(rt::Ref<rt::MediaPlayer> player, rt::MediaEvent event) {
  switch (event) {
    case rt::MediaEvent::Started:
      // A film that starts while it waits its turn is stopped again and not reported.
      return player == _players.at(0) ? OnFilmStarted() : player->Pause();
    case rt::MediaEvent::FirstFrameReady:
      return PrepareCompletedAction.Raise();
    case rt::MediaEvent::FinishedPlaying:
      LoopPointReachedAction.Raise();
      // Compared after the report, because a listener may have moved on to the next film; the old
      // one must not play again then.
      if (player == _current && player->GetSceneObject()->GetName().ends_with(kLoopSuffix)) player->Play();
      return;
    case rt::MediaEvent::Error:
      return OnFilmFailed(player);
    default:
      return;
  }
}

void VideoPlayerManager::OnFilmStarted() {
  StartedAction.Raise();
  // The wait gives the new film time for its first picture, while the old one is still shown.
  CallLater({rt::WeakRef(this), &VideoPlayerManager::HandOver}, 0.1);
}

void VideoPlayerManager::OnFilmFailed(const rt::Ref<rt::FilmPlayer>& player) {
  // Remembered for Play, which reports the failure when the film's turn comes. Until then it
  // passes as prepared, or the count that starts the story would fall short.
  _failed.push_back(player);
  (player == _current ? FailedAction : PrepareCompletedAction).Raise();
}

void VideoPlayerManager::ShowCurrent() {
  if (const auto video = GetCurrentVideoPlayer()) video->targetCamera = VideoPlayerCamera;
  if (const auto media = GetCurrentMediaPlayer(); media && DisplayUI) DisplayUI->player = media;
}

void VideoPlayerManager::HandOver() {
  // A yet later film may be the present one by now. It hands over when it has begun itself.
  if (!_current || !_current->GetTexture()) return;
  ShowCurrent();
  // The list is emptied before the players are dropped, so none can be dropped twice.
  for (const auto& player : std::exchange(_prevPlayers, {})) Drop(player);
}

void VideoPlayerManager::PlayByIndex(int32_t index) {
  if (size_t(index) >= _players.size()) throw rt::ArgumentOutOfRangeException("index");
  Play(rt::Ref(_players[index]));
}

void VideoPlayerManager::Play(const rt::Ref<rt::FilmPlayer>& player) {
  // The film just left is no longer in this list and keeps its camera, which bridges the time
  // until HandOver.
  for (const auto& other : _players)
    if (const auto video = rt::Cast<rt::VideoPlayer>(other)) video->targetCamera = nullptr;
  _current = player;
  if (std::ranges::count(_failed, player)) return FailedAction.Raise();
  // With an earlier film still on the screen, HandOver shows the new one instead.
  if (_prevPlayers.empty()) ShowCurrent();
  Play();
}

void VideoPlayerManager::Play() {
  if (!_current || _current->IsPlaying()) return;
  _current->Play();
  PlayAction.Raise();
}

bool VideoPlayerManager::PlayNext() {
  // The loading may not have come to the next film yet.
  if (_players.size() == 1 && HasUncreated()) CreateNext();
  // No further film: the caller takes this as the end of the story.
  if (_players.size() <= 1) return false;
  const auto previous = _prevPlayers.emplace_back(_players.front());
  previous->Pause();
  // Otherwise the old film's late reports would be taken for those of the new one.
  if (const auto media = rt::Cast<rt::MediaPlayer>(previous)) media->Events.Clear();
  // The next film moves to index 0, where the present one is expected.
  _players.erase(_players.begin());
  PlayFirstOne();
  return true;
}

void VideoPlayerManager::Pause() {
  // Halfway through a restart the film does not play but still counts as playing; clearing the
  // flag keeps it from starting again.
  if (!_current || !(std::exchange(_isRestarting, false) || _current->IsPlaying())) return;
  _current->Pause();
  PauseAction.Raise();
}

void VideoPlayerManager::Stop() {
  if (!_current) return;
  _isRestarting = false;
  if (const auto video = GetCurrentVideoPlayer())
    video->Stop();
  else
    _current->Pause();
  StopAction.Raise();
}

void VideoPlayerManager::SetToEnd() {
  // Stops ten frames short, so that the film can still run to its end and report it: 250 frames
  // lead to 240, six lead to 0.
  if (_current) _current->SetFrame(std::max<int64_t>(_current->GetFrameCount() - 10, 0));
}

void VideoPlayerManager::Reroad(int32_t index) {
  // The front player stays and stands for the chosen segment, so loading goes on after it: index 4
  // makes film 5 the next.
  _createIndex = index + 1;
  for (; _players.size() > 1; _players.pop_back()) Drop(_players.back());
}

void VideoPlayerManager::DestroyCurrentMediaPlayer() {
  if (const auto media = GetCurrentMediaPlayer()) media->CloseMedia();
}

void VideoPlayerManager::ProgressRefresh() {
  if (_current) StoryVideoPlayerEvent::GetIns()->VideoPlayProgressEvent.Raise(_current->GetTime());
}

void VideoPlayerManager::ReportEnd() {
  // The full length goes out as the time, so a film of 12 seconds left at 4 counts as seen to the
  // end.
  if (_current) StoryVideoPlayerEvent::GetIns()->VideoPlayProgressEvent.Raise(_current->GetLength());
}

RT_CLASS(VideoPlayerManager, RT_BASES(rt::Behaviour), RT_FIELD(PlayMode), RT_FIELD(DisplayUI),
         RT_FIELD(VideoPlayerCamera));

}  // namespace Kestrum::Nimbo::Story
