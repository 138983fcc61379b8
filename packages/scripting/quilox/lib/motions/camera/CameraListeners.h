#pragma once
#include "engine/scene/HasStarted.h"
#include "scripting/quilox/lib/motions/WaveMovers.h"
#include "scripting/quilox/lib/motions/camera/CameraSignals.h"
#include "scripting/quilox/logics/LogicContainers.h"

// The components on a camera's object that play an authored motion when its signal comes. The author binds the motion's
// target; they never write the camera themselves.
//
//   Quillfox.Lib.CameraShaker
//     _receiver:
//       channelName: {_referenceType: !Quillfox.BasicStringRefType {val: quake}}
//     _shaker:
//       xWaveGenerator: !Quillfox.Lib.SineWaveGenerator {_amplitude: 0.2 _frequency: 9}
//       target: !Quillfox.Vector3Ref
//         _referenceType: !Quillfox.CompValVector3RefType {targetObject: &eye propertyName: localPosition}
namespace Quillfox::Lib {

// Listens from its start on, while it is enabled. Every signal is applied to the values that it found at its start, so
// that signals never add up.
template <class Base, class TReceiver, class TModulation>
class CameraListener : public Base {
 protected:
  virtual void ReadStartValues() = 0;
  virtual void OnReceive(TModulation modulation) = 0;

  void InitializeReceiver(const InitializeContext& ctx, bool onlyEssentials) {
    _receiver->Initialize(ctx, onlyEssentials);
    _receiver->DataReceived->AddListener({rt::WeakRef(this), &CameraListener::OnReceive});
  }
  void OnStarted() override {
    ReadStartValues();
    _receiver->SetUp();
  }
  void OnEnabled() override {
    if (rt::HasStarted(*this)) _receiver->SetUp();
  }
  void OnDisabled() override { _receiver->TearDown(); }

 private:
  rt::Ref<TReceiver> _receiver = rt::New<TReceiver>();

  RT_TEMPLATE_OBJECT(CameraListener, RT_BASES(Base), RT_FIELD(_receiver).Hidden().With(rt::Serialized))
};

// A signal during a shake changes its amplitude and frequency, and starts it again only if it says so.
class CameraShaker
    : public CameraListener<NonStandardLogicUnitContainer, CameraShakerRadioReceiver, CameraShakeModulation> {
  RT_OBJECT(CameraShaker)
  // Tells authoring tools what to bind the shaker's target to.
  enum class ShakeType { LocalPosition, Position, LocalRotation, Rotation, Custom };
  RT_NESTED_ENUM(ShakeType, LocalPosition, Position, LocalRotation, Rotation, Custom)
  rt::Ref<IBasicLogicUnit> GetLogicUnit() const override { return _shakingLogic; }

 protected:
  void OnInitializeContent(const InitializeContext& ctx, bool onlyEssentials) override;
  void ReadStartValues() override;
  void OnReceive(CameraShakeModulation modulation) override;

 private:
  ShakeType _shakeType = ShakeType::LocalPosition;
  rt::Ref<IN_MotionWaveMoverVector> _shaker;
  rt::Ref<OneLineInstrLogicUnit> _shakingLogic = rt::New<OneLineInstrLogicUnit>();
  float _initAmp = 0, _initFreq = 0;
};

// Moves away from its start value and back. A signal during a zoom changes its ends, but does not start it again.
class CameraZoomer : public CameraListener<ErrorCollectorOwner, CameraZoomerRadioReceiver, CameraZoomModulation> {
  RT_OBJECT(CameraZoomer)
 protected:
  // Gives the motion constant ends that can be written, and returns it.
  virtual rt::Ref<IN_MotionMoveStayBackBase> PrepareZoomer() = 0;
  virtual void SetEnds(float intensity) = 0;

  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnRelease() override;
  void OnReceive(CameraZoomModulation modulation) override;

 private:
  rt::Ref<OneLineInstrLogicUnit> _zoomLogic = rt::New<OneLineInstrLogicUnit>();
};

// Its start fails on an object without a camera.
class CameraZoomerFOV : public CameraZoomer {
  RT_OBJECT(CameraZoomerFOV)
  float changeValue = 0;  // The change of the field of view at intensity 1.

 protected:
  rt::Ref<IN_MotionMoveStayBackBase> PrepareZoomer() override;
  void ReadStartValues() override;
  void SetEnds(float intensity) override;

 private:
  rt::Ref<IN_MotionMoveStayBackFloat> _zoomer;
  float _initFrom = 0;
};

class CameraZoomerPosition : public CameraZoomer {
  RT_OBJECT(CameraZoomerPosition)
  // Backward turns the direction round; the other two take it as it is.
  enum class DirectionMode { Forward, Backward, Custom };
  RT_NESTED_ENUM(DirectionMode, Forward, Backward, Custom)
  float distance = 0;  // At intensity 1.

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  rt::Ref<IN_MotionMoveStayBackBase> PrepareZoomer() override;
  void ReadStartValues() override;
  void SetEnds(float intensity) override;

 private:
  DirectionMode _directionMode = DirectionMode::Forward;
  // With Self it starts from the local position, and the direction turns with the object.
  rt::Space _space = rt::Space::Self;
  rt::Ref<Vector3Ref> _direction;
  rt::Ref<IN_MotionMoveStayBackVector> _zoomer;
  rt::Vector3 _initFrom;
};

}  // namespace Quillfox::Lib
