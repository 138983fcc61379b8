#pragma once
#include "engine/animation/Animator.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/AuthoredEvent.h"

namespace Kestrum::Nimbo::StoryPlus {

class MaskStoryMicophone;

struct ShowMicophoneData {
  RT_RECORD(ShowMicophoneData)
  rt::Ref<rt::SceneObject> Mic, MicVolume;
  rt::Ref<rt::Animator> MicAnimator;           // runs while it listens; may be absent
  float MicEndUiPosY = 0, MicStartUiPosY = 0;  // the icon's anchored y when it is shown, and when it is hidden
};

// What a microphone does about the child's speaking.
class MaskStoryMicFunctionBase : public rt::Behaviour {
  RT_OBJECT(MaskStoryMicFunctionBase)
  rt::WeakRef<MaskStoryMicophone> maskStoryMicophone;
  virtual void InitMicFunction() = 0;
  virtual void CompleteVoiceRecognizer() = 0;
};

// Records nothing: it seems to listen for a time, and then completes the little interaction.
class MaskStoryMicUnRealFunction : public MaskStoryMicFunctionBase {
  RT_OBJECT(MaskStoryMicUnRealFunction)
  float waitTime = 5;
  float timeFrequency = 0.1f;  // the time is counted in steps of so many seconds
  float waitreckontime = 0;

  void InitMicFunction() override;
  void CompleteVoiceRecognizer() override;
  rt::Routine StartSpackMic();
};

// The icon of a little interaction that asks the child to speak. It begins whenever it appears; authors put MicStarFun
// and MicCompleteFun, which slide it in and out, on its two events.
class MaskStoryMicophone : public rt::Behaviour {
  RT_OBJECT(MaskStoryMicophone)
  ShowMicophoneData _showMicophoneData;
  rt::Ref<MaskStoryMicFunctionBase> maskStoryMicFunctionBase;  // by default the one beside it
  rt::Action<> updateAc;  // is called in every frame
  rt::Ref<rt::AuthoredEvent<>> MicStartEvent = rt::New<rt::AuthoredEvent<>>();
  rt::Ref<rt::AuthoredEvent<>> MicCompleteEvent = rt::New<rt::AuthoredEvent<>>();

  void MicStarFun() { SlideTo(_showMicophoneData.MicEndUiPosY); }
  void MicCompleteFun();
  void Complete();

 protected:
  void OnStarted() override { Begin(); }
  void OnEnabled() override;
  void OnFrame() override;
  void OnDestroyed() override { updateAc = nullptr; }

 private:
  void Begin();
  void SlideTo(float y);
};

}  // namespace Kestrum::Nimbo::StoryPlus
