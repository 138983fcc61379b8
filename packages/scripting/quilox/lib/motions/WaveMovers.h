#pragma once
#include "scripting/quilox/lib/motions/MotionBase.h"
#include "scripting/quilox/lib/randomizers/WaveGenerators.h"

// Motions that let a variable oscillate for their duration.
namespace Quillfox::Lib {

class IN_MotionWaveMoverBase : public IN_MotionBase {
  RT_OBJECT(IN_MotionWaveMoverBase)
  // Factors on the wave's value, and on the time that passes within the run.
  rt::Ref<FloatRef> masterAmplitude = VRef::Basic::Float(1), masterFrequency = VRef::Basic::Float(1);
  // Seconds that are added to the wave's time.
  rt::Ref<FloatRef> masterOffset = VRef::Basic::Float(1);
  rt::Ref<BoolRef> gotoInitValOnEnd = VRef::Basic::Bool(true);
  // Without it the wave goes on from the engine's clock, so that runs begin at different phases.
  rt::Ref<BoolRef> alwaysStartFrom0 = VRef::Basic::Bool(false);
  // Fades the wave by `attenuation`, which starts as a curve from 1 to 0.
  rt::Ref<BoolRef> useAttenuation;
  rt::Ref<EaseEvalRef> attenuation = NewEaseRef(Ease::OutCubic, true);

 protected:
  void OnBegin() override;
  void DoGoto(float normalizedTime) final;
  // Writes the wave, or puts the variable back to where the run found it.
  virtual void Move(float normalizedTime, bool isReturning) = 0;
  // Returns the generator's value for that moment of the run, scaled and faded.
  float GetWave(IWaveGenerator& generator, float normalizedTime) const;

 private:
  float _baseTime = 0;
};

// Writes the bare wave, without adding the value that the variable had.
class IN_MotionWaveMoverFloat : public IN_MotionWaveMoverBase {
  RT_OBJECT(IN_MotionWaveMoverFloat)
  rt::Ref<FloatRef> target;
  rt::Ref<IWaveGenerator> waveGenerator;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void InitValues() override;
  void Move(float normalizedTime, bool isReturning) override;

 private:
  float _initValue = 0;
};

// Adds waves to the components of a vector, or to the channels of a colour.
class IN_MotionWaveMoverVector : public IN_MotionWaveMoverBase {
  RT_OBJECT(IN_MotionWaveMoverVector)
  // A Vector2Ref, Vector3Ref, Vector4Ref or ColorRef.
  rt::Ref<VariableReferenceBase> target;
  rt::Ref<BoolRef> moveX = VRef::Basic::Bool(true), moveY = VRef::Basic::Bool(true), moveZ = VRef::Basic::Bool(true),
                   moveW = VRef::Basic::Bool(true);
  // Every component follows `xWaveGenerator`.
  rt::Ref<BoolRef> useSameWave = VRef::Basic::Bool(true);
  rt::Ref<IWaveGenerator> xWaveGenerator, yWaveGenerator, zWaveGenerator, wWaveGenerator;

 protected:
  void InitValues() override;
  void OnBegin() override;
  void Move(float normalizedTime, bool isReturning) override;

 private:
  bool Moves(int component) const;
  // Throws NullReferenceException with the field's name when the generator is missing.
  IWaveGenerator& GetGenerator(int component) const;

  Channels _initValue{};
  uint8_t _vecSize = 0;
  bool _sameWave = false;
};

}  // namespace Quillfox::Lib
