#include "scripting/quilox/lib/motions/StayBackMotions.h"

namespace Quillfox::Lib {

RT_CLASS(IN_MotionMoveStayBackBase, RT_BASES(IN_MotionBaseComposite), RT_FIELD(method), RT_FIELD(moveDuration),
         RT_FIELD(stayDuration));
RT_CLASS(IN_MotionMoveStayBackFloat, RT_BASES(Self::IN_MotionMoveStayBackBaseOf));
RT_CLASS(IN_MotionMoveStayBackColor, RT_BASES(Self::IN_MotionMoveStayBackBaseOf));
RT_CLASS(IN_MotionMoveStayBackVector, RT_BASES(Self::IN_MotionMoveStayBackBaseOf));

float IN_MotionMoveStayBackBase::GetDuration() const {
  float move = moveDuration ? moveDuration->GetValue() : 0;
  if (method != MoveStayBackMethod::RoundTrip) return move;
  return stayDuration ? 2 * move + stayDuration->GetValue() : 0;
}

void IN_MotionMoveStayBackBase::StartComposition() {
  _mover = CreateMotion();
  // The mover initialises the shared variables, so that it hears of their errors before it writes.
  AddChild(_mover, ~StageFlag::Initialize);
}

void IN_MotionMoveStayBackBase::OnBegin() {
  _isStaying = false;
  IN_MotionBaseComposite::OnBegin();
}

void IN_MotionMoveStayBackBase::DoGoto(float normalizedTime) {
  PutMover(normalizedTime);
  // For the mover alone, the target is where its way ends.
  _cache->comesBack |= method != MoveStayBackMethod::ToOnly;
}

void IN_MotionMoveStayBackBase::PutMover(float normalizedTime) {
  using enum MoveStayBackMethod;
  float duration = GetDuration(), elapsed = duration * normalizedTime, move = moveDuration->GetValue();
  // Of a round trip, this is the part that is under way: out, back, or the stay between the two.
  MoveStayBackMethod part = method;
  if (method == RoundTrip && elapsed < move) part = ToOnly;
  if (method == RoundTrip && elapsed > move + stayDuration->GetValue()) part = BackOnly;
  if (move <= 0) {
    // A mover without duration is always at its end, which in reverse is the start.
    return GotoChild(0, method == RoundTrip ? _timeCore.IsEndOfMotion() : (method == BackOnly) != GetIsReverse());
  }
  bool wasStaying = std::exchange(_isStaying, part == RoundTrip);
  if (part == ToOnly) return GotoChild(elapsed);
  if (part == BackOnly) return GotoChild(duration - elapsed);
  // The variable is put at the target once, and is left alone for the rest of the stay.
  if (!wasStaying) GotoChild(move);
}

template <class TMotion, class TRef>
rt::Ref<IN_MotionBase> IN_MotionMoveStayBackBaseOf<TMotion, TRef>::CreateMotion() {
  auto mover = rt::New<TMotion>();
  mover->from = from;
  mover->to = to;
  mover->result = result;
  mover->method = moveMethod;
  mover->ease = moveEase;
  mover->duration = moveDuration;
  mover->updateInitValueEverytime = updateInitValueEverytime;
  if constexpr (std::same_as<TMotion, IN_MotionVector>)
    mover->relativeVector = moveRelative;
  else
    mover->relative = moveRelative;
  return mover;
}

template <class TMotion, class TRef>
void IN_MotionMoveStayBackBaseOf<TMotion, TRef>::BeforeReInitialize(ReInitializeOptions options) {
  IN_MotionMoveStayBackBase::BeforeReInitialize(options);
  if (auto mover = rt::Cast<TMotion>(_mover)) {
    mover->method = moveMethod;
    mover->updateInitValueEverytime = updateInitValueEverytime;
  }
}

template class IN_MotionMoveStayBackBaseOf<IN_MotionFloat, FloatRef>;
template class IN_MotionMoveStayBackBaseOf<IN_MotionColor, ColorRef>;
template class IN_MotionMoveStayBackBaseOf<IN_MotionVector, VariableReferenceBase>;

}  // namespace Quillfox::Lib
