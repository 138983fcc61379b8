#include "play/story-plus/video/MaskVideoLoadActive.h"

#include "engine/core/Describe.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/routines/Delays.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "play/story/StoryAudio.h"
#include "play/story/StoryModel.h"

namespace Kestrum::Nimbo::StoryPlus {

using Loader = MaskInteractiveVideoLoad;
using Self = MaskVideoLoadActive;

void Loader::OnStarted() {
  const Player player = GetComponent<rt::VideoPlayer>();
  player->Prepared.Add({rt::WeakRef(this), &Loader::VideoPrepareCompletde});
  player->Failed.Add({rt::WeakRef(this), &Loader::OnFilmFailed});
  if (!TryPrepare(*player.Get(), VideoName)) OnFilmFailed(player, "");
}

// A player that is switched off and on prepares itself again.
void Loader::VideoPrepareCompletde(Player player) {
  if (!PrepareComplete) StartRoutine(wait(player));
}

rt::Routine Loader::wait(Player player) {
  co_yield PlayToFrame(player, 1);
  player->SetFrame(0);
  co_yield rt::WaitSeconds(0.1f);
  player->Started.Add({rt::WeakRef(this), &Loader::Videostarted});
  player->EndReached.Add({rt::WeakRef(this), &Loader::loopPointReached});
  PrepareComplete = true;
  RaiseOnce(PrepareCompleteAc, rt::Ref(this));
}

void Loader::OnFilmFailed(Player, const std::string&) {
  StopAllRoutines();
  HasFailed = true;
  RaiseOnce(PrepareCompleteAc, rt::Ref(this));
}

void Loader::Videostarted(Player) { RaiseOnce(VideostartedAc); }
void Loader::loopPointReached(Player) { RaiseOnce(loopPointReachedAc); }

void Loader::play() {
  const Player player = GetComponent<rt::VideoPlayer>();
  player->SetFrame(0);
  player->Play();
}

rt::Ref<Loader> Self::FindLoader() const {
  if (!UseStoryVideo || !MaskVideoManager::HasIns()) return nullptr;
  rt::Ref<Loader> loader;
  for (const auto& segment : MaskVideoManager::GetIns()->VideoDataList) {
    for (const InteractiveVideoData& entry : segment->interactiveVideoDataList) {
      if (entry.VideoName.find(VideoName) == std::string::npos) continue;
      if (entry.videoPlayer) loader = entry.videoPlayer->GetComponent<Loader>();
      break;
    }
  }
  return loader;
}

void Self::OnEnabled() {
  if (std::exchange(FirstLoad, true)) return;
  const auto loader = FindLoader();
  if (!loader) return InitSelf();
  if (loader->PrepareComplete || loader->HasFailed) return InitOtherVideo(loader);
  loader->PrepareCompleteAc.Clear();
  loader->PrepareCompleteAc.Add({rt::WeakRef(this), &Self::InitOtherVideo});
}

void Self::InitOtherVideo(const rt::Ref<Loader>& loader) {
  if (!rt::Ref(this)) return;
  if (loader->HasFailed) return OnFilmFailed(nullptr, "");
  UseOtherVideoData = true;
  otherLoadVideo = loader;
  const Player own = GetComponent<rt::VideoPlayer>(), borrowed = loader->GetComponent<rt::VideoPlayer>();
  borrowed->output = rt::VideoOutput::RenderTexture;
  borrowed->targetTexture = own->targetTexture;
  borrowed->fit = rt::VideoFit::Outside;
  borrowed->Failed.Add({rt::WeakRef(this), &Self::OnFilmFailed});
  own->SetEnabled(false);
  Listen(borrowed);
  BecomeReady();
}

void Self::InitSelf() {
  UseOtherVideoData = false;
  const Player player = GetComponent<rt::VideoPlayer>();
  player->SetUrl(Story::StoryModel::GetVideoPath(VideoName));
  player->volume = 0;
  player->Prepared.Add({rt::WeakRef(this), &Self::VideoPrepareCompletde});
  player->Failed.Add({rt::WeakRef(this), &Self::OnFilmFailed});
  if (!TryPrepare(*player.Get(), VideoName)) OnFilmFailed(player, "");
}

void Self::VideoPrepareCompletde(Player player) {
  if (!VideoPrepareComplete) StartRoutine(wait(player));
}

rt::Routine Self::wait(Player player) {
  co_yield PlayToFrame(player, 1);
  co_yield rt::WaitSeconds(0.1f);
  Listen(player);
  BecomeReady();
}

void Self::Listen(const Player& player) {
  player->Started.Add({rt::WeakRef(this), &Self::Videostarted});
  player->EndReached.Add({rt::WeakRef(this), &Self::BgmStop});
}

void Self::BecomeReady() {
  VideoPrepareComplete = true;
  RaiseOnce(PrepareCompleteAc);
}

void Self::OnFilmFailed(Player, const std::string&) {
  StopAllRoutines();
  _hasFailed = true;
  if (VideoPrepareComplete) return PlayWhenReady();
  BecomeReady();
}

void Self::play(rt::Action<> StartPlayAc, rt::Action<> EndPlayAc) {
  VideostartedAc.Add(std::move(StartPlayAc));
  loopPointReachedAc.Add(std::move(EndPlayAc));
  PlayWhenReady();
}

void Self::PlayWhenReady() {
  const rt::Ref kept(this);
  if (!VideoPrepareComplete) {
    PrepareCompleteAc.Add({rt::WeakRef(this), &Self::PlayWhenReady});
  } else if (_hasFailed) {
    RaiseOnce(VideostartedAc);
    RaiseOnce(loopPointReachedAc);
  } else if (!UseOtherVideoData) {
    GetComponent<rt::VideoPlayer>()->Play();
  } else if (otherLoadVideo) {
    otherLoadVideo->play();
  }
}

void Self::Videostarted(Player player) {
  RaiseOnce(VideostartedAc);
  player->volume = GetFilmVolume();
  if (VoiceClip && IsActiveAndEnabled())
    ScriptComponentExtension::InvokeWaitForEndOfFrame(this, {rt::WeakRef(this), &Self::PlayVoice});
}

void Self::PlayVoice() {
  PlayBelow(GetTransform(), Story::StoryAudio::GetVoice(), VoiceClip, rt::New<::ZQV::Aud::PlayOptions>(),
            "人声声道不可用，跳过播放：");
}

void Self::BgmStop(Player) { RaiseOnce(loopPointReachedAc); }

void Self::OnDestroyed() {
  for (auto* event : {&VideostartedAc, &loopPointReachedAc, &PrepareCompleteAc}) event->Clear();
  const Player borrowed = otherLoadVideo ? otherLoadVideo->GetComponent<rt::VideoPlayer>() : nullptr;
  if (!borrowed) return;
  borrowed->Started.Remove({rt::WeakRef(this), &Self::Videostarted});
  borrowed->EndReached.Remove({rt::WeakRef(this), &Self::BgmStop});
  borrowed->Failed.Remove({rt::WeakRef(this), &Self::OnFilmFailed});
  borrowed->Pause();
  borrowed->targetTexture = nullptr;
}

RT_CLASS(MaskInteractiveVideoLoad, RT_BASES(rt::Behaviour), RT_FIELD(VideoName));
RT_CLASS(MaskVideoLoadActive, RT_BASES(rt::Behaviour), RT_FIELD(VideoName), RT_FIELD(UseStoryVideo),
         RT_FIELD(VoiceClip));

}  // namespace Kestrum::Nimbo::StoryPlus
