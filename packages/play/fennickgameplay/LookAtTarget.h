#pragma once
#include <deque>

#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"
#include "play/fennickgameplay/SPolar.h"

namespace Kestrum::GamePlay {

enum class UpdateMode : int32_t { Update = 0, Fixed = 1, Late = 2 };
RT_ENUM(UpdateMode, Update, Fixed, Late)
enum class RunMode : int32_t { MainThread = 0, ASync = 1, Sync = 2 };
RT_ENUM(RunMode, MainThread, ASync, Sync)

// Turns a pivot, such as a head, towards an object or the pointer, within limits around the way it looks at rest.
class LookAtTarget : public rt::Behaviour, public MathUtils {
  RT_OBJECT(LookAtTarget)
  enum class LookType : int32_t { Object = 0, Screen = 1 };
  RT_NESTED_ENUM(LookType, Object, Screen)

  rt::Ref<rt::Transform> Pivot;
  LookType LookMode = LookType::Object;
  rt::Ref<rt::Transform> Target;
  rt::Ref<rt::Camera> MouseCamera;
  float CameraDepth = 5;  // how far in front of that camera the pointer is
  bool Look = false;
  RunMode Sync = RunMode::MainThread;  // makes no difference
  // The frame in which the turn is measured: these two axes, or the pivot's own as they are seen from the reference.
  // It is the inverse of that frame that is applied, so with a forward of +x the pivot's -x points at the target.
  rt::Vector3 VirtualForward = rt::Vector3::Forward(), VirtualUp = rt::Vector3::Up();
  bool IndirectlyVirtualSpace = false;
  rt::Ref<rt::Transform> ReferenceSpace;
  bool IgnoreSpeed = false;
  bool Slerp = true;            // the speed is a share of the way in a second, instead of degrees in a second
  bool AutoRotateBack = false;  // beyond the limits it returns to rest, instead of stopping at them
  UpdateMode Mode = UpdateMode::Late;
  bool ShowGizmos = false;

  float GetFadeInOutTime() const { return _fadeInOutTime; }
  void SetFadeInOutTime(float seconds) { _fadeInOutTime = std::max(seconds, 0.0f); }
  float GetMaxHorizontalAngle() const { return _maxHorizontalAngle; }
  void SetMaxHorizontalAngle(float degrees) { _maxHorizontalAngle = std::clamp(degrees, 0.0f, 180.0f); }
  float GetMaxVerticalAngle() const { return _maxVerticalAngle; }
  void SetMaxVerticalAngle(float degrees) { _maxVerticalAngle = std::clamp(degrees, 0.0f, 90.0f); }
  float GetMaxDistance() const { return _maxDistance; }
  void SetMaxDistance(float value) { _maxDistance = std::max(value, 0.0f); }
  float GetRotateSpeed() const { return _rotateSpeed; }
  void SetRotateSpeed(float value) { _rotateSpeed = std::max(value, 0.0f); }
  // The number of steps by which it lags behind the target.
  int32_t GetDelayFrame() const { return _delayFrame; }
  void SetDelayFrame(int32_t steps);
  rt::Vector3 GetTargetPos() const;
  bool IsStopping() const { return _isStopping; }

  bool CheckValid() const { return Pivot && (LookMode == LookType::Screen ? bool(MouseCamera) : bool(Target)); }
  rt::Matrix4x4 GetObjectToVirtual() const;
  // To be called after the pivot or the axes have changed. The pivot's present rotation counts as that of rest, unless
  // the component itself has turned it there.
  void OnDataModify();
  void DoFadeIn(bool restart = true);
  // The component disables itself when it has faded out.
  void DoFadeOut() { _isStopping = true; }
  // One step. The pivot shows what the step before has worked out.
  void Rotate(float deltaTime);

  static float Div(float a, float b) { return a == b ? 1 : a / b; }
  static rt::Quaternion Inverse(rt::Quaternion q) { return {-q.x, -q.y, -q.z, q.w}; }
  static rt::Quaternion Subtract(rt::Quaternion l, rt::Quaternion r) { return l * Inverse(r); }

 protected:
  void OnCreated() override;
  void OnStarted() override;
  void OnFrame() override;
  void OnPhysicsStep() override;
  void OnLateFrame() override;

 private:
  void TakeRest();
  std::optional<rt::Quaternion> FindGoal(rt::Vector3 target) const;
  rt::Quaternion Approach(rt::Quaternion goal, float step) const;
  void DrawGizmos() const;

  float _fadeInOutTime = 0, _maxHorizontalAngle = 60, _maxVerticalAngle = 60, _maxDistance = 10, _rotateSpeed = 1;
  int32_t _delayFrame = 0, _frameCount = 0;
  std::deque<rt::Vector3> _delayBuffer;
  bool _isStopping = false;
  float _weight = 0;
  rt::Quaternion _localRotation = rt::Quaternion::Identity(), _initRotation = rt::Quaternion::Identity();
  rt::Quaternion _shown;  // how it has turned the pivot; a copy knows it from its original
  std::optional<rt::Quaternion> _objectToVirtual;
};

}  // namespace Kestrum::GamePlay
