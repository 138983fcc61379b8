// The tweens of transforms, graphics and sprites.
#include <cmath>

#include "engine/render/SpriteRenderer.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/Graphic.h"

namespace rt {
namespace {

// Calls its object's accessors directly: scenes run thousands of these.
template <class C, class T, auto Get, auto Set>
class PropertyTween : public Tween {
  RT_LOCAL_OBJECT(PropertyTween, Tween)
  PropertyTween(const Ref<C>& object, T end, float duration) : Tween(duration), _object(object), _end(end) {
    SetTarget(object);
  }

 protected:
  // Reads the start when the tween begins and not when it is made, so changes in between count.
  // For a relative tween _end is an offset before this call and the destination after it.
  void Begin() override {
    _start = ((*_object).*Get)();
    if (IsRelative()) _end = _start + _end;
  }
  // At 1 the end is set as it is, because start + (end - start) can miss it by a rounding error.
  // Progress is not clamped: from 0 to 10, an ease that swings to 1.1 sets 11.
  void Apply(float progress) override { ((*_object).*Set)(progress == 1 ? _end : _start + (_end - _start) * progress); }

 private:
  Ref<C> _object;
  T _start{}, _end;
};

template <auto Get, auto Set, class C, class T>
Ref<Tween> OfProperty(const Ref<C>& object, T end, float duration) {
  return New<PropertyTween<C, T, Get, Set>>(object, end, duration);
}

// One of a transform's vectors.
struct Place {
  // Getter and setter together hide whether the vector is in world or local space, so the tweens
  // below need no branch for it.
  Delegate<Vector3()> get;
  Delegate<void(Vector3)> set;
};
// The space is chosen once, here. The lambdas hold their own reference to the transform.
Place PositionOf(Ref<Transform> t, Space space) {
  if (space == Space::World) return {[t] { return t->GetPosition(); }, [t](Vector3 v) { t->SetPosition(v); }};
  return {[t] { return t->GetLocalPosition(); }, [t](Vector3 v) { t->SetLocalPosition(v); }};
}
Place AnglesOf(Ref<Transform> t, Space space) {
  if (space == Space::World) return {[t] { return t->GetEulerAngles(); }, [t](Vector3 v) { t->SetEulerAngles(v); }};
  return {[t] { return t->GetLocalEulerAngles(); }, [t](Vector3 v) { t->SetLocalEulerAngles(v); }};
}

// Adds a parabola for each jump to the straight way from start to end. Fewer than one jump is
// taken as one, since with 0 there would be no arc at all.
class JumpTween : public Tween {
  RT_LOCAL_OBJECT(JumpTween, Tween)
  JumpTween(Place place, Vector3 end, float height, int jumps, float duration)
      : Tween(duration), _place(std::move(place)), _end(end), _height(height), _jumps(std::max(jumps, 1)) {}

 protected:
  void Begin() override {
    _start = _place.get();
    if (IsRelative()) _end += _start;
  }
  void Apply(float progress) override {
    // The part of the current jump, from 0 to 1. With two jumps, progress 0.25 gives arc 0.5 and
    // the full height, 4 * h * 0.5 * 0.5 = h; progress 0.5 gives 0, a landing.
    const float arc = Repeat(progress * _jumps, 1);
    // The end is set directly, so that no rounding of the arc or the way is left over.
    _place.set(progress == 1 ? _end
                             : LerpUnclamped(_start, _end, progress) + Vector3::Up() * (4 * _height * arc * (1 - arc)));
  }

 private:
  Place _place;
  Vector3 _start, _end;
  float _height;
  int _jumps;
};

// Keeps the turn to make and not the angles to reach: _turn comes in as the end and Begin makes it
// a difference.
class RotateTween : public Tween {
  RT_LOCAL_OBJECT(RotateTween, Tween)
  RotateTween(Place place, Vector3 end, RotateMode mode, float duration)
      : Tween(duration), _place(std::move(place)), _turn(end), _mode(mode) {}

 protected:
  void Begin() override {
    _start = _place.get();
    // A relative turn is already a difference. It is not shortened either, so a full 360 stays a
    // full turn.
    if (IsRelative()) return;
    for (float Vector3::*axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
      // An angle of 0 may be read back as a hair below a full turn.
      if (_start.*axis > 359.99f) _start.*axis -= 360;
      // From 350 to 10 this is -340, the long way round.
      _turn.*axis -= _start.*axis;
      // The remainder lies between -180 and 180, so -340 becomes 20 and the turn goes forward over
      // 360.
      if (_mode == RotateMode::Shortest) _turn.*axis = std::remainder(_turn.*axis, 360.f);
    }
  }
  // Angles may pass a full turn on the way, such as 350 + 20 = 370; they are handed on without
  // wrapping.
  void Apply(float progress) override { _place.set(_start + _turn * progress); }

