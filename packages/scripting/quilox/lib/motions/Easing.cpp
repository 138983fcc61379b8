/*
 * Keeps one shared evaluator for each named ease and direction in a table indexed by the ease's
 * number, and gives content its evaluators for named and drawn curves. The slot of Default is an
 * alias that SetDefault replaces, and named evaluators look their entry up at each call, so they
 * see the change at once.
 */
#include "scripting/quilox/lib/motions/Easing.h"

#include "engine/core/Describe.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/tween/Ease.h"
#include "scripting/quilox/variables/VRef.h"

namespace Quillfox::Lib {

RT_CLASS(Tweener, RT_BASES(IEaseEvaluator));
RT_CLASS(TweenEaseEvaluator, RT_BASES(IEaseEvaluator), RT_MARK(rt::Serializable), RT_FIELD(ease), RT_FIELD(reverse));
RT_CLASS(AnimationCurveEaseEvaluator, RT_BASES(IEaseEvaluator), RT_MARK(rt::Serializable),
         RT_FIELD(curve).With(rt::Serialized));

namespace {

// InOutBounce must stay the last ease: it is number 31, which with Default at 0 makes 32 slots.
constexpr size_t kEaseCount = size_t(Ease::InOutBounce) + 1;
using Row = std::array<Tween::Evaluator, kEaseCount>;

Row MakeRow(bool reversed) {
#define ENTRY(Name) , rt::New<Tweener>(rt::GetFunction(rt::Ease::Name), Ease::Name, reversed)
  // The null fills slot 0 until Default is set below. The others line up with the enum because
  // both come from the same list.
  Row row = {nullptr QUILLFOX_EASES(ENTRY)};
#undef ENTRY
  row[size_t(Ease::Default)] = row[size_t(Ease::OutQuad)];
  return row;
}

// The forward curves, then the reversed ones.
Row table[2] = {MakeRow(false), MakeRow(true)};

[[noreturn]] void ThrowNoEase(Ease ease) {
  throw rt::ArgumentException("Invalid ease value: " + rt::EnumName(ease), "ease");
}

// Default's slots are the only ones that change after the table is made, so they are all that a
// reset has to restore.
const rt::StateReset reset([] { Tween::SetDefault(Ease::OutQuad); });

}  // namespace

#define FUNCTION(Name) \
  float Tween::Name##Func(float t) { return rt::Evaluate(rt::Ease::Name, t); }
QUILLFOX_EASES(FUNCTION)
#undef FUNCTION

const Tween::Evaluator& Tween::Get(Ease ease, bool reversed) {
  // Content may hold any number; a negative one turns into a huge size_t, so one comparison covers
  // both sides.
  if (size_t(ease) >= kEaseCount) ThrowNoEase(ease);
  return table[reversed][size_t(ease)];
}

void Tween::SetDefault(Evaluator value) { table[false][size_t(Ease::Default)] = std::move(value); }

void Tween::SetDefaultReversed(Evaluator value) { table[true][size_t(Ease::Default)] = std::move(value); }

void Tween::SetDefault(Ease ease) {
  if (ease == Ease::Default) throw rt::InvalidOperationException();
  // Get throws on a bad number before either direction has changed.
  SetDefault(Get(ease, false));
  SetDefaultReversed(Get(ease, true));
}

float Tweener::Evaluate(float from, float to, float t) const {
  // InQuad from 0 to 1 at time 0.5 gives 0.25, and its reversed form 0.75.
  float value = (to - from) * _fn(t) + from;
  return _reversed ? 1 - value : value;
}

rt::Vector3 Tweener::Evaluate(rt::Vector3 from, rt::Vector3 to, float t) const {
  // The curve is called once, so the three components share one progress.
  rt::Vector3 value = (to - from) * _fn(t) + from;
  return _reversed ? rt::Vector3{1, 1, 1} - value : value;
}

std::string Tweener::ToString() const { return "Tween" + rt::EnumName(_ease) + (_reversed ? "/R" : ""); }

float TweenEaseEvaluator::Evaluate(float from, float to, float t) const { return GetEval()->Evaluate(from, to, t); }
rt::Vector3 TweenEaseEvaluator::Evaluate(rt::Vector3 from, rt::Vector3 to, float t) const {
  return GetEval()->Evaluate(from, to, t);
}

float AnimationCurveEaseEvaluator::Evaluate(float t) const {
  // Reading an empty optional would be undefined behaviour rather than an error.
  if (!curve) throw rt::NullReferenceException();
  return curve->Evaluate(t);
}

rt::Ref<EaseEvalRef> NewEaseRef(Ease ease, bool reverse) {
  // Every call makes a new evaluator, so editing the ease of one instruction leaves the others
  // alone.
  return VRef::Basic::EaseEval(rt::New<TweenEaseEvaluator>(ease, reverse));
}

}  // namespace Quillfox::Lib
