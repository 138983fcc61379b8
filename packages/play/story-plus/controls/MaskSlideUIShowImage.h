#pragma once
#include "engine/audio/AudioSource.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::StoryPlus {

// An interaction's marker on the slide. It is locked until the interaction has been completed, and lit from then on.
class MaskSlideUIShowImage : public rt::Behaviour {
  RT_OBJECT(MaskSlideUIShowImage)
  using Objects = std::vector<rt::Ref<rt::SceneObject>>;
  rt::Ref<rt::SceneObject> ListenseOnClick;
  rt::Ref<rt::AudioSource> audioSource;
  Objects ShowObj, HideObj, Ongoing;  // are shown while it is lit, locked, and being tapped

  virtual void OnclickSound();
  virtual void Init(bool Complete) { Complete ? ShowActive() : ShowHide(); }
  virtual void UpdateShow() { ShowOngoing(); }
  virtual void ShowActive() { ShowOnly(ShowObj); }
  virtual void ShowHide() { ShowOnly(HideObj); }
  virtual void ShowOngoing() { ShowOnly(Ongoing); }

 private:
  void ShowOnly(const Objects& shown);
};

}  // namespace Kestrum::Nimbo::StoryPlus
