#include "play/story-plus/tools/MaskStoryMicophone.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Waits.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/RectTransform.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story/StoryModel.h"

namespace Kestrum::Nimbo::StoryPlus {

void MaskStoryMicUnRealFunction::InitMicFunction() {
  StopAllRoutines();
  StartRoutine(StartSpackMic());
}

rt::Routine MaskStoryMicUnRealFunction::StartSpackMic() {
  const auto step = rt::WaitSeconds(timeFrequency);
  waitreckontime = 0;
  co_yield rt::WaitSeconds(0.8f);
  if (const auto animator = maskStoryMicophone.Lock()->_showMicophoneData.MicAnimator) animator->SetEnabled(true);
  while (waitreckontime < waitTime) {
    waitreckontime += timeFrequency;
    co_yield step;
  }
  maskStoryMicophone.Lock()->Complete();
  co_yield rt::WaitSeconds(0.5f);
  CompleteVoiceRecognizer();
}

void MaskStoryMicUnRealFunction::CompleteVoiceRecognizer() {
  StopAllRoutines();
  Story::StoryEvent::LittleInteractiveComplete();
}

void MaskStoryMicophone::OnEnabled() {
  if (HasStarted()) Begin();
}

void MaskStoryMicophone::Begin() {
  if (!maskStoryMicFunctionBase) maskStoryMicFunctionBase = GetComponent<MaskStoryMicFunctionBase>();
  maskStoryMicFunctionBase->maskStoryMicophone = rt::WeakRef(this);
  maskStoryMicFunctionBase->InitMicFunction();
  if (MicStartEvent) MicStartEvent->Invoke();
}

void MaskStoryMicophone::OnFrame() {
  if (updateAc) updateAc();
}

void MaskStoryMicophone::SlideTo(float y) {
  SetActiveIfAny(_showMicophoneData.MicVolume, false);
  const auto icon = _showMicophoneData.Mic->GetComponent<rt::RectTransform>();
  rt::Tweens::AnchoredMove(icon, {icon->GetAnchoredPosition().x, y}, 0.5f)->SetEase(rt::Ease::Linear);
}

void MaskStoryMicophone::MicCompleteFun() {
  if (_showMicophoneData.MicAnimator) _showMicophoneData.MicAnimator->SetEnabled(false);
  SlideTo(_showMicophoneData.MicStartUiPosY);
}

void MaskStoryMicophone::Complete() {
  if (MicCompleteEvent) MicCompleteEvent->Invoke();
}

RT_CLASS(ShowMicophoneData, RT_FIELD(Mic), RT_FIELD(MicVolume), RT_FIELD(MicAnimator), RT_FIELD(MicEndUiPosY),
         RT_FIELD(MicStartUiPosY));
RT_CLASS(MaskStoryMicFunctionBase, RT_BASES(rt::Behaviour));
RT_CLASS(MaskStoryMicUnRealFunction, RT_BASES(MaskStoryMicFunctionBase), RT_FIELD(waitTime), RT_FIELD(timeFrequency));
RT_CLASS(MaskStoryMicophone, RT_BASES(rt::Behaviour), RT_FIELD(_showMicophoneData), RT_FIELD(maskStoryMicFunctionBase),
         RT_FIELD(MicStartEvent), RT_FIELD(MicCompleteEvent), RT_METHOD(MicStarFun), RT_METHOD(MicCompleteFun),
         RT_METHOD(Complete));

}  // namespace Kestrum::Nimbo::StoryPlus
