/*
 * Keeps a tween's place in time and turns it into eased progress for the subclass. Advance spends
 * the delay and hands the moment to Show, which runs GoTo and ends the tween if that throws. GoTo
 * calls Begin once, ChangeLoop when the loop differs, and then Apply. Every end goes through End,
 * which clears _isActive first, so listeners hear of it once.
 */
#include "engine/tween/Tween.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tween/Tweens.h"

namespace rt {

RT_CLASS(Tween);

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

Tween* Tween::SetRelative(bool relative) {
  _isRelative = relative;
  return this;
}
Tween* Tween::OnComplete(Action<> listener) {
  onComplete.Add(std::move(listener));
  return this;
}

void Tween::GoTo(double seconds) {
  if (!_isActive || std::isnan(seconds) || IsOrphan()) return;
  _delay = 0;
  _elapsed = std::max(seconds, 0.0);
  if (!IsEndless()) _elapsed = std::min(_elapsed, GetTotal());
  if (!std::exchange(_hasBegun, true)) Begin();

  // Most steps stay inside their loop, which then need not be worked out anew.
  const double inLoop = _elapsed - double(_loop) * _duration;
  float progress = _duration > 0 ? float(inLoop) / _duration : 0;
  if (!(inLoop >= 0 && inLoop < _duration)) {
    // The cap keeps the cast to int64_t in range for an endless tween. Without a duration all
    // loops count as done. At the end of two loops of 1 s, loops is 2 and loop drops to 1, so
    // progress is 1, which BackAndForth turns into 0.
    const double loops = _duration > 0 ? std::min(_elapsed / _duration, 1e18) : std::abs(_loops);
    int64_t loop = int64_t(loops);
    if (loop == _loops) --loop;  // the end belongs to the last one
    progress = float(loops - loop);
    if (loop != _loop) ChangeLoop(loop - _loop);
    _loop = loop;
  }
  if (_loopType == LoopType::BackAndForth && _loop % 2 == 1) progress = 1 - progress;
  if (_isActive) Apply(Evaluate(_ease, progress));
}

void Tween::Show(double seconds) {
  try {
    GoTo(seconds);
  } catch (...) {
    std::exception_ptr error = std::current_exception();
    if (Tweens::GetSettings().isSafe)
      LogWarning("A tween ended since its value could not be moved: " + MessageOf(error));
    else
      LogException(error);
    Kill();
  }
}

void Tween::Advance(float seconds) {
  if (_isPaused) return;
  if (_delay > seconds) {
    _delay -= seconds;
    return;
  }
  _isAdvancing = true;
  // The step that uses up the delay moves on by the rest: with 0.1 s of delay left, a step of 0.25
  // s shows 0.15.
  Show(_elapsed + seconds - _delay);
  _isAdvancing = false;
  if (!IsEndless() && _elapsed >= GetTotal()) End(true);
}

void Tween::Complete() {
  if (IsEndless() || IsOrphan()) return Kill();
  Ref<Tween> kept = this;
  if (_elapsed < GetTotal() || !_hasBegun) Show(GetTotal());
  End(true);
}

void Tween::Kill(bool complete) { complete ? Complete() : End(false); }

void Tween::End(bool isComplete) {
  // Over before anybody hears of it: listeners may kill or complete all tweens.
  if (!std::exchange(_isActive, false)) return;
  // OnEnded or a listener may drop the last other reference.
  Ref<Tween> kept = this;
  OnEnded();
  if (isComplete) onComplete.Raise();
  onKill.Raise();
  // A listener that holds this tween would otherwise keep it alive.
  onComplete.Clear();
  onKill.Clear();
}

}  // namespace rt
