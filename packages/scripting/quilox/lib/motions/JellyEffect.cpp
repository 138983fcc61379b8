/*
 * Swings one axis of a vector one way and one or two others the opposite way, in a train of waves
 * that die out. BuildWaves lays out both trains and the duration from the settings, and InitValues
 * takes the start. DoGoto works out each axis from that start and the elapsed seconds, not from
 * the step before, so steps may come in any order once the trains are built.
 */
#include "scripting/quilox/lib/motions/JellyEffect.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/lib/motions/internal/MotionValues.h"

namespace Quillfox::Lib {

RT_CLASS(IN_MotionJellyEffect, RT_BASES(Motion<BasicInstruction>), RT_FIELD(updateInitValueEverytime),
         RT_FIELD(target).With(rt::ByReference).With(WritableAttribute), RT_FIELD(mode), RT_FIELD(changeVal),
         RT_FIELD(effectCurve), RT_FIELD(cycleTime), RT_FIELD(damping), RT_FIELD(stopThreashold), RT_FIELD(rigidity),
         RT_FIELD(_ownCache).Hidden().With(rt::Serialized));

namespace {

// A row of the table belongs to the Mode of the same number, so both must keep one order: X_Y is 0
// and reads {Primary, Other, Still}. With two channels the third entry goes unused.
enum Role { Still, Primary, Other };
// What x, y and z do in each mode.
constexpr Role kRoles[][3] = {{Primary, Other, Still}, {Primary, Still, Other}, {Primary, Other, Other},
                              {Other, Primary, Still}, {Still, Primary, Other}, {Other, Primary, Other},
                              {Other, Still, Primary}, {Still, Other, Primary}, {Other, Other, Primary}};

}  // namespace

IN_MotionJellyEffect::IN_MotionJellyEffect() {
  rt::AnimationCurve hump{{{0, 0}, {0.5f, 1}, {1, 0}}};
  effectCurve = VRef::Basic::EaseEval(rt::New<AnimationCurveEaseEvaluator>(std::move(hump)));
}

void IN_MotionJellyEffect::OnBegin() {
  // A time line has measured it already, and goes by that.
  if (!_timeCore.GetIsSpecifyingTime() || _primaryAxisWaves.empty()) BuildWaves();
  Motion::OnBegin();
}

void IN_MotionJellyEffect::InitValues() {
  if (!target) ThrowMissing("target");
  if (int size = VectorSizeOf(target); size != 2 && size != 3) ThrowUnsupported(target);
  _initVal = TakeStart(*target, ReadChannels(target, "target"), updateInitValueEverytime);
  // Lets a run that is broken off in mid-wave keep its start. Otherwise, with
  // updateInitValueEverytime, the next one would set out from the squashed value.
  _cache->comesBack = true;
}

void IN_MotionJellyEffect::BuildWaves() {
  _primaryAxisWaves.clear();
  _otherAxisWaves.clear();
  _rigidity = rt::Clamp01(rigidity->GetValue());
  float threshold = std::max(stopThreashold->GetValue(), 0.025f), factor = std::min(damping->GetValue(), 0.98f);
  // The limits on factor and threshold make the loop end. The defaults give 0.3 s at intensity 1
  // and 0.15 s at 0.5; the next, at 0.25, is not above 0.3.
  for (WaveInfo wave{0, cycleTime->GetValue(), 1}; wave.intensity > threshold;
       wave = {wave.startTime + wave.duration, wave.duration * factor, wave.intensity * factor}) {
    float delay = (1 - _rigidity) * 0.33f * wave.duration;
    _primaryAxisWaves.push_back(wave);
    _otherAxisWaves.push_back({wave.startTime + delay, wave.duration, wave.intensity * _rigidity});
  }
  if (_otherAxisWaves.empty()) throw rt::InvalidOperationException("stopThreashold must be less than 1");
  _duration = 0;
  // The last wave need not end last: with a cycle of 1, a factor of 0.1 and no rigidity, the first
  // ends at 1.33 and the second at 1.133.
  for (const WaveInfo& wave : _otherAxisWaves) _duration = std::max(_duration, wave.startTime + wave.duration);
}

// The mean over all waves that have started: those that are over pull it towards the initial value.
float IN_MotionJellyEffect::EvaluateAxis(const std::vector<WaveInfo>& waves, float time, float initial,
                                         float change) const {
  float sum = 0;
  int count = 0;
  for (const WaveInfo& wave : waves) {
    if (time < wave.startTime) continue;
    ++count;
    if (wave.duration > 0 && time <= wave.startTime + wave.duration)
      sum += wave.intensity * change * rt::Clamp01(Eased(effectCurve, (time - wave.startTime) / wave.duration));
  }
  return count == 0 ? initial : initial + sum / float(count);
}

void IN_MotionJellyEffect::DoGoto(float) {
  if (size_t(mode) >= std::size(kRoles)) throw rt::NotSupportedException("invalid mode:" + rt::EnumName(mode));
  float time = _timeCore.GetTimeElapsed(), change = Require(changeVal, "changeVal");
  Channels values = _initVal;
  const int size = std::min(VectorSizeOf(target), 3);
  for (int axis = 0; axis < size; ++axis) {
    Role role = kRoles[size_t(mode)][axis];
    if (role == Primary) values[axis] = EvaluateAxis(_primaryAxisWaves, time, values[axis], -change);
    // Rigidity counts twice, here and in the wave's intensity: by default the first peak is 0.3 *
    // 0.7 * 0.7 = 0.147.
    if (role == Other) values[axis] = EvaluateAxis(_otherAxisWaves, time, values[axis], change * _rigidity);
  }
  if (size > 0) Write(target, values);
}

}  // namespace Quillfox::Lib
