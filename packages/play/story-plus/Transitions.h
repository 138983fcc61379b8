#pragma once
#include "engine/render/ParticleSystem.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::StoryPlus {

// What covers the screen while a big interaction comes or goes. The authored one is a template for its copies.
class TransictionBase : public rt::Behaviour {
  RT_OBJECT(TransictionBase)
  // Makes and shows a copy, and gives its object to `CreatMask`.
  virtual void CreatTransiction(rt::Action<rt::Ref<rt::SceneObject>> CreatMask, rt::Action<> Component) = 0;
  // Called on the copy, which ends and destroys itself.
  virtual void DestoryTransiction(rt::Action<> complete) = 0;
  virtual void StartShow(rt::Action<> complete) = 0;
};

// Bubbles that rise for a second of real time, and then stand still until they are ended. They switch the fog off. The
// film would hide them: among their children is a camera that sees their layer alone, clears only the depth, and has a
// higher `depth` than the films' and the interactions' cameras.
class MaskQipaoTrans : public TransictionBase {
  RT_OBJECT(MaskQipaoTrans)
  std::vector<rt::Ref<rt::ParticleSystem>> xunhuanParticles;  // loop until the end
  std::vector<rt::Ref<rt::ParticleSystem>> pauseParticles;    // stand still
  static inline rt::WeakRef<MaskQipaoTrans> Ins;

  void CreatTransiction(rt::Action<rt::Ref<rt::SceneObject>> CreatMask, rt::Action<> Component) override;
  // The object goes two seconds later. The action is not called.
  void DestoryTransiction(rt::Action<> ComponentAc) override;
  void StartShow(rt::Action<> complete) override;
  // Makes this one `Ins`, which survives scene loads, and destroys the one before it. The engine does not call it.
  void OnAwake();

 protected:
  void OnEnabled() override;
  void OnDisabled() override { StopAllRoutines(); }
  void OnDestroyed() override { Ins = {}; }
};

}  // namespace Kestrum::Nimbo::StoryPlus
