#pragma once
#include "engine/audio/AudioClip.h"
#include "engine/video/VideoPlayer.h"

namespace Kestrum::Nimbo::StoryPlus {

// Prepares the player on its object, ahead of the interaction that will show the film. Each event is cleared after it
// was raised.
class MaskInteractiveVideoLoad : public rt::Behaviour {
  RT_OBJECT(MaskInteractiveVideoLoad)
  std::string VideoName;
  bool PrepareComplete = false;
  bool HasFailed = false;  // the film is missing or damaged; PrepareCompleteAc is raised all the same
  rt::Event<const rt::Ref<MaskInteractiveVideoLoad>&> PrepareCompleteAc;
  rt::Event<> VideostartedAc, loopPointReachedAc;

  void SetData(std::string videoName) { VideoName = std::move(videoName); }
  // Plays from the first frame.
  void play();

 protected:
  void OnStarted() override;

 private:
  using Player = rt::Ref<rt::VideoPlayer>;
  void VideoPrepareCompletde(Player player);
  void Videostarted(Player player);
  void loopPointReached(Player player);
  void OnFilmFailed(Player player, const std::string& error);
  rt::Routine wait(Player player);
};

// A film in an interaction's scene, on an object whose VideoPlayer has a target texture. It borrows the player that the
// story has prepared for a film of that name, or else prepares its own. Each event is cleared after it was raised.
//
//   screen->GetComponent<MaskVideoLoadActive>()->play(nullptr, [] { MaskStoryEvent::MaskInteractiveBack(0); });
class MaskVideoLoadActive : public rt::Behaviour {
  RT_OBJECT(MaskVideoLoadActive)
  std::string VideoName;  // for borrowing, a part of the name is enough
  bool UseStoryVideo = true;
  rt::Ref<rt::AudioClip> VoiceClip;  // is played when the film starts
  bool UseOtherVideoData = false, VideoPrepareComplete = false, FirstLoad = false;
  rt::Ref<MaskInteractiveVideoLoad> otherLoadVideo;
  rt::Event<> VideostartedAc, loopPointReachedAc, PrepareCompleteAc;

  // Plays as soon as the film is ready. One that cannot be played calls both at once, so that the scene goes on.
  void play(rt::Action<> StartPlayAc = nullptr, rt::Action<> EndPlayAc = nullptr);
  void InitOtherVideo(const rt::Ref<MaskInteractiveVideoLoad>& loader);
  void InitSelf();

 protected:
  void OnEnabled() override;
  void OnDestroyed() override;

 private:
  using Player = rt::Ref<rt::VideoPlayer>;
  rt::Ref<MaskInteractiveVideoLoad> FindLoader() const;
  void Listen(const Player& player);
  void BecomeReady();
  void PlayWhenReady();
  void VideoPrepareCompletde(Player player);
  void Videostarted(Player player);
  void BgmStop(Player player);
  void OnFilmFailed(Player player, const std::string& error);
  void PlayVoice();
  rt::Routine wait(Player player);

  bool _hasFailed = false;
};

}  // namespace Kestrum::Nimbo::StoryPlus
