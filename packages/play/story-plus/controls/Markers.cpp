// The markers of MaskUIStoryManager, and its jumps.
#include "play/story-plus/MaskStoryBgmManager.h"
#include "play/story-plus/MaskStoryEvent.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/controls/MaskSlideUIShowImage.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story-plus/controls/StoryLessonsProgress.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "scene-tools/gestures/GesturesExtension.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskUIStoryManager;

namespace {
// A marker needs both its image and a scene to enter, so a segment with only one of the two gets
// no place on the line.
bool HasMarker(const Self::Segment& segment) { return segment->InteractSlideShowImage && segment->HasScene(); }
bool IsCompleted(const Self::Segment& segment) { return segment->InteractivePersistence; }
}  // namespace

void Self::AcountVideoLength(const std::vector<Segment>& data) {
  _MaskInteractiveParameter = data;
  for (const Part& part : {Slide, PauseButton, BackButton}) SetActiveIfAny(part, true);
  // The markers come before the alpha, because ExistenceCompleteInteract looks through the list
  // that InitSlideSet fills.
  InitSlideSet(data);
  SetAlpha(CanvasGroupNormal, ExistenceCompleteInteract() ? 1 : 0);
}

void Self::InitSlideSet(const std::vector<Segment>& data) {
  InitSlideShowImage(data);
  InitStoryLessonsProgressIndex();
}

void Self::InitSlideShowImage(const std::vector<Segment>& data) {
  // Clearing first lets the list be set up again without doubling its markers.
  _maskBigAndMaskInteractive.clear();
  std::ranges::copy_if(data, std::back_inserter(_maskBigAndMaskInteractive), HasMarker);
  const size_t count = _maskBigAndMaskInteractive.size();
  // Spreads the markers evenly from the left point to the right one: four of them get the shares
  // 0, 1/3, 2/3 and 1. A single marker counts as the last and gets 1, which also avoids dividing
  // zero by zero.
  for (size_t i = 0; i < count; ++i)
    SetMaskInteractiveParmeterSlideUi(_maskBigAndMaskInteractive[i], i + 1 == count ? 1 : float(i) / float(count - 1),
                                      true);
}

void Self::SetMaskInteractiveParmeterSlideUi(const Segment& parameter, float lerpt, bool updatePosition) {
  const auto place = parameter->InteractSlideShowImage->GetTransform();
  place->SetParent(InteractImageParent->GetTransform());
  if (updatePosition) {
    const rt::Vector3 left = SlideLeftPoint->GetTransform()->GetPosition();
    place->SetPosition(left + (SlideRightPoint->GetTransform()->GetPosition() - left) * rt::Clamp01(lerpt));
  }
  const auto marker = place->GetComponent<MaskSlideUIShowImage>();
  marker->Init(parameter->InteractivePersistence);
  // A tap handler is attached only once the interaction has been completed, so a locked marker
  // does not answer.
  if (parameter->InteractivePersistence) DownButtonImage(marker, parameter);
}

void Self::UpdateSlideShowImage(const Segment& parameter) {
  // The share of 1 is ignored here, as the marker keeps its place.
  if (HasMarker(parameter)) SetMaskInteractiveParmeterSlideUi(parameter, 1, false);
}

void Self::DownButtonImage(const rt::Ref<MaskSlideUIShowImage>& ImageUi, const Segment& maskInteract) {
  const auto tap = [this, weak = rt::WeakRef(ImageUi), segment = rt::WeakRef(maskInteract)] {
    // The handler holds the marker and its segment weakly, so it does not keep either alive, and a
    // tap after the marker is gone does nothing.
    const auto marker = weak.Lock();
    if (DisableAllButtonClick || !marker) return;
    const auto bounce = Bounce(marker->GetSceneObject(), [this, segment] { OnClickImageVideoData(segment.Lock()); });
    if (!bounce) return;
    marker->OnclickSound();
    marker->ShowOngoing();
    // Hooked to the kill rather than the completion, so the marker is lit again even when its
    // bounce is cut short.
    bounce->onKill.Add(WhileAlive(marker.Get(), [lit = marker.Get()] { lit->ShowActive(); }));
  };
  Gestures::GesturesExtension::OnClick(ImageUi->ListenseOnClick, WhileAlive(this, tap));
}

void Self::BeginJump(const rt::Ref<VideoData>& target) {
  MaskStoryBgmManager::GetIns()->Interrupt();
  // The film is left out that would begin its music.
  MaskStoryManager::GetIns()->BgmPlay(target);
  // Until SetOnClickImage clears it, this flag turns away further jumps and keeps ShowPaused from
  // pausing.
  OnclickImage = true;
  StopOnClikShow();
}

