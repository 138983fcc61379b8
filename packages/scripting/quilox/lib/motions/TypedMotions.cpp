/*
 * Moves numbers, rotations, colours and vectors from a start to an end, and samples gradients.
 * Except for gradients, InitValues settles the start of a run, and each step computes its value
 * from that start and the eased time, not from the step before. Colours and vectors share
 * ChannelSettings, which treats both as up to four channels, with one ease for all or a switch and
 * an ease for each.
 */
#include "scripting/quilox/lib/motions/TypedMotions.h"

#include "engine/scene/Transform.h"
#include "scripting/quilox/lib/motions/internal/MotionValues.h"

namespace Quillfox::Lib {

RT_CLASS(IN_MotionFloat, RT_BASES(IN_MotionBaseOf<float>));
RT_CLASS(IN_MotionInt, RT_BASES(IN_MotionBaseOf<int>));
RT_CLASS(IN_MotionQuaternion, RT_BASES(IN_MotionBaseOf<rt::Quaternion>));
RT_CLASS(IN_MotionColor, RT_BASES(IN_MotionBaseOf<rt::Color>), RT_FIELD(animateR), RT_FIELD(animateG),
         RT_FIELD(animateB), RT_FIELD(animateA), RT_FIELD(easeR), RT_FIELD(easeG), RT_FIELD(easeB), RT_FIELD(easeA),
         RT_FIELD(animateAll));
RT_CLASS(IN_MotionGradient, RT_BASES(IN_MotionBase), RT_FIELD(from), RT_FIELD(result), RT_FIELD(ease));
RT_CLASS(IN_MotionVector, RT_BASES(IN_MotionBase), RT_FIELD(method), RT_FIELD(updateInitValueEverytime),
         RT_FIELD(relativeVector).With(IgnoreCodeGenerationAttribute),
         RT_FIELD(from).With(rt::ByReference).With(IgnoreCodeGenerationAttribute),
         RT_FIELD(to).With(rt::ByReference).With(IgnoreCodeGenerationAttribute), RT_FIELD(result).With(rt::ByReference),
         RT_FIELD(animateX), RT_FIELD(animateY), RT_FIELD(animateZ), RT_FIELD(animateW), RT_FIELD(easeX),
         RT_FIELD(easeY), RT_FIELD(easeZ), RT_FIELD(easeW), RT_FIELD(animateAll), RT_FIELD(ease));

namespace {

using enum IN_MotionBase::Method;

// The switches and eases of a motion that can move each channel on its own.
struct ChannelSettings {
  // `animateAll` overrides the channel's own switch.
  bool IsAnimated(int channel) const { return animateAll || IsOn(*animate[channel]); }
  // Returns `from` in the animated channels, and `present` in the others.
  Channels Start(const Channels& from, Channels present) const {
    // With only the first channel animated, `from` (1, 1, 1, 1) over (0, 0, 0, 0.5) gives (1, 0,
    // 0, 0.5).
    for (int c = 0; c < 4; ++c) {
      if (IsAnimated(c)) present[c] = from[c];
    }
    return present;
  }
  Channels Between(Channels values, const Channels& to, float t) const {
    // Move works on its own copy, so the lambda reads the untouched starts. Halfway along a linear
    // ease, a channel from 2 to 6 gets 4, and one that is not animated keeps its start.
    return Move(values, [&](const IEaseEvaluator& curve, int c) { return Eased(curve, values[c], to[c], t); });
  }
  // Takes the progress of the ease itself as the value: 0.5 on a start of 10 gives 10.5 when
  // relative, otherwise 0.5. From zeros and not relative, it yields the bare progress that the
  // tests for coming back need.
  Channels Along(Channels values, bool relative, float t) const {
    return Move(values,
                [&](const IEaseEvaluator& curve, int c) { return Eased(curve, 0, 1, t) + (relative ? values[c] : 0); });
  }
  template <class F>
  Channels Move(Channels values, F valueOf) const {
    // The common ease is required only when it is used. In the same way a channel needs an ease of
    // its own only while it is animated by itself.
    rt::Ref<IEaseEvaluator> common = animateAll ? Require(easeAll, "ease") : nullptr;
    for (int c = 0; c < count; ++c) {
      if (IsAnimated(c)) values[c] = valueOf(animateAll ? *common : *Require(*ease[c], "the channel's ease"), c);
    }
    return values;
  }

