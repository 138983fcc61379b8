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
  bool startsFrom0 = VariableReferenceExtensions::CheckValid(alwaysStartFrom0) && alwaysStartFrom0->GetValue();
  _baseTime = startsFrom0 ? 0 : float(rt::Time::GetTime());
}

float IN_MotionWaveMoverBase::GetWave(IWaveGenerator& generator, float normalizedTime) const {
  float time = _baseTime + masterOffset->GetValue() + masterFrequency->GetValue() * normalizedTime * GetDuration();
  bool fades = useAttenuation->GetValue() && VariableReferenceExtensions::CheckValid(attenuation);
  float fading = fades ? Eased(attenuation, GetNormalizedTime()) : 1;
  return fading * (masterAmplitude->GetValue() * generator.Evaluate(time));
}

void IN_MotionWaveMoverBase::TakeStart(const Channels& present) {
  BeginTrace(true);
  _initValue = Undisturbed(present);
}

void IN_MotionWaveMoverFloat::OnInitialize(const InitializeContext&, bool) {
  if (!waveGenerator) throw rt::NullReferenceException("waveGenerator");
}

void IN_MotionWaveMoverFloat::DoGoto(float normalizedTime) {
  float value = IsReturning() ? _initValue[0] : GetWave(*waveGenerator, normalizedTime);
  Write(target, value);
  NoteStep(_initValue, {value});
}

bool IN_MotionWaveMoverVector::Moves(int component) const {
  const rt::Ref<BoolRef>* switches[] = {&moveX, &moveY, &moveZ, &moveW};
  return (*switches[component])->GetValue();
}

IWaveGenerator& IN_MotionWaveMoverVector::GetGenerator(int component) const {
  const rt::Ref<IWaveGenerator>* generators[] = {&xWaveGenerator, &yWaveGenerator, &zWaveGenerator, &wWaveGenerator};
  if (_sameWave) component = 0;
  if (!*generators[component]) throw rt::NullReferenceException("xyzw"[component] + std::string("WaveGenerator"));
  return **generators[component];
}

void IN_MotionWaveMoverVector::InitValues() {
  TakeStart(ReadChannels(target));
  _vecSize = rt::Is<ColorRef>(target) ? 4 : VectorSizeOf(target);
}

void IN_MotionWaveMoverVector::OnBegin() {
  IN_MotionWaveMoverBase::OnBegin();
  _sameWave = useSameWave->GetValue();
  for (int c = 0; c < _vecSize; ++c) {
    if (_sameWave || Moves(c)) GetGenerator(c);
  }
}

void IN_MotionWaveMoverVector::DoGoto(float normalizedTime) {
  Channels values = _initValue;
  if (!IsReturning()) {
    for (int c = 0; c < _vecSize; ++c) {
      if (Moves(c)) values[c] += GetWave(GetGenerator(c), normalizedTime);
    }
  }
  if (HasFailed()) return;
  WriteChannels(target, values);
  NoteStep(_initValue, values);
}

}  // namespace Quillfox::Lib
