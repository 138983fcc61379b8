#pragma once
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::StoryPlus {

class VideoData;

// Decides what the end of a film, the back button and the end of the story do. A story may bring its own.
class MaskStoryEventBaseDeal : public rt::Behaviour {
  RT_OBJECT(MaskStoryEventBaseDeal)
  // Makes each of the others a listener of the MaskStoryEvent of its name.
  virtual void Init();
  virtual void LoopPointReachedEnterMaskInteractive(const rt::Ref<VideoData>& videoData,
                                                    const rt::Action<>& complete) = 0;
  virtual void LoopPointReachedEnterBigInteractive(const rt::Ref<VideoData>& videoData,
                                                   const rt::Action<>& complete) = 0;
  virtual void LoopPointReachedVideo(const rt::Ref<VideoData>& videoData) = 0;
  virtual void StoryExitGameVideo() = 0;
  virtual void StoryExitGameMaskGame() = 0;
  virtual void StoryExitGameSmalleInter() = 0;
  virtual void StoryExitGameBigInter() = 0;
  virtual void StoryCompleted() = 0;
};

// The usual dealer. The back button ends an interaction as if it were completed, and anywhere else leaves the story.
class MaskStoryEventDealOne : public MaskStoryEventBaseDeal {
  RT_OBJECT(MaskStoryEventDealOne)
  void LoopPointReachedEnterMaskInteractive(const rt::Ref<VideoData>& videoData, const rt::Action<>& complete) override;
  void LoopPointReachedEnterBigInteractive(const rt::Ref<VideoData>& videoData, const rt::Action<>& complete) override;
  void LoopPointReachedVideo(const rt::Ref<VideoData>& videoData) override;
  void StoryExitGameVideo() override;
  void StoryExitGameMaskGame() override;
  void StoryExitGameSmalleInter() override;
  void StoryExitGameBigInter() override;
  void StoryCompleted() override;

  // Shows the segment's panel, which calls back when the story is to go on.
  void LoopPointReachedVideoEnterLessonsJump(const rt::Ref<VideoData>& videoData, rt::Action<> JumpPrefabExitAc);
  void Quit(bool complete);

 private:
  bool BeginInteraction();
  void ShowMaskControlsSoon(const rt::Ref<VideoData>& videoData);
  void LoadBig(const rt::Ref<VideoData>& videoData, const rt::Action<>& complete,
               const rt::Ref<rt::SceneObject>& transition);
  bool PrepareReturn(bool hasScene);
};

}  // namespace Kestrum::Nimbo::StoryPlus
