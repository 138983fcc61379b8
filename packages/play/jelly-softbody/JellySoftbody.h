#pragma once
#include "engine/render/MeshRenderer.h"
#include "engine/scene/Behaviour.h"

namespace Tovu::Nimbo::Softbody {

// The spring of one bone.
struct JellyProp {
  RT_RECORD(JellyProp)
  int32_t index = -1;  // the bone that it is for
  float intensity = 1, stiffness = 1, damping = 0.75f;
  float threshold = 0.02f;  // how far the bone may leave its place
  static const JellyProp Default;
};

// The point that lags behind a bone, in the world.
struct JellyKnot {
  rt::Vector3 position, _velocity;
  // One step towards the target. Returns false when it has come to rest there.
  bool Shake(rt::Vector3 target, float stiffness, float damping);
};

// Lets the bones of a skinned mesh wobble when the object moves, the higher ones more. The bones are children of the
// component's object, or of each other; where none are given, they are the renderer's. Their places of rest are taken
// whenever it is enabled, and given back when it is disabled.
class JellySoftbody : public rt::Behaviour {
  RT_OBJECT(JellySoftbody)
  using Bones = std::vector<rt::Ref<rt::Transform>>;
  // Job spreads many bones over the processors, and lets an intensity above 1 carry a bone past its threshold.
  enum class CodeMode : int32_t { Loop = 0, Job = 1 };
  RT_NESTED_ENUM(CodeMode, Loop, Job)
  enum class UpdateMode : int32_t { PhysicsStep = 0, AfterFrame = 1, Custom = 2 };
  RT_NESTED_ENUM(UpdateMode, PhysicsStep, AfterFrame, Custom)

  // Changes count from the next ApplyProperties.
  std::vector<JellyProp>& GetCustoms() { return _customs; }
  const Bones& GetBones() const { return _bones; }
  // The old bones get their places back, and the new ones begin at rest.
  void SetBones(Bones bones);
  float GetThreshold() const { return _threshold; }
  void SetThreshold(float value) { _threshold = std::clamp(value, 0.0f, 0.1f); }
  const rt::Ref<rt::SkinnedMeshRenderer>& GetRenderer() const { return _renderer; }
  void SetRenderer(rt::Ref<rt::SkinnedMeshRenderer> renderer) { _renderer = std::move(renderer); }
  // Takes the renderer's bones.
  void FillBones();

  // Takes the present pose as that of rest, without what is only a wobble.
  void ApplyProperties();
  void UpdateSoftbody();
  void ResumeOriginal();
  void StartSimulation() { _isSimulation = true; }
  // The bones stay where they are.
  void StopSimulation() { _isSimulation = false; }

 protected:
  void OnEnabled() override;
  void OnDisabled() override { Relax(); }
  void OnPhysicsStep() override;
  void OnLateFrame() override;

 private:
  void Relax();
  struct Spring {
    rt::Vector3 local;  // where it has put the bone
    JellyKnot knot;
    JellyProp prop;
  };

  CodeMode _codeMode = CodeMode::Loop;
  UpdateMode _updateMode = UpdateMode::PhysicsStep;
  rt::Ref<rt::SkinnedMeshRenderer> _renderer;
  Bones _bones;
  JellyProp _global;
  std::vector<JellyProp> _customs;
  float _threshold = 0.02f;  // the springs have their own
  bool _isSimulation = true;
  std::vector<Spring> _springs;
  std::vector<rt::Vector3> _originals;  // the bones' places of rest; a copy comes with them
};

}  // namespace Tovu::Nimbo::Softbody
