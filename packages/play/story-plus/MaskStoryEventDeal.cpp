#include "play/story-plus/MaskStoryEventDeal.h"

#include "engine/core/Describe.h"
#include "engine/tween/Tweens.h"
#include "play/story-plus/MaskStoryEvent.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/controls/JumpPrefabs.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "play/story/StoryAudio.h"
#include "play/story/StoryModel.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskStoryEventDealOne;
using Story::StoryModel;

namespace {

rt::Ref<MaskStoryManager> GetStory() { return MaskStoryManager::GetIns(); }
rt::Ref<MaskUIStoryManager> GetControls() { return MaskUIStoryManager::GetIns(); }

void SendBack(std::string MaskStoryManager::*value) {
  const auto story = GetStory();
  if (story->returnButtonSend)
    StoryPlusEventCollect::Sends(story->returnButtonKey, story->StorySendTitle, story.Get()->*value);
}

void ShowBigControls() {
  GetControls()->OnlyShowBackButton();
  GetControls()->StopOnClikShow();
}

void RestoreLessonsJump(const MaskStoryManager::Segment& segment) {
  if (segment->StartPauseIsJumpBool) segment->ResetIsJump();
}

}  // namespace

void MaskStoryEventBaseDeal::Init() {
  using Base = MaskStoryEventBaseDeal;
  const rt::WeakRef self(this);
  MaskStoryEvent::LoopPointReachedVideoAction.Add({self, &Base::LoopPointReachedVideo});
  MaskStoryEvent::LoopPointReachedEnterBigInteractiveAction.Add({self, &Base::LoopPointReachedEnterBigInteractive});
  MaskStoryEvent::LoopPointReachedEnterMaskInteractiveAction.Add({self, &Base::LoopPointReachedEnterMaskInteractive});
  MaskStoryEvent::StoryExitGameVideoAction.Add({self, &Base::StoryExitGameVideo});
  MaskStoryEvent::StoryExitGameMaskGameAction.Add({self, &Base::StoryExitGameMaskGame});
  MaskStoryEvent::StoryExitGameSmalleInterAction.Add({self, &Base::StoryExitGameSmalleInter});
  MaskStoryEvent::StoryExitGameBigInterAction.Add({self, &Base::StoryExitGameBigInter});
  MaskStoryEvent::StoryCompletedAction.Add({self, &Base::StoryCompleted});
}

void Self::LoopPointReachedVideoEnterLessonsJump(const rt::Ref<VideoData>& videoData, rt::Action<> JumpPrefabExitAc) {
  GetStory()->BgmStop(videoData);
  const auto segment = videoData->MaskInteractiveParameter;
  const auto panel = segment->LessonsJumpsceneObject->GetComponent<JumpPrefabBase>();
  if (GetControls()->OnclickImage)
    panel->EnterJumpPrefab(segment->ClickLessonsJumpKey, segment->ClickLessonsJumpValue,
                           segment->ClickLessonsJumpMaidian);
  else
    panel->EnterJumpPrefab(segment->EnterLessonsJumpKey, segment->EnterLessonsJumpValue,
                           segment->EnterLessonsJumpMaidian);
  panel->ExitAc = [JumpPrefabExitAc] {
    if (JumpPrefabExitAc && !GetControls()->FirstExitGame) JumpPrefabExitAc();
  };
  MaskVideoManager::GetIns()->BeforeNextJump.Add({rt::WeakRef(panel), &JumpPrefabBase::Cancel});
}

void Self::LoopPointReachedVideo(const rt::Ref<VideoData>& videoData) {
  if (videoData->MaskInteractiveParameter->IsUseLessonsJump) {
    LoopPointReachedVideoEnterLessonsJump(videoData, [] { GetStory()->PlayNext(); });
  } else {
    // Music that pauses here goes on with the next film, which may begin at once.
    GetStory()->BgmStop(videoData);
    GetStory()->PlayNext();
  }
  RestoreLessonsJump(videoData->MaskInteractiveParameter);
}

bool Self::BeginInteraction() {
  if (std::exchange(GetStory()->Ininteraction, true)) return false;
  MaskVideoManager::GetIns()->PauseControlState = false;
  return true;
}

void Self::ShowMaskControlsSoon(const rt::Ref<VideoData>& videoData) {
  const auto show = [videoData] {
    if (MaskVideoManager::GetIns()->currentVideoData == videoData) GetControls()->OnlyShowBackButtonAndLessons();
  };
  CallLater(show, 0.3);
}

