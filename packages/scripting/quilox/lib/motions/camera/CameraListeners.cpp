#include "engine/render/Camera.h"
#include "scripting/quilox/lib/motions/WaveMovers.h"
#include "scripting/quilox/lib/motions/camera/CameraSignals.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"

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

#define AUTHORED(field) RT_FIELD(field).Hidden().With(rt::Serialized)

namespace {

template <class T, class TRef>
void RequireConstant(rt::Ref<TRef>& end) {
  if (!rt::Is<VariableRef<T>>(end) || !rt::Is<BasicRefType<T>>(end->GetRefType()))
    end = VRef::Basic::CreateInstance<VariableRef<T>, T>({});
}

}  // namespace

// Listens from its start on, while it is enabled. Every signal is applied to the values that it found at its start, so
// that signals never add up.
template <class Base, class TReceiver, class TModulation>
class CameraListener : public Base {
 public:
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
    if (this->HasStarted()) _receiver->SetUp();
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

  void OnInitializeContent(const InitializeContext& ctx, bool onlyEssentials) override {
    InitializeReceiver(ctx, onlyEssentials);
    _shakingLogic->instruction = _shaker;
  }
  void ReadStartValues() override {
    _initAmp = _shaker->masterAmplitude->GetValue();
    _initFreq = _shaker->masterFrequency->GetValue();
  }
  void OnReceive(CameraShakeModulation modulation) override {
    if (modulation.forceRestart) _shakingLogic->Stop();
    _shaker->masterAmplitude->SetValue(_initAmp * modulation.ampMultiplier);
    _shaker->masterFrequency->SetValue(_initFreq * modulation.freqMultiplier);
    if (modulation.duration > 0) _shaker->duration->SetValue(modulation.duration);
    _shakingLogic->Run();
  }

 private:
  ShakeType _shakeType = ShakeType::LocalPosition;
  rt::Ref<IN_MotionWaveMoverVector> _shaker;
  rt::Ref<OneLineInstrLogicUnit> _shakingLogic = rt::New<OneLineInstrLogicUnit>();
  float _initAmp = 0, _initFreq = 0;
};
RT_CLASS(CameraShaker, RT_BASES(Self::CameraListener), AUTHORED(_shakeType), AUTHORED(_shaker),
         AUTHORED(_shakingLogic));

// Moves away from its start value and back. A signal during a zoom changes its ends, but does not start it again.
class CameraZoomer : public CameraListener<ErrorCollectorOwner, CameraZoomerRadioReceiver, CameraZoomModulation> {
  RT_OBJECT(CameraZoomer)
  // Gives the motion constant ends that can be written, and returns it.
  virtual rt::Ref<IN_MotionMoveStayBackBase> PrepareZoomer() = 0;
  virtual void SetEnds(float intensity) = 0;

  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override {
    _zoomLogic->instruction = PrepareZoomer();
    InitializeReceiver(ctx, onlyEssentials);
    _zoomLogic->Initialize(ctx, onlyEssentials);
    LogicUnitMaster::Register(_zoomLogic, ctx, true);
  }
  void OnRelease() override { LogicUnitMaster::Unregister(_zoomLogic, true); }
  void OnReceive(CameraZoomModulation modulation) override {
    SetEnds(modulation.intensity);
    if (modulation.changeMethod)
      rt::Cast<IN_MotionMoveStayBackBase>(_zoomLogic->instruction)->method = modulation.targetMethod;
    _zoomLogic->Run();
  }

 private:
  rt::Ref<OneLineInstrLogicUnit> _zoomLogic = rt::New<OneLineInstrLogicUnit>();
};
RT_CLASS(CameraZoomer, RT_BASES(Self::CameraListener), AUTHORED(_zoomLogic));

// Its start fails on an object without a camera.
class CameraZoomerFOV : public CameraZoomer {
  RT_OBJECT(CameraZoomerFOV)
  float changeValue = 0;  // The change of the field of view at intensity 1.

  rt::Ref<IN_MotionMoveStayBackBase> PrepareZoomer() override {
    RequireConstant<float>(_zoomer->from);
    RequireConstant<float>(_zoomer->to);
    return _zoomer;
  }
  void ReadStartValues() override { _initFrom = GetComponent<rt::Camera>()->GetFieldOfView(); }
  void SetEnds(float intensity) override {
    _zoomer->from->SetRawValue(_initFrom);
    _zoomer->to->SetRawValue(changeValue * intensity + _initFrom);
  }

 private:
  rt::Ref<IN_MotionMoveStayBackFloat> _zoomer;
  float _initFrom = 0;
};
RT_CLASS(CameraZoomerFOV, RT_BASES(CameraZoomer), RT_FIELD(changeValue), AUTHORED(_zoomer));

class CameraZoomerPosition : public CameraZoomer {
  RT_OBJECT(CameraZoomerPosition)
  // Backward turns the direction round; the other two take it as it is.
  enum class DirectionMode { Forward, Backward, Custom };
  RT_NESTED_ENUM(DirectionMode, Forward, Backward, Custom)
  float distance = 0;  // At intensity 1.

  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override {
    _direction->Initialize(ctx.WithName("_direction"), onlyEssentials);
    CameraZoomer::OnInitialize(ctx, onlyEssentials);
  }
  rt::Ref<IN_MotionMoveStayBackBase> PrepareZoomer() override {
    RequireConstant<rt::Vector3>(_zoomer->from);
    RequireConstant<rt::Vector3>(_zoomer->to);
    return _zoomer;
  }
  void ReadStartValues() override {
    _initFrom = _space == rt::Space::Self ? GetTransform()->GetLocalPosition() : GetTransform()->GetPosition();
  }
  void SetEnds(float intensity) override {
    rt::Vector3 direction = _direction->GetValue();
    if (_directionMode == DirectionMode::Backward) direction = -direction;
    // Turned by the object itself only: the parent of a local position turns it once more.
    if (_space == rt::Space::Self) direction = GetTransform()->GetLocalRotation() * direction;
    _zoomer->from->SetRawValue(_initFrom);
    _zoomer->to->SetRawValue(_initFrom + direction * (distance * intensity));
  }

 private:
  DirectionMode _directionMode = DirectionMode::Forward;
  // With Self it starts from the local position, and the direction turns with the object.
  rt::Space _space = rt::Space::Self;
  rt::Ref<Vector3Ref> _direction;
  rt::Ref<IN_MotionMoveStayBackVector> _zoomer;
  rt::Vector3 _initFrom;
};
RT_CLASS(CameraZoomerPosition, RT_BASES(CameraZoomer), AUTHORED(_directionMode), AUTHORED(_space), RT_FIELD(distance),
         AUTHORED(_direction), AUTHORED(_zoomer));

}  // namespace Quillfox::Lib
