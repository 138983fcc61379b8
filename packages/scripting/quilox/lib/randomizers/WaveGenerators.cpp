#include "scripting/quilox/lib/randomizers/WaveGenerators.h"

#include "engine/core/Describe.h"
#include "engine/math/Random.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "scripting/quilox/core/Attributes.h"

#define WAVE RT_BASES(IWaveGenerator), RT_MARK(rt::Serializable)
#define HINTED(field, hint) RT_FIELD(field).With(DescriptionAttribute, "Tooltip=" hint)
#define SLIDER(field, hint, range) HINTED(field, hint).With(VarRefRangeAttribute, range)

namespace Quillfox::Lib {

RT_CLASS(IWaveGenerator);
RT_CLASS(ICommonWaveGenerator, RT_BASES(IWaveGenerator));
RT_CLASS(CommonWaveGenerator, RT_BASES(ICommonWaveGenerator), RT_MARK(rt::Serializable),
         HINTED(_amplitude, "波形的振幅"), HINTED(_frequency, "波形的频率"), HINTED(_offset, "波形的偏移量"));
RT_CLASS(ConstantNumberGenerator, WAVE, HINTED(number, "常量数字"));
RT_CLASS(SineWaveGenerator, RT_BASES(CommonWaveGenerator));
RT_CLASS(OverdriveSineWaveGenerator, RT_BASES(SineWaveGenerator), HINTED(_overDrive, "过载倍数"));
RT_CLASS(SquareWaveGenerator, RT_BASES(CommonWaveGenerator),
         SLIDER(_squareCycle, "方形波的占空比\n取值范围为 0 到 1，表示方波中高电平所占的时间比例。", "0; 1"));
RT_CLASS(TriangleWaveGenerator, RT_BASES(CommonWaveGenerator), SLIDER(_triCycle, "三角形波形的周期", "0; 1"));
RT_CLASS(RandomNoiseGenerator, WAVE, HINTED(_amplitude, "波形的振幅"));
RT_CLASS(SimplexNoiseGenerator, RT_BASES(CommonWaveGenerator), HINTED(seed, "种子值"));
RT_CLASS(OctaveSum, WAVE, HINTED(baseWave, "基础波形生成器").With(rt::ByReference));
RT_CLASS(
    OctaveWaveGenerator, RT_BASES(OctaveSum),
    SLIDER(octaves, "生成的八度的数量\n通过增加或减少 octaves 的值，可以控制生成波形的复杂度和变化程度。", "1; 6"),
    SLIDER(persistence,
           "持续性，用于控制每个八度波形的振幅衰减\n通过调整 persistence 的值，可以控制每个八度之间振幅的变化幅度。",
           "0; 1"),
    HINTED(overAllAmplitude, "总振幅"), HINTED(overAllFrequency, "总频率"));
RT_CLASS(RandomOctaveWaveGenerator, RT_BASES(OctaveSum), SLIDER(octaves, "生成的八度的数量", "1; 6"),
         HINTED(amplitudeMultiplierMin, "振幅倍数最小值"), HINTED(amplitudeMultiplierMax, "振幅倍数最大值"),
         HINTED(frequencyMultiplierMin, "频率倍数最小值"), HINTED(frequencyMultiplierMax, "频率倍数最大值"),
         HINTED(overAllAmplitude, "总体振幅"), HINTED(overAllFrequency, "总体频率"),
         RT_FIELD(_savedAmpMultipliers).Hidden().With(rt::Serialized),
         RT_FIELD(_savedFreqMultipliers).Hidden().With(rt::Serialized));
RT_CLASS(WaveCombiner::CombineEntry, RT_MARK(rt::Serializable), HINTED(mode, "组合模式"),
         HINTED(generator, "波形生成器").With(rt::ByReference));
RT_CLASS(WaveCombiner, WAVE, HINTED(waveGenerators, "波形生成器列表").With(rt::ByReference));

rt::Ref<ICommonWaveGenerator> CommonWaveGenerator::Clone() const {
  rt::Ref<rt::Object> copy = GetType().Make();
  rt::CopyAuthoredFields(*this, *copy);
  return rt::Cast<ICommonWaveGenerator>(copy);
}

float CommonWaveGenerator::GetPhase(float t) const { return std::fmod((_offset + t) * _frequency, 1.f); }

float SineWaveGenerator::Evaluate(float t) { return _amplitude * std::sin((t - _offset) * _frequency * PI2); }

float OverdriveSineWaveGenerator::Evaluate(float t) {
  float limit = std::abs(_amplitude);
  return std::clamp(_overDrive * SineWaveGenerator::Evaluate(t), -limit, limit);
}

float SquareWaveGenerator::Evaluate(float t) {
  if (_squareCycle == 0) return 0;
  float x = GetPhase(t), high = _squareCycle * 0.5f;
  if (x <= high) return _amplitude;
  return x > 0.5f && x <= high + 0.5f ? -_amplitude : 0;
}

float TriangleWaveGenerator::Evaluate(float t) {
  float x = GetPhase(t), rise = _triCycle * 0.5f, fall = 0.5f - rise;
  auto segment = [&](float from, float to, float start, float length) {
    return _amplitude * rt::Lerp(from, to, length == 0 ? 1 : (x - start) / length);
  };
  if (x <= rise) return segment(0, 1, 0, rise);
  if (x <= 0.5f) return segment(1, 0, rise, fall);
  if (x <= fall + 0.5f) return segment(0, -1, 0.5f, fall);
  return segment(-1, 0, fall + 0.5f, rise);
}

float RandomNoiseGenerator::Evaluate(float) {
  return std::clamp(_amplitude * (2 * rt::Random::GetValue() - 1), -1.f, 1.f);
}

void SimplexNoiseGenerator::RandomSeed() {
  seed = rt::Random::Range(std::numeric_limits<int>::min(), std::numeric_limits<int>::max());
}

float SimplexNoiseGenerator::Evaluate(float t) {
  if (std::exchange(_lastSeed, seed) != seed) _perm = SimplexNoise::MakePerm(seed);
  return _amplitude * SimplexNoise::Generate((_offset + t) * _frequency, _perm);
}

ICommonWaveGenerator& OctaveSum::GetTempWave() {
  // With not many more, a doubled frequency no longer fits into a float; with millions, the frame would never end.
  if (octaves > 100) throw rt::ArgumentOutOfRangeException("octaves");
  if (!_tempWave || _lastOctaves != octaves) _tempWave = baseWave->Clone();
  _lastOctaves = octaves;
  return *_tempWave;
}

float OctaveSum::EvaluateOctave(float t, float amplitude, float frequency) {
  ICommonWaveGenerator& wave = GetTempWave();
  wave.SetAmplitude(amplitude);
  wave.SetFrequency(frequency);
  return wave.Evaluate(overAllFrequency * t);
}

float OctaveWaveGenerator::Evaluate(float t) {
  if (!baseWave) return 0;
  GetTempWave().SetOffset(baseWave->GetOffset());
  float amplitude = 1, frequency = 1, sum = 0;
  for (int i = 0; i < octaves; ++i) {
    sum += EvaluateOctave(t, amplitude * baseWave->GetAmplitude(), frequency * baseWave->GetFrequency());
    amplitude *= persistence;
    frequency *= 2;
  }
  return sum * overAllAmplitude;
}

rt::Ref<OctaveWaveGenerator> OctaveWaveGenerator::Clone() const {
  auto copy = rt::New<OctaveWaveGenerator>();
  copy->octaves = octaves;
  copy->persistence = persistence;
  copy->overAllAmplitude = overAllAmplitude;
  copy->overAllFrequency = overAllFrequency;
  copy->baseWave = baseWave->Clone();
  return copy;
}

float RandomOctaveWaveGenerator::Evaluate(float t) {
  if (!baseWave) return 0;
  GetTempWave();  // It refuses too many octaves before room is made for them.
  if (std::ssize(_ampMultipliers) < octaves) FillMultipliers();
  float sum = 0;
  for (int i = 0; i < octaves; ++i) sum += EvaluateOctave(t, _ampMultipliers[i], _freqMultipliers[i]);
  return sum * overAllAmplitude;
}

void RandomOctaveWaveGenerator::FillMultipliers() {
  size_t saved = std::min(_savedAmpMultipliers.size(), _savedFreqMultipliers.size());
  _ampMultipliers = _savedAmpMultipliers;
  _freqMultipliers = _savedFreqMultipliers;
  if (saved == 0) _ampMultipliers = _freqMultipliers = {1};
  for (auto* factors : {&_ampMultipliers, &_freqMultipliers}) factors->resize(std::max<size_t>(saved, 1));
  while (std::ssize(_ampMultipliers) < octaves) {
    float amplitude = _ampMultipliers.back() * rt::Random::Range(amplitudeMultiplierMin, amplitudeMultiplierMax);
    float frequency = _freqMultipliers.back() * rt::Random::Range(frequencyMultiplierMin, frequencyMultiplierMax);
    _ampMultipliers.push_back(amplitude);
    _freqMultipliers.push_back(frequency);
  }
}

void RandomOctaveWaveGenerator::RefreshMultipliers() {
  _ampMultipliers = _freqMultipliers = _savedAmpMultipliers = _savedFreqMultipliers = {};
}

void RandomOctaveWaveGenerator::SaveRandomResult() {
  _savedAmpMultipliers = _ampMultipliers;
  _savedFreqMultipliers = _freqMultipliers;
}

float WaveCombiner::Evaluate(float t) {
  if (_isEvaluating) throw rt::InvalidOperationException("A WaveCombiner contains itself.");
  struct End {
    bool& isEvaluating;
    ~End() { isEvaluating = false; }
  } end{_isEvaluating = true};
  float result = 0;
  for (const rt::Ref<CombineEntry>& entry : waveGenerators) {
    if (!entry || !entry->generator) continue;
    float value = entry->generator->Evaluate(t);
    if (entry->mode == CombineMode::Addition) result += value;
    if (entry->mode == CombineMode::Multiply) result *= value;
    if (entry->mode == CombineMode::Min) result = std::min(result, value);
    if (entry->mode == CombineMode::Max) result = std::max(result, value);
  }
  return result;
}

}  // namespace Quillfox::Lib
