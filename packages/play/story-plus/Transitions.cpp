#include "play/story-plus/Transitions.h"

#include "engine/core/Describe.h"
#include "engine/render/SceneLighting.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "play/story-plus/routines/Delays.h"

namespace Kestrum::Nimbo::StoryPlus {

void MaskQipaoTrans::CreatTransiction(rt::Action<rt::Ref<rt::SceneObject>> CreatMask, rt::Action<> Component) {
  const rt::Ref<rt::SceneObject> copy = rt::Copy(GetSceneObject());
  rt::SceneManager::KeepAcrossLoads(copy);
  copy->SetActive(true);
  if (CreatMask) CreatMask(copy);
  StartShow(std::move(Component));
}

void MaskQipaoTrans::StartShow(rt::Action<> complete) {
  if (complete) complete();
}

void MaskQipaoTrans::OnEnabled() {
  rt::SceneLighting::OfActiveScene()->fog = false;
  StartRoutine(DeLayWantToExtenSion::DelayIgnoreTimeToDo(1, [this] {
    for (const auto& particles : pauseParticles) particles->Pause();
  }));
}

void MaskQipaoTrans::DestoryTransiction(rt::Action<>) {
  StopAllRoutines();
  for (const auto& particles : xunhuanParticles) particles->isLooping = false;
  for (const auto& particles : pauseParticles) particles->Play();
  StartRoutine(DeLayWantToExtenSion::DelayIgnoreTimeToDo(2, [this] { rt::Destroy(GetSceneObject()); }));
}

void MaskQipaoTrans::OnAwake() {
  rt::SceneManager::KeepAcrossLoads(GetSceneObject());
  // At once, for its destruction clears `Ins`.
  if (const auto earlier = Ins.Lock(); earlier && earlier.Get() != this) earlier->GetSceneObject()->DestroyImmediate();
  Ins = rt::WeakRef(this);
}

RT_CLASS(TransictionBase, RT_BASES(rt::Behaviour));
RT_CLASS(MaskQipaoTrans, RT_BASES(TransictionBase), RT_FIELD(xunhuanParticles), RT_FIELD(pauseParticles));

}  // namespace Kestrum::Nimbo::StoryPlus
