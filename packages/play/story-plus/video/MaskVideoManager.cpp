#include "play/story-plus/video/MaskVideoManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/files/Path.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Waits.h"
#include "play/story-plus/MaskStoryBgmManager.h"
#include "play/story-plus/MaskStoryEvent.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/video/MaskVideoLoadActive.h"
#include "play/story/StoryCommon.h"
#include "play/story/StoryModel.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskVideoManager;

namespace {

bool IsLittle(const Self::Segment& videoData) {
  return videoData && videoData->MaskInteractiveParameter->InteractiveType == kLittleInteraction;
}

// For a story that cannot go on.
void ShowWayOut() {
  MaskUIStoryManager::GetIns()->OnlyShowBackButton();
  MaskUIStoryManager::GetIns()->StopOnClikShow();
}

}  // namespace

void Self::Init(const std::vector<MaskVideoParameter>& videoPlayerParameters) {
  if (videoPlayerParameters.empty() || !VideoPlayerCamera) {
    rt::LogError(
        videoPlayerParameters.empty() ? "The story has no segments." : "The story has no camera for its films.", this);
    return ShowWayOut();
  }
  VideoPlayerCamera->GetSceneObject()->SetActive(false);
  for (const MaskVideoParameter& film : videoPlayerParameters) {
    const rt::Ref<rt::Camera> camera = rt::Copy(VideoPlayerCamera, GetTransform());
    camera->SetName(film.MaskInteractiveParameter->VideoName + "-Camera");
    const Segment videoData = camera->GetSceneObject()->AddComponent<VideoData>();
    videoData->Init(film, film.MaskInteractiveParameter, int32_t(VideoDataList.size()));
    videoData->MaskPlayerVideoCamera = CameraData(camera);
    VideoDataList.push_back(videoData);
  }
  AddFunAction();
  PreloadVideo(VideoDataList[0]);
}

void Self::AddFunAction() {
  const rt::WeakRef self(this);
  const rt::WeakRef story(MaskStoryManager::GetIns());
  PrepareCompletedAction.Add({self, &Self::PlayFirstOne});
  // The controls come first, so that a story which begins with a little interaction can hide them again.
  FirstVideoPlayAction.Add([](const Segment&) {
    MaskUIStoryManager::GetIns()->AcountVideoLength(MaskStoryManager::GetIns()->InteractiveParameters);
  });
  FirstVideoPlayAction.Add({story, &MaskStoryManager::Started});
  LoopPointReachedAction.Add({story, &MaskStoryManager::LoopPointReached});
  NextVideoPlayAction = {story, &MaskStoryManager::NextVideoPlay};
  MaskUIStoryManager::GetIns()->PlayAction.Add({self, &Self::Play});
  MaskUIStoryManager::GetIns()->PauseAction.Add({self, &Self::Pause});
}

Self::Segment Self::GetSegment(int32_t index) const {
  return size_t(index) < VideoDataList.size() ? VideoDataList[index] : nullptr;
}

Self::Segment Self::FindSegment(const Player& player) const {
  for (const Segment& videoData : VideoDataList)
    if (videoData->VideoPlayer == player) return videoData;
  return nullptr;
}

void Self::SetLayer(const rt::Ref<rt::SceneObject>& obj, int layer, bool includeChild) {
  Story::StoryCommon::SetLayer(obj, layer, includeChild);
}

void Self::CheckScreenChange(const Player& player) { player->fit = Story::StoryCommon::GetScreenFit(); }

Self::Player Self::AddPlayer(const std::string& url) {
  const auto object = rt::New<rt::SceneObject>(rt::Path::GetFileName(url));
  SetLayer(object, VideoPlayerCamera->GetSceneObject()->GetLayer(), true);
  object->GetTransform()->SetParent(GetTransform());
  const Player player = object->AddComponent<rt::VideoPlayer>();
  player->playOnStart = player->waitForFirstFrame = false;
  player->SetUrl(url);
  CheckScreenChange(player);
  return player;
}

void Self::CreateVideoPlayer(const Segment& videoData) {
  const Player player = videoData->VideoPlayer = AddPlayer(videoData->MaskVideoParameter.Url);
  player->output = rt::VideoOutput::CameraNearPlane;
  player->targetCamera = videoData->MaskPlayerVideoCamera.SelfCamera;
  player->loop = videoData->MaskVideoParameter.IsLoop;
  player->volume = 0;
  const rt::WeakRef self(this);
  player->Prepared.Add({self, &Self::PrepareCompleted});
  player->Started.Add({self, &Self::Started});
  player->EndReached.Add({self, &Self::LoopPointReached});
  player->Failed.Add({self, &Self::OnFilmFailed});
}

void Self::ReleseVideoPlayer(const Segment& videoData) {
  if (const Player player = std::exchange(videoData->VideoPlayer, nullptr)) rt::Destroy(player->GetSceneObject());
  videoData->PreloadIsComplete = videoData->PreloadNow = videoData->HasFailed = false;
  videoData->MaskPlayerVideoCamera.SetActive(false);
}

