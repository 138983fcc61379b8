#include "play/story-plus/MaskStoryManager.h"

#include <charconv>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "play/story-plus/MaskStoryBgmManager.h"
#include "play/story-plus/MaskStoryEvent.h"
#include "play/story-plus/MaskStoryEventDeal.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/routines/CoroutineManage.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "play/story/StoryModel.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskStoryManager;
using Story::StoryEvent;
using Story::StoryModel;

namespace {

const rt::StateReset reset([] { Self::SubAppID.clear(); });

std::vector<std::pair<const char*, ::ZQV::Cast::Handler>> GetReturns(const rt::WeakRef<Self>& story) {
  return {{StoryEvent::LITTLE_INTERACTIVE_COMPLETE, {story, &Self::ReceiveLittleInteractiveComplete}},
          {StoryEvent::BIG_INTERACTIVE_BACK, {story, &Self::ReceiveBigInteractiveBack}},
          {MaskStoryEvent::MASK_INTERACTIVE_BACK, {story, &Self::ReceiveMaskInteractiveBack}}};
}

rt::Ref<MaskStoryInteractiveBase> GetLittleInteraction(const Self::Segment& segment) {
  return segment->LittleInteractive ? segment->LittleInteractive->GetComponent<MaskStoryInteractiveBase>() : nullptr;
}

MaskVideoParameter DescribeFilm(const Self::Segment& segment) {
  MaskVideoParameter film{.MaskInteractiveParameter = segment,
                          .Url = StoryModel::GetVideoPath(segment->VideoName),
                          .VideoLenth = segment->VideoLenth,
                          .IsLoop = segment->InteractiveType == kLittleInteraction,
                          .IsTrigger = segment->InteractiveType == kMaskInteraction};
  if (film.IsTrigger && segment->IsUseUrl) film.LoadLeveSceneUrl = segment->LoadLeveSceneUrl;
  if (film.IsTrigger && !segment->IsUseUrl) film.LoadLeveSceneName = segment->MaskSceneName;
  return film;
}

}  // namespace

void Self::OnStarted() {
  SubAppID = GetStoryId();
  if (!MaskStoryEventBaseDeal) MaskStoryEventBaseDeal = GetSceneObject()->AddComponent<MaskStoryEventDealOne>();
  MaskStoryEventBaseDeal->Init();
  RegisterEvent();
  // Made later, it could lie in an interaction's scene, and take the story's timers along when that goes.
  CrossSceneCorotineManage::GetIns();
  CallLater(
      [this] {
        if (EnterStorySend) CountAndSend("进入数", EnterStorySendKey);
        ParameterInit();
      },
      0);
}

void Self::RegisterEvent() {
  for (const auto& [message, handler] : GetReturns(rt::WeakRef(this)))
    StoryEvent::GetStoryCaster()->Add(message, handler);
}

void Self::OnDestroying() {
  _funObject = nullptr;
  _scene = SceneState::None;
  _afterLoad = _deferred = nullptr;
  for (const auto& transition : std::exchange(_transitions, {})) rt::Destroy(transition);
  StoryModel::ClearTypeMapping();
  MaskStoryEvent::CleanAction();
  for (const auto& [message, handler] : GetReturns(rt::WeakRef(this)))
    ::ZQV::Cast::TryRemove(StoryEvent::kCasterName, message, handler);
}

void Self::CountAndSend(const std::string& suffix, const std::string& eventId) {
  const auto texts = StoryModel::GetData()->GetStringValue();
  const std::string stored = texts.Get(SubAppID + suffix).value_or("");
  int32_t before = 0;
  std::from_chars(stored.data(), stored.data() + stored.size(), before);
  const int64_t count = int64_t(before) + 1;
  texts.Set(SubAppID + suffix, std::to_string(count));
  StoryPlusEventCollect::Sends(eventId, StorySendTitle, count <= 15 ? std::to_string(count) : "15+");
}

void Self::ParameterInit() {
  std::vector<MaskVideoParameter> films;
  for (const Segment& segment : InteractiveParameters) {
    films.push_back(DescribeFilm(segment));
    if (segment->InteractiveType == kPlainVideo || segment->HasScene())
      MaskUIStoryManager::GetIns()->VideoPlayAllTime += segment->VideoLenth;
    if (!segment->HasScene()) continue;
    PreloadSceneDatasList.emplace_back(segment->GetSceneName(), segment->InteractiveType,
                                       InteractiveLoadState::Notloaded);
    segment->ReadDataInitInteractivePersistence(SubAppID, segment->GetSceneName());
  }
  MaskVideoManager::GetIns()->Init(films);
}

