#include "engine/tween/Tweens.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"

RT_CLASS(rt::TweenDriver, RT_BASES(rt::Behaviour), RT_METHOD(DestroyInstance));

namespace rt {
namespace {
std::vector<Ref<Tween>> tweens;
Ref<SceneObject> root;

template <class Use>
void ForEachActive(Use use) {
  for (const Ref<Tween>& tween : std::vector(tweens))
    if (tween->IsActive()) use(tween);
}
}  // namespace

Tweens::Settings& Tweens::GetSettings() {
  static Settings settings;
  return settings;
}

Ref<Tween> Tweens::Start(Ref<Tween> tween) {
  if (!root) {
    root = New<SceneObject>("[Tweens]");
    SceneManager::KeepAcrossLoads(root);
    root->AddComponent<TweenDriver>();
  }
  tween->_ease = GetSettings().defaultEase;
  tween->_createdFrame = Time::GetFrameCount();
  tweens.push_back(tween);
  return tween;
}

Ref<Tween> Tweens::Scale(const Ref<Transform>& transform, Vector3 end, float duration) {
  Ref<Tween> tween = To([transform] { return transform->GetLocalScale(); },
                        [transform](Vector3 scale) { transform->SetLocalScale(scale); }, end, duration);
  tween->SetTarget(transform);
  return tween;
}

void Tweens::Update() {
  ForEachActive([](const Ref<Tween>& tween) {
    if (tween->IsOrphan()) return tween->Kill();
    if (tween->_createdFrame == Time::GetFrameCount()) return;
    tween->Advance(tween->_isUnscaled ? Time::GetUnscaledDeltaTime() : Time::GetDeltaTime());
  });
  std::erase_if(tweens, [](const Ref<Tween>& tween) { return !tween->IsActive(); });
}

bool Tweens::IsTweening(const Ref<Object>& target) {
  return std::any_of(tweens.begin(), tweens.end(),
                     [&](const Ref<Tween>& tween) { return tween->IsActive() && tween->GetTarget() == target; });
}

void Tweens::Kill(const Ref<Object>& target, bool complete) {
  ForEachActive([&](const Ref<Tween>& tween) {
    if (tween->GetTarget() == target) tween->Kill(complete);
  });
}

void Tweens::KillAll(bool complete) {
  ForEachActive([&](const Ref<Tween>& tween) { tween->Kill(complete); });
  std::erase_if(tweens, [](const Ref<Tween>& tween) { return !tween->IsActive(); });
}

int Tweens::GetActiveCount() {
  return int(std::count_if(tweens.begin(), tweens.end(), [](const Ref<Tween>& tween) { return tween->IsActive(); }));
}

Ref<SceneObject> Tweens::GetRoot() { return root; }

void TweenDriver::DestroyInstance() {
  if (root) root->DestroyImmediate();
  root = nullptr;
}

// The tweens end with their driver, when the scenes are reset.
static const StateReset reset([] { Tweens::GetSettings() = {}; });

}  // namespace rt