  int count;
  bool animateAll;
  // This reference and the pointers below lead into the motion's fields, so the settings must not
  // outlive the motion.
  const rt::Ref<EaseEvalRef>& easeAll;
  const rt::Ref<BoolRef>* animate[4];
  const rt::Ref<EaseEvalRef>* ease[4];
};

ChannelSettings SettingsOf(const IN_MotionColor& m) {
  return {4,
          m.animateAll->GetValue(),
          m.ease,
          {&m.animateR, &m.animateG, &m.animateB, &m.animateA},
          {&m.easeR, &m.easeG, &m.easeB, &m.easeA}};
}

ChannelSettings SettingsOf(const IN_MotionVector& m, int size) {
  return {size,
          IsOn(m.animateAll),
          m.ease,
          {&m.animateX, &m.animateY, &m.animateZ, &m.animateW},
          {&m.easeX, &m.easeY, &m.easeZ, &m.easeW}};
}

// The compiler checks that the sizes match, but not the order of the components. The lists in
// SettingsOf count on red, green, blue, alpha.
Channels ToChannels(rt::Color color) { return std::bit_cast<Channels>(color); }
rt::Color ToColor(const Channels& channels) { return std::bit_cast<rt::Color>(channels); }

// Tells whether a motion with that progress at its end comes back to its start.
bool EndsAtStart(IN_MotionBase::Method method, const rt::Ref<BoolRef>& relative, const Channels& lastProgress) {
  // Such a curve writes its own values whatever the start was, so an end at 0 is no return.
  if (method == AlongCurve && !Require(relative, "relative")) return false;
  return std::ranges::all_of(lastProgress, [](float progress) { return std::abs(progress) < 1e-3f; });
}

// Returns a float for integers too and leaves the rounding to the caller. `to` is required only
// off the curve.
template <class T>
float NumberAt(const IN_MotionBaseOf<T>& motion, T start, float t) {
  if (motion.method == AlongCurve)
    return motion.GetValue(start, true, motion.ease, t, Require(motion.relative, "relative"));
  return motion.GetValue(start, Require(motion.to, "to"), true, motion.ease, t);
}

}  // namespace

template <class T>
void IN_MotionBaseOf<T>::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  InitializeEnds(method, from, to, ctx, onlyEssentials);
  if (method == AlongCurve) InitializeAs("relative", relative, ctx, onlyEssentials);
}

template <class T>
bool IN_MotionBaseOf<T>::ComesBack() const {
  // One ease fills the first channel; the others are zero and pass the test.
  return EndsAtStart(method, relative, {Eased(ease, 1)});
}

template <class T>
void IN_MotionBaseOf<T>::InitValues() {
  // Leaves out the transform reference, for which this template is also instantiated: its motion
  // takes a start pose in an override.
  if constexpr (std::is_trivially_copyable_v<T>) {
    const T present = Require(result, "result");
    _from = TakeStart(*result, present, updateInitValueEverytime);
    // ReadFrom gets the start settled above, not `present`, so the channels of a colour that are
    // not animated keep that start.
    if (method == FromTo) _from = TakeStart(*result, ReadFrom(_from), true);
    _cache->comesBack = ComesBack();
  }
}

// The member templates are defined in this file, so a motion of another type needs its own line
// here.
template class IN_MotionBaseOf<float>;
template class IN_MotionBaseOf<int>;
template class IN_MotionBaseOf<rt::Quaternion>;
template class IN_MotionBaseOf<rt::Color>;
template class IN_MotionBaseOf<rt::Ref<rt::Transform>>;