void Self::PreloadVideo(const Segment& videoData) {
  if (videoData->PreloadIsComplete || videoData->PreloadNow || videoData->HasFailed) return;
  if (!videoData->VideoPlayer) CreateVideoPlayer(videoData);
  videoData->PreloadNow = true;
  if (!TryPrepare(*videoData->VideoPlayer.Get(), videoData->MaskInteractiveParameter->VideoName))
    OnFilmFailed(videoData->VideoPlayer, "");
}

void Self::PreloadNext() {
  if (const Segment next = GetSegment(currentVideoData->Index + 1)) PreloadVideo(next);
}

void Self::OnEnabled() {
  if (_isBeginAwaited) StartRoutine(BeginWhenReady(true));
}

// A phone may be turned or unfolded during the film.
void Self::OnFrame() {
  if (currentVideoData && currentVideoData->VideoPlayer) CheckScreenChange(currentVideoData->VideoPlayer);
}

rt::Routine Self::wait(Player player) {
  co_yield PlayToFrame(player, 2);
  const Segment videoData = FindSegment(player);
  if (!videoData || videoData->HasFailed) co_return;
  videoData->PreloadIsComplete = true;
  videoData->PreloadNow = false;
  player->keepsPlace = true;  // one that is hidden earlier is preloaded anew
  if (videoData->Index == 0) PrepareCompletedAction.Raise();
}

void Self::OnFilmFailed(Player player, const std::string&) {
  const Segment videoData = FindSegment(player);
  if (!videoData) return;
  videoData->HasFailed = true;
  videoData->PreloadIsComplete = videoData->PreloadNow = false;
  if (!currentVideoData) return ShowWayOut();
  if (videoData != currentVideoData || !_isEndAwaited) return;
  _isEndAwaited = _isStartUntold = false;
  ShowWayOut();
}

void Self::PlayFirstOne() {
  if (!currentVideoData) PlayCurrentVideoData(VideoDataList.at(0), nullptr, true);
}

void Self::BeginTurn(Segment videoData) {
  // One that is still being preloaded comes to a stand by itself.
  if (currentVideoData && currentVideoData->PreloadIsComplete) currentVideoData->VideoPlayer->Pause();
  ++_turn;
  _isStartUntold = _isEndAwaited = _isBeginAwaited = false;
  currentVideoData = std::move(videoData);
}

void Self::PlayCurrentVideoData(Segment videoData, rt::Action<> Complete, bool ActiveCamera) {
  BeginTurn(videoData);
  VideoPlaySuccessAction = std::move(Complete);
  if (videoData->PreloadIsComplete) return BeginPlay(videoData, ActiveCamera);
  PreloadVideo(videoData);
  _isBeginAwaited = true;
  if (GetSceneObject()->GetActiveInHierarchy()) StartRoutine(BeginWhenReady(ActiveCamera));
}

rt::Routine Self::BeginWhenReady(bool ActiveCamera) {
  for (const int turn = _turn;;) {
    co_yield nullptr;
    if (turn != _turn) co_return;
    if (currentVideoData->HasFailed) co_return ShowWayOut();
    if (currentVideoData->PreloadIsComplete) co_return BeginPlay(currentVideoData, ActiveCamera);
  }
}

void Self::BeginPlay(const Segment& videoData, bool ActiveCamera) {
  currentVideoData = videoData;
  _isBeginAwaited = false;
  _isStartUntold = _isEndAwaited = true;
  videoData->VideoPlayer->volume = GetFilmVolume();
  if (ActiveCamera) {
    // Until now the film before this one has shown its last picture.
    for (const Segment& other : VideoDataList)
      if (other != videoData) ReleseVideoPlayer(other);
    videoData->MaskPlayerVideoCamera.SetActive(true);
  }
  KeepExtraFilmsOf(videoData);
  Play();
}

void Self::Play() {
  const Player player = currentVideoData ? currentVideoData->VideoPlayer : nullptr;
  if (!player || player->IsPlaying() || !currentVideoData->PreloadIsComplete) return;
  _isVideoPause = false;
  player->Play();
  MaskStoryBgmManager::GetIns()->Play();
}

void Self::Pause() {
  if (!_isEndAwaited || !currentVideoData->VideoPlayer->IsPlaying() || IsLittle(currentVideoData)) return;
  _isVideoPause = true;
  currentVideoData->VideoPlayer->Pause();
  MaskStoryBgmManager::GetIns()->Pause();
}

void Self::Started(Player player) {
  if (_isStartUntold && player == currentVideoData->VideoPlayer) StartRoutine(TellStartSoon());
}

rt::Routine Self::TellStartSoon() {
  const int turn = _turn;
  co_yield rt::WaitSeconds(0.1f);
  // The music must not begin during a pause. Playing on brings the film here again.
  if (turn == _turn && !_isVideoPause) TellStart();
}

