#include "scripting/quilox/lib/motions/camera/CameraListeners.h"

#include "engine/render/Camera.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"

#define AUTHORED(field) RT_FIELD(field).Hidden().With(rt::Serialized)

namespace Quillfox::Lib {

RT_CLASS(CameraShaker, RT_BASES(Self::CameraListener), AUTHORED(_shakeType), AUTHORED(_shaker),
         AUTHORED(_shakingLogic));
RT_CLASS(CameraZoomer, RT_BASES(Self::CameraListener), AUTHORED(_zoomLogic));
RT_CLASS(CameraZoomerFOV, RT_BASES(CameraZoomer), RT_FIELD(changeValue), AUTHORED(_zoomer));
RT_CLASS(CameraZoomerPosition, RT_BASES(CameraZoomer), AUTHORED(_directionMode), AUTHORED(_space), RT_FIELD(distance),
         AUTHORED(_direction), AUTHORED(_zoomer));

namespace {

template <class T, class TRef>
void RequireConstant(rt::Ref<TRef>& end) {
  if (!rt::Is<VariableRef<T>>(end) || !rt::Is<BasicRefType<T>>(end->GetRefType()))
    end = VRef::Basic::CreateInstance<VariableRef<T>, T>({});
}

}  // namespace

void CameraShaker::OnInitializeContent(const InitializeContext& ctx, bool onlyEssentials) {
  InitializeReceiver(ctx, onlyEssentials);
  _shakingLogic->instruction = _shaker;
}

void CameraShaker::ReadStartValues() {
  _initAmp = _shaker->masterAmplitude->GetValue();
  _initFreq = _shaker->masterFrequency->GetValue();
}

void CameraShaker::OnReceive(CameraShakeModulation modulation) {
  if (modulation.forceRestart) _shakingLogic->Stop();
  _shaker->masterAmplitude->SetValue(_initAmp * modulation.ampMultiplier);
  _shaker->masterFrequency->SetValue(_initFreq * modulation.freqMultiplier);
  if (modulation.duration > 0) _shaker->duration->SetValue(modulation.duration);
  _shakingLogic->Run();
}

void CameraZoomer::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  _zoomLogic->instruction = PrepareZoomer();
  InitializeReceiver(ctx, onlyEssentials);
  _zoomLogic->Initialize(ctx, onlyEssentials);
  LogicUnitMaster::Register(_zoomLogic, ctx, true);
}

void CameraZoomer::OnRelease() { LogicUnitMaster::Unregister(_zoomLogic, true); }

void CameraZoomer::OnReceive(CameraZoomModulation modulation) {
  SetEnds(modulation.intensity);
  if (modulation.changeMethod)
    rt::Cast<IN_MotionMoveStayBackBase>(_zoomLogic->instruction)->method = modulation.targetMethod;
  _zoomLogic->Run();
}

rt::Ref<IN_MotionMoveStayBackBase> CameraZoomerFOV::PrepareZoomer() {
  RequireConstant<float>(_zoomer->from);
  RequireConstant<float>(_zoomer->to);
  return _zoomer;
}

void CameraZoomerFOV::ReadStartValues() { _initFrom = GetComponent<rt::Camera>()->GetFieldOfView(); }

void CameraZoomerFOV::SetEnds(float intensity) {
  _zoomer->from->SetRawValue(_initFrom);
  _zoomer->to->SetRawValue(changeValue * intensity + _initFrom);
}

void CameraZoomerPosition::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  _direction->Initialize(ctx.WithName("_direction"), onlyEssentials);
  CameraZoomer::OnInitialize(ctx, onlyEssentials);
}

rt::Ref<IN_MotionMoveStayBackBase> CameraZoomerPosition::PrepareZoomer() {
  RequireConstant<rt::Vector3>(_zoomer->from);
  RequireConstant<rt::Vector3>(_zoomer->to);
  return _zoomer;
}

void CameraZoomerPosition::ReadStartValues() {
  _initFrom = _space == rt::Space::Self ? GetTransform()->GetLocalPosition() : GetTransform()->GetPosition();
}

void CameraZoomerPosition::SetEnds(float intensity) {
  rt::Vector3 direction = _direction->GetValue();
  if (_directionMode == DirectionMode::Backward) direction = -direction;
  // Turned by the object itself only: the parent of a local position turns it once more.
  if (_space == rt::Space::Self) direction = GetTransform()->GetLocalRotation() * direction;
  _zoomer->from->SetRawValue(_initFrom);
  _zoomer->to->SetRawValue(_initFrom + direction * (distance * intensity));
}

}  // namespace Quillfox::Lib
