#include "engine/tween/Tween.h"

#include <cmath>

#include "engine/core/Describe.h"

RT_CLASS(rt::Tween);

namespace rt {

Tween* Tween::SetEase(Ease ease) {
  _ease = ease;
  return this;
}
Tween* Tween::SetDelay(float seconds) {
  _delay = seconds;
  return this;
}
Tween* Tween::SetLoops(int count, LoopType type) {
  _loops = count == 0 ? 1 : count;
  _loopType = type;
  return this;
}
Tween* Tween::SetUnscaled(bool unscaled) {
  _isUnscaled = unscaled;
  return this;
}
Tween* Tween::SetTarget(Ref<Object> target) {
  _target = std::move(target);
  return this;
}
Tween* Tween::SetLink(Ref<SceneObject> object) {
  _link = std::move(object);
  return this;
}

bool Tween::IsOrphan() const { return (!_target && !_target.IsNull()) || (!_link && !_link.IsNull()); }

void Tween::GoTo(double seconds) {
  if (!_isActive) return;
  _delay = 0;
  _elapsed = std::max(seconds, 0.0);
  if (!IsEndless()) _elapsed = std::min(_elapsed, GetTotal());
  if (!std::exchange(_hasBegun, true)) Begin();

  double loops = _duration > 0 ? _elapsed / _duration : std::abs(_loops);
  double loop = std::floor(loops);
  if (loop == _loops) --loop;  // the end belongs to the last one
  double progress = loops - loop;
  if (_loopType == LoopType::BackAndForth && std::fmod(loop, 2) == 1) progress = 1 - progress;
  Apply(Evaluate(_ease, float(progress)));
}

void Tween::Advance(float seconds) {
  if (_isPaused) return;
  if (_delay > seconds) {
    _delay -= seconds;
    return;
  }
  GoTo(_elapsed + seconds - _delay);
  if (!IsEndless() && _elapsed >= GetTotal()) Complete();
}

void Tween::Complete() {
  if (!_isActive) return;
  if (!IsEndless()) {
    if (_elapsed < GetTotal() || !_hasBegun) GoTo(GetTotal());
    onComplete.Raise();
  }
  Kill();
}

void Tween::Kill(bool complete) {
  if (complete) return Complete();
  if (std::exchange(_isActive, false)) onKill.Raise();
}

}  // namespace rt
