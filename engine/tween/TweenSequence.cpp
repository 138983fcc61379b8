/*
 * Plays tweens and calls along one time line, moving each part with GoTo instead of letting it run
 * by itself. Add keeps the entries sorted by start and stretches _duration. Apply and ChangeLoop,
 * which Tween::GoTo calls, both lead to MoveTo, which compares the new time with _time to find the
 * entries to show and the calls to make.
 */
#include "engine/tween/TweenSequence.h"

#include "engine/core/Describe.h"

namespace rt {

RT_CLASS(TweenSequence, RT_BASES(Tween));

namespace {
// More passes in one step are left out, with their calls.
constexpr int64_t kMostLoops = 100;
}  // namespace

void TweenSequence::Add(Entry entry) {
  if (_hasBegun || !IsActive()) throw InvalidOperationException("Nothing can be added to a sequence that has begun.");
  _duration = std::max(_duration, entry.end);
  auto later = std::find_if(_entries.begin(), _entries.end(), [&](const Entry& e) { return e.start > entry.start; });
  _entries.insert(later, std::move(entry));
}

TweenSequence* TweenSequence::Insert(float seconds, const Ref<Tween>& tween) {
  if (tween->IsEndless() || !tween->IsActive() || tween->_isNested || tween.Get() == this || _isNested)
    throw ArgumentException("A sequence takes only tweens that have an end and belong to no other.", "tween");
  // The delay goes into the start but not into _lastStart: a Join after a part placed at 1 with a
  // delay of 0.5 begins at 1, not at 1.5.
  const float place = seconds > 0 ? seconds : 0, start = place + tween->_delay;
  Add({start, start + float(tween->GetTotal()), tween});
  tween->_isNested = true;
  _lastStart = place;
  return this;
}

TweenSequence* TweenSequence::AppendInterval(float seconds) {
  _lastStart = _duration;
  Add({_duration, _duration + (seconds > 0 ? seconds : 0)});
  return this;
}

TweenSequence* TweenSequence::AppendCallback(Action<> call) {
  _lastStart = _duration;
  Add({_duration, _duration, nullptr, std::move(call)});
  return this;
}

void TweenSequence::Apply(float progress) { MoveTo(Clamp01(progress) * _duration); }

void TweenSequence::ChangeLoop(int64_t by) {
  // Each loop left behind is played out, to its end or, for a backward one, to -1; Restart does
  // both in turn. A negative count makes no pass.
  for (int i = 0; i < std::min(by, kMostLoops) && IsActive(); ++i) {
    const bool goesBack = _loopType == LoopType::BackAndForth;
    if (!goesBack || (_loop + i) % 2 == 0) MoveTo(_duration);
    if (!goesBack || (_loop + i) % 2 == 1) MoveTo(-1);
  }
}

void TweenSequence::MoveTo(float time) {
  const float from = std::exchange(_time, time);
  // A call may end the sequence, which empties the list.
  if (time < from) {
    // Later parts go back first, so that the earlier of two that move the same value has the last
    // word.
    for (size_t i = _entries.size(); i-- > 0 && IsActive();)
      if (_entries[i].start <= from && _entries[i].end > time) Show(Entry(_entries[i]), time);
    return;
  }
  for (size_t i = 0; i < _entries.size() && _entries[i].start <= time; ++i) {
    if (_entries[i].end <= from) continue;
    // A copy, since a listener or call may end the sequence and so empty _entries.
    const Entry entry = _entries[i];
    Show(entry, time);
    if (entry.end > time || !_isAdvancing || !IsActive()) continue;
    // GoTo does not end a part, so its onComplete is raised here, again in each loop.
    if (entry.tween && !entry.tween->IsOrphan()) entry.tween->onComplete.Raise();
    if (entry.call) Guarded(entry.call, nullptr);
  }
}

void TweenSequence::Show(const Entry& entry, float time) {
  if (!entry.tween) return;
  entry.tween->_isAdvancing = _isAdvancing;
  entry.tween->GoTo(time >= entry.end ? entry.tween->GetTotal() : time - entry.start);
  // Before its beginning, so that it passes the calls there when its turn comes again.
  if (time < entry.start)
    if (Ref<TweenSequence> inner = Cast<TweenSequence>(entry.tween)) inner->MoveTo(-1);
}

void TweenSequence::OnEnded() {
  for (const Entry& entry : std::exchange(_entries, {}))
    if (entry.tween) entry.tween->Kill();
}

}  // namespace rt