 private:
  Place _place;
  Vector3 _start, _turn;
  RotateMode _mode;
};

}  // namespace

// PropertyTween sets its own target, which is why the functions built on OfProperty do not call
// SetTarget.
Ref<Tween> Tweens::Move(const Ref<Transform>& transform, Vector3 end, float duration) {
  return Start(OfProperty<&Transform::GetPosition, &Transform::SetPosition>(transform, end, duration));
}
Ref<Tween> Tweens::LocalMove(const Ref<Transform>& transform, Vector3 end, float duration) {
  return Start(OfProperty<&Transform::GetLocalPosition, &Transform::SetLocalPosition>(transform, end, duration));
}
Ref<Tween> Tweens::AnchoredMove(const Ref<RectTransform>& rect, Vector2 end, float duration) {
  return Start(
      OfProperty<&RectTransform::GetAnchoredPosition, &RectTransform::SetAnchoredPosition>(rect, end, duration));
}
Ref<Tween> Tweens::Scale(const Ref<Transform>& transform, Vector3 end, float duration) {
  return Start(OfProperty<&Transform::GetLocalScale, &Transform::SetLocalScale>(transform, end, duration));
}

Ref<Tween> Tweens::Jump(const Ref<Transform>& transform, Vector3 end, float height, int jumps, float duration,
                        Space space) {
  // Linear keeps the jumps equally long in time; another ease would stretch some and squeeze
  // others. The target is set here because JumpTween knows just the getter and setter, not the
  // transform.
  return Start(New<JumpTween>(PositionOf(transform, space), end, height, jumps, duration))
      ->SetEase(Ease::Linear)
      ->SetTarget(transform);
}
Ref<Tween> Tweens::Rotate(const Ref<Transform>& transform, Vector3 degrees, float duration, RotateMode mode,
                          Space space) {
  // As with Jump, the tween itself has no reference to name as its target.
  return Start(New<RotateTween>(AnglesOf(transform, space), degrees, mode, duration))->SetTarget(transform);
}

Ref<Tween> Tweens::ShakePosition(const Ref<Transform>& transform, float duration, ShakeSettings settings) {
  // Shakes in local space, so a parent that moves meanwhile carries the shaken object along.
  Place place = PositionOf(transform, Space::Self);
  return Shake(place.get, place.set, duration, settings)->SetTarget(transform);
}
Ref<Tween> Tweens::ShakeRotation(const Ref<Transform>& transform, float duration, ShakeSettings settings) {
  Place place = AnglesOf(transform, Space::Self);
  return Shake(place.get, place.set, duration, settings)->SetTarget(transform);
}

Ref<Tween> Tweens::Fade(const Ref<Graphic>& graphic, float alpha, float duration) {
  return Start(OfProperty<&Graphic::GetAlpha, &Graphic::SetAlpha>(graphic, alpha, duration));
}
Ref<Tween> Tweens::Fade(const Ref<CanvasGroup>& group, float alpha, float duration) {
  // Alpha is a plain field here with no accessors to give to PropertyTween, so lambdas read and
  // write it and the target is set by hand.
  return To([group] { return group->alpha; }, [group](float a) { group->alpha = a; }, alpha, duration)
      ->SetTarget(group);
}
Ref<Tween> Tweens::Fade(const Ref<SpriteRenderer>& sprite, float alpha, float duration) {
  // Touches the alpha alone, so the other channels can change while this runs.
  return To([sprite] { return sprite->color.a; }, [sprite](float a) { sprite->color.a = a; }, alpha, duration)
      ->SetTarget(sprite);
}
Ref<Tween> Tweens::Tint(const Ref<Graphic>& graphic, Color end, float duration) {
  return Start(OfProperty<&Graphic::GetColor, &Graphic::SetColor>(graphic, end, duration));
}
Ref<Tween> Tweens::Tint(const Ref<SpriteRenderer>& sprite, Color end, float duration) {
  // Writes the whole color with its alpha. Run together with a Fade of the same sprite, the two
  // overwrite each other's alpha.
  return To([sprite] { return sprite->color; }, [sprite](Color c) { sprite->color = c; }, end, duration)
      ->SetTarget(sprite);
}

}  // namespace rt