void Self::Started(const rt::Ref<VideoData>& videoData) {
  MaskUIStoryManager::GetIns()->StartOnClikShow();
  NextVideoPlay(videoData);
}

void Self::NextVideoPlay(const rt::Ref<VideoData>& videoData) {
  NextVideoPlayPrepare(videoData);
  BgmPlay(videoData);
}

void Self::NextVideoPlayPrepare(const rt::Ref<VideoData>& videoData) {
  if (videoData->MaskInteractiveParameter->InteractiveType == kLittleInteraction)
    PlayVideoPrepareLittleInteractiveAction(videoData);
}

void Self::PlayVideoPrepareLittleInteractiveAction(const rt::Ref<VideoData>& videoData) {
  Ininteraction = true;
  MaskUIStoryManager::GetIns()->OnlyShowBackButtonAndLessons();
  if (const auto interaction = GetLittleInteraction(videoData->MaskInteractiveParameter))
    interaction->OnEnableInteractive();
  MaskUIStoryManager::GetIns()->StopOnClickShowSmaller();
  MaskVideoManager::GetIns()->PlaySmallerInteractPreloadNextVideo();
}

void Self::BgmPlay(const rt::Ref<VideoData>& videoData) { MaskStoryBgmManager::GetIns()->VideoStart(videoData->Index); }
void Self::BgmStop(const rt::Ref<VideoData>& videoData) { MaskStoryBgmManager::GetIns()->VideoStop(videoData->Index); }

void Self::LoopPointReached(const rt::Ref<VideoData>& videoData, const rt::Action<>& complete) {
  // The film runs on for some frames after the child has left.
  if (MaskUIStoryManager::GetIns()->FirstExitGame) return;
  switch (videoData->MaskInteractiveParameter->InteractiveType) {
    case kPlainVideo:
      complete();
      return MaskStoryEvent::LoopPointReachedVideoAction.Raise(videoData);
    case kMaskInteraction:
      return MaskStoryEvent::LoopPointReachedEnterMaskInteractiveAction.Raise(videoData, complete);
    case kLittleInteraction:
      return complete();
    case kBigInteraction:
      return MaskStoryEvent::LoopPointReachedEnterBigInteractiveAction.Raise(videoData, complete);
  }
}

void Self::PlayNext(rt::Action<> complete) {
  const rt::Ref<VideoData> next = MaskVideoManager::GetIns()->PlayNext(std::move(complete));
  if (!next) {
    if (CompleteSend) CountAndSend("完成数", CompleteSendKey);
    return MaskStoryEvent::StoryCompletedAction.Raise();
  }
  const auto controls = MaskUIStoryManager::GetIns();
  if (next->MaskInteractiveParameter->InteractiveType == kLittleInteraction)
    return controls->OnlyShowBackButtonAndLessons();
  controls->ShowAllButton();
  controls->StartOnClikShow();
  controls->HideSlideComplete();
}

bool Self::EndLittleInteraction() {
  const Segment segment = Ininteraction ? MaskVideoManager::GetIns()->GetCurrentSegment() : nullptr;
  if (!segment || segment->InteractiveType != kLittleInteraction || MaskUIStoryManager::GetIns()->FirstExitGame)
    return false;
  Ininteraction = false;
  if (const auto interaction = GetLittleInteraction(segment)) interaction->OnDisableInteractive();
  MaskStoryBgmManager::GetIns()->SmallerInteractComplete();
  return true;
}

// An interaction may be done while its start is still being told.
void Self::ReceiveLittleInteractiveComplete() { CallLater({rt::WeakRef(this), &Self::LeaveLittleInteraction}, 0); }

void Self::LeaveLittleInteraction() {
  if (EndLittleInteraction()) PlayNext();
}

RT_CLASS(MaskStoryManager, RT_BASES(rt::Behaviour), RT_FIELD(InteractiveParameters), RT_FIELD(Show),
         RT_FIELD(returnButtonSend), RT_FIELD(PlayButtonSend), RT_FIELD(PauseButtonSend), RT_FIELD(returnButtonKey),
         RT_FIELD(returnButtonValue), RT_FIELD(returnButtonValueInter), RT_FIELD(PlayButtonKey),
         RT_FIELD(PlayButtonValue), RT_FIELD(PauseButtonKey), RT_FIELD(PauseButtonValue), RT_FIELD(EnterStorySend),
         RT_FIELD(EnterStorySendKey), RT_FIELD(CompleteSend), RT_FIELD(CompleteSendKey), RT_FIELD(StorySendTitle),
         RT_FIELD(MaskStoryEventBaseDeal));

}  // namespace Kestrum::Nimbo::StoryPlus