void Self::TellStart() {
  if (!std::exchange(_isStartUntold, false) || MaskUIStoryManager::GetIns()->FirstExitGame) return;
  PreloadNext();
  const Segment videoData = currentVideoData;
  const rt::Action<> success = std::exchange(VideoPlaySuccessAction, nullptr);
  if (!FirstVideoPlayAction.IsEmpty())
    RaiseOnce(FirstVideoPlayAction, videoData);
  else if (NextVideoPlayAction)
    NextVideoPlayAction(videoData);
  MaskStoryEvent::VideoStartPlayAction.Raise();
  StoryPlusEventCollect::VideoBeginPlay();
  if (success) success();
}

void Self::LoopPointReached(Player player) {
  if (!_isEndAwaited || player != currentVideoData->VideoPlayer) return;
  _isEndAwaited = false;
  const int turn = _turn;
  TellStart();  // of a film that ends at once
  if (turn != _turn) return;
  StoryPlusEventCollect::VideoEndPlay();
  MaskStoryEvent::VideoEndPlayAction.Raise();
  // The story's own code may have chosen what follows.
  if (turn == _turn) PlayVideoDataNext(nullptr, nullptr);
}

void Self::PlayVideoDataNext(const Segment&, const rt::Action<>& complete) {
  LoopPointReachedAction.Raise(Segment(currentVideoData), {rt::WeakRef(this), &Self::PreloadNext});
  if (complete) complete();
}

Self::Segment Self::PlayNext(rt::Action<> comlplete) {
  const Segment next = GetSegment(currentVideoData->Index + 1);
  if (!next) return nullptr;
  PlayCurrentVideoData(next, std::move(comlplete), true);
  return next;
}

void Self::PlaySmallerInteractPreloadNextVideo() {
  Play();
  PreloadNext();
}

void Self::PlayVideoData(Segment videoData, rt::Action<> complete, bool) {
  RaiseOnce(BeforeNextJump);
  const auto loader = KeepExtraFilmsOf(videoData);
  BeginTurn(std::move(videoData));
  if (!loader) return PlayVideoDataNext(nullptr, complete);
  const rt::Action<> goOn = [this, complete, turn = _turn] {
    if (turn == _turn) PlayVideoDataNext(nullptr, complete);
  };
  // A scene that asks for the film takes the loader's listeners for itself, but none is loaded before this.
  loader->PrepareCompleteAc.Add([this, goOn](const rt::Ref<MaskInteractiveVideoLoad>&) { CallLater(goOn, 0); });
}

// Gives players to the extra films of that segment alone, and returns the loader of the first new one.
rt::Ref<MaskInteractiveVideoLoad> Self::KeepExtraFilmsOf(const Segment& videoData) {
  rt::Ref<MaskInteractiveVideoLoad> first;
  for (const Segment& other : VideoDataList) {
    for (InteractiveVideoData& entry : other->interactiveVideoDataList) {
      if (other != videoData)
        OnDestoryInteractiveVideoData(entry);
      else if (const auto loader = SetInteractiveVideoData(entry); !first)
        first = loader;
    }
  }
  return first;
}

rt::Ref<MaskInteractiveVideoLoad> Self::SetInteractiveVideoData(InteractiveVideoData& entry) {
  if (entry.videoPlayer) return nullptr;
  entry.videoPlayer = AddPlayer(entry.url);
  entry.videoPlayer->output = rt::VideoOutput::RenderTexture;
  entry.videoPlayer->volume = GetFilmVolume();
  const auto loader = entry.videoPlayer->GetSceneObject()->AddComponent<MaskInteractiveVideoLoad>();
  loader->SetData(entry.VideoName);
  return loader;
}

void Self::OnDestoryInteractiveVideoData(InteractiveVideoData& entry) {
  if (const Player player = std::exchange(entry.videoPlayer, nullptr)) rt::Destroy(player->GetSceneObject());
}

void Self::OnPaused(bool paused) {
  if (paused)
    _isAppBackgrounded = true;
  else
    ForceCompleteVideo();
}

void Self::OnFocused(bool focused) {
  if (focused) ForceCompleteVideo();
}

void Self::ForceCompleteVideo() {
  if (!std::exchange(_isAppBackgrounded, false) || !_isEndAwaited || _isVideoPause) return;
  if (currentVideoData->MaskVideoParameter.IsLoop) return;
  if (MaskStoryManager::HasIns() && MaskStoryManager::GetIns()->Ininteraction) return;
  const Player player = currentVideoData->VideoPlayer;
  if (player->GetFrame() < 1 || player->GetFrame() >= player->GetFrameCount() - 1) return;
  if (Story::StoryModel::IsDebug()) rt::Log("从后台回到前台，视频未播放完成，强制结束视频播放");
  player->SetFrame(std::max<int64_t>(0, player->GetFrameCount() - 10));
  LoopPointReached(player);
}

RT_CLASS(MaskVideoManager, RT_BASES(rt::Behaviour), RT_FIELD(VideoPlayerCamera));

}  // namespace Kestrum::Nimbo::StoryPlus