void IN_MotionFloat::DoGoto(float normalizedTime) { Write(result, NumberAt(*this, _from, normalizedTime)); }

void IN_MotionInt::DoGoto(float normalizedTime) {
  float value = NumberAt(*this, _from, normalizedTime);
  // A float cannot hold every integer.
  bool hasArrived = method != AlongCurve && value == float(to->GetValue());
  // If `to` is 16777217, the float arrives at 16777216, which equals float(to), so `to` itself is
  // written. On the way values are rounded up: 2.1 becomes 3, and -2.1 becomes -2.
  Write(result, hasArrived ? to->GetValue() : rt::ToInt(std::ceil(value)));
}

void IN_MotionQuaternion::DoGoto(float normalizedTime) {
  Write(result, Turned(_from, Require(to, "to"), Eased(ease, normalizedTime)));
}

rt::Color IN_MotionColor::ReadFrom(const rt::Color& present) const {
  return ToColor(SettingsOf(*this).Start(ToChannels(Require(from, "from")), ToChannels(present)));
}

bool IN_MotionColor::ComesBack() const { return EndsAtStart(method, relative, SettingsOf(*this).Along({}, false, 1)); }

void IN_MotionColor::DoGoto(float normalizedTime) {
  ChannelSettings settings = SettingsOf(*this);
  Channels start = ToChannels(_from);
  Write(result, ToColor(method == AlongCurve ? settings.Along(start, Require(relative, "relative"), normalizedTime)
                                             : settings.Between(start, ToChannels(Require(to, "to")), normalizedTime)));
}

// Needs no start: the colour depends only on the gradient and the eased time.
void IN_MotionGradient::DoGoto(float normalizedTime) {
  Write(result, Require(from, "from")->Evaluate(Eased(ease, normalizedTime)));
}

void IN_MotionVector::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  InitializeEnds(method, from, to, ctx, onlyEssentials);
  if (method == AlongCurve) InitializeAs("relativeVector", relativeVector, ctx, onlyEssentials);
}

void IN_MotionVector::InitValues() {
  // Comes first, as the settings need the size for their channel count. DoGoto uses the same size
  // for the whole run.
  _vecSize = VectorSizeOf(result);
  const ChannelSettings settings = SettingsOf(*this, _vecSize);
  const Channels present = ReadVector(result, "result");
  // If only X is animated, `from` (0, 0, 0) and a present (1, 2, 3) give the start (0, 2, 3). This
  // mixed start is always taken anew; the other methods do so only on request.
  _fromValue = method == FromTo ? TakeStart(*result, settings.Start(ReadVector(from, "from"), present), true)
                                : TakeStart(*result, present, updateInitValueEverytime);
  _cache->comesBack = EndsAtStart(method, relativeVector, settings.Along({}, false, 1));
}

void IN_MotionVector::DoGoto(float normalizedTime) {
  const ChannelSettings settings = SettingsOf(*this, _vecSize);
  Write(result, method == AlongCurve
                    ? settings.Along(_fromValue, Require(relativeVector, "relativeVector"), normalizedTime)
                    : settings.Between(_fromValue, ReadVector(to, "to"), normalizedTime));
}

// Of its sixteen variables, a step with the usual settings reads five.
void IN_MotionVector::NoteInputs(TickMemory& memory) {
  // InitValues sets the start and the size, so noting the variables alone would miss a change in
  // them.
  memory.Add(method, _fromValue, _vecSize);
  NoteVariable(duration, memory);
  NoteVariable(animateAll, memory);
  NoteVariable(ease, memory);
  for (const auto* vector : {&to, &result}) {
    NoteVariable(*vector, memory);
    if (*vector) memory.Add(**vector);
  }
  // Only a constant source shows its evaluator here without being asked for a value.
  if (auto constant = ease ? rt::Cast<BasicRefType<rt::Ref<IEaseEvaluator>>>(ease->GetRefType()) : nullptr)
    memory.AddHeld(constant->val.GetObject());
}

}  // namespace Quillfox::Lib
