#pragma once
#include "engine/video/VideoPlayer.h"
#include "scripting/quilox/lib/instructions/IN_ComponentBase.h"

// Materials, particles and films.
namespace Quillfox::Lib {

// Gives a renderer exactly these materials. A missing renderer, and an item that is no material, are errors.
class IN_RendererSetMaterials : public BasicInstruction {
  RT_OBJECT(IN_RendererSetMaterials)
  rt::Ref<ObjectRef> renderer;  // The renderer, its scene object, or another component there.
  rt::Ref<ObjectListRef> materials;
  rt::Ref<BoolRef> setSharedMaterials;  // Without it, the renderer gets copies of its own.

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Acts on the system and those below it. The variable must hold one from the initialisation on.
class IN_ParticleSystemOperation : public BasicInstruction {
  RT_OBJECT(IN_ParticleSystemOperation)
  enum class Method { Play, Stop, Pause };
  RT_NESTED_ENUM(Method, Play, Stop, Pause)
  rt::Ref<ComponentRef> particleSystem;
  Method method = Method::Play;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_VideoPlayerAction : public IN_ComponentBase<rt::VideoPlayer> {
  RT_OBJECT(IN_VideoPlayerAction)
  enum class Action { Play, Pause, Stop, Prepare };
  RT_NESTED_ENUM(Action, Play, Pause, Stop, Prepare)
  Action action = Action::Play;

 protected:
  EvalResult Execute(rt::VideoPlayer& player) override;
};

}  // namespace Quillfox::Lib
