#pragma once
#include "scripting/quilox/lib/motions/MotionBase.h"

namespace Quillfox::Lib {

// Squashes and stretches a vector, usually a scale: a train of ever shorter and weaker waves shrinks the primary axis,
// the secondary axes grow a little later and less, and in the end all are where they began. Its duration follows from
// its settings at its begin, or, in a time line, at that of the line.
class IN_MotionJellyEffect : public Motion<BasicInstruction> {
  RT_OBJECT(IN_MotionJellyEffect)
  // The primary axis, and behind the underscore the secondary ones.
  enum class Mode { X_Y, X_Z, X_YZ, Y_X, Y_Z, Y_XZ, Z_X, Z_Y, Z_XY };
  RT_NESTED_ENUM(Mode, X_Y, X_Z, X_YZ, Y_X, Y_Z, Y_XZ, Z_X, Z_Y, Z_XY)
  struct WaveInfo {
    float startTime, duration, intensity;
  };

  IN_MotionJellyEffect();

  bool updateInitValueEverytime = false;
  // A Vector3Ref or Vector2Ref.
  rt::Ref<VariableReferenceBase> target;
  Mode mode = Mode::X_Y;
  // How far the first wave shrinks the primary axis.
  rt::Ref<FloatRef> changeVal = VRef::Basic::Float(0.3f);
  // The shape of one wave.
  rt::Ref<EaseEvalRef> effectCurve;
  // The seconds of the first wave.
  rt::Ref<FloatRef> cycleTime = VRef::Basic::Float(0.3f);
  // The factor from one wave to the next, of which at most 0.98 counts.
  rt::Ref<FloatRef> damping = VRef::Basic::Float(0.5f);
  // The intensity at which the train ends, at least 0.025. With 1 or more there is no wave, which is an error.
  rt::Ref<FloatRef> stopThreashold = VRef::Basic::Float(0.3f);
  // How strongly and promptly the secondary axes follow, from 0 to 1.
  rt::Ref<FloatRef> rigidity = VRef::Basic::Float(0.7f);

  // Returns -1 until the train is built.
  float GetDuration() const override { return _duration; }
  void OnValidate() override { BuildWaves(); }

 protected:
  void OnPrewarm() override { BuildWaves(); }
  void OnBegin() override;
  void InitValues() override;
  void DoGoto(float normalizedTime) override;

 private:
  void BuildWaves();
  float EvaluateAxis(const std::vector<WaveInfo>& waves, float time, float initial, float change) const;

  Channels _initVal{};
  float _duration = -1;
  float _rigidity = 0;
  std::vector<WaveInfo> _primaryAxisWaves, _otherAxisWaves;
};

}  // namespace Quillfox::Lib
