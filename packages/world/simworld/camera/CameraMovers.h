#pragma once
#include "engine/core/Enum.h"
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"
#include "world/simworld/Processors.h"
#include "world/simworld/camera/SimWorldInputModule.h"

// What moves a camera when a child drags on empty ground.
namespace Kestrum::Nimbo::SimWorld {

class BaseCameraMover : public rt::Behaviour, public virtual IFallbackInputHandler {
  RT_OBJECT(BaseCameraMover)
  // It hears of pointers through this module while it is enabled.
  rt::Ref<SimWorldInputModule> inputModule;

  // Tells whether the camera moves, by itself or by the pointer of the last drag.
  virtual bool GetIsMoving() const = 0;
  virtual bool CheckIsMoving(int pointerId) const = 0;

  void BeginDrag(const Data&) override {}
  void EndDrag(const Data&) override {}
  void OnDrag(const Data&) override {}
  void OnPointerDown(const Data&) override {}
  void OnPointerUp(const Data&) override {}

 protected:
  void OnEnabled() override;
  void OnDisabled() override;
  // A place for movers to tell of themselves; nobody listens.
  void BroadcastIsMoving(int pointerId, bool isMoving) {}
};

// Keeps the point of the floor that was under the finger under the finger.
class FloorBasedCameraMover : public BaseCameraMover {
  RT_OBJECT(FloorBasedCameraMover)
  // Squares of lengths: where a glide ends, and from where on the camera counts as moving.
  static constexpr float EQUAL_TOLERANCE = 5e-5f;
  static constexpr float MOVE_TOLERANCE = 1e-4f;
  // Whether the camera glides on after the release.
  enum class TweenMethod : int32_t { Lerp = 0, Inertia = 1 };
  RT_NESTED_ENUM(TweenMethod, Lerp, Inertia)
  // How it follows the finger.
  enum class FollowMode : int32_t { Lerp = 0, Immediate = 1 };
  RT_NESTED_ENUM(FollowMode, Lerp, Immediate)

  rt::Vector3 movableAxes{1, 0, 1};
  TweenMethod tweenMethod = TweenMethod::Lerp;
  FollowMode followMode = FollowMode::Lerp;
  // The part of the way that is covered, and of the glide that is left, in each frame of a sixtieth of a second.
  float lerpIntensity = 0.3f;
  float attenuation = 0.9f;
  rt::Ref<rt::Transform> floor;

  bool GetIsMoving() const override;
  bool CheckIsMoving(int pointerId) const override { return pointerId == _pointerId && GetIsMoving(); }
  void OnPointerDown(const Data& eventData) override;
  void BeginDrag(const Data& eventData) override;
  void OnDrag(const Data& eventData) override;
  void EndDrag(const Data& eventData) override;

 protected:
  void OnCreated() override { _cam = GetComponent<rt::Camera>(); }
  void OnFrame() override;
  void OnDisabled() override;

 private:
  // Returns none for a pointer at the horizon or above it.
  std::optional<rt::Vector3> FindFloorPoint(const Data& eventData) const;
  rt::Vector3 MeasureDrag(const Data& eventData);
  rt::Vector3 GetNextStep() const;
  void Go(rt::Vector3 step);
  bool Glide();

  rt::Ref<rt::Camera> _cam;
  std::optional<rt::Vector3> _dragStart;  // on the floor
  rt::Vector3 _speed;                     // of the finger's last step, for such a frame
  int64_t _dragFrame = 0;                 // when that was
  rt::Vector3 _inertia;                   // the speed of the glide
  rt::Vector3 _wayLeft;  // to where the finger wants the camera; a place would pull it back when a game moves it
  int _pointerId = 0;
  bool _dragging = false;
};

// For games to announce the movement of a camera; the world does not.
struct CameraMovingSignal {
  RT_RECORD(CameraMovingSignal)
  static constexpr const char* TOPIC = "SimWorld/CameraMover";
  int32_t PointerId = 0;
  bool IsMoving = false;
};

// Keeps the present mover for the code of a game, which registers this processor with the world.
class CameraMovingProcessor : public Plainkit::Destroyable, public virtual IProcessor {
  RT_OBJECT(CameraMovingProcessor)
  CameraMovingProcessor();
  const rt::Ref<BaseCameraMover>& GetCameraMover() const { return _cameraMover; }
  void SetCameraMover(rt::Ref<BaseCameraMover> cameraMover) { _cameraMover = std::move(cameraMover); }

 protected:
  void OnDispose() override { _cameraMover = nullptr; }

 private:
  rt::Ref<BaseCameraMover> _cameraMover;
};

}  // namespace Kestrum::Nimbo::SimWorld
