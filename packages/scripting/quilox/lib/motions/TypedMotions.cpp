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
  bool IsAnimated(int channel) const { return animateAll || IsOn(*animate[channel]); }
  // Returns `from` in the animated channels, and `present` in the others.
  Channels Start(const Channels& from, Channels present) const {
    for (int c = 0; c < 4; ++c) {
      if (IsAnimated(c)) present[c] = from[c];
    }
    return present;
  }
  Channels Between(Channels values, const Channels& to, float t) const {
    return Move(values, [&](const IEaseEvaluator& curve, int c) { return Eased(curve, values[c], to[c], t); });
  }
  Channels Along(Channels values, bool relative, float t) const {
    return Move(values,
                [&](const IEaseEvaluator& curve, int c) { return Eased(curve, 0, 1, t) + (relative ? values[c] : 0); });
  }
  template <class F>
  Channels Move(Channels values, F valueOf) const {
    rt::Ref<IEaseEvaluator> common = animateAll ? easeAll->GetValue() : nullptr;
    for (int c = 0; c < count; ++c) {
      if (IsAnimated(c)) values[c] = animateAll ? valueOf(*common, c) : valueOf(*(*ease[c])->GetValue(), c);
    }
    return values;
  }

  int count;
  bool animateAll;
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

template <class T>
Channels ToChannels(const T& value) {
  if constexpr (sizeof(T) == sizeof(Channels))
    return std::bit_cast<Channels>(value);
  else
    return {float(value)};
}
Channels ToChannels(const rt::Ref<rt::Transform>&) { return {}; }
rt::Color ToColor(const Channels& channels) { return std::bit_cast<rt::Color>(channels); }

// Return what the channels, which were made from the present value and then changed, stand for.
float FromChannels(const Channels& channels, float) { return channels[0]; }
rt::Color FromChannels(const Channels& channels, rt::Color) { return ToColor(channels); }
// A float cannot hold every integer.
int FromChannels(const Channels& channels, int present) { return present + rt::ToInt(channels[0] - float(present)); }
// Parts of two rotations make none.
rt::Quaternion FromChannels(const Channels& channels, rt::Quaternion present) {
  auto rotation = std::bit_cast<rt::Quaternion>(channels);
  return std::abs(rt::Dot(rotation, rotation) - 1) < 1e-3f ? rotation : present;
}
rt::Ref<rt::Transform> FromChannels(const Channels&, rt::Ref<rt::Transform> present) { return present; }

Channels ReadVector(const rt::Ref<VariableReferenceBase>& variable) {
  if (!VectorSizeOf(variable)) ThrowUnsupported(variable);
  return ReadChannels(variable);
}

// Tells whether a motion ends where it has set out, such as a hop or a flash.
bool ComesBack(IN_MotionBase::Method method, const rt::Ref<BoolRef>& relative, const Channels& lastProgress) {
  if (method == AlongCurve && !relative->GetValue()) return false;
  return std::ranges::all_of(lastProgress, [](float progress) { return std::abs(progress) < 1e-3f; });
}

template <class T>
float NumberAt(const IN_MotionBaseOf<T>& motion, T start, float t) {
  if (motion.method == AlongCurve) return motion.GetValue(start, true, motion.ease, t, motion.relative->GetValue());
  return motion.GetValue(start, motion.to->GetValue(), true, motion.ease, t);
}

}  // namespace

template <class T>
void IN_MotionBaseOf<T>::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  InitializeEnds(method, from, to, ctx, onlyEssentials);
  if (method == AlongCurve) InitializeAs("relative", relative, ctx, onlyEssentials);
}

template <class T>
void IN_MotionBaseOf<T>::BeforeReInitialize(ReInitializeOptions options) {
  if (options.Force) _cacheVal.ClearValue();
}

template <class T>
T IN_MotionBaseOf<T>::ReadStart(const rt::Ref<VariableRef<T>>& variable) const {
  T present = variable->GetValue();
  return FromChannels(Undisturbed(ToChannels(present)), present);
}

template <class T>
Channels IN_MotionBaseOf<T>::GetLastProgress() const {
  return {Eased(ease, 1)};
}

