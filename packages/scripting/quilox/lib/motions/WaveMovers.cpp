/*
 * Lets a number, a vector or a colour follow a wave while a motion runs. The begin fixes a base
 * time, and InitValues stores the value found in the target. Each step passes from DoGoto to the
 * subclass's Move, which samples its generators through GetWave and writes the target, or puts the
 * stored value back on an end step that returns.
 */
#include "scripting/quilox/lib/motions/WaveMovers.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"
#include "scripting/quilox/lib/motions/internal/MotionValues.h"

namespace Quillfox::Lib {

RT_CLASS(IN_MotionWaveMoverBase, RT_BASES(IN_MotionBase), RT_FIELD(masterAmplitude), RT_FIELD(masterFrequency),
         RT_FIELD(masterOffset), RT_FIELD(gotoInitValOnEnd), RT_FIELD(alwaysStartFrom0), RT_FIELD(useAttenuation),
         RT_FIELD(attenuation));
RT_CLASS(IN_MotionWaveMoverFloat, RT_BASES(IN_MotionWaveMoverBase), RT_FIELD(target),
         RT_FIELD(waveGenerator).With(rt::ByReference));
RT_CLASS(IN_MotionWaveMoverVector, RT_BASES(IN_MotionWaveMoverBase), RT_FIELD(target).With(rt::ByReference),
         RT_FIELD(moveX), RT_FIELD(moveY), RT_FIELD(moveZ), RT_FIELD(moveW), RT_FIELD(useSameWave),
         RT_FIELD(xWaveGenerator).With(rt::ByReference), RT_FIELD(yWaveGenerator).With(rt::ByReference),
         RT_FIELD(zWaveGenerator).With(rt::ByReference), RT_FIELD(wWaveGenerator).With(rt::ByReference));

void IN_MotionWaveMoverBase::OnBegin() {
  IN_MotionBase::OnBegin();
  // An unbound switch counts as off, so the run takes its phase from the clock.
  bool startsFrom0 = VariableReferenceExtensions::CheckValid(alwaysStartFrom0) && alwaysStartFrom0->GetValue();
  _baseTime = startsFrom0 ? 0 : float(rt::Time::GetTime());
}

void IN_MotionWaveMoverBase::DoGoto(float normalizedTime) {
  const bool isAtEnd = IsEndOfMotion(), returns = gotoInitValOnEnd->GetValue();
  Move(normalizedTime, isAtEnd && returns);
  // False only on an end step without a return, which leaves the target on the wave.
  _cache->comesBack = !isAtEnd || returns;
}

float IN_MotionWaveMoverBase::GetWave(IWaveGenerator& generator, float normalizedTime) const {
  // Frequency scales only the time within the run: with base 0, offset 1, frequency 3 and duration
  // 2, half-way gives 1 + 3 * 0.5 * 2 = 4.
  float time = _baseTime + masterOffset->GetValue() + masterFrequency->GetValue() * normalizedTime * GetDuration();
  bool fades = useAttenuation->GetValue() && VariableReferenceExtensions::CheckValid(attenuation);
  float fading = fades ? Eased(attenuation, GetNormalizedTime()) : 1;
  return fading * (masterAmplitude->GetValue() * generator.Evaluate(time));
}

void IN_MotionWaveMoverFloat::OnInitialize(const InitializeContext&, bool) {
  if (!waveGenerator) throw rt::NullReferenceException("waveGenerator");
}

void IN_MotionWaveMoverFloat::InitValues() { _initValue = TakeStart(*target, Require(target, "target"), true); }

void IN_MotionWaveMoverFloat::Move(float normalizedTime, bool isReturning) {
  Write(target, isReturning ? _initValue : GetWave(*waveGenerator, normalizedTime));
}

bool IN_MotionWaveMoverVector::Moves(int component) const {
  const rt::Ref<BoolRef>* switches[] = {&moveX, &moveY, &moveZ, &moveW};
  return (*switches[component])->GetValue();
}

IWaveGenerator& IN_MotionWaveMoverVector::GetGenerator(int component) const {
  const rt::Ref<IWaveGenerator>* generators[] = {&xWaveGenerator, &yWaveGenerator, &zWaveGenerator, &wWaveGenerator};
  // A shared wave needs only xWaveGenerator; the others may stay empty.
  if (_sameWave) component = 0;
  if (!*generators[component]) throw rt::NullReferenceException("xyzw"[component] + std::string("WaveGenerator"));
  return **generators[component];
}

void IN_MotionWaveMoverVector::InitValues() {
  const Channels present = ReadChannels(target, "target");
  _initValue = TakeStart(*target, present, true);
  _vecSize = rt::Is<ColorRef>(target) ? 4 : VectorSizeOf(target);
}

void IN_MotionWaveMoverVector::OnBegin() {
  IN_MotionWaveMoverBase::OnBegin();
  _sameWave = useSameWave->GetValue();
  // A missing generator throws here at the begin, not in a later Move. The loop relies on the
  // _vecSize that InitValues sets.
  for (int c = 0; c < _vecSize; ++c) {
    if (_sameWave || Moves(c)) GetGenerator(c);
  }
}

void IN_MotionWaveMoverVector::Move(float normalizedTime, bool isReturning) {
  // Starting from the stored value at every step keeps waves from piling up: from 5, waves of 0.2
  // and then -0.1 give 5.2 and 4.9. Components that do not move are rewritten with their start
  // value.
  Channels values = _initValue;
  for (int c = 0; c < _vecSize && !isReturning; ++c) {
    if (Moves(c)) values[c] += GetWave(GetGenerator(c), normalizedTime);
  }
  Write(target, values);
}

}  // namespace Quillfox::Lib
