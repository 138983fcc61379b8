#pragma once
#include "engine/animation/AnimatorController.h"
#include "engine/animation/Director.h"
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"
#include "engine/ui/events/Handlers.h"

namespace App::Main {

namespace QuaternionUtils {
// Returns the opposite rotation of a quaternion of length 1.
rt::Quaternion Inverse(rt::Quaternion q);
}  // namespace QuaternionUtils

// These two only mark objects for authors' tools.
class UIExporter : public rt::Component {
  RT_OBJECT(UIExporter)
};
class PrefabTracer : public rt::Component {
  RT_OBJECT(PrefabTracer)
  std::string GUID;  // of the template that the object was made from
};

// Destroys its object some seconds after its start.
class AutoDestroy : public rt::Behaviour {
  RT_OBJECT(AutoDestroy)
 protected:
  void OnStarted() override { rt::Destroy(GetSceneObject(), _time); }

 private:
  float _time = 1;
};

// Deactivates its object some seconds after each activation.
class AutoHide : public rt::Behaviour {
  RT_OBJECT(AutoHide)
  float Time = 1;
  void StartHide();
  void StopHide() { CancelAllCalls(); }
  void Hide() { GetSceneObject()->SetActive(false); }

 protected:
  void OnEnabled() override { StartHide(); }
};

// Lets its object swing around its place, wherever that is moved to.
class Floating : public rt::Behaviour {
  RT_OBJECT(Floating)
  bool IsLocalPosition = false;
  float delay = 0;  // seconds before it moves
  void Play() { _state = true; }
  // With `reset` the object goes back to its place, and the next play begins anew.
  void Stop(bool reset);

 protected:
  void OnFrame() override;

 private:
  void MoveTo(rt::Vector3 offset);
  // For each axis: how far it swings, how fast in radians a second, and the present angle.
  float _xMoveDis = 0, _xMoveRadian = 0, _xRadian = 0;
  float _yMoveDis = 0, _yMoveRadian = 0, _yRadian = 0;
  float _zMoveDis = 0, _zMoveRadian = 0, _zRadian = 0;
  rt::Vector3 _offset;  // how far it has swung from its place, within the parent
  float _timer = 0;
  bool _state = true;
};

// Turns a head or an eye towards a target, or else the pointer, within limits to the sides and up and down. It turns
// along with the body that it sits on.
class LookToTarget : public rt::Behaviour {
  RT_OBJECT(LookToTarget)
  rt::Ref<rt::Transform> target;
  rt::Ref<rt::Transform> pivot;  // what is turned; its own object, unless it is set
  bool lookTo = true;            // else it returns to its rest
  rt::Ref<rt::Camera> mouseCamera;
  float mouseCameraZOffset = 0.5f;                       // where the pointer is, from the camera (0) to the pivot (1)
  float rotateSpeed = 0.4f;                              // the share of the remaining way for each frame
  float maxHorizontalAngle = 60, maxVerticalAngle = 60;  // degrees
  // The three axes are worked out from this rotation, in degrees, at which the pivot looks along the world's z.
  bool useCustomOriginRotation = false;
  rt::Vector3 customOriginRotation;
  // In the pivot's own space: where it looks, and around what it turns sideways and up and down.
  rt::Vector3 forward = rt::Vector3::Forward(), horizontalAxis = rt::Vector3::Up(), verticalAxis = rt::Vector3::Right();

  rt::Vector3 GetTargetPoint() const;

 protected:
  void OnStarted() override;
  void OnLateFrame() override;

 private:
  // Returns a direction of the world as the body has it, which is the pivot's parent, and may be mirrored.
  rt::Vector3 SeenFromBody(rt::Vector3 way) const;
  rt::Vector3 Limit(rt::Vector3 direction) const;
  void Turn(rt::Vector3 direction);

  rt::Quaternion originRotation = rt::Quaternion::Identity();  // of the pivot at rest, on its body
  rt::Quaternion lastTurn = rt::Quaternion::Identity();        // from there; a copy begins with that of its original
  // Seen from the body:
  rt::Vector3 originForward, originHorizontalAxis, originVerticalAxis, lastDirection;
};

// The three below pass a call of the engine on to a delegate.
class CanvasRaycastFilter : public rt::Component, public rt::ICanvasRaycastFilter {
  RT_OBJECT(CanvasRaycastFilter)
  // Without one, or once its owner is gone, every point counts.
  rt::Delegate<bool(rt::Vector2, const rt::Ref<rt::Camera>&)> OnIsRaycastLocationValid;
  bool IsRaycastLocationValid(rt::Vector2 screenPoint, const rt::Ref<rt::Camera>& eventCamera) override {
    return OnIsRaycastLocationValid.IsSilent() || OnIsRaycastLocationValid(screenPoint, eventCamera);
  }
};

class PlayableNotifier : public rt::Component, public rt::NotificationReceiver {
  RT_OBJECT(PlayableNotifier)
  rt::Action<const rt::Ref<rt::Playable>&, const rt::Ref<rt::PlayableNotification>&, const rt::Box&> OnPlayablesNotify;
  rt::Ref<rt::Director> GetDirector() { return GetComponent<rt::Director>(); }
  void OnNotify(const rt::Ref<rt::Playable>& origin, const rt::Ref<rt::PlayableNotification>& notification,
                const rt::Box& context) override {
    if (OnPlayablesNotify) OnPlayablesNotify(origin, notification, context);
  }
};

class AnimatorStateMachineBehaviour : public rt::StateMachineBehaviour {
  RT_OBJECT(AnimatorStateMachineBehaviour)
  // These get the hash of the full path of a state, the first two also that of a group of states.
  rt::Action<int32_t> EnterStateCallback, ExitStateCallback, PlayingStateCallback;
  void OnStateEnter(rt::Animator&, const rt::AnimatorStateInfo& info) override {
    Call(EnterStateCallback, info.pathHash);
  }
  void OnStateUpdate(rt::Animator&, const rt::AnimatorStateInfo& info) override {
    Call(PlayingStateCallback, info.pathHash);
  }
  void OnStateExit(rt::Animator&, const rt::AnimatorStateInfo& info) override {
    Call(ExitStateCallback, info.pathHash);
  }
  void OnStateMachineEnter(rt::Animator&, int32_t pathHash) override { Call(EnterStateCallback, pathHash); }
  void OnStateMachineExit(rt::Animator&, int32_t pathHash) override { Call(ExitStateCallback, pathHash); }

 private:
  static void Call(const rt::Action<int32_t>& callback, int32_t hash) {
    if (callback) callback(hash);
  }
};

}  // namespace App::Main
