#pragma once
#include <memory>
#include <vector>

#include "engine/core/Enum.h"
#include "foundation/ks-brio/SimplexNoise.h"

// Authored functions of time, which the wave motions follow. They may nest:
//
//   waveGenerator: !Quillfox.Lib.OctaveWaveGenerator
//     octaves: 3
//     baseWave: !Quillfox.Lib.SineWaveGenerator {_amplitude: 0.2, _frequency: 4}
namespace Quillfox::Lib {

class IWaveGenerator : public rt::Interface {
  RT_INTERFACE(IWaveGenerator)
  virtual float Evaluate(float t) = 0;
};

// A wave that can be scaled and shifted, and so can be the base of octaves.
class ICommonWaveGenerator : public virtual IWaveGenerator {
  RT_INTERFACE(ICommonWaveGenerator)
  virtual float GetAmplitude() const = 0;
  virtual void SetAmplitude(float value) = 0;
  virtual float GetFrequency() const = 0;
  virtual void SetFrequency(float value) = 0;
  virtual float GetOffset() const = 0;
  virtual void SetOffset(float value) = 0;
  // Returns a new generator of the same class with the same authored values.
  virtual rt::Ref<ICommonWaveGenerator> Clone() const = 0;
};

// Holds the three values that all common waves have.
class CommonWaveGenerator : public rt::Object, public virtual ICommonWaveGenerator {
  RT_OBJECT(CommonWaveGenerator)
  float GetAmplitude() const final { return _amplitude; }
  void SetAmplitude(float value) final { _amplitude = value; }
  float GetFrequency() const final { return _frequency; }
  void SetFrequency(float value) final { _frequency = value; }
  float GetOffset() const final { return _offset; }
  void SetOffset(float value) final { _offset = value; }
  rt::Ref<ICommonWaveGenerator> Clone() const final;

 protected:
  // Returns how far into its period the wave is: from 0 to 1, and from 0 to -1 before its start.
  float GetPhase(float t) const;
  float _amplitude = 1, _frequency = 1, _offset = 0;
};

class ConstantNumberGenerator : public rt::Object, public virtual IWaveGenerator {
  RT_OBJECT(ConstantNumberGenerator)
  float number = 0;
  float Evaluate(float) override { return number; }
};

// Its offset delays it, whereas that of the other waves puts them ahead.
class SineWaveGenerator : public CommonWaveGenerator {
  RT_OBJECT(SineWaveGenerator)
  static constexpr float PI2 = 6.2831855f;
  void Initialize() {}
  float Evaluate(float t) override;
};

// A sine that is amplified and then cut off at its amplitude.
class OverdriveSineWaveGenerator : public SineWaveGenerator {
  RT_OBJECT(OverdriveSineWaveGenerator)
  float GetOverDrive() const { return _overDrive; }
  void SetOverDrive(float value) { _overDrive = value; }
  float Evaluate(float t) override;

 private:
  float _overDrive = 1;
};

// Each half of its period begins at the amplitude, up and then down, and rests at 0 after the share `SquareCycle`.
class SquareWaveGenerator : public CommonWaveGenerator {
  RT_OBJECT(SquareWaveGenerator)
  float GetSquareCycle() const { return _squareCycle; }
  void SetSquareCycle(float value) { _squareCycle = value; }
  float Evaluate(float t) override;

 private:
  float _squareCycle = 0.5f;
};

// `TriCycle` is the share of the period in which it rises: 0 and 1 give a sawtooth.
class TriangleWaveGenerator : public CommonWaveGenerator {
  RT_OBJECT(TriangleWaveGenerator)
  float GetTriCycle() const { return _triCycle; }
  void SetTriCycle(float value) { _triCycle = value; }
  float Evaluate(float t) override;

 private:
  float _triCycle = 0.5f;
};

// Draws anew at every call. It stays between -1 and 1 whatever its amplitude.
class RandomNoiseGenerator : public rt::Object, public virtual IWaveGenerator {
  RT_OBJECT(RandomNoiseGenerator)
  float GetAmplitude() const { return _amplitude; }
  void SetAmplitude(float value) { _amplitude = value; }
  float Evaluate(float t) override;

 private:
  float _amplitude = 1;
};

// Smooth noise, the same on every device for the same seed.
class SimplexNoiseGenerator : public CommonWaveGenerator {
  RT_OBJECT(SimplexNoiseGenerator)
  int seed = 0;
  void RandomSeed();
  float Evaluate(float t) override;

 private:
  SimplexNoise::Perm _perm = SimplexNoise::PermOriginal;
  int _lastSeed = 0;  // The seed that `_perm` belongs to.
};

// Sums copies of a base wave; without one it is 0. It plays a working copy that is made anew only when `octaves`
// changes, so a later change of the base wave's cycle, overdrive or seed is not heard. More than 100 octaves throw
// ArgumentOutOfRangeException.
class OctaveSum : public rt::Object, public virtual IWaveGenerator {
  RT_OBJECT(OctaveSum)
  int octaves;
  float overAllAmplitude = 1, overAllFrequency = 1;
  rt::Ref<ICommonWaveGenerator> baseWave;

 protected:
  explicit OctaveSum(int octaves) : octaves(octaves) {}
  ICommonWaveGenerator& GetTempWave();
  float EvaluateOctave(float t, float amplitude, float frequency);

 private:
  int _lastOctaves = 0;
  rt::Ref<ICommonWaveGenerator> _tempWave;
};

// Each octave has twice the frequency of the one before, and `persistence` times its amplitude.
class OctaveWaveGenerator : public OctaveSum {
  RT_OBJECT(OctaveWaveGenerator)
  OctaveWaveGenerator() : OctaveSum(1) {}
  float persistence = 0.5f;
  float Evaluate(float t) override;
  // Throws NullReferenceException without a base wave.
  rt::Ref<OctaveWaveGenerator> Clone() const;
};

// The first octave has amplitude and frequency 1, whatever the base wave says; each further one has those of the one
// before, times factors that are drawn once.
class RandomOctaveWaveGenerator : public OctaveSum {
  RT_OBJECT(RandomOctaveWaveGenerator)
  RandomOctaveWaveGenerator() : OctaveSum(3) {}
  float amplitudeMultiplierMin = 1, amplitudeMultiplierMax = 1;
  float frequencyMultiplierMin = 1, frequencyMultiplierMax = 1;
  float Evaluate(float t) override;
  // Drops the drawn factors and the saved ones, so that the next evaluation draws new ones.
  void RefreshMultipliers();
  // Makes the drawn factors part of the authored data. Octaves that are added later are drawn behind them.
  void SaveRandomResult();

 private:
  void FillMultipliers();
  std::vector<float> _savedAmpMultipliers, _savedFreqMultipliers;
  std::vector<float> _ampMultipliers, _freqMultipliers;
};

// Folds its waves into one, in their order and starting from 0.
class WaveCombiner : public rt::Object, public virtual IWaveGenerator {
  RT_OBJECT(WaveCombiner)
  enum class CombineMode { Addition, Multiply, Min, Max };
  RT_NESTED_ENUM(CombineMode, Addition, Multiply, Min, Max)
  class CombineEntry : public rt::Object {
    RT_OBJECT(CombineEntry)
    CombineMode mode = CombineMode::Addition;
    rt::Ref<IWaveGenerator> generator;
  };
  std::vector<rt::Ref<CombineEntry>> waveGenerators;
  // A combiner that is authored to contain itself throws InvalidOperationException.
  float Evaluate(float t) override;

 private:
  bool _isEvaluating = false;
};

}  // namespace Quillfox::Lib
