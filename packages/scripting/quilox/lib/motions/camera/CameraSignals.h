#pragma once
#include "scripting/quilox/lib/motions/StayBackMotions.h"
#include "scripting/quilox/radio/RadioEmitter.h"
#include "scripting/quilox/radio/RadioReceiver.h"

// Lets any script shake or zoom a camera by radio, without knowing it. A signal says only how much; what the motion
// looks like is authored on the camera (see CameraListeners.cpp).
namespace Quillfox::Lib {

struct CameraShakeModulation {
  RT_RECORD(CameraShakeModulation)
  float ampMultiplier = 0, freqMultiplier = 0;
  bool forceRestart = false;
  float duration = 0;  // With 0 or less the shaker keeps the duration that it has.
};

struct CameraZoomModulation {
  RT_RECORD(CameraZoomModulation)
  bool changeMethod = false;  // The zoomer takes `targetMethod`, also for later signals.
  MoveStayBackMethod targetMethod = MoveStayBackMethod::RoundTrip;
  float intensity = 0;
};

// Emit logs an error before SetUp, and throws VariableInvalidException for a multiplier that is not bound.
class CameraShakerRadioEmitter : public RadioEmitterBase {
  RT_OBJECT(CameraShakerRadioEmitter)
  rt::Ref<FloatRef> ampMultiplier = VRef::Basic::Float(1), freqMultiplier = VRef::Basic::Float(1), durationOverride;
  rt::Ref<BoolRef> forceRestart = VRef::Basic::Bool(true);
  void Emit();
};

// Emit logs an error before SetUp, and throws VariableInvalidException for an intensity that is not bound.
class CameraZoomerRadioEmitter : public RadioEmitterBase {
  RT_OBJECT(CameraZoomerRadioEmitter)
  rt::Ref<FloatRef> intensity = VRef::Basic::Float(1);
  rt::Ref<BoolRef> changeMethod;
  MoveStayBackMethod moveMethod = MoveStayBackMethod::RoundTrip;
  void Emit();
};

class CameraShakerRadioReceiver : public RadioReceiverBaseOf<CameraShakeModulation> {
  RT_OBJECT(CameraShakerRadioReceiver)
};

class CameraZoomerRadioReceiver : public RadioReceiverBaseOf<CameraZoomModulation> {
  RT_OBJECT(CameraZoomerRadioReceiver)
};

// Emits once at each begin, and succeeds without waiting for the camera.
template <class TEmitter>
class IN_CameraSignal : public BasicInstruction {
 public:
  rt::Ref<TEmitter> emitter;
  RT_TEMPLATE_OBJECT(IN_CameraSignal, RT_BASES(BasicInstruction), RT_FIELD(emitter))

 protected:
  void OnBegin() final {
    if (!emitter->GetIsSetUp()) emitter->SetUp();
    emitter->Emit();
  }
};

class IN_CameraShaker : public IN_CameraSignal<CameraShakerRadioEmitter> {
  RT_OBJECT(IN_CameraShaker)
};

class IN_CameraZoomer : public IN_CameraSignal<CameraZoomerRadioEmitter> {
  RT_OBJECT(IN_CameraZoomer)
};

}  // namespace Quillfox::Lib
