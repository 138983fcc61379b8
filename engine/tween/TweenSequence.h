#pragma once
#include "engine/tween/Tween.h"

namespace rt {

// Tweens, pauses and calls in a row; itself a tween, which can loop and stand in another row. It takes over the tweens
// that it is given, with the delay and loops that they have by then, and ends them when it ends.
//
//   Tweens::Sequence()->Append(Tweens::Move(door, open, 1))->Join(Tweens::Fade(sign, 0, 1))->AppendCallback(enter);
class TweenSequence : public Tween {
  RT_OBJECT(TweenSequence)
  TweenSequence() : Tween(0) {}

  // These throw once the sequence has begun, and for a tween that is endless, over, or part of a sequence already.
  TweenSequence* Append(const Ref<Tween>& tween) { return Insert(GetDuration(), tween); }
  // The tween begins together with the one that was added last.
  TweenSequence* Join(const Ref<Tween>& tween) { return Insert(_lastStart, tween); }
  TweenSequence* Insert(float seconds, const Ref<Tween>& tween);
  TweenSequence* AppendInterval(float seconds);
  // The call is made whenever the play passes it forwards; GoTo and Complete make no calls.
  TweenSequence* AppendCallback(Action<> call);

 protected:
  void Apply(float progress) override;
  void ChangeLoop(int64_t by) override;
  void OnEnded() override;

 private:
  struct Entry {
    float start, end;
    Ref<Tween> tween;
    Action<> call;
  };
  void Add(Entry entry);
  void MoveTo(float time);
  void Show(const Entry& entry, float time);

  std::vector<Entry> _entries;  // by rising start
  float _lastStart = 0;
  float _time = -1;  // below 0 before a pass has begun
};

}  // namespace rt
