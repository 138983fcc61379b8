#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/tween/Tween.h"

namespace rt {

// Makes tweens, and moves them once a frame: no value changes inside the call that starts a tween, nor in that frame.
//
//   Tweens::Scale(transform, {2, 2, 2}, 0.5f)->SetEase(Ease::OutBack)->SetDelay(1);
//   Ref<Tween> fade = Tweens::To([=] { return group->GetAlpha(); }, [=](float a) { group->SetAlpha(a); }, 0.f, 0.3f);
class Tweens {
 public:
  struct Settings {
    // A tween whose getter or setter fails ends with a warning; without safe mode the error itself is logged.
    bool isSafe = true;
    Ease defaultEase = Ease::OutQuad;
  };
  static Settings& GetSettings();

  // For numbers, vectors and colours.
  template <class T>
  static Ref<Tween> To(std::type_identity_t<Delegate<T()>> get, std::type_identity_t<Delegate<void(T)>> set, T end,
                       float duration);
  static Ref<Tween> Scale(const Ref<Transform>& transform, Vector3 end, float duration);  // local

  static bool IsTweening(const Ref<Object>& target);
  static void Kill(const Ref<Object>& target, bool complete = false);
  static void KillAll(bool complete = false);
  static int GetActiveCount();

  // The object that drives the library across scene loads; absent until the first tween.
  static Ref<SceneObject> GetRoot();

 private:
  friend class TweenDriver;
  static Ref<Tween> Start(Ref<Tween> tween);
  static void Update();
};

// Sits on the library's own object. Without it every tween is over.
class TweenDriver : public Behaviour {
  RT_OBJECT(TweenDriver)
  static void DestroyInstance();

 protected:
  void OnFrame() override { Tweens::Update(); }
  void OnDestroyed() override { Tweens::KillAll(); }
};

template <class T>
class ValueTween : public Tween {
  RT_LOCAL_OBJECT(ValueTween, Tween)
  ValueTween(Delegate<T()> get, Delegate<void(T)> set, T end, float duration)
      : Tween(duration), _get(std::move(get)), _set(std::move(set)), _end(end) {}

 protected:
  void Begin() override { _start = _get(); }
  void Apply(float progress) override { _set(progress == 1 ? _end : _start + (_end - _start) * progress); }

 private:
  Delegate<T()> _get;
  Delegate<void(T)> _set;
  T _start{}, _end;
};

template <class T>
Ref<Tween> Tweens::To(std::type_identity_t<Delegate<T()>> get, std::type_identity_t<Delegate<void(T)>> set, T end,
                      float duration) {
  return Start(New<ValueTween<T>>(std::move(get), std::move(set), end, duration));
}

}  // namespace rt
