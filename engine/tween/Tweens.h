#pragma once
#include "engine/math/Color.h"
#include "engine/scene/Behaviour.h"
#include "engine/tween/TweenSequence.h"

namespace rt {

class CanvasGroup;
class Graphic;
class SpriteRenderer;

// Shortest turns each angle by at most half a turn; Full goes to the angles as they are written, past whole turns too.
enum class RotateMode { Shortest, Full };
RT_ENUM(RotateMode, Shortest, Full)
// CubicBezier takes its points in threes: a waypoint, the handle that leaves the waypoint before it, and its own
// handle.
enum class PathType { Linear, CatmullRom, CubicBezier };
RT_ENUM(PathType, Linear, CatmullRom, CubicBezier)

struct ShakeSettings {
  Vector3 strength = Vector3::One();  // the largest offset along each axis
  int vibrato = 10;                   // swings a second
  float randomness = 90;              // the degrees by which a swing may differ from going straight back
  bool fadesOut = true;
};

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
  // Runs at an even speed from the present value through the waypoints. Each curved segment is measured in
  // `subdivisions` steps.
  static Ref<Tween> Path(Delegate<Vector3()> get, Delegate<void(Vector3)> set, std::vector<Vector3> waypoints,
                         float duration, PathType type = PathType::Linear, int subdivisions = 10);
  // Types the end over the present text. With `isRich`, tags take no time and are never cut or left open.
  static Ref<Tween> Text(Delegate<std::string()> get, Delegate<void(std::string)> set, std::string end, float duration,
                         bool isRich = true);
  // Swings around the present value and ends there.
  static Ref<Tween> Shake(Delegate<Vector3()> get, Delegate<void(Vector3)> set, float duration, ShakeSettings settings);

  // These have their first argument as their target.
  static Ref<Tween> Move(const Ref<Transform>& transform, Vector3 end, float duration);
  static Ref<Tween> LocalMove(const Ref<Transform>& transform, Vector3 end, float duration);
  static Ref<Tween> AnchoredMove(const Ref<RectTransform>& rect, Vector2 end, float duration);
  // Moves in so many arcs of that height.
  static Ref<Tween> Jump(const Ref<Transform>& transform, Vector3 end, float height, int jumps, float duration,
                         Space space = Space::World);
  static Ref<Tween> Rotate(const Ref<Transform>& transform, Vector3 degrees, float duration,
                           RotateMode mode = RotateMode::Shortest, Space space = Space::World);
  static Ref<Tween> Scale(const Ref<Transform>& transform, Vector3 end, float duration);  // local
  static Ref<Tween> ShakePosition(const Ref<Transform>& transform, float duration, ShakeSettings settings = {});
  static Ref<Tween> ShakeRotation(const Ref<Transform>& transform, float duration, ShakeSettings settings);
  static Ref<Tween> Fade(const Ref<Graphic>& graphic, float alpha, float duration);
  static Ref<Tween> Fade(const Ref<CanvasGroup>& group, float alpha, float duration);
  static Ref<Tween> Fade(const Ref<SpriteRenderer>& sprite, float alpha, float duration);
  static Ref<Tween> Tint(const Ref<Graphic>& graphic, Color end, float duration);
  static Ref<Tween> Tint(const Ref<SpriteRenderer>& sprite, Color end, float duration);

  static Ref<TweenSequence> Sequence();
  // A tween that moves nothing; the call is its completion.
  static Ref<Tween> DelayedCall(float seconds, Action<> call, bool unscaled = true);

  static bool IsTweening(const Ref<Object>& target);
  static void Kill(const Ref<Object>& target, bool complete = false);
  static void Pause(const Ref<Object>& target);
  static void Play(const Ref<Object>& target);
  static void KillAll(bool complete = false);
  // Kills all tweens and gives back the memory that the library keeps for them.
  static void Clear();
  static int GetActiveCount();

  // The object that drives the library across scene loads; absent until the first tween.
  static Ref<SceneObject> GetRoot();

 private:
  friend class TweenDriver;
  static Ref<Tween> Start(Ref<Tween> tween);
  static void Update();
  template <class Use>
  static void ForEachActive(Use use);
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
  void Begin() override {
    _start = _get();
    if (IsRelative()) _end = _start + _end;
  }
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