void Self::LoopPointReachedEnterMaskInteractive(const rt::Ref<VideoData>& videoData, const rt::Action<>& complete) {
  if (!BeginInteraction()) return;
  const auto segment = videoData->MaskInteractiveParameter;
  GetControls()->HideAllButton();
  GetControls()->EnterMaskInteractive(nullptr);
  if (segment->IsUseLessonsJump) {
    const rt::Action<> loaded = WhileAlive(this, [=, this] {
      complete();
      GetControls()->StopOnClikShow();
      ShowMaskControlsSoon(videoData);
    });
    LoopPointReachedVideoEnterLessonsJump(videoData,
                                          [=] { GetStory()->EnterLoadScene(segment->MaskSceneName, loaded); });
  } else {
    GetControls()->StopOnClikShow();
    GetStory()->EnterLoadScene(segment->MaskSceneName, WhileAlive(this, [=, this] {
                                 GetStory()->BgmStop(videoData);
                                 complete();
                                 ShowMaskControlsSoon(videoData);
                               }));
  }
  RestoreLessonsJump(segment);
}

void Self::LoadBig(const rt::Ref<VideoData>& videoData, const rt::Action<>& complete,
                   const rt::Ref<rt::SceneObject>& transition) {
  GetStory()->EnterLoadScene(videoData->MaskInteractiveParameter->BigInteractiveName, WhileAlive(this, [=, this] {
                               GetStory()->BgmStop(videoData);
                               ShowBigControls();
                               complete();
                               if (transition) CallLater([=] { GetStory()->EndTransition(transition); }, 0);
                             }));
}

void Self::LoopPointReachedEnterBigInteractive(const rt::Ref<VideoData>& videoData, const rt::Action<>& complete) {
  if (!BeginInteraction()) return;
  const auto segment = videoData->MaskInteractiveParameter;
  if (segment->IsUseLessonsJump) {
    LoopPointReachedVideoEnterLessonsJump(videoData, [=] {
      ShowBigControls();
      complete();
      GetStory()->EnterLoadScene(segment->BigInteractiveName, nullptr);
    });
  } else if (segment->IsUseTransiction) {
    GetControls()->HideAllButton();
    GetStory()->ShowTransition(segment, [=, this](rt::Ref<rt::SceneObject> transition) {
      CallLater([=, this] { LoadBig(videoData, complete, transition); }, 0.3);
    });
  } else {
    GetControls()->HideAllButton();
    LoadBig(videoData, complete, nullptr);
  }
  RestoreLessonsJump(segment);
}

void Self::StoryExitGameVideo() {
  Story::StoryAudio::DestroyAllAudio();
  GetControls()->FirstExitGame = true;
  SendBack(&MaskStoryManager::returnButtonValue);
  Quit(false);
}

// Returns true when the back button is to end an interaction, and leaves the story when there is none. A press that
// ends while the scene is on its way in or out is dropped: there is nothing to return from, and the way runs on tweens.
bool Self::PrepareReturn(bool hasScene) {
  const bool isInInteraction = GetStory()->Ininteraction;
  if (isInInteraction && hasScene && !GetStory()->IsSceneShown()) return false;
  rt::Tweens::KillAll();
  if (!isInInteraction) StoryExitGameVideo();
  return isInInteraction;
}

void Self::StoryExitGameMaskGame() {
  if (!PrepareReturn(true)) return;
  SendBack(&MaskStoryManager::returnButtonValueInter);
  MaskStoryEvent::MaskInteractiveBack(0);
}

void Self::StoryExitGameSmalleInter() {
  if (!PrepareReturn(false)) return;
  Story::StoryEvent::LittleInteractiveComplete();
  SendBack(&MaskStoryManager::returnButtonValueInter);
}

void Self::StoryExitGameBigInter() {
  if (!PrepareReturn(true)) return;
  Story::StoryEvent::BigInteractiveBack();
  SendBack(&MaskStoryManager::returnButtonValueInter);
}

void Self::StoryCompleted() {
  rt::Tweens::KillAll();
  GetControls()->FirstExitGame = true;
  StoryModel::GetData()->SetValue(GetStoryId() + "故事完成", true);
  Story::StoryAudio::DestroyAllAudio();
  StoryModel::ReportCompletion();
  Quit(true);
}

void Self::Quit(bool complete) { StoryModel::Exit(complete); }

RT_CLASS(MaskStoryEventBaseDeal, RT_BASES(rt::Behaviour));
RT_CLASS(MaskStoryEventDealOne, RT_BASES(MaskStoryEventBaseDeal));

}  // namespace Kestrum::Nimbo::StoryPlus
