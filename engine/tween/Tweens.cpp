#include "engine/tween/Tweens.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/scene/KeepForApp.h"
#include "engine/tasks/Time.h"

namespace rt {

RT_CLASS(TweenDriver, RT_BASES(Behaviour), RT_METHOD(DestroyInstance));

namespace {
std::vector<Ref<Tween>> tweens;
Ref<SceneObject> root;
int walks = 0;  // while the list is being walked, it only grows

// A missing target names no tween, not all those that have none.
bool HasTarget(const Tween& tween, const Ref<Object>& target) {
  return !target.IsNull() && tween.GetTarget() == target;
}
}  // namespace

// Tweens that start meanwhile are left out. The last walk to end drops those that the library no longer moves.
template <class Use>
void Tweens::ForEachActive(Use use) {
  auto isOver = [](const Ref<Tween>& tween) { return !tween->_isActive || tween->_isNested; };
  bool anyOver = false;
  ++walks;
  for (size_t i = 0, count = tweens.size(); i < count; ++i) {
    if (!isOver(tweens[i])) use(*tweens[i]);
    anyOver |= isOver(tweens[i]);
  }
  if (--walks > 0 || !anyOver) return;
  TakeOut(tweens, isOver);
}

Tweens::Settings& Tweens::GetSettings() {
  static Settings settings;
  return settings;
}

Ref<Tween> Tweens::Start(Ref<Tween> tween) {
  if (!root) {
    root = New<SceneObject>("[Tweens]");
    KeepForApp(root);
    root->AddComponent<TweenDriver>();
  }
  tween->_ease = GetSettings().defaultEase;
  tween->_createdFrame = Time::GetFrameCount();
  tweens.push_back(tween);
  return tween;
}

Ref<TweenSequence> Tweens::Sequence() {
  auto sequence = New<TweenSequence>();
  Start(sequence)->SetEase(Ease::Linear);
  return sequence;
}

Ref<Tween> Tweens::DelayedCall(float seconds, Action<> call, bool unscaled) {
  return Sequence()->AppendInterval(seconds)->SetUnscaled(unscaled)->OnComplete(std::move(call));
}

void Tweens::Update() {
  const int64_t frame = Time::GetFrameCount();
  const float scaled = Time::GetDeltaTime();
  const float unscaled = Time::GetUnscaledDeltaTime();
  ForEachActive([&](Tween& tween) {
    if (tween.IsOrphan()) return tween.Kill();
    if (tween._createdFrame != frame) tween.Advance(tween._isUnscaled ? unscaled : scaled);
  });
}

bool Tweens::IsTweening(const Ref<Object>& target) {
  return std::any_of(tweens.begin(), tweens.end(),
                     [&](const Ref<Tween>& tween) { return tween->IsActive() && HasTarget(*tween, target); });
}

void Tweens::Kill(const Ref<Object>& target, bool complete) {
  ForEachActive([target, complete](Tween& tween) {
    if (HasTarget(tween, target)) tween.Kill(complete);
  });
}

void Tweens::Pause(const Ref<Object>& target) {
  for (const Ref<Tween>& tween : tweens)
    if (HasTarget(*tween, target)) tween->Pause();
}

void Tweens::Play(const Ref<Object>& target) {
  for (const Ref<Tween>& tween : tweens)
    if (HasTarget(*tween, target)) tween->Play();
}

void Tweens::KillAll(bool complete) {
  ForEachActive([&](Tween& tween) { tween.Kill(complete); });
}

void Tweens::Clear() {
  KillAll();
  tweens.shrink_to_fit();
}

int Tweens::GetActiveCount() {
  return int(std::count_if(tweens.begin(), tweens.end(), [](const Ref<Tween>& tween) { return tween->IsActive(); }));
}

Ref<SceneObject> Tweens::GetRoot() { return root; }

void TweenDriver::DestroyInstance() {
  // A tween that starts meanwhile makes the next root.
  if (Ref<SceneObject> old = std::exchange(root, nullptr)) old->DestroyImmediate();
}

// The tweens end with their driver, when the scenes are reset.
static const StateReset reset([] { Tweens::GetSettings() = {}; });

}  // namespace rt