// The half second runs from the film's arrival; then the jump flag and the button lock are
// released together.
void Self::EndJumpSoon() { CallLater({rt::WeakRef(this), &Self::SetOnClickImage}, 0.5); }

void Self::OnClickImageVideoData(const Segment& maskInteractiveParameter) {
  // A jump under way releases the button lock itself through EndJumpSoon, so this return leaves
  // the lock alone.
  if (OnclickImage || FirstExitGame) return;
  const auto story = MaskStoryManager::GetIns();
  // The film has ended in an interaction while the marker bounced.
  if (story->Ininteraction) return SetOnClickImage();
  const auto films = MaskVideoManager::GetIns();
  const auto target = std::ranges::find_if(films->VideoDataList, [&](const auto& data) {
    return data->MaskInteractiveParameter == maskInteractiveParameter;
  });
  if (target == films->VideoDataList.end()) throw rt::ArgumentException("The segment is not one of this story.");
  BeginJump(*target);
  story->StartLoadNumber();
  maskInteractiveParameter->StartPauseIsJump();
  if (maskInteractiveParameter->IsUseSendOnclikEvent) {
    StoryPlusEventCollect::Sends(maskInteractiveParameter->InteractSlideShowImageEventID, story->StorySendTitle,
                                 maskInteractiveParameter->InteractSliadShowImageEvent);
  }
  // The lessons bar is updated only on arrival, since it reads the index of the current film.
  const rt::Action<> arrived = WhileAlive(this, [this] {
    EndJumpSoon();
    UpdateStoryLessonsPregress();
  });
  films->PlayVideoData(*target, arrived, false);
}

void Self::switchVideoData(const rt::Ref<VideoData>& data) {
  if (OnclickImage || FirstExitGame) return;
  BeginJump(data);
  // Unlike a marker's jump, this one may start from within an interaction, so the flag is cleared
  // before the new film plays.
  MaskStoryManager::GetIns()->Ininteraction = false;
  MaskVideoManager::GetIns()->PlayVideoData(data, {rt::WeakRef(this), &Self::EndJumpSoon}, false);
}

bool Self::ExistenceCompleteInteract() const { return std::ranges::any_of(_maskBigAndMaskInteractive, IsCompleted); }

void Self::HideSlideComplete() {
  const auto isLocked = [](const Segment& segment) { return HasMarker(segment) && !IsCompleted(segment); };
  // Without any markers nothing is locked either, and the group is hidden as well.
  if (std::ranges::none_of(_MaskInteractiveParameter, isLocked)) SetAlpha(CanvasGroupNormal, 0);
}

float Self::CalculateCompleteValue() const {
  float seconds = 0;
  bool hasCompleted = false;
  for (const auto& data : MaskVideoManager::GetIns()->VideoDataList) {
    const Segment& segment = data->MaskInteractiveParameter;
    // Stops before the open interaction's own film is added. With 30 seconds of plain film, 20 of
    // a completed interaction, 40 of an open one and a total of 100, the result is 50 / 100 = 0.5.
    // Were the second one open too, no completed one would have been met, and the result would be
    // -1.
    if (segment->HasScene() && !IsCompleted(segment)) break;
    hasCompleted |= segment->HasScene();
    seconds += segment->VideoLenth;
  }
  return hasCompleted ? seconds / VideoPlayAllTime : -1;
}

void Self::InitStoryLessonsProgressIndex() {
  // The first lesson segment found while IndexLearn is negative fills it, and later ones go to
  // IndexPratice: films 2 and 6 give 2 and 6.
  for (const auto& data : MaskVideoManager::GetIns()->VideoDataList)
    if (data->MaskInteractiveParameter->IsUseLessonsJump) (IndexLearn < 0 ? IndexLearn : IndexPratice) = data->Index;
}

void Self::UpdateStoryLessonsPregress() {
  const auto bar = GetLessonsBar();
  if (!bar) return;
  const int32_t index = MaskVideoManager::GetIns()->currentVideoData->Index;
  // The later part is tested first, because its films also pass the test for the earlier one. With
  // 2 and 6, film 7 is practice, film 3 is learning and film 1 is neither.
  if (index >= IndexPratice)
    bar->EnterPactiveSlide();
  else if (index >= IndexLearn)
    bar->EnterLearnSlide();
  else
    bar->EnterOtherSlide();
}

}  // namespace Kestrum::Nimbo::StoryPlus