template <class T>
void IN_MotionBaseOf<T>::InitValues() {
  BeginTrace(ComesBack(method, relative, GetLastProgress()));
  _from = Capture(_cacheVal, ReadStart(result), updateInitValueEverytime);
  if (method == FromTo) _from = ReadStart(from);
}

template <class T>
void IN_MotionBaseOf<T>::Show(const T& value) requires std::is_trivially_copyable_v<T> {
  Write(result, value);
  NoteStep(ToChannels(_from), ToChannels(value));
}

template class IN_MotionBaseOf<float>;
template class IN_MotionBaseOf<int>;
template class IN_MotionBaseOf<rt::Quaternion>;
template class IN_MotionBaseOf<rt::Color>;
template class IN_MotionBaseOf<rt::Ref<rt::Transform>>;

void IN_MotionFloat::DoGoto(float normalizedTime) { Show(NumberAt(*this, _from, normalizedTime)); }

void IN_MotionInt::DoGoto(float normalizedTime) {
  float value = NumberAt(*this, _from, normalizedTime);
  // A float cannot hold every integer.
  bool hasArrived = method != AlongCurve && value == float(to->GetValue());
  Show(hasArrived ? to->GetValue() : rt::ToInt(std::ceil(value)));
}

void IN_MotionQuaternion::DoGoto(float normalizedTime) {
  Show(Turned(_from, to->GetValue(), Eased(ease, normalizedTime)));
}

Channels IN_MotionColor::GetLastProgress() const { return SettingsOf(*this).Along({}, false, 1); }

void IN_MotionColor::InitValues() {
  IN_MotionBaseOf::InitValues();
  if (method == FromTo) _from = ToColor(SettingsOf(*this).Start(ToChannels(_from), ToChannels(_cacheVal.GetValue())));
}

void IN_MotionColor::DoGoto(float normalizedTime) {
  ChannelSettings settings = SettingsOf(*this);
  Channels start = ToChannels(_from);
  Show(ToColor(method == AlongCurve ? settings.Along(start, relative->GetValue(), normalizedTime)
                                    : settings.Between(start, ToChannels(to->GetValue()), normalizedTime)));
}

void IN_MotionGradient::DoGoto(float normalizedTime) {
  Write(result, from->GetValue()->Evaluate(Eased(ease, normalizedTime)));
}

void IN_MotionVector::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  InitializeEnds(method, from, to, ctx, onlyEssentials);
  if (method == AlongCurve) InitializeAs("relativeVector", relativeVector, ctx, onlyEssentials);
}

void IN_MotionVector::BeforeReInitialize(ReInitializeOptions options) {
  if (options.Force) _cachedVal.ClearValue();
}

void IN_MotionVector::InitValues() {
  _vecSize = VectorSizeOf(result);
  ChannelSettings settings = SettingsOf(*this, _vecSize);
  BeginTrace(ComesBack(method, relativeVector, settings.Along({}, false, 1)));
  Channels present = Undisturbed(ReadVector(result));
  _fromValue = method == FromTo ? settings.Start(Undisturbed(ReadVector(from)), present)
                                : Capture(_cachedVal, present, updateInitValueEverytime);
}

void IN_MotionVector::DoGoto(float normalizedTime) {
  ChannelSettings settings = SettingsOf(*this, _vecSize);
  Channels values = method == AlongCurve ? settings.Along(_fromValue, relativeVector->GetValue(), normalizedTime)
                                         : settings.Between(_fromValue, ReadVector(to), normalizedTime);
  if (HasFailed()) return;
  WriteChannels(result, values);
  NoteStep(_fromValue, values);
}

// Of its sixteen variables, a step with the usual settings reads five.
void IN_MotionVector::NoteInputs(TickMemory& memory) {
  memory.Add(method, _fromValue, _vecSize);
  NoteVariable(duration, memory);
  NoteVariable(animateAll, memory);
  NoteVariable(ease, memory);
  for (const auto* vector : {&to, &result}) {
    NoteVariable(*vector, memory);
    if (*vector) memory.Add(**vector);
  }
  if (auto constant = ease ? rt::Cast<BasicRefType<rt::Ref<IEaseEvaluator>>>(ease->GetRefType()) : nullptr)
    memory.AddHeld(constant->val.GetObject());
}

}  // namespace Quillfox::Lib
