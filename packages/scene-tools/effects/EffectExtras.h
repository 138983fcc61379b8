#pragma once
#include "engine/animation/AnimatorController.h"
#include "engine/graphics/Material.h"
#include "engine/scene/Behaviour.h"

// Small companions of the effect components.
namespace App::Main {

class MaterialExtension {
 public:
  // Makes a material of the standard lit shader, the engine's or that of the app's pipeline, blend by its alpha.
  static void SetStandardMaterialToTransparentMode(rt::Material& self);
};

// Writes a line to the plain log when its state is entered or updated exactly at an animation event named "Play".
class EffectBehaviour : public rt::StateMachineBehaviour {
  RT_OBJECT(EffectBehaviour)
  // These are kept for authors; nothing reads them.
  rt::Ref<rt::SceneObject> particle;
  float radius = 0, power = 0;

  void OnStateEnter(rt::Animator& animator, const rt::AnimatorStateInfo& state) override;
  void OnStateUpdate(rt::Animator& animator, const rt::AnimatorStateInfo& state) override;

 protected:
  rt::Ref<rt::SceneObject> clone;
};

namespace LOD {
// Scenes may carry it; it does nothing while they run.
class LODCreator : public rt::Behaviour {
  RT_OBJECT(LODCreator)
};
}  // namespace LOD

}  // namespace App::Main
