#include "engine/render/ParticleSystem.h"
#include "engine/video/VideoPlayer.h"
#include "scripting/quilox/lib/instructions/IN_ComponentBase.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

// Materials, particles and films.
namespace Quillfox::Lib {

namespace {

rt::Ref<rt::Renderer> FindRenderer(const rt::Ref<rt::EngineObject>& target) {
  if (auto renderer = rt::Cast<rt::Renderer>(target)) return renderer;
  rt::Ref<rt::SceneObject> object = Fields::SceneObjectOf(target);
  return object ? object->GetComponent<rt::Renderer>() : nullptr;
}

}  // namespace

// Gives a renderer exactly these materials. A missing renderer, and an item that is no material, are errors.
class IN_RendererSetMaterials : public BasicInstruction {
  RT_OBJECT(IN_RendererSetMaterials)
  rt::Ref<ObjectRef> renderer;  // The renderer, its scene object, or another component there.
  rt::Ref<ObjectListRef> materials;
  rt::Ref<BoolRef> setSharedMaterials;  // Without it, the renderer gets copies of its own.

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<rt::Renderer> found = FindRenderer(renderer->GetValue());
    if (!found) throw rt::NullReferenceException("无法从renderer变量中获取到有效的Renderer组件");
    std::vector<rt::Ref<rt::Material>> slots;
    for (const rt::Ref<rt::EngineObject>& item : materials->GetValue()->ToVector()) {
      slots.push_back(rt::Cast<rt::Material>(item));
      if (!slots.back()) throw rt::ArgumentException("materials变量中包含了非Material类型对象");
    }
    bool isShared = Fields::ValidOr(setSharedMaterials);
    found->SetSharedMaterials(std::move(slots));
    // Asking for its own materials makes the copies.
    if (!isShared) found->GetMaterials();
    return EvalResult::Success;
  }
};
RT_CLASS(IN_RendererSetMaterials, RT_BASES(BasicInstruction), RT_FIELD(renderer), RT_FIELD(materials),
         RT_FIELD(setSharedMaterials));

// Acts on the system and those below it. The variable must hold one from the initialisation on.
class IN_ParticleSystemOperation : public BasicInstruction {
  RT_OBJECT(IN_ParticleSystemOperation)
  enum class Method { Play, Stop, Pause };
  RT_NESTED_ENUM(Method, Play, Stop, Pause)
  rt::Ref<ComponentRef> particleSystem;
  Method method = Method::Play;

  void OnInitialize(const InitializeContext&, bool) override {
    if (!rt::Is<rt::ParticleSystem>(particleSystem->GetValue()))
      throw rt::InvalidOperationException("particleSystem 必须是ParticleSystem类型");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    auto system = rt::Cast<rt::ParticleSystem>(particleSystem->GetValue());
    if (!system) return EvalResult::Failed;
    if (method == Method::Play) system->Play();
    if (method == Method::Stop) system->Stop();
    if (method == Method::Pause) system->Pause();
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ParticleSystemOperation, RT_BASES(BasicInstruction), RT_FIELD(particleSystem), RT_FIELD(method));

class IN_VideoPlayerAction : public IN_ComponentBase<rt::VideoPlayer> {
  RT_OBJECT(IN_VideoPlayerAction)
  enum class Action { Play, Pause, Stop, Prepare };
  RT_NESTED_ENUM(Action, Play, Pause, Stop, Prepare)
  Action action = Action::Play;

  EvalResult Execute(rt::VideoPlayer& player) override {
    switch (action) {
      case Action::Play:
        player.Play();
        break;
      case Action::Pause:
        player.Pause();
        break;
      case Action::Stop:
        player.Stop();
        break;
      case Action::Prepare:
        player.Prepare();
        break;
      default:
        return EvalResult::Failed;
    }
    return EvalResult::Success;
  }
};
RT_CLASS(IN_VideoPlayerAction, RT_BASES(IN_ComponentBase), RT_FIELD(action));

}  // namespace Quillfox::Lib
