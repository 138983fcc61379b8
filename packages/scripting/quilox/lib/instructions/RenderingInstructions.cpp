#include "scripting/quilox/lib/instructions/RenderingInstructions.h"

#include "engine/render/ParticleSystem.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(IN_RendererSetMaterials, RT_BASES(BasicInstruction), RT_FIELD(renderer), RT_FIELD(materials),
         RT_FIELD(setSharedMaterials));
RT_CLASS(IN_ParticleSystemOperation, RT_BASES(BasicInstruction), RT_FIELD(particleSystem), RT_FIELD(method));
RT_CLASS(IN_VideoPlayerAction, RT_BASES(IN_ComponentBase), RT_FIELD(action));

namespace {

rt::Ref<rt::Renderer> FindRenderer(const rt::Ref<rt::EngineObject>& target) {
  if (auto renderer = rt::Cast<rt::Renderer>(target)) return renderer;
  rt::Ref<rt::SceneObject> object = Fields::SceneObjectOf(target);
  return object ? object->GetComponent<rt::Renderer>() : nullptr;
}

}  // namespace

EvalResult IN_RendererSetMaterials::OnEvaluate(const TimeSession&) {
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

void IN_ParticleSystemOperation::OnInitialize(const InitializeContext&, bool) {
  if (!rt::Is<rt::ParticleSystem>(particleSystem->GetValue()))
    throw rt::InvalidOperationException("particleSystem 必须是ParticleSystem类型");
}

EvalResult IN_ParticleSystemOperation::OnEvaluate(const TimeSession&) {
  auto system = rt::Cast<rt::ParticleSystem>(particleSystem->GetValue());
  if (!system) return EvalResult::Failed;
  if (method == Method::Play) system->Play();
  if (method == Method::Stop) system->Stop();
  if (method == Method::Pause) system->Pause();
  return EvalResult::Success;
}

EvalResult IN_VideoPlayerAction::Execute(rt::VideoPlayer& player) {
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

}  // namespace Quillfox::Lib
